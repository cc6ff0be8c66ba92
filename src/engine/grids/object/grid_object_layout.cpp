// Where the rows, columns and headings of a grid stand.
//
// The innermost group is the last of its side. Its label lies next to the cells, those of the outer groups
// follow away from them, and each spans all that its group contains. The total of a group takes the room of
// the labels inside it:
//
//   | France | Paris |
//   |        | Lyon  |
//   |        | Total |
//   |      Total     |
#include "engine/grids/object/grid_object.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr int32_t kTotalLabelWidth = 1440;  // twips

// The lines beside the rows, or the columns, of a side.
struct SideLines {
  GridLineKind between, betweenLevels;
  GridLineKind outerEdge, innerEdge;  // of the labels' band
  GridLineKind end;                   // after the last one
};
constexpr PerAxis<SideLines> kSideLines{
    {GridLineKind::CellsHorizontal, GridLineKind::RowLabelsVertical, GridLineKind::RowLabelsLeft,
     GridLineKind::ColumnLabelsLeft, GridLineKind::CellsBottom},
    {GridLineKind::CellsVertical, GridLineKind::ColumnLabelsHorizontal, GridLineKind::ColumnLabelsTop,
     GridLineKind::ColumnLabelsBottom, GridLineKind::CellsRight},
};

int32_t lengthAlong(const RDGridGroup& group) {
  const Rect rect = group.GetRect();
  return along(group.GetAxis(), rect).length();
}

// How far the borders of its objects reach out of them: half of it lies on each side of every object.
int32_t spacingNeeded(const RDGridGroup& group) {
  int32_t before = 0, after = 0;
  const auto count = [&](const RDReportObject* object) {
    if (!object) return;
    const Rect content = object->GetContentRect(), full = object->GetFullRect();
    before = std::max(before, along(group.GetAxis(), content).begin - along(group.GetAxis(), full).begin);
    after = std::max(after, along(group.GetAxis(), full).end - along(group.GetAxis(), content).end);
  };
  count(group.GetLabel());
  count(group.GetTotal());
  for (size_t i = 0; i < group.GetCellCount(); ++i)
    for (size_t k = 0; k < group.GetCellAt(i)->GetObjectCount(); ++k)
      count(group.GetCellAt(i)->GetObjectAt(k));
  return (before + after) / 2;
}

// Along the axis the heading of a total is as long as its row or column.
void setHeader(RDGridGroup& group, int32_t length) {
  group.SetHeaderSize(sizeOf(group.GetAxis(), lengthAlong(group), length));
}

void setTotal(RDGridGroup& group, int32_t length) {
  if (!group.GetTotal()) return;
  Size total = group.GetTotalSize();
  across(group.GetAxis(), total) = length;
  group.SetTotalSize(total);
}

// Keeps the object, but gives it no room.
void collapseTotal(RDGridGroup& group) {
  if (!group.GetTotal()) return;
  if (group.IsRow())
    group.GetTotal()->SetWidth(0);
  else
    group.GetTotal()->SetHeight(0);
}

int32_t labelLength(const RDGridGroup& group) {
  const Size label = group.GetLabelSize();
  return across(group.GetAxis(), label);
}

}  // namespace

void RDGridObject::Layout() {
  const RDGridObjectDefinition& definition = *definition_;
  if (!definition.GetCount(Axis::Rows) || !definition.GetCount(Axis::Columns)) return;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetCount(axis); ++i) {
      RDGridGroup& group = *definition.GetAt(axis, i);
      group.SetObjectSpacing(axis, spacingNeeded(group));
    }
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetCount(axis); ++i) definition.GetAt(axis, i)->ComputeSize();

  Size size;
  for (Axis axis : kAxes) {
    const SideLines& lines = kSideLines[axis];
    const Rect row = definition.GetLast(axis)->GetRect();
    across(axis, bands_) =
        layOutHeadings(axis) + GetGridLineWidth(lines.outerEdge) + GetGridLineWidth(lines.innerEdge);
    across(axis, size) =
        across(axis, bands_) + across(axis, row).length() + GetGridLineWidth(kSideLines[other(axis)].end);
  }
  RDReportObject::SetSize(size);
  PositionRowsAndColumns();
}

int32_t RDGridObject::layOutHeadings(Axis axis) {
  if (!definition_->GetDimensionCount(Axis::Rows) || !definition_->GetDimensionCount(Axis::Columns)) return 0;
  return axis == Axis::Rows && GetStyle().options.indentRowLabels ? layOutIndented() : layOutSideBySide(axis);
}

