#include "plugins/export/k7mtext/text_job.h"

#include <map>

#include "platform/base/text.h"
#include "platform/draw/scripts.h"

namespace vr {
namespace {

constexpr int32_t kLineHeight = 240;  // twips; rows that stand further apart have empty lines between them
// The most empty lines between two rows, and the column behind which texts only follow each other.
constexpr int64_t kMostEmptyLines = 200, kLongestLine = 10000;

bool showsText(const PageObject& object) {
  return object.shown &&
         (!object.lines.empty() || std::ranges::any_of(object.subreport, [](const PageSheet& sheet) {
           return std::ranges::any_of(sheet.sections, [](const PageSection& section) {
             return std::ranges::any_of(section.objects, showsText);
           });
         }));
}

bool hasHeader(const PageContent& page) {
  return std::ranges::any_of(page.sections, [](const PageSection& section) {
    return section.kind == PageSection::PageHeader && std::ranges::any_of(section.objects, showsText);
  });
}

void countLetters(const PageSheet& sheet, const FontTable& fonts, std::map<int32_t, size_t>& lettersBySize) {
  for (const PageSection& section : sheet.sections)
    for (const PageObject& object : section.objects) {
      for (const PageLine& line : object.lines)
        for (const PageText& text : line.texts) lettersBySize[fonts[text.font].font.size] += text.text.size();
      for (const PageSheet& subreport : object.subreport) countLetters(subreport, fonts, lettersBySize);
    }
}

}  // namespace

// Letters are about half as wide as they are high. The size that most of the first page has decides.
void TextJob::chooseCell(const PageContent& page) {
  constexpr int32_t kNarrowest = 50, kWidest = 240, kUsual = 100;
  std::map<int32_t, size_t> lettersBySize;
  countLetters(page, fonts_, lettersBySize);
  const auto most = std::ranges::max_element(lettersBySize, {}, [](auto& size) { return size.second; });
  cell_ = most == lettersBySize.end() ? kUsual : std::clamp(most->first / 2, kNarrowest, kWidest);
}

void TextJob::write(const PageContent& page) {
  fonts_.TurnTo(page);
  if (!cell_) chooseCell(page);
  const bool asInReport = layout_ == TextLayout::Paginated && !linesOnPage_;
  if (asInReport && any_) output().write('\f');
  const ShownSections shown{.pageHeader = asInReport || !hasHeader_, .pageFooter = asInReport};
  any_ = true;
  hasHeader_ |= hasHeader(page);

  int64_t previous = 0;
  for (const TextRow& row :
       textRowsOf(page, fonts_, shown, layout_ == TextLayout::Tabs ? &objects_ : nullptr)) {
    if (layout_ == TextLayout::Tabs) {
      writeLine(withTabs(row));
      continue;
    }
    const int64_t down = (row.baseline - previous + kLineHeight / 2) / kLineHeight;
    for (int64_t empty = std::min(previous ? down - 1 : 0, kMostEmptyLines); empty > 0; --empty)
      writeLine("");
    writeLine(inColumns(row));
    previous = row.baseline;
  }
}

void TextJob::writeLine(std::string_view line) {
  if (linesOnPage_ && lines_ == linesOnPage_) {
    output().write('\f');
    lines_ = 0;
  }
  output().write(line);
  output().write('\n');
  ++lines_;
}

// A text that takes more cells than its place has moves those behind it.
std::string TextJob::inColumns(const TextRow& row) const {
  std::string line;
  int64_t end = 0;
  for (const TextCell& cell : row.cells) {
    const int64_t length = columnsOf(cell.text);
    const int64_t left = (cell.left + cell_ / 2) / cell_, right = (cell.right + cell_ / 2) / cell_;
    const int64_t start = std::clamp(cell.anchor == Anchor::Left     ? left
                                     : cell.anchor == Anchor::Center ? (left + right - length) / 2
                                                                     : right - length,
                                     end ? end + 1 : 0, std::max(end + 1, kLongestLine));
    line.append(size_t(start - end), ' ').append(cell.text);
    end = start + length;
  }
  return line;
}

// A text's own tabs would move the objects behind it to other columns, so it keeps them only in a row of its
// own.
std::string TextJob::withTabs(const TextRow& row) {
  std::string line;
  for (const TextCell& cell : row.cells) {
    if (&cell != row.cells.data()) line += '\t';
    line += row.cells.size() > 1 ? withoutTabs(cell.text) : cell.text;
  }
  return line;
}

}  // namespace vr
