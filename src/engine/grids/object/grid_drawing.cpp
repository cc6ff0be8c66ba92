#include "engine/grids/object/grid_drawing.h"

#include "engine/grids/object/grid_object.h"
#include "framework/draw/draw_context.h"
#include "framework/options/options_store.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

using enum GridLineKind;

// The lines that one side of a grid meets, by what they part.
struct SideLines {
  GridLineKind amongCells;  // parts its groups
  GridLineKind amongLabels;
  GridLineKind levels;     // parts its levels of labels
  GridLineKind bodyBegin;  // The axis's labels end there, and its cells begin.
  GridLineKind bodyEnd;    // behind its last group
};
constexpr PerAxis<SideLines> kSideLines{
    .rows = {CellsHorizontal, RowLabelsHorizontal, RowLabelsVertical, RowLabelsRight, CellsBottom},
    .columns = {CellsVertical, ColumnLabelsVertical, ColumnLabelsHorizontal, ColumnLabelsBottom, CellsRight},
};

// One side of a grid. Its groups follow each other from the last to the first, unless totals come first.
struct Side {
  Side(const RDGridObject& grid, Axis axis)
      : grid(grid),
        definition(grid.GetDefinition()),
        axis(axis),
        lines(kSideLines[axis]),
        isCrossTab(grid.IsCrossTabObject()),
        totalsFirst(grid.GetStyle().options.totalsFirst[axis]),
        indented(axis == Axis::Rows && grid.GetStyle().options.indentRowLabels),
        dimensions(definition.GetDimensionCount(axis)),
        innerFirst(dimensions ? definition.GetDimensionFirst(axis, dimensions - 1) : 0) {}

  size_t count() const { return definition.GetCount(axis); }
  const RDGridGroup& at(size_t place) const { return *definition.GetAt(axis, place); }
  int32_t widthOf(GridLineKind kind) const { return grid.GetGridLineWidth(kind); }
  // The width of the line that lies behind a row or column that ends there, or behind one of its headings.
  int32_t lineBehind(int32_t end) const {
    const int32_t border = widthOf(lines.bodyEnd);
    const Rect body = grid.GetBodyRect();
    return end == along(axis, body).end - border ? border : widthOf(lines.amongCells);
  }
  // The labels of the innermost dimension share one column while they are indented.
  std::optional<Rect> indentedCell(size_t place) const {
    if (!indented || place < innerFirst) return {};
    Rect cell = at(place).GetRect();
    cell.right = cell.left - widthOf(lines.bodyBegin);
    cell.left = cell.right - at(innerFirst).GetHeaderSize().cx;
    return cell;
  }

  const RDGridObject& grid;
  const RDGridObjectDefinition& definition;
  const Axis axis;
  const SideLines& lines;
  const bool isCrossTab, totalsFirst, indented;
  const size_t dimensions, innerFirst;  // where the last dimension begins
};

// The cell around the total; empty if the total has no room beside the cells.
Rect totalCellOf(const RDGridGroup& group) {
  if (!group.GetTotal()) return {};
  const Size object = group.GetTotal()->GetSize(), cell = group.GetTotalSize();
  if (across(group.GetAxis(), object) <= 0) return {};
  const Point at = group.GetTotal()->GetPosition();
  const Point begin{at.x - (cell.cx - object.cx) / 2, at.y - (cell.cy - object.cy) / 2};
  return {begin.x, begin.y, begin.x + cell.cx, begin.y + cell.cy};
}

// ---- Backgrounds and headings

struct Painter {
  QMDrawContext& context;
  Point offset;
  bool replaced;  // texts and lines have another colour, and backgrounds none
  Color muted = GetNewReportOptions().SuppressedFieldTextColour;

  void fill(const Rect& area, Size linesBeyond, const RDGridGroup& group, bool suppressed) const {
    if (suppressed)
      fillGridBackground(context, area.moved(offset), linesBeyond, muted, true);
    else if (!replaced)
      fillGridBackground(context, area.moved(offset), linesBeyond, group.GetFillColour());
  }
  void draw(RDReportObject& object) const { object.Draw(context, offset, replaced); }
};

void drawBand(const Painter& painter, const Side& side, const RDGridGroup& group) {
  if (!group.takesPartInCells) return;
  const Size beyond = sizeOf(side.axis, side.lineBehind(along(side.axis, group.GetRect()).end),
                             side.widthOf(kSideLines[other(side.axis)].bodyEnd));
  painter.fill(group.GetRect(), beyond, group, group.IsSuppressed());
}