int32_t RDGridObject::layOutSideBySide(Axis axis) {
  const RDGridObjectDefinition& definition = *definition_;
  const int32_t between = GetGridLineWidth(kSideLines[axis].between);
  const int32_t betweenLevels = GetGridLineWidth(kSideLines[axis].betweenLevels);
  const size_t count = definition.GetCount(axis);
  // There are lines only between the groups of the last dimension, which has the cells.
  size_t gaps = definition.GetDimensionSize(axis, definition.GetDimensionCount(axis) - 1) - 1;
  int32_t extent = 0, labels = 0, total = 0;
  for (size_t i = count; i-- > 0;) {
    RDGridGroup& group = *definition.GetAt(axis, i);
    const bool hasTotal = group.HasTotalAt(i);
    extent += lengthAlong(group);
    group.SetHeaderExtent(extent);
    if (gaps) {
      extent += between;
      --gaps;
    }
    if (!hasTotal) {
      total = 0;
      collapseTotal(group);
      setHeader(group, labels);
    } else if (count > 1) {
      setTotal(group, total);
      setHeader(group, labels);
    }
    labels += labelLength(group);
    total += labelLength(group) + (hasTotal ? betweenLevels : 0);
    const bool isGrandTotal = IsCrossTabObject() && i == 0;
    if (i + 1 < count && !isGrandTotal) labels += betweenLevels;
  }
  if (labels) return labels;
  RDGridGroup& first = *definition.GetAt(axis, 0);  // There are no groups: its total stands alone.
  const Size alone = first.GetTotalSize();
  labels = across(axis, alone);
  setHeader(first, labels);
  return labels;
}

int32_t RDGridObject::layOutIndented() {
  const RDGridObjectDefinition& definition = *definition_;
  RDGridStyle& style = GetStyle();
  const size_t count = definition.GetCount(Axis::Rows);
  const size_t first = definition.GetDimensionFirst(Axis::Rows, definition.GetDimensionCount(Axis::Rows) - 1);
  const auto indentOf = [&](size_t i) {
    return int32_t(i - first) * style.options.rowLabelIndent;
  };

  int32_t labels = 0, height = 0;
  for (size_t i = first; i < count; ++i) {
    RDGridGroup& row = *definition.GetAt(Axis::Rows, i);
    int32_t width = labelLength(row);
    if (!width) {  // the grand total
      if (style.GetTotalLabelWidth() < 1) style.SetTotalLabelWidth(kTotalLabelWidth);
      width = style.GetTotalLabelWidth() + 2 * (row.GetCellMargins().cx + row.GetObjectSpacing().cx);
      setTotal(row, width);
    }
    labels = std::max(labels, indentOf(i) + width);
  }
  for (size_t i = first; i < count; ++i) {
    RDGridGroup& row = *definition.GetAt(Axis::Rows, i);
    row.SetHeaderExtent(lengthAlong(row));
    setHeader(row, labels - indentOf(i));
    if (!IsCrossTabObject() || i > 0) collapseTotal(row);
    height += lengthAlong(row) + (i > first ? GetGridLineWidth(GridLineKind::CellsHorizontal) : 0);
  }
  for (size_t i = first; i-- > 0;) {  // Other dimensions have a column of labels for each level.
    RDGridGroup& row = *definition.GetAt(Axis::Rows, i);
    labels += labelLength(row) + GetGridLineWidth(GridLineKind::RowLabelsVertical);
    setHeader(row, labels);
    row.SetHeaderExtent(height);
    collapseTotal(row);
  }
  return labels;
}

void RDGridObject::followPosition() const {
  if (GetPosition() != placed_) PositionRowsAndColumns();
}

void RDGridObject::PositionRowsAndColumns() const {
  const RDGridObjectDefinition& definition = *definition_;
  const GridOptions& options = GetStyle().options;
  placed_ = GetPosition();
  const Point cells = placed_ + GetOrigin();
  for (Axis axis : kAxes) {
    const int32_t headingsEnd = across(axis, cells) - GetGridLineWidth(kSideLines[axis].innerEdge);
    const int32_t between = GetGridLineWidth(kSideLines[axis].between);
    const size_t count = definition.GetCount(axis);
    int32_t at = along(axis, cells);
    for (size_t n = 0; n < count; ++n) {
      const size_t i = options.totalsFirst[axis] ? n : count - 1 - n;
      RDGridGroup& group = *definition.GetAt(axis, i);
      group.SetPosition(axis, at);
      group.SetPosition(other(axis), across(axis, cells));
      // A label that spans what its group contains begins with the first of it.
      const bool isIndented = axis == Axis::Rows && options.indentRowLabels &&
                              definition.GetDimensionOf(axis, i) + 1 == definition.GetDimensionCount(axis);
      const bool beginsHere = options.totalsFirst[axis] || isIndented;
      group.PositionObjects(pointOf(axis, beginsHere ? at : along(axis, cells), headingsEnd));
      if (const int32_t length = lengthAlong(group)) at += length + between;
    }
  }
}

void RDGridObject::SetRect(const Rect& rect) {
  SetPosition(rect.topLeft());
  if (inFormatEvent()) return;  // Only the place can change there: the size is the design's.
  Layout();
}

bool RDGridObject::UnifyCellSizes() {
  bool unified = false;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition_->GetCount(axis); ++i) {
      RDGridGroup& group = *definition_->GetAt(axis, i);
      const RDGridCell* largest = group.GetLargestCell();
      if (!largest) continue;
      const RDGridCell::Place objects = largest->GetObjectMatrix();
      const size_t lines = axis == Axis::Rows ? objects.row : objects.column;
      // A cell counts its objects row by row.
      const size_t step = axis == Axis::Rows ? objects.column : 1;
      for (size_t line = 0; line < lines; ++line) {
        const RDReportObject& object = *largest->GetObjectAt(line * step);
        group.ResizeObject(object, object.GetContentRect());
      }
      unified = true;
    }
  if (unified) Layout();
  return unified;
}

}  // namespace vr
