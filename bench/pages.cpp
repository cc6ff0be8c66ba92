// The orders report into a PDF, from its sorted records and with the pass that counts its pages. The peer
// gets the texts ready: the same strings, places and fonts. Then a report of 10,000 pages, for its memory.
#include <sys/resource.h>

#include <QGuiApplication>
#include <QPainter>
#include <QPdfWriter>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>

#include "platform/draw/target.h"
#include "support/orders_pages.h"

using namespace vr;

namespace {

constexpr int kOrders = 15'000, kOrdersOfLongReport = 540'000, kRounds = 5;

struct Text {
  QPointF baseline;
  QString text;
  const QFont* font;
  QColor colour;
};

// Notes what pages draw.
class TextsOfPages : public DrawTarget {
 public:
  const DeviceInfo& device() const override { return device_; }
  void setClip(const Clip*) override {}
  void fill(const Path&, const Fill&) override {}
  void stroke(const Path&, const Stroke&) override {}
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void text(const GlyphRun& run) override {
    auto [font, isNew] = fonts_.try_emplace({run.face, run.size}, QString::fromStdString(run.face->family));
    if (isNew) {
      font->second.setPixelSize(int(run.size));
      font->second.setWeight(QFont::Weight(run.face->weight));
    }
    pages.back().push_back({{run.origin.x, run.origin.y},
                            QString::fromUcs4(run.characters.data(), qsizetype(run.characters.size())),
                            &font->second,
                            {redOf(run.color), greenOf(run.color), blueOf(run.color)}});
  }

  std::vector<std::vector<Text>> pages;

 private:
  DeviceInfo device_{DeviceInfo::Printer, kTwipsPerInch, kTwipsPerInch, {20'000, 20'000}};
  std::map<std::pair<const FontFace*, double>, QFont> fonts_;
};

std::shared_ptr<TextsOfPages> textsOf(OpenReport& report) {
  auto texts = std::make_shared<TextsOfPages>();
  CDC dc(texts);
  QMDrawContext context(dc);
  const PageMargins& margins = report.document().GetReportDefinition()->GetOwnPageMargins();
  forEachPage(report, [&](PFFormattedPage& page) {
    texts->pages.emplace_back();
    page.Draw(context, {margins.left, margins.top});
  });
  return texts;
}

void peer(const TextsOfPages& texts, const std::string& path) {
  QPdfWriter writer(QString::fromStdString(path));
  writer.setResolution(kTwipsPerInch);
  writer.setPageMargins({});
  QPainter painter(&writer);
  const QFont* font = nullptr;
  for (auto& page : texts.pages) {
    if (&page != texts.pages.data()) writer.newPage();
    for (const Text& text : page) {
      if (text.font != font) painter.setFont(*(font = text.font));
      if (text.colour != painter.pen().color()) painter.setPen(text.colour);
      painter.drawText(text.baseline, text.text);
    }
  }
}

template <class Work>
double seconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

long peakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss / 1024;
}

void measureSpeed(const std::string& name) {
  OpenReport report = ordersReport(name, kOrders);
  const auto texts = textsOf(report);
  double a = 1e9, b = 1e9;  // the best of some rounds: others work on the machine too
  for (int i = 0; i < kRounds; ++i) {
    a = std::min(a, seconds([&] { report.printTo(name + ".pdf"); }));
    b = std::min(b, seconds([&] { peer(*texts, name + "-peer.pdf"); }));
  }
  printf("bench pages ratio %.2f (ours %.3f s, QPdfWriter %.3f s)\n", b / a, a, b);
}

void measureMemory(const std::string& name) {
  struct LastPage : DSReadProgressListener {
    void OnPrintingPage(uint32_t page) override { number = page; }
    uint32_t number = 0;
  };
  OpenReport report = ordersReport(name, kOrdersOfLongReport);
  const long withRecords = peakMegabytes();
  const auto last = std::make_shared<LastPage>();
  report.job().progressListener = last;
  const double time = seconds([&] { report.printTo(name + ".pdf"); });
  printf("  %u pages in %.1f s and %ld MB; %ld MB before the first page\n", last->number, time,
         peakMegabytes(), withRecords);
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QGuiApplication application(argc, argv);
  char folder[] = "/tmp/vr-bench-XXXXXX";
  if (!mkdtemp(folder)) return 1;
  measureSpeed(std::string(folder) + "/orders");
  measureMemory(std::string(folder) + "/long");
  std::filesystem::remove_all(folder);
}
