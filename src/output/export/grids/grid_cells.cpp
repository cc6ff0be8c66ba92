/*
 * Turns a grid, at the record where the reader stands, into a table of cells for export libraries,
 * in a newer form with a slot for each summary and an older one with a single value for each
 * column. Both start with `begin`, which drops what was lent for the grid before, loads the values
 * and lists the rows and columns that have cells of their own. The value rows are described next,
 * because on the way they note where lines begin and end. Headings come after that and take their
 * extents from those notes. Designs and unchanging objects are cached for the length of one grid.
 */
#include "output/export/grids/grid_cells.h"

#include "engine/grids/grand_total.h"
#include "engine/grids/object/cross_tab_object.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "olap/values/grid_values.h"
#include "output/export/job/record_values.h"
#include "output/formatting/grids/heading_room.h"
#include "output/formatting/grids/shown_lines.h"
#include "output/formatting/objects/in_grid_cell.h"
#include "platform/base/numbers.h"
#include "report/sources/shown_value.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// Long grids end where lengths do.
int32_t sumOf(int64_t a, int64_t b) {
  // The operands are 64 bits wide, so sums of 32-bit lengths cannot overflow before they are
  // brought into range.
  return within32Bits(a + b);
}

// The member of that level to which a row or column of an OLAP grid belongs. Null for those above it in its
// own dimension: they have rows and columns of their own.
const DSGridNode* memberAt(const DSGridNode& line, size_t level) {
  // The line itself counts whether it spans or not, but a node above it counts only if it spans
  // others. So the walk goes on past a parent that has a line of its own, and ends in null if
  // nothing fits.
  for (const DSGridNode* node = &line; node; node = node->GetParent())
    if (node->GetLevel() == level && (node == &line || node->isSpanning)) return node;
  return nullptr;
}

}  // namespace

// Leaves `grid_` null and answers 0 if there is nothing to describe, so callers must look at both.
// On success `lines_` has at least one row and one column, on which the later calls to `front` and
// `back` rely.
ErrorCode ExportGridCells::begin(RDGridObject& object) {
  object.followPosition();
  // The values still point at `objects_` from the grid before and must let go before its records
  // are cleared. They get the pointer again only when this grid has lines; after an error or an
  // empty grid they have none.
  values_.SetGridObjects(nullptr);
  objects_.Clear();
  arena_.Clear();
  places_.clear();
  designs_.clear();
  sharedObjects_.clear();
  olderObjects_.clear();
  lines_ = {};
  named_.clear();
  grid_ = nullptr;
  if (auto e = object.IsOlapGridObject()
                   ? GetOlapGridValues(reader_, static_cast<RDOlapGridObject&>(object), grid_)
                   : GetCrossTabGrid(reader_, static_cast<RDCrossTabObject&>(object), grid_))
    return e;
  if (!grid_) return 0;
  ForgetHiddenLines(*grid_);
  for (Axis axis : kAxes)
    for (uint32_t i = 0; i < grid_->GetCount(axis); ++i)
      if (DSGridNode& node = grid_->GetNode(axis, i, GridOrder::Display); !node.isSpanning)
        lines_[axis].push_back({&node, i});
  if (lines_.rows.empty() || lines_.columns.empty()) {  // Outer members have none without inner ones.
    grid_ = nullptr;
    return 0;
  }
  values_.SetGridObjects(&objects_);
  if (object.IsOlapGridObject())
    for (Axis axis : kAxes) findNames(axis);
  return 0;
}

// ---- What the design says of a cell

