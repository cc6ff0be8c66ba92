// What a chart does not take from its clients. It stays as it was.
#include "client/CrossTabObject.h"
#include "client/FieldDefinitions.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client_charts.h"
#include "platform/com/safe_array.h"
#include "report/definition/change.h"

using namespace vr;
using client::GraphObject;
using client::Object;
using client::Value;

namespace {

// Four strings in an array of one dimension, counted from 0, which is not the form in which
// specified groups are passed.
Value flatArray() {
  const SAFEARRAYBOUND four{4, 0};
  Variant array;
  array.parray = SafeArrayCreate(VT_BSTR, 1, &four);
  array.vt = VT_ARRAY | VT_BSTR;
  return array;
}

// Each value is put by name into a chart with one condition and one summary. A scatter chart fails
// with a message of its own, since it needs two values.
const struct {
  const char* property;
  Value value;
  const char* failure;
} kRefusedValues[] = {
    {"GraphType", vrXYScatterGraph, "Number of Summary fields is not appropriate for Chart type."},
    {"GraphType", 7, "E_INVALIDARG"},
    {"GraphType", -1, "E_INVALIDARG"},
    {"GraphType", vrUnknownGraph, "E_NOTIMPL"},
    {"PieSize", 20, "E_INVALIDARG"},
    {"MarkerShape", 2, "E_INVALIDARG"},
    {"DataAxisGridline", 4, "E_INVALIDARG"},
    {"DataAxisDivisionNumber", 0, "E_INVALIDARG"},
    {"MaxDataAxisValue", std::numeric_limits<double>::quiet_NaN(), "E_INVALIDARG"},
    {"MinData2AxisValue", std::numeric_limits<double>::infinity(), "E_INVALIDARG"},
    {"SeriesAxisDivisionNumber", 101, "E_INVALIDARG"},
    {"LegendPosition", 3, "E_INVALIDARG"},
};

// Calls that fail on the same chart. Its one condition is Country, so City cannot be deleted and
// place 2 does not exist. Place 0 fails because the collections count from 1.
const struct {
  std::function<void(const GraphObject&)> call;
  const char* failure;
} kRefusedCalls[] = {
    {[](auto& chart) { chart.setTitleFont(nullptr); }, "E_INVALIDARG"},
    {[](auto& chart) { chart.ConditionFields().Add("{O.Note}"); }, "Invalid graph data type."},
    {[](auto& chart) { chart.ConditionFields().Add(chart.SummaryFields()[1]); }, "Invalid graph data type."},
    {[](auto& chart) { chart.ConditionFields().Add("{O.Nothing}"); }, "E_INVALIDARG"},
    {[](auto& chart) { chart.ConditionFields().Delete("{O.City}"); }, "E_INVALIDARG"},
    {[](auto& chart) { chart.ConditionFields().Delete(2); }, "DISP_E_BADINDEX"},
    {[](auto& chart) { chart.ConditionFields().Item(0); }, "DISP_E_BADINDEX"},
    {[](auto& chart) { chart.SummaryFields().Delete(0); }, "DISP_E_BADINDEX"},
    {[](auto& chart) { chart.setConditionFieldSortOrder(2, vrOriginalOrder); }, "Invalid group number."},
    {[](auto& chart) { chart.setConditionFieldSortOrder(1, VRSortDirection(4)); }, "Invalid sort direction."},
    {[](auto& chart) { chart.setSpecifiedGroups(1, flatArray()); }, "E_INVALIDARG"},
    {[](auto& chart) { chart.CrossTabObject(); }, "E_INVALIDARG"},
};

}  // namespace

TEST_CASE("What does not suit a chart is refused, and changes nothing") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}"}, "{O.Amount}");
  // Specified groups can be read only after the order says that there are some.
  CHECK(failureOf([&] { chart.SpecifiedGroups(1); }) == "vrSpecified is not set for sortDirection");
  // With this order set, the flat array below is refused for its form and not for the order.
  chart.setConditionFieldSortOrder(1, vrSpecifiedOrder);
  // The saved report is compared before and after all the refused puts and calls, so even half a
  // change by one of them would show.
  const std::string before = charts.TestReport::save();
  charts.changes.clear();
  for (auto& row : kRefusedValues)
    CHECK(failureOf([&] { Object(chart).put(row.property, row.value); }) == row.failure);
  for (auto& row : kRefusedCalls) CHECK(failureOf([&] { row.call(chart); }) == row.failure);
  CHECK(charts.TestReport::save() == before);
  CHECK_FALSE(charts.sent(ChangeObjectContent));

  chart.ConditionFields().Add("{O.City}");
  // City made the second condition, and a third is refused.
  CHECK(failureOf([&] { chart.ConditionFields().Add("{O.Id}"); }) == "E_INVALIDARG");
}

TEST_CASE("Charts stand in the areas of the report and of its groups, and show what is there") {
  ClientCharts charts;
  const client::Sections sections = charts.report.Sections();
  const GraphObject chart = charts.add(vrDetailGraph, {}, "{O.Amount}");
  // The details and the page header take no chart. A cross-tab chart is refused in the report
  // header as well when it gets no cross-tab, or another chart in its place.
  const struct {
    const char* section;
    VRGraphDataType type;
    Value crossTab;
  } kRefused[] = {{"D", vrDetailGraph, {}},       {"PH", vrDetailGraph, {}},
                  {"RH", vrOlapGraph, {}},        {"RH", vrCrossTabGraph, {}},
                  {"RH", vrCrossTabGraph, chart}, {"RH", VRGraphDataType(9), {}}};
  for (auto& row : kRefused)
    CHECK(failureOf([&] { sections[row.section].AddGraphObject(row.type, 0, 0, row.crossTab); }) ==
          "E_INVALIDARG");
  // The footer of the second group does take a chart of groups, so the refusals above do not come
  // from AddGraphObject in general.
  CHECK(sections["GF2"].AddGraphObject(vrGroupGraph, 0, 0).Kind() == vrGraphObject);
}

// Follows one font and one chart through the printing of their section: changes are refused inside
// the format event, and work again after it.
TEST_CASE("Nothing of a chart changes while its section prints") {
  ClientCharts charts;
  const GraphObject chart = charts.add(vrDetailGraph, {"{O.Country}"}, "{O.Amount}");
  const Object font(chart.TitleFont().as<IDispatch>());
  const double size = font.get("Size").number();
  RDSection& header = charts.section(AreaKind::Report);
  header.EnterFormatting();
  {
    // The event has to end before LeaveFormatting, so it has a block of its own.
    const RDSection::FormatEventScope event(header);
    for (const char* name : {"Title", "GraphType", "EnableForEachRecord", "MarkerSize", "IsTitleByDefault"})
      CHECK(failureOf([&] { Object(chart).put(name, 1); }) == "E_ACCESSDENIED");
    CHECK(failureOf([&] { chart.ConditionFields().Delete(1); }) == "E_ACCESSDENIED");
    // Just the failure counts here, not its text. The size is read afterwards to see that the font
    // kept it, and reading stays allowed.
    CHECK(failureOf([&] { font.put("Size", 30); }) != "");
    CHECK(font.get("Size").number() == size);
  }
  header.LeaveFormatting();
  // The font object obtained before printing still belongs to the chart: its new size is found in
  // a font that is fetched anew.
  font.put("Size", 30);
  CHECK(Object(chart.TitleFont().as<IDispatch>()).get("Size").number() == 30);
}
