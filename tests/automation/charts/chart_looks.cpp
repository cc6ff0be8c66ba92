// What clients change of a chart's look.
#include "automation/charts/chart_numbers.h"
#include "client/FieldDefinitions.h"
#include "client_charts.h"
#include "model/library.h"
#include "report/definition/change.h"

using namespace vr;
using client::Value;

namespace {

struct Setting {
  const char* name;
  Value value;
};
// One row of the test: a chart type, the setting that must show, and the settings that have to
// come first.
struct Look {
  VRGraphType type;
  Setting changed;
  std::vector<Setting> before{};  // what it needs to have a look
};
// The axis settings show their effect under a range of the chart's own, so these two are put
// first: automatic range off, and a top value of 50.
const Setting kOwnRange{"AutoRangeDataAxis", false}, kToFifty{"MaxDataAxisValue", 50.0};

// The rows run in order on one chart and keep what earlier rows set. Setting
// DataAxisDivisionMethod to 0 is a change just because the row before left it at 1, and the line
// chart turns AutoRangeDataAxis back on after the bar rows turned it off. Moving a row can
// therefore make its check fail.
const Look kLooks[] = {
    {vrSideBySideBarGraph, {"Title", "Orders"}},
    {vrSideBySideBarGraph, {"SubTitle", "of all countries"}},
    {vrSideBySideBarGraph, {"FootNote", "in dollars"}},
    {vrSideBySideBarGraph, {"XAxisTitle", "Countries"}},
    {vrSideBySideBarGraph, {"YAxisTitle", "Dollars"}},
    {vr3DBarGraph, {"ZAxisTitle", "Cities"}},
    {vrSideBySideBarGraph, {"AutoRangeDataAxis", false}, {kToFifty}},
    {vrSideBySideBarGraph, {"MaxDataAxisValue", 30.0}, {kOwnRange, kToFifty}},
    {vrSideBySideBarGraph, {"MinDataAxisValue", -5.0}, {kOwnRange, kToFifty}},
    {vrSideBySideBarGraph, {"DataAxisNumberFormat", int32_t(vrCurrencyTwoDecimal)}, {kOwnRange, kToFifty}},
    {vrSideBySideBarGraph, {"DataAxisDivisionNumber", 7}, {{"DataAxisDivisionMethod", 1}}},
    {vrSideBySideBarGraph, {"DataAxisDivisionMethod", 0}, {{"DataAxisDivisionNumber", 7}}},
    {vrSideBySideBarGraph, {"DataAxisGridline", int32_t(vrMajorGridlines)}},
    {vr3DBarGraph, {"GroupAxisGridline", int32_t(vrMajorGridlines)}},
    {vr3DBarGraph, {"SeriesAxisGridline", int32_t(vrMajorGridlines)}},
    {vr3DBarGraph, {"ViewingAngle", int32_t(vrFromTheTopAngle)}},
    {vrSideBySideBarGraph, {"LegendPosition", int32_t(vrPlaceBottom)}},
    {vrSideBySideBarGraph, {"EnableShowLegend", false}},
    {vrSideBySideBarGraph, {"GraphDirection", int32_t(vrHorizontalGraph)}},
    {vrSideBySideBarGraph, {"BarSize", int32_t(vrMinimumBarSize)}},
    {vrSideBySideBarGraph, {"DataPoint", int32_t(vrShowValue)}},
    {vrSideBySideBarGraph, {"DataValueNumberFormat", int32_t(vrTwoDecimal)}},
    {vrSideBySideBarGraph, {"GraphColor", int32_t(vrBlackAndWhiteGraph)}},
    {vrLineWithMarkersGraph, {"EnableAutoScaleDataAxis", true}, {{"AutoRangeDataAxis", true}}},
    {vrLineWithMarkersGraph, {"MarkerSize", int32_t(vrSmallMarkers)}},
    {vrLineWithMarkersGraph, {"MarkerShape", int32_t(vrTriangleShape)}},
    {vrRegularPieGraph, {"PieSize", int32_t(vrMinimumPieSize)}},
    {vrRegularPieGraph, {"SliceDetachment", int32_t(vrLargestSlice)}},
    {vrRegularPieGraph, {"LegendLayout", int32_t(vrAmountLayout)}},
};

}  // namespace

TEST_CASE("Each setting changes the picture of a chart of a type that has it") {
  // Two passes, since the charts need different data: a pie gets one condition, while the other
  // types get Country and City, which gives the 3D bars a series axis.
  for (const bool isPie : {false, true}) {
    ClientCharts charts;
    const client::GraphObject chart =
        isPie ? charts.add(vrDetailGraph, {"{O.Country}"}, "{O.Amount}")
              : charts.add(vrDetailGraph, {"{O.Country}", "{O.City}"}, "{O.Amount}");
    // Settings are put by name, so a row can hold any property as a string and a value.
    const client::Object byName(chart);
    for (const Look& look : kLooks) {
      // Skips a row when its type belongs to the other pass, so each row runs once.
      if ((look.type == vrRegularPieGraph) != isPie) continue;
      CAPTURE(std::string(look.changed.name));
      chart.setGraphType(look.type);
      // These go in before the first picture is taken, so a difference comes from the tested
      // setting alone.
      for (const Setting& setting : look.before) byName.put(setting.name, setting.value);
      const std::string before = charts.picture();
      byName.put(look.changed.name, look.changed.value);
      CHECK(charts.picture() != before);
    }
  }
}

