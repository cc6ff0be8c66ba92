// The lines and backgrounds of a piece of a grid, how it is drawn, and what lies at a point of it.
#include "engine/grids/object/grid_object.h"
#include "framework/draw/draw_context.h"
#include "output/formatting/grids/formatted_grid.h"
#include "platform/base/enum_size.h"
#include "report/text/line_runs.h"

namespace vr {
namespace {

// Works out where the lines and backgrounds of a grid's piece lie, draws them together with the
// objects, and finds the object at a point. GetLines gathers the lines from bands, borders and
// headings once and keeps them in lines_, so the layout must be finished before the first call.
// DrawContent paints the bands, then the objects of the cells, then each heading, and the lines
// over all of it, leaving out what the clip does not touch. Bands, headings and lines are measured
// from the corner of the piece and are moved by its position plus the offset, whereas objects know
// their own position and take only the offset.
constexpr Size kClipMargin{360, 360};  // for what reaches out of its cell
constexpr Size kRounding{2, 2};        // pixels, by which lines and backgrounds may miss their places

// Indexed by the axis whose bands the line parts: rows have horizontal lines between them, columns
// vertical ones.
constexpr PerAxis<GridLineKind> kBetweenCells{GridLineKind::CellsHorizontal, GridLineKind::CellsVertical};
// The line after the last row and the one after the last column, where no further band follows.
constexpr PerAxis<GridLineKind> kBehindCells{GridLineKind::CellsBottom, GridLineKind::CellsRight};

// The lines around the labels and the cells, in drawing order.
constexpr GridLineKind kBordersOfLabels[] = {GridLineKind::RowLabelsTop, GridLineKind::RowLabelsBottom,
                                             GridLineKind::RowLabelsLeft};
// These are listed with or without row labels. In a grid without columns, listLines keeps only
// RowLabelsRight of them.
constexpr GridLineKind kBorders[] = {
    GridLineKind::RowLabelsRight,    GridLineKind::ColumnLabelsTop,    GridLineKind::ColumnLabelsLeft,
    GridLineKind::ColumnLabelsRight, GridLineKind::ColumnLabelsBottom, GridLineKind::CellsBottom,
    GridLineKind::CellsRight,
};

// The places between which each part of the grid lies.
struct PartEdges {
  GridPlace left, right, top, bottom;
};
// Indexed by GridBand, so the entries must stand in the order of that enum: row labels, column
// labels, cells.
constexpr PartEdges kPartEdges[] = {
    {GridPlace::RowLabelsEdge, GridPlace::BodyLeft, GridPlace::BodyTop, GridPlace::BodyBottom},
    {GridPlace::BodyLeft, GridPlace::BodyRight, GridPlace::ColumnLabelsEdge, GridPlace::BodyTop},
    {GridPlace::BodyLeft, GridPlace::BodyRight, GridPlace::BodyTop, GridPlace::BodyBottom},
};
// Catches a part added to the enum without its edges here, but not a change of order.
static_assert(std::size(kPartEdges) == enumSize<GridBand>());

bool meet(const Rect& a, const Rect& b) {
  return !a.intersected(b).empty();
}

// Added up in 64 bits, because a clip that reaches to the ends of the 32-bit range would overflow
// when widened.
Rect widened(const Rect& clip, Size by) {
  return {toTwips(int64_t(clip.left) - by.cx), toTwips(int64_t(clip.top) - by.cy),
          toTwips(int64_t(clip.right) + by.cx), toTwips(int64_t(clip.bottom) + by.cy)};
}

// Borders, shadows and slanted letters reach out of an object's box.
Rect inkOf(const PFFormattedObject& object) {
  const Rect outer = object.GetOuterRect();
  // A quarter of the height on each side: an object 400 high is taken to reach 100 out of its box.
  const int32_t letters = outer.height() / 4;
  return widened(outer, {letters, letters});
}

}  // namespace

// ---- Lines

// Where the lines at that place lie, from side to side.
PFFormattedGridObject::LineEdges PFFormattedGridObject::edgesAt(GridPlace place) const {
  using enum GridLineKind;
  const Rect body = getBody();
  const Point origin = GetOrigin();
  auto before = [](int32_t edge, int32_t width) {
    return LineEdges{edge - width, edge};
  };
  auto behind = [](int32_t edge, int32_t width) {
    return LineEdges{edge, edge + width};
  };
  // Lines at the origin and at the far ends of the body lie behind their edge, those between
  // labels and cells before it. With lines of 20 and a body from 1000 to 5000, the left one covers
  // 980 to 1000 and the right one 5000 to 5020, so neither takes room from the cells.
  switch (place) {
    case GridPlace::ColumnLabelsEdge: return behind(origin.y, lineWidth(ColumnLabelsTop));
    case GridPlace::RowLabelsEdge: return behind(origin.x, lineWidth(RowLabelsLeft));
    case GridPlace::BodyTop: return before(body.top, lineWidth(ColumnLabelsBottom));
    case GridPlace::BodyLeft: return before(body.left, lineWidth(RowLabelsRight));
    case GridPlace::BodyBottom: return behind(body.bottom, lineWidth(CellsBottom));
    default: return behind(body.right, lineWidth(CellsRight));
  }
}

void PFFormattedGridObject::listBorder(GridLineKind kind, std::vector<GridLine>& lines) const {
  if (!isLineDrawn(kind)) return;
  const PartEdges& part = kPartEdges[size_t(rowOf(kind).band)];
  // The place of the line itself gives its thickness; the two edges below, where it begins and
  // ends, give its length.
  const LineEdges sides = edgesAt(rowOf(kind).place);
  const LineEdges first = edgesAt(isHorizontal(kind) ? part.left : part.top);
  const LineEdges last = edgesAt(isHorizontal(kind) ? part.right : part.bottom);
  GridLine& line = lines.emplace_back(GridLine{.kind = kind});
  along(partedBy(kind), line.rect).begin = sides.begin;
  along(partedBy(kind), line.rect).end = sides.end;
  across(partedBy(kind), line.rect).begin = first.begin;
  // Runs from the outer side of the first crossing line to the outer side of the last, so the
  // corners are closed.
  across(partedBy(kind), line.rect).end = last.end;
  // How far the line runs inside the one it begins at.
  line.start = first.end - first.begin;
}

void PFFormattedGridObject::listLines(std::vector<GridLine>& lines) const {
  if (!showsAnything()) return;
  for (Axis axis : kAxes) {
    if (!isLineDrawn(kBetweenCells[axis])) continue;
    // Each band but the first brings the line before it, so five rows have four lines between
    // them.
    for (size_t i = 1; i < bands_[axis].size(); ++i) {
      GridLine& line = lines.emplace_back(GridLine{kBetweenCells[axis], bands_[axis][i].rect});
      const auto sides = along(axis, line.rect);
      // The end must take the old begin before that moves. A band that begins at 500 with a line
      // of 20 gives 480 to 500.
      sides.end = sides.begin;
      sides.begin -= lineWidth(line.kind);
      line.stop = lineWidth(kBehindCells[other(axis)]);
    }
  }
  if (GetGridObject().GetStyle().showGrid)
    for (auto& heading : headings_) listHeadingLines(*heading, lines);
  if (showsRowLabels_)
    for (GridLineKind kind : kBordersOfLabels) listBorder(kind, lines);
  // Without columns there are no column labels or cells to surround, but the row labels still end
  // at their right line.
  for (GridLineKind kind : kBorders)
    if (!bands_.columns.empty() || kind == GridLineKind::RowLabelsRight) listBorder(kind, lines);

  const Rect body = getBody();
  const int32_t width = lineWidth(GridLineKind::RowLabelsVertical);
  // Each entry of labelColumns_ is where a line ends; the line takes its width from the left of it
  // and runs down the whole body.
  if (isLineDrawn(GridLineKind::RowLabelsVertical))
    for (int32_t x : labelColumns_)
      lines.push_back({GridLineKind::RowLabelsVertical, {x - width, body.top, x, body.bottom}});
}

// ---- Headings

PFFormattedGridObject::HeadingEdges PFFormattedGridObject::edgesOf(const PFGridHeading& heading) const {
  const PartEdges& part =
      kPartEdges[size_t(heading.GetAxis() == Axis::Rows ? GridBand::RowLabels : GridBand::ColumnLabels)];
  const Rect& rect = heading.rect;
  // A heading is at an edge as soon as it reaches into the border there. If the border at the
  // right of the row labels covers 980 to 1000, a heading that ends at 980 counts as well as one
  // that ends at 1000.
  return {rect.left <= edgesAt(part.left).end, rect.top <= edgesAt(part.top).end,
          rect.right >= edgesAt(part.right).begin, rect.bottom >= edgesAt(part.bottom).begin};
}

void PFFormattedGridObject::listHeadingLines(const PFGridHeading& heading,
                                             std::vector<GridLine>& lines) const {
  using enum GridLineKind;
  const bool isRow = heading.GetAxis() == Axis::Rows;
  const bool indented = isRow && GetGridObject().GetStyle().options.indentRowLabels;
  // Indented row labels with an object have no lines of their own.
  if (!isLineDrawn(isRow ? RowLabelsVertical : ColumnLabelsHorizontal) || (indented && heading.object))
    return;
  const HeadingEdges edges = edgesOf(heading);
  const Rect& rect = heading.rect;

  // A heading adds only the lines at its left and top. Those at its right and bottom come from its
  // neighbour or from the border, so none is listed twice.
  if (!edges.left && !indented) {
    const GridLineKind kind = isRow ? RowLabelsVertical : ColumnLabelsVertical;
    // The vertical line of a column heading also crosses the horizontal line above it, unless the
    // heading is at the top edge, where the border is.
    const int32_t above = isRow || edges.top ? 0 : lineWidth(ColumnLabelsHorizontal);
    // Which line it meets at its lower end, needed only for that line's width.
    const GridLineKind below = isRow ? (edges.bottom ? RowLabelsBottom : RowLabelsHorizontal)
                                     : (edges.bottom ? ColumnLabelsBottom : ColumnLabelsHorizontal);
    lines.push_back({kind,
                     {rect.left - lineWidth(kind), rect.top - above, rect.left, rect.bottom},
                     above,
                     lineWidth(below)});
  }
  if (!edges.top) {
    const GridLineKind kind = isRow ? RowLabelsHorizontal : ColumnLabelsHorizontal;
    const int32_t crossing = lineWidth(isRow ? RowLabelsVertical : CellsVertical);
    // Reaches over the crossing lines at both sides, but not beyond the edge of the labels. From
    // 1000 to 2000 with crossing lines of 20, it goes from 980 to 2020.
    const int32_t before = edges.left ? 0 : crossing, behind = edges.right ? 0 : crossing;
    const int32_t stop = edges.right ? lineWidth(isRow ? RowLabelsRight : CellsRight) : 0;
    lines.push_back({kind,
                     {rect.left - before, rect.top - lineWidth(kind), rect.right + behind, rect.top},
                     before,
                     stop});
  }
}

PerAxis<GridLineKind> PFFormattedGridObject::linesBehind(Axis axis, const PFGridBand& band) const {
  PerAxis<GridLineKind> behind = kBehindCells;
  // The band is recognised by its address, so it has to be the element of bands_ itself and not a
  // copy. Across the other axis it runs to the end of the grid, hence the outer line there.
  if (&band != &bands_[axis].back()) behind[axis] = kBetweenCells[axis];
  return behind;
}

PerAxis<GridLineKind> PFFormattedGridObject::linesBehind(const PFGridHeading& heading) const {
  using enum GridLineKind;
  const HeadingEdges edges = edgesOf(heading);
  if (heading.GetAxis() == Axis::Rows)
    return {.rows = edges.bottom ? RowLabelsBottom : RowLabelsHorizontal,
            .columns = edges.right ? RowLabelsRight : RowLabelsVertical};
  return {.rows = edges.bottom ? ColumnLabelsBottom : ColumnLabelsHorizontal,
          .columns = edges.right ? ColumnLabelsRight : ColumnLabelsVertical};
}

// A line may be drawn and yet have no colour. It then keeps its width in the layout but leaves a
// gap that a background has to fill.
bool PFFormattedGridObject::isLineSeen(GridLineKind kind) const {
  return isLineDrawn(kind) && GetGridObject().GetStyle().options.lines.GetLineColour(kind) != kNoColour;
}

Rect PFFormattedGridObject::filledRect(Rect rect, const PerAxis<GridLineKind>& behind) const {
  // Covers the gap of a line that is not seen. A rectangle that ends at 500 before such a line of
  // 20 is filled up to 520; before a visible one it stays at 500.
  for (Axis axis : kAxes)
    if (!isLineSeen(behind[axis])) along(axis, rect).end += lineWidth(behind[axis]);
  return rect;
}

// Reaches up to the lines behind it.
void PFFormattedGridObject::fillBackground(QMDrawContext& context, Rect rect,
                                           const PerAxis<GridLineKind>& behind, Color colour) const {
  Size beyond;
  // The counterpart of filledRect: only lines that are seen count here, so each line's width
  // enters either the rectangle or this size, never both.
  for (Axis axis : kAxes)
    if (isLineSeen(behind[axis])) along(axis, beyond) = lineWidth(behind[axis]);
  fillGridBackground(context, filledRect(rect, behind), beyond, colour);
}

void PFFormattedGridObject::drawHeadingBackground(QMDrawContext& context, const PFGridHeading& heading,
                                                  Point offset) const {
  const bool indented = heading.GetAxis() == Axis::Rows && GetGridObject().GetStyle().options.indentRowLabels;
  const Color colour = heading.node.GetGroup().GetFillColour();
  // Indented labels with an object get no fill of their own, under the same condition by which
  // listHeadingLines gives them no lines.
  if (colour == kNoColour || (indented && heading.object)) return;
  fillBackground(context, heading.rect.moved(offset), linesBehind(heading), colour);
}

// ---- Drawing

const std::vector<GridLine>& PFFormattedGridObject::GetLines() {
  // Later calls return the same list, already without the lines that have no colour.
  if (lines_) return *lines_;
  lines_.emplace().reserve(bands_.rows.size() + bands_.columns.size() + 2 * headings_.size() +
                           std::size(kBordersOfLabels) + std::size(kBorders) + labelColumns_.size());
  listLines(*lines_);
  // Viewers would draw those without a colour white.
  const RDGridLines& looks = GetGridObject().GetStyle().options.lines;
  std::erase_if(*lines_, [&](const GridLine& line) { return looks.GetLineColour(line.kind) == kNoColour; });
  return *lines_;
}

void PFFormattedGridObject::drawBands(QMDrawContext& context, const Rect& clip, Point offset) const {
  auto draw = [&](Axis axis, const PFGridBand& band) {
    const Rect rect = band.rect.moved(offset);
    const Color colour = band.node->GetGroup().GetFillColour();
    if (colour == kNoColour || !meet(rect, clip)) return;
    fillBackground(context, rect, linesBehind(axis, band), colour);
  };
  // Rows come first, so where a coloured row and a coloured column cross, the column's colour is
  // seen.
  for (Axis axis : kAxes)
    for (const PFGridBand& band : bands_[axis]) draw(axis, band);
  if (!GetGridObject().IsCrossTabObject()) return;
  // Bands of level 0 are painted a second time. The first pass lets a coloured column cover the
  // row of the grand total; now that row lies on top again, and where both totals cross, the
  // column's wins.
  for (Axis axis : kAxes)  // The colours of the grand totals lie over those of the groups.
    for (const PFGridBand& band : bands_[axis])
      if (band.node->GetLevel() == 0) draw(axis, band);
}

std::vector<const PFFormattedObject*> PFFormattedGridObject::ListObjectsWithin() const {
  std::vector<const PFFormattedObject*> all;
  for (const auto& heading : headings_)
    if (heading->object) all.push_back(heading->object.get());
  for (const auto& cell : cells_)
    for (const auto& object : cell->objects)
      if (object) all.push_back(object.get());
  return all;
}

void PFFormattedGridObject::DrawContent(QMDrawContext& context, const Rect& clip, Point offset) {
  if (!showsAnything()) return;
  const Rect body = getBody();
  // For rectangles measured within the piece. Objects get only the offset, as they are already
  // placed in the section.
  const Point at = position_ + offset, origin = GetOrigin();
  const Rect around = widened(clip, kClipMargin);
  // Most pieces stand on other sheets.
  if (!meet(Rect{origin.x, origin.y, body.right, body.bottom}.moved(at), around)) return;

  // The next sheet's piece begins right behind the edge of this one.
  const Rect visible = widened(clip, context.DeviceSizeToTwips(kRounding));
  auto drawObject = [&](const PFGridPlace& place, const std::unique_ptr<PFFormattedObject>& object) {
    if (!object) return;
    const Rect room = place.rect.moved(at);
    // An object whose cell is visible is drawn at once. One whose cell is only near the clip is
    // drawn if its borders or letters reach in, and cells farther away are passed over without
    // measuring that.
    if (meet(room, visible) || (meet(room, around) && meet(inkOf(*object).moved(offset), visible)))
      object->Draw(context, clip, offset);
  };
  drawBands(context, visible, at);
  for (auto& cell : cells_)
    for (auto& object : cell->objects) drawObject(*cell, object);
  // The background must come before the object of the same heading, which it would otherwise
  // cover.
  for (auto& heading : headings_) {
    if (meet(heading->rect.moved(at), visible)) drawHeadingBackground(context, *heading, at);
    drawObject(*heading, heading->object);
  }

  const std::vector<GridLine>& lines = GetLines();
  std::vector<GridLine> shown;
  shown.reserve(lines.size());
  // Grown by one on each side, so that a line without thickness still has an area that can meet
  // the clip.
  for (const GridLine& line : lines)
    if (meet(line.rect.inflated(1, 1).moved(at), visible)) shown.push_back(line);
  drawGridLines(context, shown, GetGridObject().GetStyle().options.lines, at);
}

PFFormattedGridObject::Hit PFFormattedGridObject::HitTest(Point point) const {
  auto isHit = [&](const std::unique_ptr<PFFormattedObject>& object) {
    // Tests the box without its borders, unlike the heading above a grid, which goes by the outer
    // rectangle.
    return object && object->GetRect().contains(point);
  };
  if (!GetRect().contains(point)) return {};
  // Headings are asked before cells, in keeping with the drawing order, where they lie on top.
  for (auto& heading : headings_)
    if (isHit(heading->object)) return {Hit::Heading, heading->object.get()};
  for (auto& cell : cells_)
    for (auto& object : cell->objects)
      if (isHit(object)) return {Hit::Cell, object.get()};
  // A point within this rectangle that hits no object here is handed to the next piece, and so on
  // along the chain until one has it or none is left.
  return nextPiece_ ? nextPiece_->HitTest(point) : Hit{};
}

}  // namespace vr
