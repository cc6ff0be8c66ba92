// How a style's settings become those of its graph, and back.
#include <algorithm>
#include <cmath>

#include "charts/interface/chart_interface.h"
#include "charts/interface/graph_look.h"
#include "platform/base/enum_size.h"

namespace vr {
namespace {

namespace attribute = chartAttribute;

// Stands for a shape that the style cannot name. SetMarkerShape then leaves the graph alone, and
// GetMarkerShape answers it for an unknown shape or if there is no graph.
constexpr VRMarkerShape kOwnMarkerShapes = VRMarkerShape(9);  // as the graph has them

// ---- The flat axes

struct FlatAxisAttributes {
  // A row ties one axis of the style to the attributes that hold its settings. applyFlatAxes and
  // readFlatAxes both go through these rows, so what one writes the other finds in the same place.
  StyleAxis axis;
  ChartAttribute<int16_t> needsNoZero;
  ChartAttribute<ChartValueRange> range;
  ChartAttribute<ChartNumberFormat> format;
  ChartAttribute<ChartAxisLines> lines;
};
constexpr FlatAxisAttributes kFlatAxes[] = {
    {StyleAxis::Data, attribute::DataNeedsNoZero, attribute::DataRange, attribute::DataFormat,
     attribute::DataLines},
    {StyleAxis::SecondData, attribute::SecondDataNeedsNoZero, attribute::SecondDataRange,
     attribute::SecondDataFormat, attribute::SecondDataLines},
};

// The flag turns around on the way: the graph says manual where the style says automatic. The
// limits go along even if the range is automatic, and takeRange brings all three back.
ChartValueRange rangeOf(const ChartValueAxis& axis) {
  return {.manual = !axis.autoRange, .maximum = axis.maximum, .minimum = axis.minimum};
}
void takeRange(ChartValueAxis& axis, const ChartValueRange& range) {
  axis.autoRange = !range.manual;
  axis.maximum = range.maximum;
  axis.minimum = range.minimum;
}

// Whether the axis says how its numbers are written. With an automatic range the graph keeps its format.
bool hasOwnFormat(const ChartValueAxis& axis) {
  // vrCustomNumberFormat also leaves the graph's format in place, as there is no listed format to
  // build from it.
  return !axis.autoRange && axis.format != vrCustomNumberFormat;
}

// Amounts keep their currency, or take that of the chart: who changes it in another region must not turn
// dollars into euros.
using KeptCurrency = std::optional<ChartNumberFormat>;
ChartNumberFormat formatFor(const GraphLook& graph, const ChartAttribute<ChartNumberFormat>& values,
                            const KeptCurrency& ofChart, VRNumberFormat format) {
  ChartNumberFormat built = BuildNumberFormat(format);
  // The format that stands there now goes before the chart's: if this attribute has dollars and
  // ofChart has euros, the new format gets the dollars. With neither, the currency text stays as
  // BuildNumberFormat made it.
  const ChartNumberFormat present = graph.get(values);
  const ChartNumberFormat* known = present.kind == ChartNumberKind::Currency ? &present
                                   : ofChart                                 ? &*ofChart
                                                                             : nullptr;
  // Only the text is taken over. The kind and all else come from the new format, also if that is
  // no currency format.
  if (known) std::ranges::copy(known->currencyText, built.currencyText);
  return built;
}

// Takes the format from the graph, unless that has none: then the axis keeps its own for a manual range.
void takeFormat(ChartValueAxis& axis, const ChartNumberFormat& format) {
  // An automatic range with an automatic format is the one case that leaves axis.format alone.
  // hasOwnFormat kept the style's format from being written for such a range, so the graph cannot
  // know it, and reading it back would lose it.
  if (!axis.autoRange || format.kind != ChartNumberKind::Automatic) axis.format = ReadNumberFormat(format);
}

void applyFlatAxes(const GraphLook& graph, const ChartStyleSettings& style, const KeptCurrency& currency) {
  graph.set(attribute::GroupLines, int16_t(style.groupGridlines));
  for (const FlatAxisAttributes& row : kFlatAxes) {
    const ChartValueAxis& axis = style.axis(row.axis);
    // Begins with the record that the graph has, so that whatever is not set below stays as it
    // was.
    ChartAxisLines lines = graph.get(row.lines);
    // The style keeps both kinds of lines as bits of one value, the graph as two flags. With both
    // bits set both flags become true, and readFlatAxes puts the bits together again.
    lines.majorGridlines = (axis.gridlines & vrMajorGridlines) != 0;
    lines.minorGridlines = (axis.gridlines & vrMinorGridlines) != 0;
    lines.divisionMethod = int16_t(axis.divisionMethod);
    lines.divisionNumber = int16_t(axis.divisions);
    graph.set(row.lines, lines);
    graph.set(row.needsNoZero, axis.autoScale);
    graph.set(row.range, rangeOf(axis));
    if (hasOwnFormat(axis)) graph.set(row.format, formatFor(graph, row.format, currency, axis.format));
  }
}

void readFlatAxes(const GraphLook& graph, ChartStyleSettings& style) {
  for (const FlatAxisAttributes& row : kFlatAxes) {
    ChartValueAxis& axis = style.axis(row.axis);
    const ChartAxisLines lines = graph.get(row.lines);
    axis.gridlines = VRGridlineType((lines.majorGridlines ? vrMajorGridlines : vrNoGridlines) |
                                    (lines.minorGridlines ? vrMinorGridlines : vrNoGridlines));
    axis.divisionMethod = VRDivisionMethod(lines.divisionMethod);
    axis.divisions = lines.divisionNumber;
    axis.autoScale = graph.get(row.needsNoZero);
    takeRange(axis, graph.get(row.range));
    takeFormat(axis, graph.get(row.format));
  }
  style.groupGridlines = VRGridlineType(graph.get(attribute::GroupLines));
  // A flat chart has no axis for its series, so a style that is read from one has no gridlines
  // there.
  style.axis(StyleAxis::Series).gridlines = vrNoGridlines;
}

// ---- The axes of a 3-D chart

constexpr ChartAttribute<ChartIndexedValue> kWallLines[] = {attribute::FloorLines3D, attribute::LeftLines3D,
                                                            attribute::RightLines3D};

// Answers a reference, so that readThreeDAxes can write through it, while applyThreeDAxes uses the
// same code to read a const style. The groups' gridlines lie in the style itself and not with one
// of its value axes, hence the case of their own.
template <class Style>  // which may be const
auto& gridlinesOf(Style& style, ChartAxis axis) {
  if (axis == ChartAxis::Groups) return style.groupGridlines;
  return style.axis(axis == ChartAxis::Data ? StyleAxis::Data : StyleAxis::Series).gridlines;
}
constexpr ChartAxis kThreeDAxes[] = {ChartAxis::Groups, ChartAxis::Data, ChartAxis::Series};

void applyThreeDAxes(const GraphLook& graph, const ChartStyleSettings& style, const KeptCurrency& currency) {
  // Writes nine values: for each of the three walls one per axis, with the axis as index and -1
  // for lines or 0 for none. Whether they are major or minor lines is lost here, so readThreeDAxes
  // must not rely on the graph for that.
  for (const ChartAxis axis : kThreeDAxes)
    for (const auto& lines : kWallLines)
      graph.set(lines, {int16_t(axis), int16_t(gridlinesOf(style, axis) ? -1 : 0)});
  const ChartValueAxis& data = style.axis(StyleAxis::Data);
  graph.set(attribute::DataNeedsNoZero, data.autoScale);
  graph.set(attribute::DataRange3D, rangeOf(data));
  // Both data formats follow the one data axis of the style, as setTitles gives both data titles
  // one text. Each call looks at the currency of its own attribute, so the two may keep different
  // ones.
  if (hasOwnFormat(data))
    for (const auto& format : {attribute::DataFormat, attribute::SecondDataFormat})
      graph.set(format, formatFor(graph, format, currency, data.format));
  graph.set(attribute::DataDivision3D, {int16_t(data.divisionMethod), int16_t(data.divisions)});
}

void readThreeDAxes(const GraphLook& graph, ChartStyleSettings& style) {
  for (const ChartAxis axis : kThreeDAxes) {
    const bool hasLines = std::ranges::any_of(
        kWallLines, [&](const auto& lines) { return graph.getIndexed(lines, int16_t(axis)); });
    // The graph does not tell which of them there are.
    VRGridlineType& known = gridlinesOf(style, axis);
    // The style changes only if it disagrees with the graph on whether there are lines at all.
    // Major lines stay major if any wall has lines; a style without lines gets both kinds; and
    // without lines on any wall the style loses its own.
    if (hasLines != (known != vrNoGridlines)) known = hasLines ? vrMajorAndMinorGridlines : vrNoGridlines;
  }
  // Only the gridlines of the second data axis are dropped. Its range, format and divisions are
  // not touched, and are there again when the chart becomes flat.
  style.axis(StyleAxis::SecondData).gridlines = vrNoGridlines;
  ChartValueAxis& data = style.axis(StyleAxis::Data);
  data.autoScale = graph.get(attribute::DataNeedsNoZero);
  takeRange(data, graph.get(attribute::DataRange3D));
  takeFormat(data, graph.get(attribute::DataFormat));
  const ChartDivision division = graph.get(attribute::DataDivision3D);
  data.divisionMethod = VRDivisionMethod(division.method);
  // A graph may hold 0 or less here; the style then gets 1, so that it always has at least one
  // division.
  data.divisions = std::max<int32_t>(division.number, 1);
}

// ---- The texts beside the values

constexpr VRGraphDataPoint kOwnDataPoint = VRGraphDataPoint(3);  // as the graph has them
constexpr ChartElement kSliceLabels{ChartObject::SliceLabel};

// Sets the label for all series, also for those that have a setting of their own.
void labelAllSeries(const GraphLook& graph, int16_t label, int16_t isShown) {
  graph.set(attribute::ValueLabel, label);
  graph.set(attribute::ShowValueLabels, {.value = isShown});
  const int16_t count = graph.seriesCount();
  // A series is written only if it still answers something else than the value just set for the
  // chart, so one that agrees already gets no further setting. Without series the loop does
  // nothing, and the two settings above are all there is.
  for (int16_t s = 0; s < count; ++s) {
    const ChartElement series{ChartObject::None, s};
    if (graph.get(attribute::ValueLabel, series) != label) graph.set(attribute::ValueLabel, label, series);
    if (graph.getIndexed(attribute::ShowValueLabels, s) != isShown)
      graph.set(attribute::ShowValueLabels, {s, isShown});
  }
}

void applyDataPoints(const GraphLook& graph, const ChartStyleSettings& style, const KeptCurrency& currency) {
  // The graph has labels that the style has no name for. Returning before the first write keeps
  // them when the rest of the style is applied.
  if (style.dataPoint == kOwnDataPoint) return;
  const ChartTypeCode type = graph.type();
  int16_t label = style.dataPoint == vrShowLabel ? kLabelName : kLabelNone;
  if (style.dataPoint == vrShowValue) {
    // A custom format is read from the graph and written back unchanged. It is fetched all the
    // same, because the slices take it over and the test for percentages below needs its kind.
    const ChartNumberFormat format =
        style.dataValueFormat == vrCustomNumberFormat
            ? graph.get(attribute::ValueFormat)
            : formatFor(graph, attribute::ValueFormat, currency, style.dataValueFormat);
    graph.set(attribute::ValueFormat, format);
    label = kLabelValue;
    if (IsPie(type)) graph.set(attribute::SliceValueFormat, format);
    // The added bits must be known to the readers. readSliceLabels takes kLabelPercent out, and
    // both readers accept kLabelValue with kLabelSize as vrShowValue. With another bit added here,
    // a style that was just applied would be read back as kOwnDataPoint.
    if (IsPie(type) && format.kind == ChartNumberKind::Percent) label |= kLabelPercent;
    if (HasSizes(type)) label |= kLabelSize;
  }
  // Outside of pies it is ShowValueLabels that hides the labels: for vrNoDataPoint the label
  // becomes kLabelNone with kLabelOn, and the second argument is 0. Pies go on below and have no
  // such switch, so there kLabelNone itself does it.
  if (!IsPie(type)) return labelAllSeries(graph, label | kLabelOn, style.dataPoint != vrNoDataPoint);
  graph.set(attribute::SliceLabel, {.value = label}, kSliceLabels);
  // Only the text that is shown gets its place. readSliceLabels asks for the same place with the
  // same kind, so these lines and its switch have to change together.
  if (style.dataPoint == vrShowLabel) graph.set(attribute::SliceNamePlace, kLabelsOutside);
  if (style.dataPoint == vrShowValue) graph.set(attribute::SliceValuePlace, kLabelsOutside);
}

VRGraphDataPoint readSliceLabels(const GraphLook& graph) {
  // The percent bit follows from the number format and is no choice of its own, so values with and
  // without it are read alike.
  const int16_t label = graph.get(attribute::SliceLabel, kSliceLabels).value & ~kLabelPercent;
  // Names or values that stand elsewhere are no setting of the style. Called vrShowLabel or
  // vrShowValue, they would be moved outside the next time the style is applied; as kOwnDataPoint
  // they stay where they are.
  auto ifOutside = [&](ChartAttribute<int16_t> place, VRGraphDataPoint shown) {
    return graph.get(place) == kLabelsOutside ? shown : kOwnDataPoint;
  };
  switch (label) {
    case kLabelNone: return vrNoDataPoint;
    case kLabelName: return ifOutside(attribute::SliceNamePlace, vrShowLabel);
    case kLabelValue:
    case kLabelValue | kLabelSize: return ifOutside(attribute::SliceValuePlace, vrShowValue);
    default: return kOwnDataPoint;
  }
}

VRGraphDataPoint readValueLabels(const GraphLook& graph) {
  constexpr int16_t kIgnored = kLabelOn | 4;  // The engine draws the same with and without the bit 4.
  // A series with hidden labels counts as kLabelNone, whatever bits it still has. So if series 0
  // shows values and series 1 hides them, the two differ and the answer is kOwnDataPoint.
  auto labelOf = [&](int16_t s) -> int16_t {
    if (!graph.getIndexed(attribute::ShowValueLabels, s)) return kLabelNone;
    return graph.get(attribute::ValueLabel, {ChartObject::None, s}) & ~kIgnored;
  };
  // The first series sets the measure for the others. It is asked even if the count is 0, so a
  // graph without series is judged by what it answers for series 0.
  const int16_t label = labelOf(0), count = graph.seriesCount();
  for (int16_t s = 1; s < count; ++s)
    if (labelOf(s) != label) return kOwnDataPoint;
  switch (label) {
    case kLabelNone: return vrNoDataPoint;
    case kLabelName: return vrShowLabel;
    case kLabelValue:
    case kLabelValue | kLabelSize: return vrShowValue;
    default: return kOwnDataPoint;
  }
}

// ---- The legend

// Places of the legend, by ChartLegendPosition.
constexpr ChartLegendPlace kLegendPlaces[] = {kLegendRight, kLegendLeft, kLegendBottom};
// Custom has to follow directly after the positions with a place. ReadChartStyle takes it for any
// place that is not in the table, and ApplyChartStyle writes nothing for it, so a legend that was
// moved stays there. A new position without a place stops the build.
static_assert(std::size(kLegendPlaces) == size_t(ChartLegendPosition::Custom));
// What a pie's legend lists, by VRPieLegendLayout.
constexpr ChartPieLegend kPieLegends[] = {kPieNamesAndPercents, kPieNamesAndAmounts, kPieNamesAndBoth,
                                          kPieNames};
static_assert(std::size(kPieLegends) == enumSize<VRPieLegendLayout>());

// The number of what was found, or of what stands for all others.
template <class Row, size_t n>
int32_t numberIn(const Row (&rows)[n], int16_t value, int32_t other) {
  // The index in the table is the number in the enum, so the order of the rows matters:
  // kLegendLeft is found at index 1 and becomes ChartLegendPosition(1). The rows are compared as
  // int16_t, which is how the graph answers.
  const auto found = std::ranges::find(rows, value, [](Row row) { return int16_t(row); });
  return found == std::end(rows) ? other : int32_t(found - rows);
}

constexpr ChartElement kPage{ChartObject::Page};

// A single pie stays one, whatever else the graph is.
ChartTypes keepSinglePie(ChartTypes types, const GraphLook& graph) {
  // The type must be a listed one, as the row is used without a check. ReadChartStyle comes here
  // only with a type that IsPie.
  const ChartTypeRow& row = *findChartType(types.type);
  if (types.subtype == row.severalPies) types.subtype = row.onePie;
  // Works on the result of the line before: if several pies have just become ChartSubtype::Pie, a
  // tilt above 0 makes that a DeepPie.
  if (types.subtype == ChartSubtype::Pie && graph.get(attribute::PieTilt) > 0)
    types.subtype = ChartSubtype::DeepPie;
  return types;
}

}  // namespace

// ---- The type

bool DSChartInterface::SetChartType(ChartTypes types) {
  if (!graph_) return false;
  // A style of unlisted type goes with whatever type the graph has. This is no failure, so the
  // answer is true though nothing is set.
  if (types.type == ChartType::Unlisted) return true;
  const ChartSubtypeRow* row = findChartSubtype(types);
  // Decided before the first write, so after false the graph is unchanged.
  if (!row) return false;
  const GraphLook graph(graph_);
  if (graph.type() != row->code) graph.set(attribute::Type, row->code);
  graph.set(attribute::ExtraValues, row->extraValues());
  graph.set(attribute::HasExtraValues, row->extraValues() > 0);
  return true;
}

ChartTypes DSChartInterface::GetChartType() {
  if (!graph_) return {ChartType::Unlisted, ChartSubtype::Unlisted};
  return ReadChartTypes(GraphLook(graph_));
}

// ---- The whole style

void DSChartInterface::ApplyChartStyle(const ChartStyleSettings& style) {
  if (!graph_) return;
  // The type comes first, because the code that is read back from the graph decides which of the
  // settings below are written. If the type is refused or unlisted, the graph keeps its own, and
  // the settings follow that one.
  SetChartType(style.types);
  const GraphLook graph(graph_);
  const ChartTypeCode type = graph.type();
  // A subtype without a row says nothing about depth, so the graph then keeps its setting.
  if (const ChartSubtypeRow* row = findChartSubtype(style.types); row && HasAxes(type))
    graph.set(attribute::DepthEffect, row->has(DeepTrait));
  if (graph.get(attribute::StyleValue, kPage) != int16_t(style.styleValue))
    graph.set(attribute::StyleValue, int16_t(style.styleValue), kPage);
  ApplyElementFonts(style);
  // The flag is off for a 3-D chart even if the style wants a legend. ReadChartStyle therefore
  // leaves the style's own flag alone for such a chart; else the wish would be lost after one
  // round.
  SetShowLegend(style.showLegend && !IsThreeD(type));
  if (size_t(style.legendPosition) < std::size(kLegendPlaces))
    graph.set(attribute::LegendPlace, kLegendPlaces[size_t(style.legendPosition)]);
  if (HasAxes(type)) graph.set(attribute::IsVertical, int16_t(style.direction));
  // Bars and gap share 100: bars of 70 percent leave a gap of 30, and reading takes 30 from 100
  // again.
  if (HasBars(type)) graph.set(attribute::BarGap, int16_t(100 - style.barPercentage));
  if (IsPie(type)) {
    // A VRPieSize is the percentage that stays free, half of it on each side.
    const auto inset = int16_t(style.pieSize / 2);
    // A size of 30 becomes 15 on all four sides, and ReadChartStyle doubles the left one to 30.
    // The division cuts, so an odd 31 would also come back as 30.
    graph.set(attribute::PieInsets, {inset, inset, inset, inset});
    if (size_t(style.pieLegendLayout) < std::size(kPieLegends))
      graph.set(attribute::PieLegend, kPieLegends[size_t(style.pieLegendLayout)]);
  }
  // With an angle of 0 the graph keeps the one that it has.
  if (IsThreeD(type) && style.viewingAngle) graph.set(attribute::ViewingAngle, int16_t(style.viewingAngle));
  // Must be found before the formats are written: applyDataPoints and the axes may replace the
  // very format that has the currency.
  const KeptCurrency currency = FindCurrencyFormat(graph);
  applyDataPoints(graph, style, currency);
  if (HasAxes(type)) applyFlatAxes(graph, style, currency);
  if (IsThreeD(type)) applyThreeDAxes(graph, style, currency);
}

void DSChartInterface::ReadChartStyle(ChartStyleSettings& style) {
  if (!graph_) return;
  const GraphLook graph(graph_);
  const ChartTypeCode type = graph.type();
  const ChartTypes read = GetChartType();
  style.types = style.types.IsSinglePie() && read.IsPie() ? keepSinglePie(read, graph) : read;
  style.styleValue = uint16_t(graph.get(attribute::StyleValue, kPage));
  ReadElementFonts(style);
  // A 3-D chart shows neither legend nor markers. Those of the style come back with a flat type.
  if (!IsThreeD(type)) {
    style.showLegend = graph.get(attribute::ShowLegend);
    style.markerShape = GetMarkerShape();
    style.markerWidth = GetMarkerSize();
  }
  style.legendPosition = ChartLegendPosition(
      numberIn(kLegendPlaces, graph.get(attribute::LegendPlace), int32_t(ChartLegendPosition::Custom)));
  readTitles(style);
  // These settings are read only where the kind of chart has them. Otherwise the style keeps its
  // values, which count again after a change of type.
  if (HasAxes(type)) style.direction = VRGraphDirection(graph.get(attribute::IsVertical));
  if (HasBars(type)) style.barPercentage = 100 - graph.get(attribute::BarGap);
  if (IsPie(type)) {
    style.pieSize = VRPieSize(2 * graph.get(attribute::PieInsets).left);
    style.pieLegendLayout =
        VRPieLegendLayout(numberIn(kPieLegends, graph.get(attribute::PieLegend), vrNoLayout));
  }
  // A number above kViewingAngles is cut to that one.
  if (IsThreeD(type))
    style.viewingAngle = VRViewingAngle(std::min(graph.get(attribute::ViewingAngle), kViewingAngles));
  style.dataPoint = IsPie(type) ? readSliceLabels(graph) : readValueLabels(graph);
  style.dataValueFormat = ReadNumberFormat(graph.get(attribute::ValueFormat));
  if (HasAxes(type)) readFlatAxes(graph, style);
  if (IsThreeD(type)) readThreeDAxes(graph, style);
}

// ---- What callers also set alone

void DSChartInterface::SetShowLegend(bool show) {
  if (graph_) GraphLook(graph_).set(attribute::ShowLegend, show);
}

void DSChartInterface::ApplyLegendSettings() {
  if (!graph_) return;
  const GraphLook graph(graph_);
  const int16_t layout = graph.get(attribute::PieLegend);
  // Neither layout has numbers, so without the names the legend would be empty. No layout of ours is 1,
  // but a stored graph may have it.
  if (layout == 1 || (layout == kPieNames && !graph.get(attribute::LegendNames)))
    graph.set(attribute::LegendNames, 1);
}

void DSChartInterface::ApplyDataLayout(bool singleBreakdown) {
  // Works without a graph too: GetChartType then answers an unlisted type, and the next line
  // leaves.
  const ChartTypeRow* row = findChartType(GetChartType().type);
  if (!graph_ || !row) return;
  const GraphLook graph(graph_);
  const bool isPie = IsPie(graph.type());
  // A pie has a slice for each series that it shows. Data that are split once have one series with many
  // groups, so for a pie the two are swapped. A point of a scatter or bubble chart is a group with a value
  // for each coordinate; swapped, the points become the series, which the legend lists.
  graph.set(attribute::SwapSeriesAndGroups,
            HasPoints(graph.type()) ? !singleBreakdown : isPie && singleBreakdown);
  graph.set(attribute::TemplateValue, 0);
  // Colours tell the groups apart only if the data are split once and the type's row wants it.
  // Pies are left out, since their slices have just been made series by the swap above.
  const bool byGroup = singleBreakdown && !isPie && row->coloursGroups;
  graph.set(attribute::Colouring, byGroup ? kColourByGroup : kColourBySeries);
  // The legend has to list what the colours tell apart, so it always goes with the line before.
  graph.set(attribute::LegendOfSeries, !byGroup);
}

void DSChartInterface::SetMarkerSize(int32_t width) {
  if (!graph_) return;
  const GraphLook graph(graph_);
  // A 3-D chart has one size. A flat one has a second for the legend, which is set along so that
  // its markers match those of the plot.
  if (IsThreeD(graph.type())) return graph.set(attribute::MarkerSize3D, int16_t(width));
  graph.set(attribute::MarkerSize, int16_t(width));
  graph.set(attribute::LegendMarkerSize, int16_t(width));
}

int32_t DSChartInterface::GetMarkerSize() {
  if (!graph_) return 0;
  const GraphLook graph(graph_);
  return graph.get(IsThreeD(graph.type()) ? attribute::MarkerSize3D : attribute::MarkerSize);
}

void DSChartInterface::SetMarkerShape(VRMarkerShape shape) {
  if (!graph_ || shape == kOwnMarkerShapes) return;
  const GraphLook graph(graph_);
  const bool isThreeD = IsThreeD(graph.type());
  const int16_t count = graph.seriesCount();
  // Reaches only the series that the graph has at this moment. Without any, a 3-D chart stores no
  // shape at all, while a flat one still gets AllMarkerShapes below.
  for (int16_t s = 0; s < count; ++s)
    if (isThreeD)
      graph.set(attribute::MarkerShape3D, int16_t(shape), {ChartObject::Riser3D, s});
    else
      graph.set(attribute::MarkerShape, int16_t(shape), {ChartObject::Riser, s});
  if (!isThreeD) graph.set(attribute::AllMarkerShapes, {.value = int16_t(shape)});
}

VRMarkerShape DSChartInterface::GetMarkerShape() {
  constexpr ChartMarker kKnown[] = {kNoMarker, kSquareMarker, kCircleMarker, kDiamondMarker, kTriangleMarker};
  if (!graph_) return kOwnMarkerShapes;
  const GraphLook graph(graph_);
  const int16_t shape = IsThreeD(graph.type())
                            ? graph.get(attribute::MarkerShape3D, {ChartObject::Riser3D, 0})
                            : graph.get(attribute::MarkerShape, {ChartObject::Riser, 0});
  // The cast holds because the known shapes have the same numbers in both enums, as SetMarkerShape
  // also assumes. Only series 0 was asked, and it speaks for all.
  return std::ranges::count(kKnown, ChartMarker(shape)) ? VRMarkerShape(shape) : kOwnMarkerShapes;
}

}  // namespace vr
