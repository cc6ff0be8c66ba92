// Prints the demo's orders as a map of all countries and a chart for each. It adds them with the library's
// own classes, as the object model cannot yet:
//   charts_demo FOLDER
#include "charts/chart/chart_style.h"
#include "charts/commands/chart_commands.h"
#include "charts/maps/map_object.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "platform/com/font.h"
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
constexpr int32_t kMargin = 720, kWidth = 10400, kGap = 200;
constexpr Rect kHeading{0, 0, kWidth, 520}, kMap{0, 600, kWidth, 4800}, kChart{0, 500, kWidth, 4800};
constexpr uint32_t kBlue = 0x8C4600;

template <class Shown>
void style(const Shown& object, const Rect& place, int32_t points, uint32_t colour) {
  object.setFont(OleCreateFontIndirect({.name = "Arial", .size = CURRENCY{points * 10'000}, .weight = 700})
                     .as<IFontDisp>());
  object.setTextColor(colour);
  object.setWidth(place.width());
  object.setHeight(place.height());
}

// The groups that the charts show, and their headings.
void designGroups(const Report& report, const std::string& database) {
  report.setReportTitle(kTitle);
  report.setPaperSize(vrPaperA4);
  const DatabaseTables tables = report.Database().Tables();
  for (const char* name : {"Orders", "Customers"}) tables.Add(name, {}, {}, {}, "XQSODBC.DLL", database);
  report.Database().Links().Add(tables[1], tables[2], "{Orders.customer}", "{Customers.id}", vrJTEqual,
                                vrLTLookupParallel, false, -1);
  report.FormulaFields().Add("Sales", "{Orders.quantity} * {Orders.price}");
  report.AddGroup(0, tables[2].Fields().GetItemByName("country"), vrGCAnyValue, vrAscendingOrder);
  report.AddGroup(1, tables[1].Fields().GetItemByName("day"), vrGCMonthly, vrAscendingOrder);

  for (const Section& section : report.Sections()) section.setSuppress(true);
  const Section header = report.Sections()["RH"], country = report.Sections()["GH1"];
  header.setSuppress(false);
  country.setSuppress(false);
  header.setHeight(kMap.bottom + kGap);
  country.setHeight(kChart.bottom + kGap);
  style(header.AddTextObject(kTitle, 0, 0), kHeading, 20, kBlue);
  style(country.AddFieldObject(report.GroupNameFields()[1], 0, 0), kHeading, 14, kBlue);
}

void addMap(RDReportDefinition& report) {
  auto look = makeRef<RDMapStyle>();
  look->settings.usesLegendTitles = true;
  look->settings.legendTitle = "Sales in dollars";
  look->settings.ranges.first = rgb(222, 235, 247);
  look->settings.ranges.last = rgb(8, 69, 148);
  RDSection& header = *report.GetSection(AreaKind::Report, 0);
  auto map = std::make_unique<RDMapObject>(
      header, makeRef<RDMapDefinition>(report, sumsByGroup(report, 0, "@Sales"), nullptr, std::move(look)));
  report.InsertObject(std::move(map), header, kMap);
}

void addChart(RDReportDefinition& report) {
  auto look = makeRef<RDChartStyle>(report);
  ChartStyleSettings& settings = look->settings;
  settings.types = {ChartType::Bar, ChartSubtype::Bars};
  settings.ResetAxisOptions();
  look->LoadTemplateForType();
  settings.showLegend = false;
  settings.dataPoint = vrShowValue;
  settings.dataValueFormat = vrCurrencyNoDecimal;
  for (ChartTitle& title : settings.titles)
    title.isDefault = false;  // The section's heading names the country.
  settings.SetTitle(ChartText::DataTitle, "Sales in dollars");
  look->ApplyToGraph();
  std::unique_ptr<RDValueGridDefinitionBase> data = sumsByGroup(report, 1, "@Sales");
  look->ApplyDataLayout(*data);
  RDReportDocument& document = *report.GetDocument();
  checkOrders(document.SubmitCommand(std::make_unique<InsertChartCommand>(
      document, std::move(data), std::move(look), *report.GetSection(AreaKind::Group, 0), kChart)));
}

void run(const std::filesystem::path& folder) {
  puts("Printing the orders as a map and charts");
  const Application application = Application::create();
  const Report report = application.NewReport();
  designGroups(report, folder / "orders.db");
  const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report.get()).as<IUnknown>();
  RDReportDefinition& definition = *dynamic_cast<RDReportDocument&>(*identity).GetReportDefinition();
  definition.SetPageMargins({kMargin, kMargin, kMargin, kMargin});
  addMap(definition);
  addChart(definition);
  const std::filesystem::path design = folder / "charts.rpt";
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
