// The texts and lines of a report's pages, with their places and looks, and the toolkit's PDF writer that
// draws them.
#pragma once
#include <QPainter>
#include <QPdfWriter>
#include <map>

#include "platform/draw/target.h"
#include "support/orders_pages.h"

namespace vr {

// Records what a report's pages draw and plays it back through Qt into a PDF, which separates the
// cost of writing the PDF from that of laying out the report. textsOf draws each page into a
// TextsOfPages, whose callbacks append to the last ReadyPage; drawReadyTexts then walks these
// pages. Both sides count in twips, so coordinates pass through unchanged.
struct ReadyText {
  QPointF baseline;
  QString text;
  // Points into fonts_ of the TextsOfPages that made it, and is valid only as long as that object
  // lives.
  const QFont* font;
  QColor colour;
};

struct ReadyPage {
  std::vector<ReadyText> texts;
  std::vector<std::pair<QRectF, QColor>> areas;
  std::vector<std::pair<QLineF, QColor>> lines;
};

// Notes what pages draw.
class TextsOfPages : public DrawTarget {
 public:
  const DeviceInfo& device() const override { return device_; }
  void setClip(const Clip*) override {}
  // Keeps only the bounding box, so any filled shape is played back as a rectangle.
  void fill(const Path& path, const Fill& fill) override {
    const RectF box = path.bounds();
    pages.back().areas.push_back(
        {{{box.left, box.top}, QPointF(box.right, box.bottom)}, colourOf(fill.color)});
  }
  // A horizontal or vertical line has its two ends as the corners of its box: from (100, 50) to
  // (900, 50), top and bottom are both 50. The width of the stroke is not kept.
  void stroke(const Path& path, const Stroke& stroke) override {
    const RectF box = path.bounds();
    pages.back().lines.push_back({{box.left, box.top, box.right, box.bottom}, colourOf(stroke.color)});
  }
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void text(const GlyphRun& run) override {
    // One QFont for each face and size. Entries of a std::map stay where they are when others are
    // added, so the pointers in the texts remain good.
    auto [font, isNew] = fonts_.try_emplace({run.face, run.size}, QString::fromStdString(run.face->family));
    if (isNew) {
      // Qt takes whole pixels here, so a size of 200.7 becomes 200.
      font->second.setPixelSize(int(run.size));
      font->second.setWeight(QFont::Weight(run.face->weight));
    }
    pages.back().texts.push_back({{run.origin.x, run.origin.y},
                                  QString::fromUcs4(run.characters.data(), qsizetype(run.characters.size())),
                                  &font->second,
                                  colourOf(run.color)});
  }

  std::vector<ReadyPage> pages;

 private:
  static QColor colourOf(Color c) { return {redOf(c), greenOf(c), blueOf(c)}; }

  DeviceInfo device_{DeviceInfo::Printer, kTwipsPerInch, kTwipsPerInch, {20'000, 20'000}};
  std::map<std::pair<const FontFace*, double>, QFont> fonts_;
};

inline std::shared_ptr<TextsOfPages> textsOf(OpenReport& report) {
  auto texts = std::make_shared<TextsOfPages>();
  CDC dc(texts);
  QMDrawContext context(dc);
  const PageMargins& margins = report.document().GetReportDefinition()->GetOwnPageMargins();
  forEachPage(report, [&](PFFormattedPage& page) {
    // Has to come before Draw, since the callbacks write to pages.back(). A page that draws
    // nothing still keeps its place.
    texts->pages.emplace_back();
    page.WidenToGrids();  // what reaches beyond the paper is printed on further sheets
    page.Draw(context, {margins.left, margins.top});
  });
  return texts;
}

inline void drawReadyTexts(const TextsOfPages& texts, const std::string& path) {
  QPdfWriter writer(QString::fromStdString(path));
  writer.setResolution(kTwipsPerInch);
  // The recorded places already include the report's margins, so the writer must add none.
  writer.setPageMargins({});
  QPainter painter(&writer);
  const QFont* font = nullptr;
  for (auto& page : texts.pages) {
    // A QPdfWriter starts with its first page open; three pages need two calls.
    if (&page != texts.pages.data()) writer.newPage();
    // Fills come first and texts last, so that no area covers a text. The order in which the kinds
    // were recorded is not kept.
    for (auto& [area, colour] : page.areas) painter.fillRect(area, colour);
    for (auto& [line, colour] : page.lines) {
      if (colour != painter.pen().color()) painter.setPen(colour);
      painter.drawLine(line);
    }
    for (const ReadyText& text : page.texts) {
      if (text.font != font) painter.setFont(*(font = text.font));
      if (text.colour != painter.pen().color()) painter.setPen(text.colour);
      painter.drawText(text.baseline, text.text);
    }
  }
}

}  // namespace vr
