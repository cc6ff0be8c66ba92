/*
 * Decides whether a row or column of a value grid is shown and keeps the answer in the line's
 * `visibility`, so that the cells are searched once. A spanning line or a suppressed total is
 * hidden at once; a line that says nothing is hidden unless it is a row that still has to name its
 * members. Because the answer is kept, a change of values or style shows only after the reset.
 */
#include "output/formatting/grids/shown_lines.h"

#include "engine/grids/object/grid_object.h"
#include "output/formatting/grids/heading_room.h"
#include "report/fields/field_definition.h"

namespace vr {
namespace {

// Zero counts as empty, so a summary that comes to 0 does not keep its line. A type without a case
// counts as filled.
bool isEmptyValue(FieldType type, const void* bytes) {
  if (!bytes) return true;
  switch (type) {
    case FieldType::Int8s:
    case FieldType::Int8u: return !valueAs<uint8_t>(bytes);
    case FieldType::Int16s:
    case FieldType::Int16u:
    case FieldType::Boolean: return !valueAs<uint16_t>(bytes);
    case FieldType::Int32s:
    case FieldType::Int32u:
    case FieldType::Date:
    case FieldType::Time: return !valueAs<uint32_t>(bytes);
    case FieldType::Number:
    case FieldType::Currency: return valueAs<double>(bytes) == 0;
    case FieldType::String:
    case FieldType::TransientMemo:
    case FieldType::PersistentMemo: return valueText(bytes).empty();
    // Neither a day nor a time.
    case FieldType::DateTime: return valueAs<std::array<int32_t, 2>>(bytes) == std::array{0, -1};
    default: return false;
  }
}

bool hasData(const DSGridCell* cell, const RDGridObjectDefinition& definition) {
  if (!cell) return false;
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i) {
    const RDFieldDefinition& summary = *definition.GetSummaryField(i);
    const void* bytes = nullptr;
    // A value that cannot be read counts as data, so a failure keeps the line. One filled summary
    // is enough.
    if (cell->GetValue(summary, bytes) || !isEmptyValue(summary.GetValueType(), bytes)) return true;
  }
  return false;
}

bool hasData(const DSGridNode& line, const RDGridObjectDefinition& definition) {
  const DSValueGrid& grid = line.GetGrid();
  if (line.GetAxis() == Axis::Rows)
    return std::ranges::any_of(line.GetCells(), [&](auto& cell) { return hasData(cell.get(), definition); });
  // For a column, each row is asked for its cell at the column's index; a null cell has no data.
  for (uint32_t row = 0; row < grid.GetCount(Axis::Rows); ++row)
    if (hasData(grid.GetNode(Axis::Rows, row).FindCell(line.GetIndex()), definition)) return true;
  return false;
}

// An indented group is named in this row alone, and stays while it has members to name.
bool namesMembers(const DSGridNode& line, const RDGridObjectDefinition& definition) {
  const GridOptions& options = definition.GetStyle().options;
  if (line.GetAxis() != Axis::Rows || !options.indentRowLabels ||
      line.GetLevel() < FirstGroupLevel(definition, Axis::Rows))
    return false;
  const DSValueGrid& grid = line.GetGrid();
  // Members stand before their group, at deeper levels. With levels 1, 2, 2, 1 the last row asks
  // rows 2 and 1, and row 0 ends the search, being level 1 again.
  for (uint32_t i = line.GetIndex(); i > 0; --i) {
    const DSGridNode& member = grid.GetNode(Axis::Rows, i - 1);
    if (member.GetLevel() <= line.GetLevel()) return false;
    if (!options.suppressEmpty.rows || hasData(member, definition)) return true;
  }
  return false;
}

// Whether a line is a total that the design suppresses. The line "Others" of a top N is no total: it has no
// rows but its own.
bool isSuppressedTotal(const DSGridNode& line) {
  return line.GetGroup().IsSuppressed() && !line.isOthers;
}

}  // namespace

bool IsLineHidden(DSGridNode& line) {
  using Visibility = DSGridNode::Visibility;
  if (line.visibility == Visibility::Undecided) {
    const RDGridObjectDefinition& definition = line.GetGrid().GetGridObject().GetDefinition();
    const bool saysNothing = line.hidden || (definition.GetStyle().options.suppressEmpty[line.GetAxis()] &&
                                             !hasData(line, definition));
    // Naming members saves only a line that says nothing, not a spanning one or a suppressed
    // total.
    const bool hidden =
        line.isSpanning || isSuppressedTotal(line) || (saysNothing && !namesMembers(line, definition));
    line.visibility = hidden ? Visibility::Hidden : Visibility::Shown;
  }
  return line.visibility == Visibility::Hidden;
}

void ForgetHiddenLines(DSValueGrid& grid) {
  grid.roomForNames = {};
  for (Axis axis : kAxes)
    for (uint32_t i = 0; i < grid.GetCount(axis); ++i)
      grid.GetNode(axis, i).visibility = DSGridNode::Visibility::Undecided;
}

}  // namespace vr
