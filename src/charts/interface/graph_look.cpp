/*
 * Works out what a chart offers from its type code, and passes attributes between GraphLook and
 * the chart engine. The predicates look at kind and subtype alone and never ask the engine, while
 * the members of GraphLook hand it the graph with each call. The templates get and set in the
 * header end in read and write, which see only a bare pointer, so the attribute's declared value
 * type must be the one the engine fills in or expects.
 */
#include "charts/interface/graph_look.h"

#include <algorithm>

namespace vr {

bool HasBars(ChartTypeCode type) {
  constexpr int16_t kThreeDBars = 16;  // All subtypes of ThreeDChart are less.
  // The kind is tested first, since the same subtype number means something else under another
  // kind.
  return type.kind == ChartKind::Bar || (IsThreeD(type) && type.subtype < kThreeDBars);
}

bool HasPoints(ChartTypeCode type) {
  constexpr SpecialChart kScatters[] = {SpecialChart::Scatter, SpecialChart::SecondScatter};
  return HasSizes(type) ||
         (type.kind == ChartKind::Special && std::ranges::count(kScatters, SpecialChart(type.subtype)));
}

bool HasSizes(ChartTypeCode type) {
  constexpr SpecialChart kBubbles[] = {SpecialChart::Bubble, SpecialChart::SecondBubble};
  return type.kind == ChartKind::Special && std::ranges::count(kBubbles, SpecialChart(type.subtype));
}

bool HasSecondDataAxis(ChartTypeCode type) {
  switch (type.kind) {
    case ChartKind::Area:
    case ChartKind::Bar:
    case ChartKind::Line: return type.subtype & 1;  // The "Second" subtypes of these kinds are odd.
    case ChartKind::Special:  // Bubble and radar charts have one, also in their "Second" subtypes.
      return type.subtype == int16_t(SpecialChart::SecondScatter) ||
             type.subtype == int16_t(SpecialChart::SecondStock);
    default: return false;
  }
}

int16_t GraphLook::seriesCount() const {
  // Both counts begin at 0, so a call that fills in nothing gives 0 series; the groups are asked
  // for but dropped.
  int16_t series = 0, groups = 0;
  chartBridge::GetSGCount(graph_, &series, &groups, 0);
  return series;
}

void GraphLook::read(int16_t number, const ChartElement& element, void* value) const {
  // A default element means the whole chart, which the engine reaches through a call of its own.
  // write must choose in the same way, or get would not find what set has stored.
  if (element == ChartElement{})
    chartBridge::GetGraphAttrSI(graph_, kWholeChart, number, value);
  else
    chartBridge::GetGraphAttr(graph_, kChartElements, element.object, element.series, element.group, number,
                              value);
}

void GraphLook::write(int16_t number, const ChartElement& element, const void* value) const {
  if (element == ChartElement{})
    chartBridge::SetGraphAttrSI(graph_, kWholeChart, number, value);
  else
    chartBridge::SetGraphAttr(graph_, kChartElements, element.object, element.series, element.group, number,
                              value);
}

}  // namespace vr