TEST_CASE("Clients have a name for each type of chart") {
  const std::span names(typeVRGraphType.values, typeVRGraphType.count);
  for (const ChartSubtypeRow& row : chartSubtypes()) {
    // Where the table has no entry for a subtype, the engine's own number serves the client too.
    const int32_t number = clientNumber(kGraphTypeNumbers, row.subtype).value_or(int32_t(row.subtype));
    // Exactly one name is wanted: none would leave the type without a name, and two would make it
    // ambiguous.
    CHECK_MESSAGE(std::ranges::count(names, number, &EnumMember::value) == 1, number);
    // The way back has to lead to the same subtype, with the same fallback for numbers that the
    // table does not hold.
    CHECK(engineNumber(kGraphTypeNumbers, number).value_or(ChartSubtype(number)) == row.subtype);
  }
}

TEST_CASE("Several numbers may mean one type or place, and clients read one of them") {
  ClientCharts charts;
  const client::Object chart(charts.add(vrDetailGraph, {"{O.Country}", "{O.City}"}, "{O.Amount}"));
  // Each row puts a number and tells which one is read afterwards. 20 comes back as
  // vrStackedAreaGraph, while 15 comes back as itself. The chart is shared, so the row with
  // vrPlaceCustom starts from the left place that the row before it set.
  const struct {
    const char* property;
    int32_t put, read;
  } kNumbers[] = {
      {"GraphType", 20, vrStackedAreaGraph},
      {"GraphType", 22, vrPercentAreaGraph},
      {"GraphType", 23, vrFaked3DStackedAreaGraph},
      {"GraphType", 25, vrFaked3DPercentAreaGraph},
      {"GraphType", 82, vrRegularRadarGraph},
      {"GraphType", 81, vrStackedRadarGraph},
      {"GraphType", 15, 15},
      {"LegendPosition", 6, vrPlaceBottom},
      {"LegendPosition", 0, vrPlaceRight},
      {"LegendPosition", 1, vrPlaceBottom},
      {"LegendPosition", 5, vrPlaceLeft},
      {"LegendPosition", vrPlaceCustom, vrPlaceLeft},
  };
  for (auto& row : kNumbers) {
    CAPTURE(row.put);
    chart.put(row.property, row.put);
    CHECK(int32_t(chart.get(row.property).number()) == row.read);
  }
}

TEST_CASE("A title is made from the data until a client gives it") {
  ClientCharts charts;
  const client::GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}"}, "{O.Amount}");
  CHECK(chart.IsGroupsTitleByDefault());
  CHECK(chart.GroupsTitle() == "Country");
  // GroupsTitle and XAxisTitle are two names for one title: what is set through one is read
  // through the other.
  chart.setXAxisTitle("Land");
  CHECK(chart.GroupsTitle() == "Land");
  CHECK_FALSE(chart.IsXAxisTitleByDefault());
  // A title given by the client stays when the conditions change.
  chart.ConditionFields().Add("{O.City}");
  CHECK(chart.GroupsTitle() == "Land");
  // The title is made again from the conditions there are now, so the City added meanwhile appears
  // in it.
  chart.setIsXAxisTitleByDefault(true);
  CHECK(chart.GroupsTitle() == "Country & City");
}

TEST_CASE("Only what changes a chart ends undo") {
  ClientCharts charts;
  const client::GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}"}, "{O.Amount}");
  const client::Object font(chart.TitleFont().as<IDispatch>());
  // Adding a second chart gives the document something to undo, which the steps below either keep
  // or end.
  charts.addChart(charts.section(AreaKind::Group), charts.style());
  std::string name;
  charts.changes.clear();
  // Putting the value that is already there must not send any change.
  chart.setBarSize(chart.BarSize());
  CHECK(charts.changes.empty());
  // The new font size is sent as a change of content, yet the undo of the added chart stays
  // available.
  font.put("Size", 20);
  CHECK(charts.sent(ChangeObjectContent));
  CHECK(charts.document().GetUndoName(name));
  // A really new bar size does end undo.
  chart.setBarSize(vrSmallBarSize);
  CHECK_FALSE(charts.document().GetUndoName(name));
}

TEST_CASE("A chart has the markers that its properties name, also before somebody chooses them") {
  ClientCharts charts;
  const client::GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}", "{O.City}"}, "{O.Amount}");
  chart.setGraphType(vrLineWithMarkersGraph);
  CHECK(chart.MarkerShape() == vrRectangleShape);
  CHECK(chart.MarkerSize() == vrMediumMarkers);
  // The picture with untouched markers is kept, to compare it with one where the same shape and
  // size were chosen.
  const std::string first = charts.picture();
  chart.setMarkerShape(vrTriangleShape);
  chart.setMarkerSize(vrLargeMarkers);
  CHECK(charts.picture() != first);
  // Choosing what the properties named at first has to restore the first picture exactly. If
  // drawing used other defaults than the properties report, this would differ.
  chart.setMarkerShape(vrRectangleShape);
  chart.setMarkerSize(vrMediumMarkers);
  CHECK(charts.picture() == first);
}