const ExportGridCells::CellDesign& ExportGridCells::designOf(const Line& row, const Line& column) {
  // The row's level goes into the upper 16 bits and the column's into the lower ones: levels 2 and
  // 1 give 0x20001. Lines of equal levels belong to the same pair of groups and so share a design.
  const auto [at, isNew] =
      designs_.try_emplace(uint32_t(row.node->GetLevel()) << 16 | column.node->GetLevel());
  CellDesign& design = at->second;
  if (!isNew) return design;
  const RDGridObjectDefinition& definition = grid_->GetGridObject().GetDefinition();
  const RDGridCell* cell = definition.FindCell(row.node->GetGroup(), column.node->GetGroup());
  // The empty design stays in the cache, so a pair of groups without a cell is searched for once.
  // Callers must expect a design without objects.
  if (!cell) return design;
  design.margins = cell->margins;
  design.size = {cell->GetRect().width(), cell->GetRect().height()};
  for (size_t i = 0; i < cell->GetObjectCount(); ++i) {
    RDReportObject* object = cell->GetObjectAt(i);
    design.objects.push_back({object, cell->GetFieldAt(i), mayAskForGroups(*object)});
  }
  return design;
}

// Objects without formulas look the same in all cells, and have one record.
const ExportReportObjectInfo* ExportGridCells::objectOf(RDReportObject& object, const RDGridGroup& coloured,
                                                        bool mayChange, const ExportGridPlace& place) {
  // The record is given the address of the place. `places_` is a deque because its elements stay
  // where they are when more are added at the end; a vector would move them.
  if (mayChange)
    return objects_.DescribeInGrid(object, coloured.GetFillColour(), &places_.emplace_back(place));
  // The reference into the map is filled on first use. The fill colour of the first caller is the
  // one that stays.
  const ExportReportObjectInfo*& known = sharedObjects_[&object];
  if (!known) known = objects_.DescribeInGrid(object, coloured.GetFillColour(), nullptr);
  return known;
}

const ExportObjectInfo* ExportGridCells::olderObjectOf(RDReportObject& object) {
  const ExportObjectInfo*& known = olderObjects_[&object];
  if (!known) known = objects_.DescribeInOlderGrid(object);
  return known;
}

// Answers the value twice: as a record for the library, and as raw bytes from which `describeCell`
// makes the value that formulas see. Both stay null, without an error, if there is no summary or
// the cell holds nothing for it.
ErrorCode ExportGridCells::valueOf(const Line& row, const Line& column, const RDFieldDefinition* summary,
                                   const ExportValue*& value, const void*& bytes) {
  value = nullptr;
  bytes = nullptr;
  if (!summary) return 0;
  // The cell of empty places is good only until the next one is asked for.
  const DSGridCell& cell = grid_->GetCell(row.place, column.place, GridOrder::Display);
  if (auto e = cell.GetValue(*summary, bytes)) return e;
  if (!bytes) return 0;
  auto* described = arena_.Array<ExportValue>(1);
  described->type = ExportTypeOf(summary->GetValueType());
  describeValue(summary->GetValueType(), bytes, /*length=*/0, *described);
  value = described;
  return 0;
}

// ---- Headings

size_t ExportGridCells::headingCount(Axis axis) const {
  // A grid without groups still has its grand total, whose title needs one heading to stand in.
  return std::max<size_t>(grid_->GetGridObject().GetDefinition().GetGroupCount(axis), 1);
}

// Answers false from the group count on, which is what ends the search in `headingAt`.
bool ExportGridCells::hidesHeading(Axis axis, size_t heading) const {
  const RDGridObjectDefinition& definition = grid_->GetGridObject().GetDefinition();
  return heading < definition.GetGroupCount(axis) &&
         HidesNames(definition, axis, FirstGroupLevel(definition, axis) + heading);
}

// Finds what stands at one crossing of a line and a heading; a null object means nothing does.
// Cross-tabs go by level alone, while OLAP grids must look at the members above the line.
ExportGridCells::Heading ExportGridCells::headingAt(Axis axis, size_t index, size_t heading) const {
  const std::vector<Line>& lines = lines_[axis];
  const DSGridNode& node = *lines[index].node;
  if (grid_->GetGridObject().IsOlapGridObject()) {
    // Levels of an OLAP grid match headings directly, without the shift by one that the grand
    // total causes in a cross-tab.
    if (const DSGridNode* member = memberAt(node, heading)) return {member->GetGroup().GetLabel(), member};
    return totalAt(axis, node, heading);
  }
  const size_t level = node.GetLevel();  // from 1; 0 is the grand total
  if (level == heading + 1) return {node.GetGroup().GetLabel(), &node};
  // With two groups, a line of level 1 has its name at heading 0 and its title at heading 1. The
  // grand total, level 0, has its title at heading 0, or at 1 if heading 0 hides its names. An
  // innermost line starts at 2, which no heading reaches, so it gets no title.
  size_t titled = level;
  while (hidesHeading(axis, titled)) ++titled;
  return titled == heading ? Heading{node.GetGroup().GetTotal(), &node, true} : Heading{};
}

