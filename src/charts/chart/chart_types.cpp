/*
 * Answers what a chart can do and how it begins from two constant tables, one row for a type and
 * one for a subtype. A type's row is found by using its number as an index; the subtype rows are
 * sorted by type, so a lookup narrows them to one type and then searches for the subtype. The
 * predicates of ChartTypes build on these lookups and answer false where there is no row, as for a
 * type that is Unlisted or None. The tables are constants, so pointers and spans into them stay
 * valid for the whole run.
 */
#include "charts/chart/chart_types.h"

#include <algorithm>

#include "platform/base/enum_size.h"
#include "text_ids.h"

namespace vr {
namespace chartTypeTables {

using enum ChartType;
using Subtype = ChartSubtype;

// A row's place is its type's number: Pie is 3 and gets the fourth row. A new type must therefore
// stand here in the order of the enum. Members that a row leaves out take the defaults of
// ChartTypeRow, such as a shown legend and major data gridlines, and the named ones must keep the
// order of their declaration. The empty groupGridlines of Radar differs from leaving it out: the
// default would switch those gridlines off, the empty value leaves them as they are.
constexpr ChartTypeRow kChartTypes[] = {
    // Bar
    {.inColour = "DefaultBarChart",
     .blackAndWhite = "BlackAndWhiteBarChart",
     .hasRisers = true,
     .hasDirection = true,
     .isSolidIfUnlisted = true,
     .hints = textId::barChartHints},
    // Line
    {.inColour = "DefaultBarChart",
     .blackAndWhite = "BlackAndWhiteLineChart",
     .hasDirection = true,
     .coloursGroups = false,
     .isSolidIfUnlisted = true,
     .hints = textId::lineChartHints},
    // Area
    {.inColour = "DefaultBarChart",
     .blackAndWhite = "BlackAndWhiteBarChart",
     .hasDirection = true,
     .hints = textId::areaChartHints},
    // Pie
    {.body = ChartBody::Pie,
     .inColour = "DefaultPieChart",
     .blackAndWhite = "BlackAndWhitePieChart",
     .dataGridlines = vrNoGridlines,
     .dataPoint = vrShowLabel,
     .onePie = Subtype::Pie,
     .severalPies = Subtype::Pies,
     .hints = textId::pieChartHints},
    // Doughnut
    {.body = ChartBody::Pie,
     .inColour = "DefaultPieChart",
     .blackAndWhite = "BlackAndWhitePieChart",
     .dataGridlines = vrNoGridlines,
     .dataPoint = vrShowLabel,
     .onePie = Subtype::Doughnut,
     .severalPies = Subtype::Doughnuts,
     .hints = textId::doughnutChartHints},
    // Riser
    {.body = ChartBody::ThreeD,
     .inColour = "DefaultThreeDChart",
     .blackAndWhite = "BlackAndWhiteThreeDChart",
     .showLegend = false,
     .seriesGridlines = vrNoGridlines,
     .hasRisers = true,
     .hints = textId::riserChartHints},
    // Surface
    {.body = ChartBody::ThreeD,
     .inColour = "DefaultThreeDChart",
     .blackAndWhite = "BlackAndWhiteThreeDChart",
     .showLegend = false,
     .seriesGridlines = vrNoGridlines,
     .canShowValues = false,
     .hints = textId::surfaceChartHints},
    // Scatter
    {.points = ChartPoints::Measures,
     .inColour = "DefaultScatterChart",
     .blackAndWhite = "BlackAndWhiteScatterChart",
     .hints = textId::scatterChartHints,
     .title = textId::scatterChartTitle},
    // Radar
    {.inColour = "DefaultRadarChart",
     .blackAndWhite = "BlackAndWhiteRadarChart",
     .groupGridlines = {},
     .hints = textId::radarChartHints},
    // Bubble
    {.points = ChartPoints::Measures,
     .inColour = "DefaultScatterChart",
     .blackAndWhite = "BlackAndWhiteScatterChart",
     .hints = textId::bubbleChartHint,
     .title = textId::bubbleChartTitle,
     .footnote = textId::bubbleSizeBasedOn},
    // Stock
    {.points = ChartPoints::Prices,
     .inColour = "DefaultStockChart",
     .blackAndWhite = "BlackAndWhiteStockChart",
     .showLegend = false,
     .hints = textId::stockChartHints,
     .title = textId::stockChartTitle},
};
// Eleven rows for the types 0 to 10; Unlisted and None do not count. This finds a missing row, but
// not two rows that have changed places.
static_assert(std::size(kChartTypes) == enumSize<ChartType>());

// The overloads let the enum of the argument choose the kind, so that a number cannot be paired
// with the kind of another enum. Flat and deep bars get the same code here; DeepTrait in the row
// tells them apart.
constexpr ChartTypeCode code(BarChart bars) {
  return {ChartKind::Bar, int16_t(bars)};
}
// Lines with and without markers share a code too, so the row's MarkedTrait must be asked as well,
// as hidesMarkers does.
constexpr ChartTypeCode code(LineChart lines) {
  return {ChartKind::Line, int16_t(lines)};
}
constexpr ChartTypeCode code(AreaChart areas) {
  return {ChartKind::Area, int16_t(areas)};
}
// Serves both Pie and Doughnut, so the kind alone does not tell which of the two types a chart
// has.
constexpr ChartTypeCode code(PieChart pies) {
  return {ChartKind::Pie, int16_t(pies)};
}
// Serves Riser and Surface alike; the number within the kind separates them.
constexpr ChartTypeCode code(ThreeDChart solids) {
  return {ChartKind::ThreeD, int16_t(solids)};
}
// Serves the types from Scatter to Stock. Both stock subtypes have the same code and differ in the
// values of a point: 2 for HighLow, 4 for HighLowOpenClose.
constexpr ChartTypeCode code(SpecialChart other) {
  return {ChartKind::Special, int16_t(other)};
}

// The numbers at the end say how many values place a point.
// clang-format off
constexpr ChartSubtypeRow kChartSubtypes[] = {
    {Bar,      Subtype::Bars,             code(BarChart::SideBySide), textId::variantSideBySide},
    {Bar,      Subtype::StackedBars,      code(BarChart::Stacked),    textId::variantStacked},
    {Bar,      Subtype::PercentBars,      code(BarChart::Percent),    textId::variantPercent},
    {Bar,      Subtype::DeepBars,         code(BarChart::SideBySide), textId::variantDeepSideBySide, DeepTrait},
    {Bar,      Subtype::DeepStackedBars,  code(BarChart::Stacked),    textId::variantDeepStacked,    DeepTrait},
    {Bar,      Subtype::DeepPercentBars,  code(BarChart::Percent),    textId::variantDeepPercent,    DeepTrait},

    {Line,     Subtype::Lines,              code(LineChart::Regular), textId::variantRegular, LegendOfSeveralTrait},
    {Line,     Subtype::StackedLines,       code(LineChart::Stacked), textId::variantStacked},
    {Line,     Subtype::PercentLines,       code(LineChart::Percent), textId::variantPercent},
    {Line,     Subtype::MarkedLines,        code(LineChart::Regular), textId::variantMarked,
     MarkedTrait | LegendOfSeveralTrait},
    {Line,     Subtype::MarkedStackedLines, code(LineChart::Stacked), textId::variantMarkedStacked, MarkedTrait},
    {Line,     Subtype::MarkedPercentLines, code(LineChart::Percent), textId::variantMarkedPercent, MarkedTrait},

    {Area,     Subtype::StackedAreas,     code(AreaChart::Stacked), textId::variantStacked},
    {Area,     Subtype::PercentAreas,     code(AreaChart::Percent), textId::variantPercent},
    {Area,     Subtype::DeepStackedAreas, code(AreaChart::Stacked), textId::variantDeepStacked, DeepTrait},
    {Area,     Subtype::DeepPercentAreas, code(AreaChart::Percent), textId::variantDeepPercent, DeepTrait},

    {Pie,      Subtype::Pie,              code(PieChart::Pie),              textId::variantRegular},
    {Pie,      Subtype::DeepPie,          code(PieChart::Pie),              textId::variantDeep, DeepTrait},
    {Pie,      Subtype::Pies,             code(PieChart::Pies),             textId::variantSeveral,
     SlantedTrait | SeveralPiesTrait},
    {Pie,      Subtype::ProportionalPies, code(PieChart::ProportionalPies), textId::variantProportional,
     SlantedTrait | SeveralPiesTrait},

    {Doughnut, Subtype::Doughnut,  code(PieChart::Doughnut),  textId::variantRegular, SlantedTrait},
    {Doughnut, Subtype::Doughnuts, code(PieChart::Doughnuts), textId::variantSeveral,
     SlantedTrait | SeveralPiesTrait},
    {Doughnut, Subtype::ProportionalDoughnuts, code(PieChart::ProportionalDoughnuts), textId::variantProportional,
     SlantedTrait | SeveralPiesTrait},

    {Riser,    Subtype::Risers,     code(ThreeDChart::Bars),       textId::variantBars},
    {Riser,    Subtype::Pyramids,   code(ThreeDChart::Pyramids),   textId::variantPyramids},
    {Riser,    Subtype::Octagons,   code(ThreeDChart::Octagons),   textId::variantOctagons},
    {Riser,    Subtype::CutCorners, code(ThreeDChart::CutCorners), textId::variantCutCorners},

    {Surface,  Subtype::Surface,          code(ThreeDChart::Surface),          textId::variantRegular},
    {Surface,  Subtype::SurfaceWithSides, code(ThreeDChart::SurfaceWithSides), textId::variantWithSides},
    {Surface,  Subtype::HoneycombSurface, code(ThreeDChart::Honeycomb),        textId::variantHoneycomb},

    {Scatter,  Subtype::Scatter,          code(SpecialChart::Scatter),      textId::variantRegular, 0, 2},
    {Radar,    Subtype::Radar,            code(SpecialChart::Radar),        textId::variantRegular,
     LegendOfSeveralTrait},
    {Radar,    Subtype::StackedRadar,     code(SpecialChart::StackedRadar), textId::variantStacked},
    {Bubble,   Subtype::Bubbles,          code(SpecialChart::Bubble),       textId::variantRegular, 0, 3},
    {Stock,    Subtype::HighLow,          code(SpecialChart::Stock),        textId::variantHighLow, 0, 2},
    {Stock,    Subtype::HighLowOpenClose, code(SpecialChart::Stock),        textId::variantOpenClose, 0, 4},
};
// clang-format on

// The subtypes of a type are numbered from ten times the type's own number.
template <size_t... number>
consteval size_t countSubtypes(std::index_sequence<number...>) {
  // Adds 1 for each number that the enum names and 0 for the gaps. The fold has no start value, so
  // it needs at least one number.
  return (size_t(isNamedValue<Subtype(number)>()) + ...);
}
// With 11 types the numbers 0 to 109 are tried, of which 36 have names, and the table has 36 rows.
// Subtype::Unlisted is 1000 and stays outside. A new subtype without a row stops the build; a row
// under the wrong type does not.
static_assert(std::size(kChartSubtypes) ==
              countSubtypes(std::make_index_sequence<10 * enumSize<ChartType>()>()));

}  // namespace chartTypeTables

using chartTypeTables::kChartSubtypes, chartTypeTables::kChartTypes;

// For callers that go through all types; the rows come in the order of the table.
std::span<const ChartSubtypeRow> chartSubtypes() {
  return kChartSubtypes;
}

// A binary search, which is right only while the table is sorted by the numbers of the types.
// Doughnut, for example, gets the three rows that follow the four of Pie. A type without rows gets
// an empty span.
std::span<const ChartSubtypeRow> subtypesOf(ChartType type) {
  const auto rows = std::ranges::equal_range(kChartSubtypes, type, {}, &ChartSubtypeRow::type);
  return {rows.begin(), rows.end()};
}

// The cast to an unsigned number lets one comparison refuse both ends: a negative number becomes
// huge, and 50 and 100 lie beyond the last row.
const ChartTypeRow* findChartType(ChartType type) {
  return size_t(type) < std::size(kChartTypes) ? &kChartTypes[size_t(type)] : nullptr;
}

// Both parts must match. Pie with the subtype Doughnut finds nothing, although Doughnut has a row
// under its own type.
const ChartSubtypeRow* findChartSubtype(ChartTypes types) {
  const auto rows = subtypesOf(types.type);
  const auto found = std::ranges::find(rows, types.subtype, &ChartSubtypeRow::subtype);
  return found == rows.end() ? nullptr : &*found;
}

// ---- What a type and its subtype say together

bool ChartTypes::HasAxes() const {
  // Flat bodies are bars, lines, areas, scatter, radar, bubble and stock charts. Three-dimensional
  // charts answer false here, so this does not ask for axes of every sort.
  const ChartTypeRow* row = findChartType(type);
  return row && row->body == ChartBody::Flat;
}

bool ChartTypes::IsThreeD() const {
  // Looks at the type alone. Deep bars are flat by this answer, since their depth is a trait of
  // the subtype.
  const ChartTypeRow* row = findChartType(type);
  return row && row->body == ChartBody::ThreeD;
}

bool ChartTypes::IsPie() const {
  const ChartTypeRow* row = findChartType(type);
  return row && row->body == ChartBody::Pie;
}

bool ChartTypes::IsMultiplePie() const {
  // Asks the subtype, unlike IsPie. A pie of an unlisted subtype has no row and thus counts as a
  // single pie.
  const ChartSubtypeRow* row = findChartSubtype(*this);
  return row && row->has(SeveralPiesTrait);
}

bool ChartTypes::IsUnlistedBarOrLine() const {
  // Here the type must be listed and only the subtype Unlisted. A graph whose type is Unlisted as
  // well answers false.
  const ChartTypeRow* row = findChartType(type);
  return row && row->isSolidIfUnlisted && subtype == ChartSubtype::Unlisted;
}

bool ChartTypes::UsesRiserColors() const {
  // A bar chart passes with an unlisted subtype too, because its body is flat; a riser chart does
  // not.
  const ChartTypeRow* row = findChartType(type);
  return row && row->hasRisers && (row->body == ChartBody::Flat || subtype != ChartSubtype::Unlisted);
}

}  // namespace vr
