// The types of charts that the engine knows.
#include <span>

#include "plugins/chart/qztsdk80/types/areas.h"
#include "plugins/chart/qztsdk80/types/bars.h"
#include "plugins/chart/qztsdk80/types/lines.h"
#include "plugins/chart/qztsdk80/types/pies.h"
#include "plugins/chart/qztsdk80/types/points.h"
#include "plugins/chart/qztsdk80/types/ranges.h"
#include "plugins/chart/qztsdk80/types/solid.h"

namespace vr::chartEngine {
namespace {

// One pair of kind and subtype, with the object that draws it. The row only refers to that object,
// so the object must live as long as the table; the statics in typeRows see to this.
struct TypeRow {
  ChartKind kind;
  int16_t subtype;
  const ChartType& type;
};

// The table and its types are built once, at the first call, and the span stays valid after the
// return because they are static. Charts share these const objects, so a type can hold only its
// own settings, and whatever belongs to one chart has to come in through the graph, the data or
// the plot.
std::span<const TypeRow> typeRows() {
  using enum Stacking;
  // `true`: each of two data axes has its own half of the plot.
  static const Bars sideBySide{None}, stacked{Stacked}, percent{Percent}, sideBySideApart{None, true},
      stackedApart{Stacked, true};
  // A radar is made of the same Lines, unstacked and on round axes; the false before Axes::Round
  // says that two data axes don't split the plot.
  static const Lines lines{None}, stackedLines{Stacked}, percentLines{Percent}, linesApart{None, true},
      stackedLinesApart{Stacked, true}, radar{None, false, Axes::Round};
  static const Areas areas{None}, stackedAreas{Stacked}, percentAreas{Percent}, areasApart{None, true},
      stackedAreasApart{Stacked, true}, stackedRadar{Stacked, false, Axes::Round};
  // Doughnuts differ from the pies only by the hole: First, All and AllInProportion choose the
  // same for both.
  static const Pies pie{Pies::First}, pies{Pies::All}, proportionalPies{Pies::AllInProportion},
      doughnut{Pies::First, Pies::kHole}, doughnuts{Pies::All, Pies::kHole},
      proportionalDoughnuts{Pies::AllInProportion, Pies::kHole};
  static const Risers solidBars{Risers::Bar}, pyramids{Risers::Pyramid}, octagons{Risers::Octagon},
      cutCorners{Risers::CutCorners}, honeycomb{Risers::Honeycomb};
  // The flag also reaches Solid as standsOnZero, so it decides what the axes ask for as well as
  // whether sides are drawn.
  static const Surface surface{/*hasSides=*/false}, surfaceWithSides{/*hasSides=*/true};
  static const Points scatter{/*areBubbles=*/false}, bubbles{/*areBubbles=*/true};
  static const Ranges ranges;
  // Subtypes come from a different enumeration for each kind and are brought to one integer type
  // here, so a subtype's number says something only together with its kind.
  constexpr auto of = [](auto subtype) {
    return int16_t(subtype);
  };
  // Several subtypes may lead to one object, as Stacked and SecondStacked do. The first row has a
  // second task, since typeOf falls back on it: new rows belong after it.
  static const TypeRow rows[] = {
      {ChartKind::Bar, of(BarChart::SideBySide), sideBySide},
      {ChartKind::Bar, of(BarChart::SecondSideBySide), sideBySide},
      {ChartKind::Bar, of(BarChart::SecondSideBySideApart), sideBySideApart},
      {ChartKind::Bar, of(BarChart::Stacked), stacked},
      {ChartKind::Bar, of(BarChart::SecondStacked), stacked},
      {ChartKind::Bar, of(BarChart::SecondStackedApart), stackedApart},
      {ChartKind::Bar, of(BarChart::Percent), percent},
      {ChartKind::Line, of(LineChart::Regular), lines},
      {ChartKind::Line, of(LineChart::SecondRegular), lines},
      {ChartKind::Line, of(LineChart::SecondRegularApart), linesApart},
      {ChartKind::Line, of(LineChart::Stacked), stackedLines},
      {ChartKind::Line, of(LineChart::SecondStacked), stackedLines},
      {ChartKind::Line, of(LineChart::SecondStackedApart), stackedLinesApart},
      {ChartKind::Line, of(LineChart::Percent), percentLines},
      {ChartKind::Area, of(AreaChart::Regular), areas},
      {ChartKind::Area, of(AreaChart::SecondRegular), areas},
      {ChartKind::Area, of(AreaChart::SecondRegularApart), areasApart},
      {ChartKind::Area, of(AreaChart::Stacked), stackedAreas},
      {ChartKind::Area, of(AreaChart::SecondStacked), stackedAreas},
      {ChartKind::Area, of(AreaChart::SecondStackedApart), stackedAreasApart},
      {ChartKind::Area, of(AreaChart::Percent), percentAreas},
      {ChartKind::ThreeD, of(ThreeDChart::Bars), solidBars},
      {ChartKind::ThreeD, of(ThreeDChart::Pyramids), pyramids},
      {ChartKind::ThreeD, of(ThreeDChart::Octagons), octagons},
      {ChartKind::ThreeD, of(ThreeDChart::CutCorners), cutCorners},
      {ChartKind::ThreeD, of(ThreeDChart::Honeycomb), honeycomb},
      {ChartKind::ThreeD, of(ThreeDChart::Surface), surface},
      {ChartKind::ThreeD, of(ThreeDChart::SurfaceWithSides), surfaceWithSides},
      {ChartKind::Pie, of(PieChart::Pie), pie},
      {ChartKind::Pie, of(PieChart::Pies), pies},
      {ChartKind::Pie, of(PieChart::ProportionalPies), proportionalPies},
      {ChartKind::Pie, of(PieChart::Doughnut), doughnut},
      {ChartKind::Pie, of(PieChart::Doughnuts), doughnuts},
      {ChartKind::Pie, of(PieChart::ProportionalDoughnuts), proportionalDoughnuts},
      {ChartKind::Pie, of(PieChart::OtherDoughnuts), proportionalDoughnuts},
      {ChartKind::Special, of(SpecialChart::Scatter), scatter},
      {ChartKind::Special, of(SpecialChart::SecondScatter), scatter},
      {ChartKind::Special, of(SpecialChart::Bubble), bubbles},
      {ChartKind::Special, of(SpecialChart::SecondBubble), bubbles},
      {ChartKind::Special, of(SpecialChart::Stock), ranges},
      {ChartKind::Special, of(SpecialChart::SecondStock), ranges},
      {ChartKind::Special, of(SpecialChart::Radar), radar},
      {ChartKind::Special, of(SpecialChart::SecondRadar), radar},
      {ChartKind::Special, of(SpecialChart::StackedRadar), stackedRadar},
      {ChartKind::Special, of(SpecialChart::SecondStackedRadar), stackedRadar},
  };
  return rows;
}

}  // namespace

// Finds the type by comparing kind and subtype row by row, where the first match wins. Bar with
// SecondStacked, for example, stops at the fifth row and gives stacked. The result is a reference
// to a shared static object, which the caller must not delete.
const ChartType& typeOf(const ChartGraph& graph) {
  const ChartTypeCode code = graph.get(chartAttribute::Type);
  const auto rows = typeRows();
  for (const TypeRow& row : rows)
    if (row.kind == code.kind && row.subtype == code.subtype) return row.type;
  // A pair that has no row is drawn as side-by-side bars, so callers get a usable type for unknown
  // codes too and have no failure to handle.
  return rows.front().type;
}

}  // namespace vr::chartEngine