// A total's heading stands as on pages: behind the name of the member whose total the line is. Indented names
// stand alone.
ExportGridCells::Heading ExportGridCells::totalAt(Axis axis, const DSGridNode& line, size_t heading) const {
  const RDGridStyle& style = grid_->GetGridObject().GetStyle();
  // Heading 0 has no name before it that a title could follow. A line with a member above it at
  // this very heading is no total there either.
  if (!heading || line.GetAncestorAtLevel(uint16_t(heading)) ||
      (axis == Axis::Rows && style.options.indentRowLabels))
    return {};
  // For a line of level 1 and heading 2 the member is the line itself, since its name stands at
  // heading 1.
  const DSGridNode* member =
      line.GetLevel() + 1u == heading ? &line : line.GetAncestorAtLevel(uint16_t(heading - 1));
  if (!member || !member->GetGroup().HasTotalAt(heading - 1)) return {};
  return {member->GetGroup().GetTotal(), member, true};
}

void ExportGridCells::findNames(Axis axis) {
  const bool totalsFirst = grid_->GetGridObject().GetStyle().options.totalsFirst[axis];
  for (uint32_t i = 0; i < lines_[axis].size(); ++i) {
    const DSGridNode& line = *lines_[axis][i].node;
    named_[&line] = i;
    for (const DSGridNode* outer = line.GetParent(); outer; outer = outer->GetParent())
      if (outer->isSpanning && !(totalsFirst && named_.contains(outer))) named_[outer] = i;
  }
}

uint32_t ExportGridCells::namedElsewhere(Axis axis, size_t index, size_t place) const {
  const auto at = named_.find(lines_[axis][index].node->GetAncestorAtLevel(uint16_t(place)));
  return at == named_.end() || at->second == index ? 0 : at->second + 1;
}

// The heading must have an object and a node. The object's record must have been described before,
// because a label is formatted by it. A group without a label value gives an empty text.
ErrorCode ExportGridCells::textOf(const Heading& heading, const ExportRecord* object, TotalText ofTotal,
                                  const char*& text) {
  const RDGridGroup& group = heading.node->GetGroup();
  std::string shown;
  if (!heading.isTotal) {
    Ref<DSDataValue> value;
    if (auto e = group.MakeLabelValue(*heading.node, value)) return e;
    if (value)
      if (auto e = values_.GetTextInGrid(object, *value, shown)) return e;
  } else {
    for (auto& paragraph : static_cast<const RDTextObject&>(*heading.object).GetParagraphs())
      for (auto& element : paragraph->GetElements()) {
        // Clearing before each element leaves just the last one: the elements "Grand" and "Total"
        // give "Total" here, but "Grand Total" with `AllElements`.
        if (ofTotal == TotalText::LastElement) shown.clear();
        if (!shown.empty()) shown += ' ';
        shown += element->GetText();
      }
  }
  text = arena_.Text(shown);
  return 0;
}

ExportGridCells::Extent ExportGridCells::extentOf(Axis axis, size_t line) const {
  const Line& own = lines_[axis][line];
  const int32_t begin = line ? lines_[axis][line - 1].end : origin_[axis];
  // Margins are taken off on both sides. If the line before ends at 1000 and this one at 2440 with
  // a margin of 20, the extent begins at 1020 and is 1400 long. Margins wider than the line give
  // 0, not a negative length.
  const int32_t length = sumOf(sumOf(own.end, -int64_t(begin)), -2 * int64_t(own.margin));
  return {sumOf(begin, own.margin), std::max(length, 0)};
}