void drawHeading(const Painter& painter, const Side& side, size_t place) {
  const RDGridGroup& group = side.at(place);
  const Axis axis = side.axis;
  const int32_t bodyBegin = side.widthOf(side.lines.bodyBegin), levels = side.widthOf(side.lines.levels);
  const Size room = group.GetHeaderSize();
  const Rect body = group.GetRect();

  Rect total = totalCellOf(group);
  const auto edges = across(axis, total);
  const bool hasTotal = !total.empty() && across(axis, room) > 0;
  if (hasTotal) {
    edges.end = edges.begin + across(axis, room);
    painter.fill(total, sizeOf(axis, side.lineBehind(along(axis, total).end), bodyBegin), group,
                 group.IsSuppressed());
  }
  if (group.GetLabel()) {
    const Rect label = side.indentedCell(place).value_or(group.GetLabelRect());
    const bool touchesBody = across(axis, label).end == across(axis, body).begin - bodyBegin;
    painter.fill(label,
                 sizeOf(axis, side.lineBehind(along(axis, label).end), touchesBody ? bodyBegin : levels),
                 group, group.IsLabelSuppressed());
  }
  if (hasTotal) painter.draw(*group.GetTotal());
  if (group.GetLabel()) painter.draw(*group.GetLabel());
}

// ---- Lines

// The lines of one heading. Each lies before an edge of the cell of the label or of the total.
struct HeadingLines {
  enum Edge { GroupEdge, LevelEdge };  // where the group begins, or its level
  enum Reach { UpTo, Across };         // the line that crosses it at its end

  // `start` and `stop` are the widths of the lines that cross it.
  void add(Edge edge, const Rect& cell, int32_t start, int32_t stop, Reach reach = UpTo) {
    const Axis parted = edge == GroupEdge ? side.axis : other(side.axis);
    const GridLineKind kind = edge == GroupEdge ? side.lines.amongLabels : side.lines.levels;
    GridLine line{kind, cell, start, reach == UpTo ? stop : 0};
    along(parted, line.rect).end = along(parted, cell).begin;
    along(parted, line.rect).begin -= side.widthOf(kind);
    across(parted, line.rect).begin -= start;
    if (reach == Across) across(parted, line.rect).end += stop;
    lines.push_back(line);
  }

  const Side& side;
  std::vector<GridLine>& lines;
};

// Each case lists the edges of the heading that have a line, and the lines that cross it at its two ends. The
// cases follow no common rule. They differ only at the corners, where lines that have a width meet.
void listHeadingLines(const Side& side, size_t place, std::vector<GridLine>& lines) {
  using enum HeadingLines::Edge;
  using enum HeadingLines::Reach;
  const RDGridGroup& group = side.at(place);
  HeadingLines out{side, lines};

  const bool isInner = place > side.innerFirst, isLast = place == side.count() - 1;
  const bool isFirstGroup = place == (side.isCrossTab ? 1 : 0);
  const Rect label = group.GetLabelRect(), total = totalCellOf(group);
  const bool hasLabel = group.GetLabel(), hasTotal = !total.empty() && place >= side.innerFirst;
  const bool totalHasLevel = !side.isCrossTab || place > 0;
  const int32_t groups = side.widthOf(side.lines.amongLabels), levels = side.widthOf(side.lines.levels);
  const int32_t bodyBegin = side.widthOf(side.lines.bodyBegin), bodyEnd = side.widthOf(side.lines.bodyEnd);

  if (side.indented) {
    const bool isFirstShown =
        place < side.innerFirst || (side.totalsFirst ? place == side.innerFirst : isLast);
    const bool isLastShown =
        place < side.innerFirst || (side.totalsFirst ? isLast : place == side.innerFirst);
    const Rect cell = side.indentedCell(place).value_or(label);
    if (place >= side.innerFirst ? side.dimensions > 1 : place > 0)
      out.add(LevelEdge, cell, isFirstShown ? 0 : groups, isLastShown ? bodyEnd : groups);
    if (!isFirstShown) out.add(GroupEdge, cell, 0, bodyBegin);
  } else if (side.axis == Axis::Rows && !side.totalsFirst) {
    if (hasLabel && !isFirstGroup) out.add(LevelEdge, label, 0, groups, isInner ? Across : UpTo);
    if (hasTotal) out.add(GroupEdge, total, totalHasLevel ? levels : 0, bodyBegin);
    if (hasTotal && totalHasLevel) out.add(LevelEdge, total, 0, groups);
  } else if (side.axis == Axis::Rows) {
    if (hasLabel && !isFirstGroup) out.add(LevelEdge, label, isInner ? groups : 0, bodyEnd);
    if (hasLabel && isInner) out.add(GroupEdge, label, 0, isLast ? bodyBegin : levels);
    if (hasTotal && isInner) out.add(GroupEdge, total, levels, bodyBegin);
    if (hasTotal && totalHasLevel) out.add(LevelEdge, total, isInner ? groups : 0, groups, Across);
  } else if (!side.totalsFirst) {
    if (hasLabel && !isFirstGroup)
      out.add(LevelEdge, label, 0, isInner ? groups : bodyEnd, isInner ? Across : UpTo);
    if (hasTotal && totalHasLevel) out.add(LevelEdge, total, 0, groups);
    if (hasTotal) out.add(GroupEdge, total, 0, bodyBegin);
  } else {
    if (hasLabel && !isFirstGroup) out.add(LevelEdge, label, isInner ? groups : 0, bodyEnd);
    if (hasLabel && isInner)
      out.add(GroupEdge, label, isFirstGroup ? 0 : levels, isLast ? bodyBegin : levels,
              isLast ? UpTo : Across);
    if (hasTotal && totalHasLevel) out.add(LevelEdge, total, 0, groups);
    if (hasTotal && isInner) out.add(GroupEdge, total, levels, bodyBegin);
  }
}

