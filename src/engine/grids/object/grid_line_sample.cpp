// The sample is a small grid: two levels of row labels beside three rows, and two of column labels above
// three columns. The last row and the last column are the grand totals.
#include "engine/grids/object/grid_lines.h"
#include "framework/draw/draw_context.h"
#include "framework/draw/grid_rect_tracker.h"

namespace vr {
namespace {

using enum GridLineKind;

constexpr Point kSamplePlace{600, 300};  // twips, in its rectangle
constexpr Color kUndrawnLine = rgb(0xE6, 0xE6, 0xE6), kHatchColour = rgb(255, 255, 255);
constexpr Size kTolerance{5, 5};  // pixels

// A line is listed as the edge it marks, a segment without thickness; placeOf adds the width. The
// four kinds that exist only for grand totals have no entry, so the sample neither draws nor finds
// them. Ordinary kinds with isTotal stand in their place.
struct SampleLine {
  GridLineKind kind;
  Point from, to;                          // twips, from kSamplePlace
  std::optional<GridLineKind> start, end;  // It begins behind the one, and reaches across the other.
  bool isTotal = false;
};

// The lines of the sample, in the order in which they are drawn.
constexpr SampleLine kSampleLines[] = {
    {CellsHorizontal, {1500, 1500}, {5500, 1500}, RowLabelsRight},
    {CellsHorizontal, {1500, 2000}, {5500, 2000}, RowLabelsRight},
    {CellsHorizontal, {1500, 2500}, {5500, 2500}, RowLabelsRight, {}, true},
    {CellsVertical, {2500, 1000}, {2500, 3000}, ColumnLabelsBottom},
    {CellsVertical, {3500, 1000}, {3500, 3000}, ColumnLabelsBottom},
    {CellsVertical, {4500, 1000}, {4500, 3000}, ColumnLabelsBottom, {}, true},
    {RowLabelsVertical, {750, 1000}, {750, 2500}, ColumnLabelsBottom},
    {RowLabelsHorizontal, {750, 2500}, {1500, 2500}, RowLabelsLeft, {}, true},
    {RowLabelsHorizontal, {750, 1500}, {1500, 1500}, RowLabelsVertical},
    {RowLabelsHorizontal, {750, 2000}, {1500, 2000}, RowLabelsVertical},
    {RowLabelsTop, {0, 1000}, {1500, 1000}, RowLabelsLeft},
    {RowLabelsBottom, {0, 3000}, {1500, 3000}, RowLabelsLeft},
    {RowLabelsLeft, {0, 1000}, {0, 3000}, {}, RowLabelsBottom},
    {RowLabelsRight, {1500, 1000}, {1500, 3000}, RowLabelsTop, RowLabelsBottom},
    {ColumnLabelsVertical, {4500, 500}, {4500, 1000}, ColumnLabelsHorizontal, {}, true},
    {ColumnLabelsVertical, {2500, 500}, {2500, 1000}, ColumnLabelsHorizontal},
    {ColumnLabelsVertical, {3500, 500}, {3500, 1000}, ColumnLabelsHorizontal},
    {ColumnLabelsHorizontal, {1500, 500}, {4500, 500}, ColumnLabelsLeft, ColumnLabelsVertical},
    {ColumnLabelsTop, {1500, 0}, {5500, 0}, ColumnLabelsLeft},
    {ColumnLabelsLeft, {1500, 0}, {1500, 1000}},
    {ColumnLabelsRight, {5500, 0}, {5500, 1000}},
    {ColumnLabelsBottom, {1500, 1000}, {5500, 1000}, {}, ColumnLabelsRight},
    {CellsBottom, {1500, 3000}, {5500, 3000}},
    {CellsRight, {5500, 1000}, {5500, 3000}, CellsBottom},
};

// A kind that is switched off still shows beside the grand total if the sample asks for that. The
// choice is made separately for cells and labels, and for each direction.
bool isDrawn(const RDGridLines& looks, const GridLineSample& sample, const SampleLine& line) {
  const auto& totalOnly =
      rowOf(line.kind).band == GridBand::Cells ? sample.totalOnlyInCells : sample.totalOnlyInLabels;
  return looks.IsLineDrawn(line.kind) || (line.isTotal && totalOnly[partedBy(line.kind)]);
}

// The line's place in twips. It grows away from its edge.
Rect placeOf(const QMDrawContext& context, const RDGridLines& looks, const GridLineSample& sample,
             const SampleLine& line) {
  const Axis parted = partedBy(line.kind), way = other(parted);
  const Size pixel = context.DeviceSizeToTwips({1, 1});
  // A crossing line without width still takes one pixel, since it is drawn with a pen. Without a
  // crossing line nothing is added.
  auto roomOf = [&](std::optional<GridLineKind> crossing) {
    return crossing ? std::max(looks.GetStoredWidth(*crossing), along(way, pixel)) : 0;
  };
  const Point origin = {sample.rect.left + kSamplePlace.x, sample.rect.top + kSamplePlace.y};
  Rect r = Rect{line.from.x, line.from.y, line.to.x, line.to.y}.moved(origin);
  // The labels of the grand total span both levels.
  const bool inLabels = rowOf(line.kind).band != GridBand::Cells;
  // The total's row line, listed from x = 750, then starts at 0, and its column line, listed from
  // y = 500, also at 0. Without a grand total both keep their listed beginning, like the lines of
  // other groups.
  if (line.isTotal && inLabels && !looks.withoutGrandTotal) along(way, r).begin = along(way, origin);
  along(parted, r).end += looks.GetStoredWidth(line.kind);
  // Crossing lines grow right or down from their edges, so their room is added at both ends. If
  // RowLabelsRight is 40 twips wide, it fills 1500 to 1540, and a CellsHorizontal line listed from
  // 1500 begins at 1540.
  along(way, r).begin += roomOf(line.start);
  along(way, r).end += roomOf(line.end);
  return r;
}

}  // namespace

void drawGridLineSample(QMDrawContext& context, const RDGridLines& looks, const GridLineSample& sample) {
  // Lines that are switched off stay visible as pale dots, so these looks need a style and a
  // colour for each kind in the table. Setting a kind twice does no harm.
  RDGridLines undrawn;
  for (const SampleLine& line : kSampleLines) {
    undrawn.SetLineStyle(line.kind, vrLSDotLine);
    undrawn.SetLineColour(line.kind, kUndrawnLine);
  }
  auto draw = [&](const SampleLine& line) {
    GridLine one{line.kind, placeOf(context, looks, sample, line)};
    const bool drawn = isDrawn(looks, sample, line);
    const auto sides = along(partedBy(line.kind), one.rect);
    // drawGridLines fills a line that has width and uses the pen's style only for one without.
    // Taking the width away is what makes the dots appear. The change goes into one.rect, so the
    // frame of a selected line fits the thin line too.
    if (!drawn) sides.end = sides.begin;
    drawGridLines(context, {&one, 1}, drawn ? looks : undrawn, {});
    return one.rect;
  };
  for (const SampleLine& line : kSampleLines) draw(line);
  // A second pass, because lines drawn later would cover the selected ones. A kind can have
  // several lines, and each gets its own frame: three for CellsHorizontal.
  for (const SampleLine& line : kSampleLines)
    if (line.kind == sample.selected)
      GridRectTracker(context.TwipsRectToDevice(draw(line), /*deviceTransform=*/true),
                      CRectTracker::hatchedBorder | CRectTracker::resizeOutside, {}, kHatchColour)
          .Draw(*context.GetDC());
}

// Does not ask whether a line is drawn, so one that is switched off can be found as well. Returns
// nothing if no line is near the point.
std::optional<GridLineKind> findGridLineAt(const QMDrawContext& context, const RDGridLines& looks,
                                           const GridLineSample& sample, Point at) {
  const Size tolerance = context.DeviceSizeToTwips(kTolerance);
  auto holds = [&](const SampleLine& line) {
    Rect r = placeOf(context, looks, sample, line);
    const Axis parted = partedBy(line.kind);
    const auto sides = along(parted, r);
    // Thin lines are hard to hit, so they are widened to both sides. With 15 twips to a pixel the
    // tolerance is 75, and a line at 1500 without width then reaches from 1425 to 1576. The end is
    // set first because it is reckoned from the beginning before that moves. Wider lines keep
    // their own area.
    if (const int32_t beside = along(parted, tolerance); sides.length() <= beside) {
      sides.end = sides.begin + beside + 1;
      sides.begin -= beside;
    }
    return r.contains(at);
  };
  // Widened lines overlap near crossings, and the table's order is that of drawing, so the lowest
  // number decides. Where RowLabelsRight and CellsHorizontal both hold the point, RowLabelsRight
  // wins.
  std::optional<GridLineKind> found;  // the first by number
  for (const SampleLine& line : kSampleLines)
    if ((!found || line.kind < *found) && holds(line)) found = line.kind;
  return found;
}

}  // namespace vr
