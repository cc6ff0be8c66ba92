// Entries that draw graphs and find what stands at a point. VR_CHART_ENGINE_ENTRIES says what the parameters
// without a name are.
#include <algorithm>
#include <cmath>

#include "platform/base/units.h"
#include "plugins/chart/qztsdk80/drawing.h"
#include "plugins/chart/qztsdk80/exports.h"
#include "plugins/chart/qztsdk80/layout.h"

namespace vr {

// Callers get it from AllocDrawEnvPtr and give it back to FreeDrawEnvPtr. Layout needs a
// destination that is not empty; a context is needed only to draw.
struct ChartDrawing {  // where a graph is drawn
  ChartPort port;
  Rect destination;
};

namespace {

using chartEngine::Layout;

// A double, so that the pixel sizes below are not divided as integers.
constexpr double kPointsPerInch = 72;

CDC* contextOf(const ChartDrawing& drawing) {
  return drawing.port.context ? CDC::from(drawing.port.context) : nullptr;
}

// The size in twips goes first if both sides are given: 1440 by 720 twips are 72 by 36 points.
// Otherwise the destination's pixels are converted with the resolution of the context, or of a 96
// dpi screen without one: 192 pixels are then 144 points.
PointF sizeInPoints(const ChartDrawing& drawing) {
  constexpr int kScreen = 96;
  const Size twips = drawing.port.twips;
  if (twips.cx > 0 && twips.cy > 0)
    return {double(twips.cx) / kTwipsPerPoint, double(twips.cy) / kTwipsPerPoint};
  const CDC* dc = contextOf(drawing);
  return {drawing.destination.width() * kPointsPerInch / (dc ? dc->GetDeviceCaps(LOGPIXELSX) : kScreen),
          drawing.destination.height() * kPointsPerInch / (dc ? dc->GetDeviceCaps(LOGPIXELSY) : kScreen)};
}

// The common part of drawing and dry run. It replaces the graph's layout, which ends the life of
// elements found in the old one, and writes the plot frame back as an attribute.
ChartStatus layOut(ChartDrawing* drawing, ChartGraph* graph) {
  if (!drawing || !graph || drawing->destination.empty()) return kChartFailed;
  return attempt([&] {
    const PointF size = sizeInPoints(*drawing);
    graph->layout = chartEngine::layOut(*graph, size.x, size.y);
    const Layout& layout = *graph->layout;
    // The frame is stored as a share of the whole chart: a left edge at 36 of 144 points is a
    // quarter of kVirtualExtent. So it does not depend on the size of the destination.
    auto virtualUnits = [](double points, double all) {
      return int16_t(std::lround(points / all * kVirtualExtent));
    };
    graph->set(
        chartAttribute::PlotFrame,
        {virtualUnits(layout.frame.left, layout.width), virtualUnits(layout.frame.top, layout.height),
         virtualUnits(layout.frame.right, layout.width), virtualUnits(layout.frame.bottom, layout.height)});
  });
}

// The element found lies inside the layout's shape and is not copied, so the caller must not free
// it.
int16_t find(const chartEngine::Shape* shape, const ChartElement** found) {
  *found = shape ? &shape->element : nullptr;
  return shape != nullptr;
}

}  // namespace

// ---- Drawing

ChartDrawing* AllocDrawEnvPtr(int32_t, int32_t) {
  return answer<ChartDrawing*>(nullptr, [] { return new ChartDrawing; });
}
ChartStatus FreeDrawEnvPtr(ChartDrawing* drawing) {
  delete drawing;
  return kChartDone;
}
ChartStatus DESetDestRect(ChartDrawing* drawing, const Rect* destination) {
  if (!drawing) return kChartFailed;
  drawing->destination = *destination;
  return kChartDone;
}
// Without a drawing the rectangle is set to an empty one, so the caller does not read an old
// value.
ChartStatus DEGetDestRect(ChartDrawing* drawing, Rect* destination) {
  *destination = drawing ? drawing->destination : Rect{};
  return drawing ? kChartDone : kChartFailed;
}
ChartStatus DEGetVirtRect(ChartDrawing*, Rect* rect) {
  *rect = {0, 0, kVirtualExtent, kVirtualExtent};
  return kChartDone;
}
ChartStatus DESetPortInfo(ChartDrawing* drawing, const ChartPort* port, ChartPortMode) {
  if (!drawing) return kChartFailed;
  drawing->port = port ? *port : ChartPort{};
  return kChartDone;
}
// Beginning and ending only check the pointer, since DrawTheGraph does the whole work in one call.
ChartStatus DrawBegin(ChartDrawing* drawing) {
  return drawing ? kChartDone : kChartFailed;
}
ChartStatus DrawEnd(ChartDrawing* drawing) {
  return drawing ? kChartDone : kChartFailed;
}
ChartStatus DrawTheGraph(ChartDrawing* drawing, ChartGraph* graph, int32_t, int32_t, int32_t) {
  // This test works because kChartDone is zero. The layout is made before the context is looked
  // at, so it is there for FindDetNode even if drawing then fails for want of a context.
  if (const ChartStatus failed = layOut(drawing, graph)) return failed;
  CDC* dc = contextOf(*drawing);
  if (!dc) return kChartFailed;
  return attempt([&] { chartEngine::drawLayout(*graph->layout, *dc, drawing->destination); });
}
// Leaves the graph with a layout and plot frame, as drawing does, but puts nothing on the context.
ChartStatus DryRunTheGraph(ChartDrawing* drawing, ChartGraph* graph, int32_t, int32_t, int32_t) {
  return layOut(drawing, graph);
}

// Each drawing lays out everything anew, so these have nothing left to do but to name the legend's place.
ChartStatus RecalcLegend(ChartDrawing* drawing, ChartGraph* graph) {
  return drawing && graph ? kChartDone : kChartFailed;
}
ChartStatus FixupAxisTitleLocation(ChartDrawing* drawing, ChartGraph* graph, ChartObject, const char*) {
  return drawing && graph ? kChartDone : kChartFailed;
}
// A legend value other than left or bottom means right.
ChartStatus PlaceDefaultElements(ChartDrawing* drawing, ChartGraph* graph, int32_t, int32_t legend) {
  if (!drawing || !graph) return kChartFailed;
  const int16_t place = legend == kDefaultLegendLeft     ? kLegendLeft
                        : legend == kDefaultLegendBottom ? kLegendBottom
                                                         : kLegendRight;
  return attempt([&] { graph->set(chartAttribute::LegendPlace, place); });
}

// ---- What stands where

void dvPoint(ChartDrawing* drawing, Point* point) {
  if (!drawing || drawing->destination.empty()) return;
  const Rect& to = drawing->destination;
  // Half a unit more is the middle of a pixel.
  auto virtualUnits = [](double at, double from, double size) {
    // Points far outside the chart stay outside, and small enough for an integer.
    return int32_t(std::clamp((at + .5 - from) / size, -1., 2.) * kVirtualExtent);
  };
  *point = {virtualUnits(point->x, to.left, to.width()), virtualUnits(point->y, to.top, to.height())};
}
int16_t FindDetNode(ChartGraph* graph, const Point* point, const ChartElement** found) {
  *found = nullptr;
  if (!graph || !graph->layout) return 0;
  return answer<int16_t>(0, [&] {
    const Layout& layout = *graph->layout;
    // Virtual units go back to the layout's points here, with the size the graph was last laid out
    // at.
    return find(
        layout.find(PointF{point->x * layout.width, point->y * layout.height} * (1. / kVirtualExtent)),
        found);
  });
}
// Looks up a known element instead of a place. Like FindDetNode it answers 0 and a null element
// while the graph has no layout.
int16_t GetDetNode(ChartGraph* graph, ChartObject object, int16_t series, int16_t group, int16_t,
                   const ChartElement** found) {
  *found = nullptr;
  return graph && graph->layout ? find(graph->layout->find(ChartElement{object, series, group}), found)
                                : int16_t(0);
}
// An element stays good until the graph is laid out again, so there is nothing to lock.
const ChartElement* LockDetNodeRef(const ChartElement* element) {
  return element;
}
int16_t UnlockDetNodeRef(const ChartElement*) {
  return 0;
}

}  // namespace vr