// Relies on display order, in which the lines of a group lie side by side with its total at one
// end. So it walks from the total in one direction only, forwards if totals come first and
// backwards if not.
ExportGridCells::Extent ExportGridCells::extentOfGroup(Axis axis, size_t line) const {
  const std::vector<Line>& lines = lines_[axis];
  const DSGridNode* total = lines[line].node;
  auto isInside = [&](size_t i) {
    return i < lines.size() && lines[i].node->GetAncestorAtLevel(total->GetLevel()) == total;
  };
  size_t first = line, last = line;
  if (grid_->GetGridObject().GetStyle().options.totalsFirst[axis])
    while (isInside(last + 1)) ++last;
  else
    while (first && isInside(first - 1)) --first;
  return extentOver(axis, first, last);
}

// The line may be anywhere among those of the member, so this looks both ways until another
// member, or none, stands at that heading.
ExportGridCells::Extent ExportGridCells::extentOfOuter(Axis axis, size_t line, size_t heading) const {
  const std::vector<Line>& lines = lines_[axis];
  const DSGridNode* member = memberAt(*lines[line].node, heading);
  size_t first = line, last = line;
  while (first && memberAt(*lines[first - 1].node, heading) == member) --first;
  while (last + 1 < lines.size() && memberAt(*lines[last + 1].node, heading) == member) ++last;
  return extentOver(axis, first, last);
}

ExportGridCells::Extent ExportGridCells::extentOver(Axis axis, size_t first, size_t last) const {
  // Only the margins at the two ends are left out; those between the lines belong to the extent.
  // Two lines from 0 to 1000 and 1000 to 2000 with margins of 20 give a begin of 20 and a length
  // of 1960.
  const Extent begin = extentOf(axis, first), end = extentOf(axis, last);
  return {begin.begin, sumOf(sumOf(end.begin, end.length), -int64_t(begin.begin))};
}

// ---- Since version 0x500

ErrorCode ExportGridCells::Describe(RDGridObject& object, const ExportGridLayoutEx*& result) {
  result = nullptr;
  // A grid without values is no error: the answer is 0 and the result stays null.
  if (auto e = begin(object); e || !grid_) return e;
  const RDGridObjectDefinition& definition = object.GetDefinition();
  const size_t headings = headingCount(Axis::Columns), rows = lines_.rows.size();
  auto& layout = arena_.Make<ExportGridLayoutEx>();
  layout.hidesRowTotals = HidesGrandTotal(definition, Axis::Rows);
  layout.hidesColumnTotals = HidesGrandTotal(definition, Axis::Columns);
  auto countOf = [&](Axis axis) {
    const std::vector<Line>& lines = lines_[axis];
    // Only a hidden grand total at the very end can be cut by a smaller count. One that comes
    // first stays in the count and is merely marked, since leaving it out would shift the lines
    // behind it.
    const bool cutsTotal =
        HidesGrandTotal(definition, axis) && !lines.empty() && !lines.back().node->GetLevel();
    return uint32_t(headingCount(other(axis)) + lines.size() - cutsTotal);
  };
  layout.rowCount = countOf(Axis::Rows);
  layout.columnCount = countOf(Axis::Columns);

  tops_.assign(definition.GetSummaryCount(), 0);
  const ExportGridRowEx** records = arena_.Array<const ExportGridRowEx*>(headings + rows);
  layout.rows = records;
  // A heading may reach over rows and columns that follow it, so all of them get their places first.
  std::vector<const ExportGridCellEx**> cells(rows);
  for (size_t i = 0; i < rows; ++i) {
    if (auto e = describeRow(i, records[headings + i], cells[i])) return e;
    layout.hiddenRowCount += records[headings + i]->isHidden;
  }
  for (size_t i = 0; i < rows; ++i)
    if (auto e = describeRowHeadings(i, cells[i])) return e;
  for (size_t i = 0; i < headings; ++i)
    if (auto e = describeHeadingRow(i, records[i])) return e;
  if (object.IsOlapGridObject())
    if (auto e = describeDimensions(static_cast<RDOlapGridObject&>(object), layout)) return e;
  // Set only now, so a failure on the way leaves the caller with null and not with half a table.
  result = &layout;
  return 0;
}

