// A report with an OLAP grid for each country: a column tells the member of the slice.
#include "engine/servers/server_report.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_definition.h"
#include "pdf_pages.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/data_kind.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// The cube does not know the first one, which has ordered nothing yet.
constexpr const char* kCountries[][2] = {
    {"Norway", "Norwegen"}, {"France", "Frankreich"}, {"Germany", "Deutschland"}};

// Shows one country, which the field names.
void sliceBy(RDOlapGridObject& grid, RDFieldDefinition& country) {
  RDOlapGridQualifyDimConditionList slices = CopySlices(grid.GetDefinition().GetSlices());
  RDFieldDefinition* field = &country;
  FindSlice(slices, "Region")->SetFields({&field, 1});
  must(grid.GetDefinition().SetSliceConditions(slices));
  showInHeading(grid, {"Region"}, OLAPItemEntry::Above);
}

struct CountryReport : KeptReport {
  CountryReport() : KeptReport(Bare{}) {
    std::vector<std::vector<ValueBytes>> rows;
    for (auto& [name, alias] : kCountries)
      rows.push_back({ValueBytes::OfText(name), ValueBytes::OfText(alias)});
    const MemoryRows countries = makeRows({{"Region", "Region, Level 1", FieldType::String, 20},
                                           {"Region", "Region, Gen 2", FieldType::String, 20}},
                                          std::move(rows));
    database().setColumns(countries);
    database().setRows(countries);
    definition().settings.dataKind = kOlapData;

    RDOlapGridObject& grid = addOlapGrid(details(), star,
                                         {.rows = {{"Product", 2, 2}},
                                          .columns = {{"Date", 2, 2}},
                                          .slices = {{"Measures", "\\\\Orders"}},
                                          .heading = {"Region"}});
    sliceBy(grid, field("Region.Region, Level 1"));
  }

  Star star;
};

}  // namespace

TEST_CASE("A page dimension prints one grid for each country, under its name") {
  CountryReport report;
  std::string printed, expected;
  for (const auto& page : printedLines(report))
    for (const std::string& line : page) printed += line + '\n';

  for (auto& [name, alias] : kCountries) {
    const auto ordersOf = [&](const std::string& family) {
      std::string line = family;
      for (auto& row : report.star.database.query("SELECT count(*) FROM " + std::string(kStarFacts) +
                                                  " WHERE country = '" + name + "' AND family = '" + family +
                                                  "' GROUP BY year ORDER BY year"))
        line += " " + row[0] + ".00";
      return line + '\n';
    };
    expected += std::string(alias) + "\n2023 2024\n" + ordersOf("Tools") + ordersOf("Toys");
  }
  CHECK(printed == expected);
}

TEST_CASE("The countries come from the cube too, by the driver that shows its dimensions as tables") {
  Star star;
  LinkedReport report;
  report.tables.addServerTable("Region", {{.serverName = star.definition, .database = "Sales"}}, "Region",
                               "XQSOLAP.DLL");
  RDFieldDefinition& country = report.field("Region.Region, Level 1");
  RDSection& header = *report.addGroup(country).GetHeaderArea().GetSections()[0];
  RDOlapGridObject& grid = addOlapGrid(header, star,
                                       {.rows = {{"Date", 1, 1}},
                                        .columns = {{"Product", 2, 2}},
                                        .slices = {{"Measures", "\\\\Orders"}},
                                        .heading = {"Region"}});
  sliceBy(grid, country);
  report.select("{Region.Region, Level 1} <> \"Region Unassigned\"");
  std::string printed, expected;
  for (const auto& page : printedLines(report))
    for (const std::string& line : page) printed += line + '\n';
  for (const auto& row : star.database.query(
           "SELECT country, count(*) FILTER (WHERE family = 'Tools'), count(*) FILTER (WHERE family = 'Toys')"
           " FROM " +
           std::string(kStarFacts) + " WHERE country IS NOT NULL GROUP BY country ORDER BY country"))
    expected += row[0] + "\nTools Toys\nDate " + row[1] + ".00 " + row[2] + ".00\n";
  CHECK(printed == expected);
}

TEST_CASE("A report that is saved with its data prints the same without its cube, also when it was changed") {
  CountryReport report;
  const std::string pages = report.pages();
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    INFO(form);
    writeFile(report.star.definition, "");
    RDReportObject& grid = *opened.definition().GetOlapGrids()[0];
    must(opened.document().SubmitCommand(std::make_unique<MoveResizeCommand>(
        opened.document(), grid, MoveResizeRequest{.rect = grid.GetContentRect().moved({300, 0})})));
    KeptReport again(opened.save());  // before anybody has looked at a page
    CHECK(again.pages() == pages);
    CHECK(opened.pages() == pages);
  });
}

TEST_CASE("A report is saved with the values of all its grids, also when nobody has looked at its pages") {
  CountryReport seen, unseen;
  const std::string pages = seen.pages();
  DataSourceUse records;
  unseen.readRecords(records);
  unseen.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    INFO(form);
    writeFile(unseen.star.definition, "");
    CHECK(opened.pages() == pages);
  });
}
