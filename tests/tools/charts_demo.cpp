// Prints the demo's orders as a map of all countries, a chart for each and one of the sizes of orders. It
// adds the map with the library's own classes, since the object model has no call for it:
//   charts_demo FOLDER
#include "charts/maps/map_object.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/FieldDefinitions.h"
#include "client/GraphObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "platform/com/font.h"
#include "platform/com/safe_array.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/orders_report.h"
#include "support/sums_by_group.h"
#include "tools/printed_design.h"

using namespace vr;
using namespace vr::client;

namespace {

// Lengths are twips.
constexpr char kTitle[] = "Sales by country and month";
// The printed width and both margins take 10400 + 2 * 720 = 11840 twips, just under the 11906 of
// an A4 sheet. Widen one and the other must shrink.
constexpr int32_t kMargin = 720, kWidth = 10400, kGap = 200;
// The third and fourth numbers are the right and bottom edges, not sizes: kChart is 4800 - 500 =
// 4300 twips high. The tops leave room for a heading in the same section.
constexpr Rect kHeading{0, 0, kWidth, 520}, kMap{0, 600, kWidth, 4800}, kChart{0, 500, kWidth, 4800};
constexpr uint32_t kBlue = 0x8C4600;

// A template, since it serves text objects and field objects alike: it needs nothing but the four
// setters that it calls.
template <class Shown>
void style(const Shown& object, const Rect& place, int32_t points, uint32_t colour) {
  // An OLE CURRENCY counts ten-thousandths, so 20 points are passed as 200,000. A weight of 700 is
  // bold.
  object.setFont(OleCreateFontIndirect({.name = "Arial", .size = CURRENCY{points * 10'000}, .weight = 700})
                     .as<IFontDisp>());
  object.setTextColor(colour);
  object.setWidth(place.width());
  object.setHeight(place.height());
}

// The groups that the charts show, and their headings.
void designGroups(const Report& report, const std::string& database) {
  // Must run before the map and the charts are added, because they refer to the groups, the tables
  // and the formula that are made here.
  report.setReportTitle(kTitle);
  report.setPaperSize(vrPaperA4);
  const DatabaseTables tables = report.Database().Tables();
  for (const char* name : {"Orders", "Customers"}) tables.Add(name, {}, {}, {}, "XQSODBC.DLL", database);
  // The collection counts from 1 in the order of the calls to Add, so tables[1] is Orders and
  // tables[2] is Customers. Swapping the names in the loop above would turn the link round.
  report.Database().Links().Add(tables[1], tables[2], "{Orders.customer}", "{Customers.id}", vrJTEqual,
                                vrLTLookupParallel, false, -1);
  report.FormulaFields().Add("Sales", "{Orders.quantity} * {Orders.price}");
  report.AddGroup(0, tables[2].Fields().GetItemByName("country"), vrGCAnyValue, vrAscendingOrder);
  // Months lie inside countries: this group has index 1, under the group of countries at index 0.
  report.AddGroup(1, tables[1].Fields().GetItemByName("day"), vrGCMonthly, vrAscendingOrder);

  // Start with nothing shown, so that the records and the other bands stay off the page. Each
  // section that is to print has to be switched on again, here or in addChartOfSizes.
  for (const Section& section : report.Sections()) section.setSuppress(true);
  const Section header = report.Sections()["RH"], country = report.Sections()["GH1"];
  header.setSuppress(false);
  country.setSuppress(false);
  // The section must reach below its lowest object: 4800 + 200 = 5000 twips.
  header.setHeight(kMap.bottom + kGap);
  country.setHeight(kChart.bottom + kGap);
  style(header.AddTextObject(kTitle, 0, 0), kHeading, 20, kBlue);
  // Names of groups count from 1 while AddGroup counts from 0, so [1] is the country.
  style(country.AddFieldObject(report.GroupNameFields()[1], 0, 0), kHeading, 14, kBlue);
}

void addMap(RDReportDefinition& report) {
  auto look = makeRef<RDMapStyle>();
  look->settings.usesLegendTitles = true;
  look->settings.legendTitle = "Sales in dollars";
  // The ranges run from a pale blue for the first to a dark blue for the last.
  look->settings.ranges.first = rgb(222, 235, 247);
  look->settings.ranges.last = rgb(8, 69, 148);
  RDSection& header = *report.GetSection(AreaKind::Report, 0);
  // The 0 picks the outer group, so the map gets its sums of the formula by country. The section,
  // the definition and the style are built first, and the finished map is then moved into the
  // report.
  auto map = std::make_unique<RDMapObject>(
      header, makeRef<RDMapDefinition>(report, sumsByGroup(report, 0, "@Sales"), nullptr, std::move(look)));
  report.InsertObject(std::move(map), header, kMap);
}

// The settings that both charts share. It runs after the fields of a chart are set.
void designChart(const GraphObject& chart) {
  chart.setWidth(kChart.width());
  chart.setHeight(kChart.height());
  chart.setDataAxisGridline(vrMajorGridlines);
  chart.setEnableShowLegend(false);
  chart.setDataPoint(vrShowValue);
  chart.setDataValueNumberFormat(vrCurrencyNoDecimal);
  chart.setYAxisTitle("Sales in dollars");
  // The section has a heading.
  chart.setTitle("");
  chart.setSubTitle("");
  chart.setXAxisTitle("");
}

// The chart lies in the header of the first group, so it is printed once for a country and covers
// the months of that country. Its condition is the field of the inner group.
void addChartOfMonths(const Section& country) {
  const GraphObject chart = country.AddGraphObject(vrGroupGraph, kChart.left, kChart.top);
  chart.ConditionFields().Add("{Orders.day}");
  chart.SummaryFields().Add("Sum ({@Sales})");
  designChart(chart);
}

// Names and conditions, as an array of two rows.
Value namedGroups(std::initializer_list<std::array<const char*, 2>> groups) {
  // The first dimension has two places, for name and condition, and the second has one for each
  // group. With three groups the array is 2 by 3.
  const SAFEARRAYBOUND bounds[] = {{2, 0}, {uint32_t(groups.size()), 0}};
  Variant array;
  array.parray = SafeArrayCreate(VT_BSTR, 2, bounds);
  array.vt = VT_ARRAY | VT_BSTR;
  int32_t place[] = {0, 0};
  for (const auto& group : groups) {
    // For the second group the indices are {0, 1} for the name and {1, 1} for the condition.
    // SafeArrayPutElement copies the string, so the temporary Bstr may go at once.
    for (place[0] = 0; place[0] < 2; ++place[0])
      client::check(SafeArrayPutElement(array.parray, place, Bstr(group[size_t(place[0])]).get()));
    ++place[1];
  }
  return array;
}

// In groups that the report does not have.
void addChartOfSizes(const Section& footer) {
  // designGroups has suppressed the report footer with the rest.
  footer.setSuppress(false);
  style(footer.AddTextObject("Sales by size of order", 0, 0), kHeading, 14, kBlue);
  // A detail graph reads the records themselves, so its value is the bare formula, where the chart
  // of months names a sum.
  const GraphObject chart = footer.AddGraphObject(vrDetailGraph, kChart.left, kChart.top);
  chart.ConditionFields().Add("{Orders.quantity}");
  chart.SummaryFields().Add("{@Sales}");
  chart.setConditionFieldSortOrder(1, vrSpecifiedOrder);
  // The conditions do not overlap and cover whole quantities from 1 up: 1, then 2 to 4, then 5 and
  // more. A change to one limit needs a matching change to its neighbour.
  chart.setSpecifiedGroups(1, namedGroups({{"Single pieces", "{Orders.quantity} = 1"},
                                           {"Two to four", "{Orders.quantity} in 2 to 4"},
                                           {"Five and more", "{Orders.quantity} >= 5"}}));
  designChart(chart);
}

void run(const std::filesystem::path& folder) {
  puts("Printing the orders as a map and charts");
  const Application application = Application::create();
  const Report report = application.NewReport();
  designGroups(report, folder / "orders.db");
  // Asking for IUnknown gives the identity of the COM object, from which the cast reaches the
  // class behind the interface. If it is some other class, the cast to a reference throws and main
  // prints the message.
  const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report.get()).as<IUnknown>();
  RDReportDefinition& definition = *dynamic_cast<RDReportDocument&>(*identity).GetReportDefinition();
  definition.SetPageMargins({kMargin, kMargin, kMargin, kMargin});
  addMap(definition);
  addChartOfMonths(report.Sections()["GH1"]);
  addChartOfSizes(report.Sections()["RF"]);
  const std::filesystem::path design = folder / "charts.rpt";
  // printDesign opens the file, not this report, so the design must be saved first.
  report.Save(design);
  printDesign(application, design);
}

}  // namespace

int main(int argc, char** argv) try {
  run(std::filesystem::absolute(argc > 1 ? argv[1] : "."));
} catch (const std::exception& e) {
  fprintf(stderr, "charts_demo: %s\n", e.what());
  return 1;
}
