#include "plugins/export/common/grid_rows.h"

#include <algorithm>
#include <cstring>

#include "plugins/export/common/record_job.h"

namespace vr {

static ExportValue plainText(const char* text) {
  return {.type = ExportValueType::Text, .text = text, .length = uint32_t(std::strlen(text))};
}

GridRows::GridRows(const ExportJobInfo& job, const ExportReportObjectInfo& grid) : job_(job) {
  const auto& design = static_cast<const ExportGridObject&>(*grid.details);
  expectDone(job.GetGridLayout(job.context, &design, &layout_));
  if (!layout_) return;
  // The first group stands for the grand total, which has no headings of its own. One line of headings is
  // always there.
  above_ = std::max(design.columnGroups.count, 2u) - 1;
  beside_ = std::max(design.rowGroups.count, 2u) - 1;
  summaries_ = std::max(design.summarizedFields.count, 1u);

  // A heading row has one cell for each column, a row of values has one for each summary (grid_api.h).
  struct Columns {
    const GridRows& rows;
    uint32_t count;
    const ExportGridCellEx* at(uint32_t line, uint32_t heading) const {
      return rows.layout_->rows[heading]->cells[rows.beside_ + line];
    }
    bool isHidden(uint32_t line) const { return at(line, 0)->isHidden; }
    uint32_t level(uint32_t line) const { return at(line, 0)->level; }
  } const columns{*this, layout_->columnCount - beside_};
  struct Rows {
    const GridRows& rows;
    uint32_t count;
    const ExportGridRowEx& row(uint32_t line) const { return *rows.layout_->rows[rows.above_ + line]; }
    const ExportGridCellEx* at(uint32_t line, uint32_t heading) const {
      return row(line).cells[heading * rows.summaries_];
    }
    bool isHidden(uint32_t line) const { return row(line).isHidden; }
    uint32_t level(uint32_t line) const { return row(line).level; }
  } const rows{*this, layout_->rowCount - above_};

  aboveColumns_ = design.isOlapGrid ? nameMembers(columns, above_) : placeHeadings(columns, above_);
  besideRows_ = design.isOlapGrid ? nameMembers(rows, beside_) : placeHeadings(rows, beside_);
  for (uint32_t i = 0; i < columns.count; ++i)
    if (!columns.isHidden(i)) columnsShown_.push_back(i);
  for (uint32_t i = 0; i < beside_; ++i)
    if (const ExportGridCellEx* mark = layout_->rows[0]->cells[i]; !mark || !mark->isHidden)
      besideShown_.push_back(i);
  // Pages show no names without values.
  const auto isShown = [&](const ExportGridRowEx* row) {
    return !row->isHidden;
  };
  const auto* const end = layout_->rows + layout_->rowCount;
  if (columnsShown_.empty() || std::none_of(layout_->rows + above_, end, isShown)) row_ = layout_->rowCount;
}

// The name of a group lies in the line of its total, which may be hidden, or come last. It moves to the
// first line of the group that shows.
template <class Lines>
GridRows::Headings GridRows::placeHeadings(const Lines& lines, uint32_t headingCount) {
  Headings placed(size_t(lines.count) * headingCount);
  // Level 0 is the grand total. Where it comes first, all totals come before what they sum up.
  const bool totalsFirst = lines.count > 1 && lines.level(0) == 0;
  for (uint32_t line = 0; line < lines.count; ++line)
    for (uint32_t heading = 0; heading < headingCount; ++heading) {
      const ExportGridCellEx* cell = lines.at(line, heading);
      if (!cell || !cell->object) continue;
      const uint32_t level = lines.level(line);
      uint32_t first = line, end = line + 1;
      // A line of this level is the total of the group that the heading names; the group's other lines adjoin
      // it.
      if (level == heading + 1 && totalsFirst)
        while (end < lines.count && lines.level(end) > level) ++end;
      else if (level == heading + 1)
        while (first && lines.level(first - 1) > level) --first;
      while (first < end && lines.isHidden(first)) ++first;
      if (first < end) placed[size_t(first) * headingCount + heading] = cell;
    }
  return placed;
}

// The name of a member lies in one of its lines.
template <class Lines>
GridRows::Headings GridRows::nameMembers(const Lines& lines, uint32_t headingCount) {
  Headings placed(size_t(lines.count) * headingCount);
  for (uint32_t line = 0; line < lines.count; ++line)
    for (uint32_t heading = 0; heading < headingCount; ++heading) {
      const ExportGridCellEx* cell = lines.at(line, heading);
      if (cell && cell->namedAt && cell->namedAt <= lines.count) cell = lines.at(cell->namedAt - 1, heading);
      placed[size_t(line) * headingCount + heading] = cell;
    }
  return placed;
}

bool GridRows::nextSlices() {
  namesSlices_ = layout_ && slices_ < layout_->headings.count;
  if (!namesSlices_) return false;
  for (const ExportReportObjectInfo* object : layout_->headings.items[slices_++]->objects)
    for (const ExportParagraph* paragraph : static_cast<const ExportTextInfo*>(object->details)->paragraphs)
      for (const ExportTextElement* element : paragraph->elements)
        cells_.push_back({object, plainText(element->text)});
  return true;
}

bool GridRows::next() {
  cells_.clear();
  isAbove_ = true;
  if (nextSlices()) return true;
  while (layout_ && row_ < layout_->rowCount && layout_->rows[row_]->isHidden) ++row_;
  if (!layout_ || row_ >= layout_->rowCount) return false;
  const uint32_t line = row_ - std::min(row_, above_);
  isAbove_ = row_ < above_;
  for (const uint32_t heading : besideShown_)
    add(isAbove_ ? nullptr : besideRows_[size_t(line) * beside_ + heading], true);
  for (const uint32_t column : columnsShown_)
    for (uint32_t summary = 0; summary < summaries_; ++summary)
      if (isAbove_)
        add(summary ? nullptr : aboveColumns_[size_t(column) * above_ + row_], true);
      else
        add(layout_->rows[row_]->cells[(beside_ + column) * summaries_ + summary], false);
  ++row_;
  return true;
}

void GridRows::add(const ExportGridCellEx* cell, bool isHeading) {
  GridCell& added = cells_.emplace_back();
  if (!cell || !cell->object) return;
  added.object = cell->object;
  if (cell->value && showsObject(job_, *cell->object))
    added.value = isHeading ? textOf(*cell) : *static_cast<const ExportValue*>(cell->value);
}

// The title of a total may consist of several pieces, and have fields in it.
ExportValue GridRows::textOf(const ExportGridCellEx& heading) {
  const char* text = static_cast<const char*>(heading.value);
  if (heading.object->kind == ExportObjectKind::Text && *text) {
    const auto [at, isNew] = titles_.try_emplace(heading.object, text);
    const ExportValue* whole = nullptr;
    if (isNew && job_.GetValue(job_.context, heading.object, &whole, nullptr) == kExportDone && whole->text)
      at->second = whole->text;
    text = at->second.c_str();
  }
  return plainText(text);
}

}  // namespace vr