ErrorCode ExportGridCells::describeDimensions(RDOlapGridObject& grid, ExportGridLayoutEx& layout) {
  const RDOlapGridDefinition& definition = grid.GetDefinition();
  const auto describeSide = [&](Axis axis, uint32_t& count, const uint16_t*& spans) {
    count = uint32_t(definition.GetDimensionCount(axis));
    uint16_t* generations = arena_.Array<uint16_t>(count);
    for (size_t i = 0; i < count; ++i) generations[i] = uint16_t(definition.GetDimensionSize(axis, i));
    spans = generations;
  };
  describeSide(Axis::Rows, layout.rowDimensionCount, layout.rowLevelSpans);
  describeSide(Axis::Columns, layout.columnDimensionCount, layout.columnLevelSpans);

  const RDOlapGridSectionHeadingObject& heading = *grid.GetHeading();
  // The dimensions are already in the layout at this point, so a grid without a section heading
  // loses only the list of heading lines.
  if (heading.GetPlacement() == OLAPItemEntry::None) return 0;
  std::vector<const ExportOlapHeadingCells*> lines;
  for (const RDSectHeadLine& line : heading.GetLines()) {
    std::vector<const ExportReportObjectInfo*> texts;
    for (const RDSectHeadElement& element :
         std::span(heading.GetElements()).subspan(line.first, line.count)) {
      std::string shown;
      if (auto e = heading.FormatElementText(element, reader_, shown)) return e;
      texts.push_back(objects_.DescribeHeadingText(*element.text, shown));
    }
    auto& record = arena_.Make<ExportOlapHeadingCells>();
    record.objects = arena_.List(texts);
    lines.push_back(&record);
  }
  layout.headings = arena_.List(lines);
  return 0;
}

// Rows must come in order from 0, since `tops_` carries the position of each summary from one row
// to the next. The cell array is handed back because the row's headings are filled in only when
// all rows have their places.
ErrorCode ExportGridCells::describeRow(size_t index, const ExportGridRowEx*& result,
                                       const ExportGridCellEx**& cells) {
  Line& row = lines_.rows[index];
  const size_t summaries = tops_.size(), slots = std::max<size_t>(summaries, 1);
  const size_t headings = headingCount(Axis::Rows);
  auto& record = arena_.Make<ExportGridRowEx>();
  // A column at index i has its summaries from (headings + i) * slots on. With 2 headings and 3
  // summaries, summary 2 of column 1 lies at (2 + 1) * 3 + 2 = 11. Without summaries there is
  // still one slot, for the headings.
  cells = arena_.Array<const ExportGridCellEx*>((headings + lines_.columns.size()) * slots);
  record.cells = cells;
  record.isHidden = IsLineHidden(*row.node);
  record.level = row.node->GetLevel();
  // The height is that of the cell in an innermost column: the last one if totals come first.
  const bool totalsFirst = grid_->GetGridObject().GetStyle().options.totalsFirst.columns;
  record.height = designOf(row, totalsFirst ? lines_.columns.back() : lines_.columns.front()).size.cy;

  std::vector<int32_t> lefts(summaries);
  for (size_t i = 0; i < lines_.columns.size(); ++i) {
    const Line& column = lines_.columns[i];
    const CellDesign& design = designOf(row, column);
    // A cell may hold fewer objects than the grid has summaries; the slots of the others get no
    // cell.
    for (size_t summary = 0; summary < std::min(summaries, design.objects.size()); ++summary) {
      const CellObject& shown = design.objects[summary];
      int32_t &left = lefts[summary], &top = tops_[summary];
      // The design gives the position in the first column only. From there each column moves it on
      // by the width of its cell: an object at 100 in cells 1440 wide stands at 100, 1540 and
      // 2980.
      if (i == 0) left = shown.object->GetPosition().x;
      if (index == 0) top = shown.object->GetPosition().y;
      if (summary == 0) placeLines(index, i, design, {left, top});
      auto& cell = arena_.Make<ExportGridCellEx>();
      cells[(headings + i) * slots + summary] = &cell;
      cell.left = cell.signedLeft = left;
      cell.top = top;
      if (auto e = describeCell(row, column, shown, cell)) return e;
      left = sumOf(left, design.size.cx);
    }
  }
  // Done once the whole row is described, so that its cells share the same top for a summary.
  for (int32_t& top : tops_) top = sumOf(top, record.height);
  result = &record;
  return 0;
}