// The line between a row or column and the one that is shown before it.
void listSeparator(const Side& side, size_t place, std::vector<GridLine>& lines) {
  const RDGridGroup& group = side.at(place);
  const bool isFirstShown = side.totalsFirst ? place <= side.innerFirst : place == side.count() - 1;
  if (!group.takesPartInCells || !group.GetCellCount() || isFirstShown) return;
  GridLine line{side.lines.amongCells, group.GetRect(), 0,
                side.widthOf(kSideLines[other(side.axis)].bodyEnd)};
  const auto edges = along(side.axis, line.rect);
  edges.end = edges.begin;
  edges.begin -= side.widthOf(line.kind);
  lines.push_back(line);
}

}  // namespace

void drawGridBackgrounds(QMDrawContext& context, const RDGridObject& grid, Point offset,
                         std::optional<Color> colour) {
  const Painter painter{context, offset, colour.has_value()};
  const Side sides[] = {{grid, Axis::Rows}, {grid, Axis::Columns}};
  for (const Side& side : sides)
    for (size_t place = side.count(); place-- > 0;) drawBand(painter, side, side.at(place));
  for (const Side& side : sides)  // Grand totals lie on top of the groups that they cross.
    if (side.isCrossTab && side.count()) drawBand(painter, side, side.at(0));
}

void drawGridHeadings(QMDrawContext& context, const RDGridObject& grid, Point offset,
                      std::optional<Color> colour) {
  const Painter painter{context, offset, colour.has_value()};
  for (Axis axis : kAxes) {
    const Side side(grid, axis);
    for (size_t i = 0; i < side.count(); ++i)
      drawHeading(painter, side, side.totalsFirst ? i : side.count() - 1 - i);
  }
}

void listGroupLines(const RDGridObject& grid, std::vector<GridLine>& lines) {
  for (auto list : {listSeparator, listHeadingLines})
    for (Axis axis : kAxes) {
      const Side side(grid, axis);
      for (size_t place = 0; place < side.count(); ++place) list(side, place, lines);
    }
}

void drawLabelEdgeMarker(QMDrawContext& context, const RDGridGroup& group, Point offset, bool farSide) {
  constexpr int32_t kGap = 3;  // twips
  if (!group.GetLabel()) return;
  const Axis axis = group.GetAxis();
  const Rect cell = group.GetLabelRect().moved(offset);
  const auto edges = across(axis, cell), ends = along(axis, cell);
  const int32_t at = farSide ? edges.end : edges.begin;
  context.MoveTo(pointOf(axis, ends.begin + kGap, at));
  context.LineTo(pointOf(axis, ends.end, at));
}

}  // namespace vr
