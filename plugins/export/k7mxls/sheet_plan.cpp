#include "plugins/export/k7mxls/sheet_plan.h"

#include <algorithm>
#include <utility>

#include "output/export/options_api.h"
#include "plugins/export/common/record_job.h"
#include "plugins/export/k7mxls/cell_looks.h"

namespace vr {
namespace {

int32_t heightOf(const std::vector<const ExportReportObjectInfo*>& line) {
  int32_t height = 0;
  for (const ExportReportObjectInfo* object : line)
    if (hasCell(*object) && !object->format->canGrow.value) height = std::max(height, object->height);
  return height;
}

bool isPart(const ExportReportObjectInfo& object) {
  const bool isOfKind = object.kind == ExportObjectKind::Subreport || object.kind == ExportObjectKind::Grid;
  return isOfKind && !hasCell(object) && object.details;
}

bool mayHaveColour(const ExportBorderInfo& border) {
  constexpr size_t kBackColour = 8;  // in ExportBorderInfo::formulas
  return border.backColour != kNoColour || border.formulas[kBackColour];
}

// White letters on a dark box would be white on white without it.
const ExportReportObjectInfo* filledBoxBehind(const ExportReportObjectInfo& object,
                                              const ExportSectionInfo& section) {
  const ExportReportObjectInfo* behind = nullptr;
  for (const ExportReportObjectInfo* ground : section.objects)
    if (standsOn(object, *ground) && isGround(*ground, section) && mayShow(*ground) &&
        mayHaveColour(*ground->border))
      behind = ground;
  return behind;
}

}  // namespace

SheetPlan::SheetPlan(const ExportReportInfo& report, const ExportSheetOptions& options,
                     const SheetColumns& columns, int32_t offset)
    : columns_(columns), isTabular_(options.tabular), offset_(offset), records_(cellsOfRecords(report)) {
  for (const ExportAreaInfo* area : report.areas) isTabular_ ? planTabular(*area) : planLines(*area);
}

// ---- The columns of the records

std::vector<SheetCell> SheetPlan::cellsOf(const ExportAreaInfo& area) const {
  std::vector<SheetCell> cells;
  std::set<uint16_t> taken;
  for (const ExportSectionInfo* section : area.sections) {
    if (!mayShow(*section->format)) continue;
    for (const Line& line : cellLinesOf(*section)) {
      if (!isTabular_) taken.clear();
      std::ranges::copy(columns_.place(line, offset_, taken), std::back_inserter(cells));
    }
  }
  return cells;
}

// A subreport may have more columns than the report around it. Its totals then stand below the values that
// they sum up, and not in the last column of the report. Where it shows no records, its fullest area decides.
std::vector<SheetCell> SheetPlan::cellsOfRecords(const ExportReportInfo& report) const {
  if (const ExportAreaInfo* area = areaOfRecords(report)) return cellsOf(*area);
  std::vector<SheetCell> ofFullest;
  for (const ExportAreaInfo* area : report.areas) {
    if (!mayShow(*area->format)) continue;
    std::vector<SheetCell> cells = cellsOf(*area);
    if (cells.size() > ofFullest.size()) ofFullest = std::move(cells);
  }
  return ofFullest;
}

// ---- The rows

// All sections share the columns. So headings find theirs before others take them, but the notes of a footer
// leave theirs to its totals.
void SheetPlan::planTabular(const ExportAreaInfo& area) {
  using enum ExportAreaKind;
  Line texts;
  std::vector<Line> lines;
  for (const ExportSectionInfo* section : area.sections) {
    if (!mayShow(*section->format)) continue;
    for (const Line& line : cellLinesOf(*section))
      if (showValues(line))
        lines.push_back(line);
      else
        texts.insert(texts.end(), line.begin(), line.end());
  }
  const bool areHeadings = area.kind == ReportHeader || area.kind == PageHeader || area.kind == GroupHeader;
  lines.insert(areHeadings ? lines.begin() : lines.end(), texts);
  std::set<uint16_t> taken;
  std::vector<SheetCell> cells;
  for (const Line& line : lines)
    std::ranges::copy(columns_.place(line, offset_, taken, records_), std::back_inserter(cells));
  for (const ExportSectionInfo* section : area.sections) {
    PlannedRow& row = rows_[section].emplace_back();
    for (const Line& line : cellLinesOf(*section)) addLine(row, *section, line, cells);
    findFreeColumns(area, row, taken, /*isWholeRecord=*/true);
  }
}

void SheetPlan::planLines(const ExportAreaInfo& area) {
  size_t lines = 0;
  for (const ExportSectionInfo* section : area.sections)
    if (mayShow(*section->format))
      for (const Line& line : cellLinesOf(*section))
        lines += std::ranges::any_of(line, [](auto* object) { return hasCell(*object); });
  for (const ExportSectionInfo* section : area.sections) {
    std::map<uint16_t, int32_t> pictures;  // the lower edges, by the columns that lie below them
    for (const Line& line : cellLinesOf(*section)) {
      PlannedRow& row = rows_[section].emplace_back();
      std::set<uint16_t> taken;
      for (const auto& [column, bottom] : pictures)
        if (line.front()->top < bottom) taken.insert(column);
      const std::vector<SheetCell> cells = columns_.place(line, offset_, taken, records_);
      for (const SheetCell& cell : cells)
        for (const uint16_t column : columns_.coveredBy(cell))
          pictures[column] = cell.object->top + cell.object->height;
      addLine(row, *section, line, cells);
      findFreeColumns(area, row, taken, /*isWholeRecord=*/lines <= 1);
      keepBeside(rows_[section], *line.front());
    }
  }
}

// An address or a list of notes beside a subreport or a cross-tab stays together, and its records follow.
void SheetPlan::keepBeside(std::vector<PlannedRow>& rows, const ExportReportObjectInfo& firstOfLine) {
  if (rows.size() < 2) return;
  std::vector<PlannedPart>&before = rows[rows.size() - 2].parts, &own = rows.back().parts;
  const auto beside = std::ranges::stable_partition(before, [&](const PlannedPart& part) {
    return part.object->top + part.object->height <= firstOfLine.top + firstOfLine.height / 2;
  });
  own.insert(own.begin(), beside.begin(), beside.end());
  before.erase(beside.begin(), beside.end());
}

void SheetPlan::addLine(PlannedRow& row, const ExportSectionInfo& section, const Line& line,
                        const std::vector<SheetCell>& cells) const {
  for (const SheetCell& cell : cells) {
    if (std::ranges::find(line, cell.object) == line.end()) continue;
    row.cells.push_back({.object = cell.object,
                         .column = cell.column,
                         .changesLook = hasChangingLook(*cell.object),
                         .filledBox = filledBoxBehind(*cell.object, section)});
  }
  row.height = std::max(row.height, heightOf(line));
  for (const ExportReportObjectInfo* object : line)
    if (isPart(*object)) row.parts.push_back({object, columns_.nearest(*object, offset_)});
}

// ---- Room for long texts

// Whether it is a heading or a total of a column of values, and none of these itself.
bool SheetPlan::belongsToValues(const ExportReportObjectInfo& object) const {
  if (std::ranges::find(records_, &object, &SheetCell::object) != records_.end()) return false;
  return std::ranges::any_of(records_, [&](const SheetCell& cell) {
    const ExportReportObjectInfo& value = *cell.object;
    const bool isAlike = value.left == object.left && value.width == object.width;
    return value.kind == ExportObjectKind::Field && (isAlike || endsWith(object, 0, value));
  });
}

// The values of records stay in a column each, so that a reader can sort them, and their headings above them.
// Where a record has several rows, nobody can, and a text may be wider than the values in another of them.
void SheetPlan::findFreeColumns(const ExportAreaInfo& area, PlannedRow& row, const std::set<uint16_t>& taken,
                                bool isWholeRecord) const {
  const bool isRecord = area.kind == ExportAreaKind::Details;
  for (PlannedCell& cell : row.cells) {
    cell.isLabel = !isRecord || cell.object->kind != ExportObjectKind::Field;
    if (isRecord ? isWholeRecord : belongsToValues(*cell.object)) continue;
    const auto next = taken.upper_bound(cell.column);
    cell.lastFreeColumn = next == taken.end() ? kLastSheetColumn : uint16_t(*next - 1);
  }
}

}  // namespace vr
