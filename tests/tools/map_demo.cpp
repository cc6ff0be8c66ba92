// Prints the demo's orders as a map of all countries. It adds the map with the library's own classes, since
// the object model has no call for it:
//   map_demo FOLDER
#include <cstdio>
#include <filesystem>

#include "charts/maps/map_object.h"
#include "client/Application.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "orders/report_parts.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "support/sums_by_group.h"

using namespace vr;
using namespace vr::client;

namespace {

constexpr char kTitle[] = "Sales by country";
// Left, top, right and bottom: the map is 4800 - 600 = 4200 twips high, and the 600 above it are
// for the title.
constexpr Rect kMap{0, 600, kWidth, 4800};  // twips

void addMap(RDReportDefinition& report) {
  auto look = makeRef<RDMapStyle>();
  look->settings.usesLegendTitles = true;
  look->settings.legendTitle = "Sales in dollars";
  // Pale blue for the first range, dark blue for the last.
  look->settings.ranges.first = rgb(222, 235, 247);
  look->settings.ranges.last = rgb(8, 69, 148);
  RDSection& header = *report.GetSection(AreaKind::Report, 0);
  // The sums are those of group 0, the countries, so the group must be in the report before this
  // is called. The map takes over the style, and the report then takes over the map.
  auto map = std::make_unique<RDMapObject>(
      header, makeRef<RDMapDefinition>(report, sumsByGroup(report, 0, "@Amount"), nullptr, std::move(look)));
  InsertObject(report, std::move(map), header, kMap);
}

void run(const std::filesystem::path& folder) {
  const Application application = Application::create();
  const std::string design = folder / "map.rpt", pdf = folder / "map.pdf";
  {
    const Report report = newReport(application, kTitle);
    addTables(report, folder / "orders.db");
    report.AddGroup(0, fieldOf(report, kCustomers, "country"), vrGCAnyValue, vrAscendingOrder);
    // Suppress the lot, then show the report header alone: the records are needed for the sums but
    // are not printed.
    for (const Section& section : report.Sections()) section.setSuppress(true);
    const Section header = report.Sections()["RH"];
    header.setSuppress(false);
    // The section ends where the map ends, so a taller kMap makes it grow as well.
    header.setHeight(kMap.bottom);
    styled(header.AddTextObject(kTitle, 0, 0), kWidth, {20, true, kBlue});
    // From the interface to the identity of the COM object, then to the library's class. The cast
    // throws if the object is of another class.
    const ComPtr<IUnknown> identity = ComPtr<IUnknown>(report.get()).as<IUnknown>();
    addMap(*dynamic_cast<RDReportDocument&>(*identity).GetReportDefinition());
    report.Save(design);
  }
  // Opens what was saved, so the print also shows that the map can be stored and read back.
  const Report report = application.OpenReport(design);
  report.setDisplayProgressDialog(false);
  report.SelectPrinter("PDF", "PDF", pdf);
  report.PrintOut(false);
  printf("Printed the sales as a map\n  %s\n", pdf.c_str());
}

}  // namespace

int main(int argc, char** argv) try {
  run(std::filesystem::absolute(argc > 1 ? argv[1] : "."));
} catch (const std::exception& e) {
  fprintf(stderr, "map_demo: %s\n", e.what());
  return 1;
}