ErrorCode ExportGridCells::describeRowHeadings(size_t row, const ExportGridCellEx** cells) {
  const size_t slots = std::max<size_t>(tops_.size(), 1);
  for (size_t heading = 0; heading < headingCount(Axis::Rows); ++heading) {
    auto& cell = arena_.Make<ExportGridCellEx>();
    cells[heading * slots] = &cell;
    if (auto e = describeHeading(Axis::Rows, row, heading, cell)) return e;
  }
  return 0;
}

// The first row places all columns, and the first column all rows.
void ExportGridCells::placeLines(size_t row, size_t column, const CellDesign& design, Point firstObject) {
  // Goes back from the object to the edge of its cell. An object at 100 with a margin of 20 in a
  // cell of 1440 gives a begin of 80 and an end of 1520, from which `extentOf` gets 100 and 1400
  // again. Only the first line needs an origin, as the others begin where the one before ends.
  auto place = [&](Axis axis, size_t index) {
    Line& line = lines_[axis][index];
    line.margin = along(axis, design.margins);
    const int32_t begin = sumOf(along(axis, firstObject), -line.margin);
    if (index == 0) origin_[axis] = begin;
    line.end = sumOf(begin, along(axis, design.size));
  };
  if (row == 0) place(Axis::Columns, column);
  if (column == 0) place(Axis::Rows, row);
}

ErrorCode ExportGridCells::describeCell(const Line& row, const Line& column, const CellObject& shown,
                                        ExportGridCellEx& cell) {
  cell.width = shown.object->GetWidth();
  cell.height = shown.object->GetHeight();
  cell.isHidden = IsLineHidden(*column.node);
  cell.level = row.node->GetLevel();
  const ExportValue* value = nullptr;
  const void* bytes = nullptr;
  // The value comes before the object, since an object that changes from cell to cell is described
  // with the value at its place.
  if (auto e = valueOf(row, column, shown.summary, value, bytes)) return e;
  cell.value = value;
  ExportGridPlace place{{row.node, column.node}};
  if (shown.mayChange && bytes) place.value = makeRef<DSFieldDataValue>(shown.summary, bytes);
  cell.object = objectOf(*shown.object, column.node->GetGroup(), shown.mayChange, place);
  return 0;
}

// Must follow the value rows, from which the columns have their extents. Unlike those rows it has
// one slot for each column, not one for each summary.
ErrorCode ExportGridCells::describeHeadingRow(size_t heading, const ExportGridRowEx*& result) {
  const RDGridObjectDefinition& definition = grid_->GetGridObject().GetDefinition();
  const size_t headings = headingCount(Axis::Rows);
  auto& record = arena_.Make<ExportGridRowEx>();
  const ExportGridCellEx** cells = arena_.Array<const ExportGridCellEx*>(headings + lines_.columns.size());
  record.cells = cells;
  record.isHidden = hidesHeading(Axis::Columns, heading);
  record.level = uint16_t(heading + 1);
  for (size_t i = 0; i < lines_.columns.size(); ++i) {
    auto& cell = arena_.Make<ExportGridCellEx>();
    cells[headings + i] = &cell;
    if (auto e = describeHeading(Axis::Columns, i, heading, cell)) return e;
    cell.isHidden = IsLineHidden(*lines_.columns[i].node);
    cell.level = lines_.columns[i].node->GetLevel();
  }
  // Without column groups the only heading is the grand total's, and so its size gives the height.
  record.height = definition.GetGroupCount(Axis::Columns)
                      ? definition.GetGroup(Axis::Columns, heading)->GetLabelSize().cy
                      : definition.GetAt(Axis::Columns, 0)->GetTotalSize().cy;
  // The corner above the row headings is empty. It gets cells only where a column of headings is
  // hidden, to carry that mark.
  for (size_t i = 0; i < headings; ++i) {
    if (!hidesHeading(Axis::Rows, i)) continue;
    auto& cell = arena_.Make<ExportGridCellEx>();
    cell.isHidden = true;
    cells[i] = &cell;
  }
  result = &record;
  return 0;
}

