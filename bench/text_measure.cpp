// Measures the words of a report: our text extents against the toolkit's font metrics, with the same texts.
#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"

namespace {

// The numbers do not repeat within the 20,000 texts, because 7919 shares no factor with 100,000.
// So no text occurs twice in a round, though each round measures the same ones again. Text 3 is
// "Größe 23757".
std::vector<std::string> texts() {
  constexpr const char* kWords[] = {"Region",     "Customer number",     "1,234.56", "Größe",
                                    "2000-02-29", "Total of all orders", "Quarter",  "%",
                                    "Straße 12a", "Pending since"};
  std::vector<std::string> result;
  for (int i = 0; i < 20000; ++i)
    result.push_back(std::string(kWords[i % 10]) + " " + std::to_string(i * 7919 % 100000));
  return result;
}

template <class Run>
double seconds(Run run) {
  auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

}  // namespace

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  QGuiApplication application(argc, argv);
  const std::vector<std::string> words = texts();
  std::vector<QString> peerWords;
  // Converted before the measurement, so that the peer's time does not include the change from
  // UTF-8.
  for (auto& word : words) peerWords.push_back(QString::fromStdString(word));

  constexpr int kRounds = 5, kPoints = 10;
  // Declared before `fonts` and `screen`, which are given pointers to it or to its context, so
  // that it outlives both.
  auto printer = vr::CreateDefaultPrinter();
  vr::FontManager fonts(printer.get());
  vr::CDC display = vr::CDC::forMeasuring();
  vr::QMDrawContext screen(display);
  screen.SetReferenceContext(&printer->GetDrawContext());
  screen.SelectFont(fonts.GetFont({.face = "Arial", .size = kPoints * 20}));
  QFont peerFont("Liberation Sans");
  // The same 200 units as our font has. With kerning and hinting off, a width is the plain sum of
  // the characters' widths, as the comparison needs.
  peerFont.setPixelSize(kPoints * 20);
  peerFont.setKerning(false);
  peerFont.setHintingPreference(QFont::PreferNoHinting);
  QFontMetricsF peer(peerFont);

  double ours = 0, peers = 0, ourWidth = 0, peerWidth = 0;
  // The sides take turns within each round, so that a slow phase of the machine does not fall on
  // one of them alone.
  for (int round = 0; round < kRounds; ++round) {
    ours += seconds([&] {
      // The sum is checked below, which also keeps the compiler from dropping the calls.
      for (auto& word : words) ourWidth += screen.GetTextExtent(word).cx;
    });
    peers += seconds([&] {
      for (auto& word : peerWords) peerWidth += peer.horizontalAdvance(word);
    });
  }
  // Compares the sums over all 100,000 measurements. The fonts have different names, so 1 percent
  // is allowed; beyond that the sides did not measure the same thing.
  if (ourWidth < peerWidth * 0.99 || ourWidth > peerWidth * 1.01) {
    std::fprintf(stderr, "the widths differ: %.0f and %.0f\n", ourWidth, peerWidth);
    return 1;
  }
  std::printf("bench text_measure ratio %.1f (ours %.4f s, QFontMetricsF %.4f s)\n", peers / ours, ours,
              peers);
}
