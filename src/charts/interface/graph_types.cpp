// The types that reports know, and those of the engine.
#include <algorithm>

#include "charts/interface/graph_look.h"

namespace vr {
namespace {

namespace attribute = chartAttribute;

enum GraphVariant : int16_t { Plain, Deep, FourValues, Marked };

template <class Subtype>
constexpr GraphType row(ChartType type, ChartSubtype subtype, ChartKind kind, Subtype engineSubtype,
                        GraphVariant variant = Plain) {
  return {{type, subtype}, {kind, int16_t(engineSubtype)}, variant};
}

constexpr GraphType kGraphTypes[] = {
    row(ChartType::Bar, ChartSubtype::Bars, ChartKind::Bar, BarChart::SideBySide),
    row(ChartType::Bar, ChartSubtype::StackedBars, ChartKind::Bar, BarChart::Stacked),
    row(ChartType::Bar, ChartSubtype::PercentBars, ChartKind::Bar, BarChart::Percent),
    row(ChartType::Bar, ChartSubtype::DeepBars, ChartKind::Bar, BarChart::SideBySide, Deep),
    row(ChartType::Bar, ChartSubtype::DeepStackedBars, ChartKind::Bar, BarChart::Stacked, Deep),
    row(ChartType::Bar, ChartSubtype::DeepPercentBars, ChartKind::Bar, BarChart::Percent, Deep),
    row(ChartType::Line, ChartSubtype::Lines, ChartKind::Line, LineChart::Regular),
    row(ChartType::Line, ChartSubtype::StackedLines, ChartKind::Line, LineChart::Stacked),
    row(ChartType::Line, ChartSubtype::PercentLines, ChartKind::Line, LineChart::Percent),
    row(ChartType::Line, ChartSubtype::MarkedLines, ChartKind::Line, LineChart::Regular, Marked),
    row(ChartType::Line, ChartSubtype::MarkedStackedLines, ChartKind::Line, LineChart::Stacked, Marked),
    row(ChartType::Line, ChartSubtype::MarkedPercentLines, ChartKind::Line, LineChart::Percent, Marked),
    row(ChartType::Area, ChartSubtype::StackedAreas, ChartKind::Area, AreaChart::Stacked),
    row(ChartType::Area, ChartSubtype::PercentAreas, ChartKind::Area, AreaChart::Percent),
    row(ChartType::Area, ChartSubtype::DeepStackedAreas, ChartKind::Area, AreaChart::Stacked, Deep),
    row(ChartType::Area, ChartSubtype::DeepPercentAreas, ChartKind::Area, AreaChart::Percent, Deep),
    row(ChartType::Pie, ChartSubtype::Pie, ChartKind::Pie, PieChart::Pie),
    row(ChartType::Pie, ChartSubtype::DeepPie, ChartKind::Pie, PieChart::Pie, Deep),
    row(ChartType::Pie, ChartSubtype::Pies, ChartKind::Pie, PieChart::Pies),
    row(ChartType::Pie, ChartSubtype::ProportionalPies, ChartKind::Pie, PieChart::ProportionalPies),
    row(ChartType::Doughnut, ChartSubtype::Doughnut, ChartKind::Pie, PieChart::Doughnut),
    row(ChartType::Doughnut, ChartSubtype::Doughnuts, ChartKind::Pie, PieChart::Doughnuts),
    row(ChartType::Doughnut, ChartSubtype::ProportionalDoughnuts, ChartKind::Pie,
        PieChart::ProportionalDoughnuts),
    row(ChartType::Riser, ChartSubtype::Risers, ChartKind::ThreeD, ThreeDChart::Bars),
    row(ChartType::Riser, ChartSubtype::Pyramids, ChartKind::ThreeD, ThreeDChart::Pyramids),
    row(ChartType::Riser, ChartSubtype::Octagons, ChartKind::ThreeD, ThreeDChart::Octagons),
    row(ChartType::Riser, ChartSubtype::CutCorners, ChartKind::ThreeD, ThreeDChart::CutCorners),
    row(ChartType::Surface, ChartSubtype::Surface, ChartKind::ThreeD, ThreeDChart::Surface),
    row(ChartType::Surface, ChartSubtype::SurfaceWithSides, ChartKind::ThreeD, ThreeDChart::SurfaceWithSides),
    row(ChartType::Surface, ChartSubtype::HoneycombSurface, ChartKind::ThreeD, ThreeDChart::Honeycomb),
    row(ChartType::Scatter, ChartSubtype::Scatter, ChartKind::Special, SpecialChart::Scatter),
    row(ChartType::Radar, ChartSubtype::Radar, ChartKind::Special, SpecialChart::Radar),
    row(ChartType::Radar, ChartSubtype::StackedRadar, ChartKind::Special, SpecialChart::StackedRadar),
    row(ChartType::Bubble, ChartSubtype::Bubbles, ChartKind::Special, SpecialChart::Bubble),
    row(ChartType::Stock, ChartSubtype::HighLow, ChartKind::Special, SpecialChart::Stock),
    row(ChartType::Stock, ChartSubtype::HighLowOpenClose, ChartKind::Special, SpecialChart::Stock,
        FourValues),
};

// Types of the engine that are none of those. They are of the style's type, but of no subtype.
struct OtherGraphType {
  ChartKind kind;
  int16_t first, last;  // subtypes
  ChartTypes types;
};
constexpr OtherGraphType kOtherGraphTypes[] = {
    {ChartKind::ThreeD, 0, INT16_MAX, {ChartType::Riser}},
    {ChartKind::Area, 0, INT16_MAX, {ChartType::Area}},
    {ChartKind::Bar, 0, INT16_MAX, {ChartType::Bar}},
    {ChartKind::Line, 0, INT16_MAX, {ChartType::Line}},
    {ChartKind::Pie,
     int16_t(PieChart::OtherDoughnuts),
     int16_t(PieChart::OtherDoughnuts),
     {ChartType::Doughnut, ChartSubtype::ProportionalDoughnuts}},
    {ChartKind::Special,
     int16_t(SpecialChart::SecondScatter),
     int16_t(SpecialChart::SecondScatter),
     {ChartType::Scatter}},
    {ChartKind::Special,
     int16_t(SpecialChart::Stock),
     int16_t(SpecialChart::SecondStock),
     {ChartType::Stock}},
    {ChartKind::Special,
     int16_t(SpecialChart::SecondRadar),
     int16_t(SpecialChart::SecondStackedRadar),
     {ChartType::Radar}},
    {ChartKind::Special,
     int16_t(SpecialChart::SecondBubble),
     int16_t(SpecialChart::SecondBubble),
     {ChartType::Bubble}},
};

GraphVariant variantOf(const GraphLook& graph, ChartTypeCode code) {
  switch (code.kind) {
    case ChartKind::Pie:
      return code.subtype == int16_t(PieChart::Pie) && graph.get(attribute::PieTilt) > 0 ? Deep : Plain;
    case ChartKind::Bar:
    case ChartKind::Area: return graph.get(attribute::DepthEffect) ? Deep : Plain;
    case ChartKind::Line:
      if (graph.get(attribute::DepthEffect)) return Deep;
      return graph.get(attribute::MarkersShown).value == kMarkersHidden ? Plain : Marked;
    case ChartKind::Special: {
      if (code.subtype != int16_t(SpecialChart::Stock)) return Plain;
      if (graph.get(attribute::DepthEffect)) return Deep;
      const int16_t more = graph.get(attribute::ExtraValues);
      return graph.get(attribute::HasExtraValues) && (more == 3 || more == 4) ? FourValues : Plain;
    }
    default: return Plain;
  }
}

}  // namespace

const GraphType* FindGraphType(ChartTypes types) {
  const auto found = std::ranges::find(kGraphTypes, types, &GraphType::types);
  return found == std::end(kGraphTypes) ? nullptr : found;
}

ChartTypes ReadChartTypes(const GraphLook& graph) {
  const ChartTypeCode code = graph.type();
  const GraphVariant variant = variantOf(graph, code);
  for (const GraphType& type : kGraphTypes)
    if (type.code == code && type.variant == variant) return type.types;
  for (const OtherGraphType& other : kOtherGraphTypes)
    if (other.kind == code.kind && other.first <= code.subtype && code.subtype <= other.last)
      return other.types;
  return {ChartType::Unlisted, ChartSubtype::Unlisted};
}

}  // namespace vr