// Starts from the place in the design and replaces only the direction in which the lines follow
// one another; the other one stays as designed.
Rect ExportGridCells::placeOf(const Heading& heading, Axis axis, size_t line, size_t place) const {
  const RDReportObject& object = *heading.object;
  const Point position = object.GetPosition();
  Rect rect{position.x, position.y, position.x + object.GetWidth(), position.y + object.GetHeight()};
  if (!grid_->GetGridObject().GetDefinition().GetGroupCount(axis)) return rect;
  // Only beside the rows a group's name reaches over all that belongs to the group.
  const bool reaches = axis == Axis::Rows && !heading.isTotal && place + 1 < headingCount(axis);
  // Three cases: a member named on behalf of several lines reaches over all of them, a row group's
  // name over the rows of the group, and anything else over its own line only.
  const Extent extent = heading.node != lines_[axis][line].node ? extentOfOuter(axis, line, place)
                        : reaches                               ? extentOfGroup(axis, line)
                                                                : extentOf(axis, line);
  along(axis, rect).begin = extent.begin;
  along(axis, rect).end = sumOf(extent.begin, extent.length);
  return rect;
}

ErrorCode ExportGridCells::describeHeading(Axis axis, size_t index, size_t place, ExportGridCellEx& cell) {
  const Heading heading = headingAt(axis, index, place);
  cell.namedAt = namedElsewhere(axis, index, place);
  // If another line names the member, the cell carries just that line's number, so that the name
  // does not appear twice.
  if (!heading.object || cell.namedAt) return 0;
  const Rect rect = placeOf(heading, axis, index, place);
  cell.left = cell.signedLeft = rect.left;
  cell.top = rect.top;
  cell.width = rect.width();
  cell.height = rect.height();

  ExportGridPlace where;
  where.nodes[axis] = heading.node;
  const bool mayChange = mayAskForGroups(*heading.object);
  // A label's value is needed at the place only for an object that may change. A total has none.
  if (mayChange && !heading.isTotal)
    if (auto e = heading.node->GetGroup().MakeLabelValue(*heading.node, where.value)) return e;
  where.value = Ref<DSDataValue>(ValueForFormats(where.value.get()));
  cell.object = objectOf(*heading.object, heading.node->GetGroup(), mayChange, where);
  const char* text = nullptr;
  // Needs `cell.object`, by whose record the label is formatted, so it cannot move further up.
  if (auto e = textOf(heading, cell.object, TotalText::LastElement, text)) return e;
  cell.value = text;
  return 0;
}

// ---- Before version 0x500: one value for each column

ErrorCode ExportGridCells::DescribeForOlder(RDGridObject& object, const ExportGridLayout*& result) {
  // Takes the same steps as `Describe`, but the rows fill in their own headings at once: those
  // keep the position of the design and need no extents. Only the column headings have to wait for
  // the rows.
  result = nullptr;
  if (auto e = begin(object); e || !grid_) return e;
  const size_t headings = headingCount(Axis::Columns), rows = lines_.rows.size();
  auto& layout = arena_.Make<ExportGridLayout>();
  // These records have no mark for hidden lines, and the counts include a grand total even if it
  // is hidden.
  layout.rowCount = uint32_t(headings + rows);
  layout.columnCount = uint32_t(headingCount(Axis::Rows) + lines_.columns.size());
  const ExportGridRow** records = arena_.Array<const ExportGridRow*>(headings + rows);
  layout.rows = records;
  for (size_t i = 0; i < rows; ++i)
    if (auto e = describeOlderRow(i, records[headings + i])) return e;
  for (size_t i = 0; i < headings; ++i)
    if (auto e = describeOlderHeadingRow(i, records[i])) return e;
  result = &layout;
  return 0;
}

