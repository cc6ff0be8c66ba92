#include "plugins/export/k7mtext/text_rows.h"

#include <algorithm>

namespace vr {
namespace {

class RowCollector {
 public:
  RowCollector(const FontTable& fonts, ShownSections shown, bool allObjects)
      : fonts_(fonts), shown_(shown), allObjects_(allObjects) {}

  void collect(const PageSheet& sheet) {
    for (const PageSection& section : sheet.sections) {
      if (section.kind == PageSection::PageHeader && !shown_.pageHeader) continue;
      if (section.kind == PageSection::PageFooter && !shown_.pageFooter) continue;
      for (const PageObject& object : section.objects)
        if (object.shown) collect(object);
    }
  }

  std::vector<TextRow> takeRows() {
    std::ranges::stable_sort(cells_, {}, &TextCell::baseline);
    std::vector<TextRow> rows;
    for (TextCell& cell : cells_) {
      if (rows.empty() || cell.baseline > rows.back().baseline + kSameRow)
        rows.push_back({cell.baseline, {}});
      rows.back().cells.push_back(std::move(cell));
    }
    for (TextRow& row : rows) {
      if (allObjects_) addEmptyCells(row);
      std::ranges::stable_sort(row.cells, {}, &TextCell::left);
    }
    return rows;
  }

 private:
  static constexpr int32_t kSameRow = 80;  // twips between the baselines of a row

  void collect(const PageObject& object) {
    const bool isText = object.kind == PageObject::Kind::Field || object.kind == PageObject::Kind::Text;
    if (isText) objects_.push_back(object.rect);
    if (!object.rotation)
      for (const PageLine& line : object.lines) collect(object, line);
    for (const PageSheet& subreport : object.subreport) collect(subreport);
  }

  void collect(const PageObject& object, const PageLine& line) {
    const std::vector<TypedRun> runs = runsOf(line, fonts_);
    if (runs.empty()) return;
    TextCell cell{
        object.rect, line.baseline, runs.front().x, runs.back().end(), anchorOf(runs, object.textBox), ""};
    const TypedRun* before = nullptr;
    for (const TypedRun& run : runs) {
      if (before && run.x - before->end() > run.font->blank / 2) cell.text += ' ';
      for (const char c : run.text) cell.text += uint8_t(c) < ' ' ? ' ' : c;
      before = &run;
    }
    if (cell.text.find_first_not_of(' ') != std::string::npos) cells_.push_back(std::move(cell));
  }

  void addEmptyCells(TextRow& row) const {
    const size_t texts = row.cells.size();
    for (const Rect& object : objects_) {
      const auto first = row.cells.begin(), end = first + ptrdiff_t(texts);
      const bool isBeside = std::any_of(first, end, [&](const TextCell& cell) {
        return cell.object.top < object.bottom && object.top < cell.object.bottom;
      });
      if (isBeside && std::none_of(first, end, [&](const TextCell& cell) { return cell.object == object; }))
        row.cells.push_back({object, row.baseline, object.left, object.left, Anchor::Left, ""});
    }
  }

  const FontTable& fonts_;
  const ShownSections shown_;
  const bool allObjects_;
  std::vector<TextCell> cells_;
  std::vector<Rect> objects_;
};

}  // namespace

std::vector<TextRow> textRowsOf(const PageContent& page, const FontTable& fonts, ShownSections shown,
                                bool allObjects) {
  RowCollector collector(fonts, shown, allObjects);
  collector.collect(page);
  return collector.takeRows();
}

}  // namespace vr
