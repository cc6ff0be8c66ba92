// The types that reports know, and those of the engine.
#include "charts/interface/graph_look.h"

namespace vr {
namespace {

namespace attribute = chartAttribute;

// Types of the engine that no subtype has. They are of the style's type all the same.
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

// What tells subtypes with the same code apart.
struct GraphVariant {
  bool isDeep = false, isMarked = false, hasFourValues = false;
  bool operator==(const GraphVariant&) const = default;
};

GraphVariant variantOf(const ChartSubtypeRow& row) {
  return {row.has(DeepTrait), row.has(MarkedTrait), row.pointValues == 4};
}

GraphVariant variantOf(const GraphLook& graph, ChartTypeCode code) {
  switch (code.kind) {
    case ChartKind::Pie: return {code.subtype == int16_t(PieChart::Pie) && graph.get(attribute::PieTilt) > 0};
    case ChartKind::Bar:
    case ChartKind::Area: return {graph.get(attribute::DepthEffect) != 0};
    case ChartKind::Line:
      if (graph.get(attribute::DepthEffect)) return {.isDeep = true};
      return {.isMarked = graph.get(attribute::MarkersShown).value != kMarkersHidden};
    case ChartKind::Special: {
      if (code.subtype != int16_t(SpecialChart::Stock)) return {};
      if (graph.get(attribute::DepthEffect)) return {.isDeep = true};
      const int16_t more = graph.get(attribute::ExtraValues);
      // High, low, open and close are three more than one. Graphs of other programs may count all four.
      return {.hasFourValues = graph.get(attribute::HasExtraValues) && (more == 3 || more == 4)};
    }
    default: return {};
  }
}

}  // namespace

ChartTypes ReadChartTypes(const GraphLook& graph) {
  const ChartTypeCode code = graph.type();
  const GraphVariant variant = variantOf(graph, code);
  for (const ChartSubtypeRow& row : chartSubtypes())
    if (row.code == code && variantOf(row) == variant) return {row.type, row.subtype};
  for (const OtherGraphType& other : kOtherGraphTypes)
    if (other.kind == code.kind && other.first <= code.subtype && code.subtype <= other.last)
      return other.types;
  return {ChartType::Unlisted, ChartSubtype::Unlisted};
}

}  // namespace vr