ErrorCode ExportGridCells::describeOlderRow(size_t index, const ExportGridRow*& result) {
  const Line& row = lines_.rows[index];
  const size_t headings = headingCount(Axis::Rows);
  auto& record = arena_.Make<ExportGridRow>();
  const ExportGridCell** cells = arena_.Array<const ExportGridCell*>(headings + lines_.columns.size());
  record.cells = cells;
  for (int32_t i = 0, left = 0; i < int32_t(lines_.columns.size()); ++i) {
    Line& column = lines_.columns[i];
    const CellDesign& design = designOf(row, column);
    if (design.objects.empty()) continue;
    // Only the first summary is shown, as this form has a single value for each column.
    const CellObject& shown = design.objects.front();
    if (i == 0) left = shown.object->GetPosition().x;
    auto& cell = arena_.Make<ExportGridCell>();
    cells[headings + i] = &cell;
    cell.left = left;
    cell.width = shown.object->GetWidth();
    // The first row places the columns for the headings. The end follows from the object's width,
    // not the cell's: left 100, width 1400 and margin 20 give an origin of 80 and an end of 1520,
    // so `extentOf` answers 1400 for this column.
    if (index == 0) {
      column.margin = design.margins.cx;
      if (i == 0) origin_.columns = left - column.margin;
      column.end = sumOf(left, int64_t(cell.width) + column.margin);
    }
    cell.object = olderObjectOf(*shown.object);
    const ExportValue* value = nullptr;
    const void* bytes = nullptr;
    if (auto e = valueOf(row, column, shown.summary, value, bytes)) return e;
    cell.value = value;
    left = sumOf(left, design.size.cx);
  }
  // Goes by the group count and not by `headingCount`, so a grid without row groups gets no cell
  // in its one column of headings.
  for (size_t i = 0; i < grid_->GetGridObject().GetDefinition().GetGroupCount(Axis::Rows); ++i)
    if (auto e = describeOlderHeading(Axis::Rows, index, i, cells[i])) return e;
  result = &record;
  return 0;
}

ErrorCode ExportGridCells::describeOlderHeadingRow(size_t heading, const ExportGridRow*& result) {
  const size_t headings = headingCount(Axis::Rows);
  auto& record = arena_.Make<ExportGridRow>();
  const ExportGridCell** cells = arena_.Array<const ExportGridCell*>(headings + lines_.columns.size());
  record.cells = cells;
  for (size_t i = 0; i < lines_.columns.size(); ++i)
    if (auto e = describeOlderHeading(Axis::Columns, i, heading, cells[headings + i])) return e;
  result = &record;
  return 0;
}

ErrorCode ExportGridCells::describeOlderHeading(Axis axis, size_t index, size_t place,
                                                const ExportGridCell*& result) {
  const Line& line = lines_[axis][index];
  const Heading heading = headingAt(axis, index, place);
  // Rows skip the check for names elsewhere, which is how a member of an outer dimension gets its
  // name in each of its rows.
  if (!heading.object || (axis == Axis::Columns && namedElsewhere(axis, index, place))) return 0;
  // Row headings keep this extent. Column headings with groups replace it: an outer member's name
  // reaches over its columns, a total's title over its own, and a group's name over the whole
  // group, unlike in `placeOf`.
  Extent extent{heading.object->GetPosition().x, heading.object->GetWidth()};
  if (axis == Axis::Columns && grid_->GetGridObject().GetDefinition().GetGroupCount(axis))
    extent = heading.node != line.node ? extentOfOuter(axis, index, place)
             : heading.isTotal         ? extentOf(axis, index)
                                       : extentOfGroup(axis, index);
  auto& cell = arena_.Make<ExportGridCell>();
  cell.left = extent.begin;
  cell.width = extent.length;
  cell.object = olderObjectOf(*heading.object);
  const char* text = nullptr;
  if (auto e = textOf(heading, cell.object, TotalText::AllElements, text)) return e;
  cell.value = text;
  result = &cell;
  return 0;
}

}  // namespace vr
