// A report with an OLAP grid for each country: a column tells the member of the slice.
#include "charts/commands/chart_commands.h"
#include "charts/data/olap_value_grid.h"
#include "engine/servers/server_report.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_definition.h"
#include "pdf_pages.h"
#include "report/commands/objects/move_resize.h"
#include "report/definition/data_kind.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_object.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// The cube does not know the first one, which has ordered nothing yet.
constexpr const char* kCountries[][2] = {
    {"Norway", "Norwegen"}, {"France", "Frankreich"}, {"Germany", "Deutschland"}};

// Shows one country, which the field names.
void sliceBy(RDOlapGridObject& grid, RDFieldDefinition& country) {
  // Works on a copy of the slices and sets it back as a whole. The result of FindSlice is used
  // without a check, so the grid must already have a slice for Region.
  RDOlapGridQualifyDimConditionList slices = CopySlices(grid.GetDefinition().GetSlices());
  // SetFields takes a pointer and a count; this variable serves as the array of one field.
  RDFieldDefinition* field = &country;
  FindSlice(slices, "Region")->SetFields({&field, 1});
  must(grid.GetDefinition().SetSliceConditions(slices));
  showInHeading(grid, {"Region"}, OLAPItemEntry::Above);
}

// Its table has one record for each country, and the grid stands in the details, so it is printed
// once per record with that record's country as its slice. The member star is declared last but
// still exists before the constructor body runs, which needs it for the grid.
struct CountryReport : KeptReport {
  CountryReport() : KeptReport(Bare{}) {
    std::vector<std::vector<ValueBytes>> rows;
    for (auto& [name, alias] : kCountries)
      rows.push_back({ValueBytes::OfText(name), ValueBytes::OfText(alias)});
    // The first column holds the name, such as France, and is the one that slices the grid. The
    // second holds the alias, Frankreich, which is what the heading prints.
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

// Adds a second grid, inside a subreport, to the one in the details. The subreport is filled
// first; then an object in the report header refers to it by its subdocument number.
void addGridInSubreport(CountryReport& report) {
  RDReportDefinition& sales = addSubreport(report.document());
  must(sales.FinishLoading());
  addOlapGrid(*sales.GetSection(AreaKind::Report), report.star,
              {.rows = {{"Region", 2, 2}}, .columns = {{"Date", 2, 2}}});
  RDSection& header = *report.definition().GetSection(AreaKind::Report);
  // The height equals the bottom of the subreport object inserted below, 300.
  SetSectionHeight(report.definition(), header, 300, false);
  const FontRef font = report.definition().GetFontManager()->GetFont({.face = "Arial", .size = 200});
  InsertObject(report.definition(),
               std::make_unique<RDSubreportObject>(&header, font, Color{},
                                                   sales.GetDocument()->GetSubdocumentNumber()),
               header, {0, 0, 9000, 300}, -1);
}

void hideGridBehindChart(CountryReport& report) {
  hideBehindChart(addOlapGrid(*report.definition().GetSection(AreaKind::Report), report.star,
                              {.rows = {{"Region", 2, 2}}, .columns = {{"Date", 2, 2}}}));
}

}  // namespace

TEST_CASE("A page dimension prints one grid for each country, under its name") {
  CountryReport report;
  std::string printed, expected;
  for (const auto& page : printedLines(report))
    for (const std::string& line : page) printed += line + '\n';

  // The query groups by year, so a country without orders yields no rows and its families stand
  // without numbers. Norway therefore expects "Norwegen", "2023 2024", "Tools" and "Toys", each on
  // its own line.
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
  // In the group header the grid is printed once for each country, however many records the group
  // has.
  RDSection& header = *report.addGroup(country).GetHeaderArea().GetSections()[0];
  RDOlapGridObject& grid = addOlapGrid(header, star,
                                       {.rows = {{"Date", 1, 1}},
                                        .columns = {{"Product", 2, 2}},
                                        .slices = {{"Measures", "\\\\Orders"}},
                                        .heading = {"Region"}});
  sliceBy(grid, country);
  // Leaves out the member for facts without a country, as the query below does with IS NOT NULL.
  report.select("{Region.Region, Level 1} <> \"Region Unassigned\"");
  std::string printed, expected;
  for (const auto& page : printedLines(report))
    for (const std::string& line : page) printed += line + '\n';
  // The expected headings are the names in the database, such as Germany, not the aliases that the
  // records of CountryReport supply. Sorting by country gives the order in which the groups are
  // printed.
  for (const auto& row : star.database.query(
           "SELECT country, count(*) FILTER (WHERE family = 'Tools'), count(*) FILTER (WHERE family = 'Toys')"
           " FROM " +
           std::string(kStarFacts) + " WHERE country IS NOT NULL GROUP BY country ORDER BY country"))
    expected += row[0] + "\nTools Toys\nDate " + row[1] + ".00 " + row[2] + ".00\n";
  CHECK(printed == expected);

  // A longer name than the design has room for is whole, too.
  report.select("{Region.Region, Level 1} = \"Region Unassigned\"");
  CHECK(printedLines(report)[0][0] == "Region Unassigned");
}

TEST_CASE("A report that is saved with its data prints the same without its cube, also when it was changed") {
  CountryReport report;
  const std::string pages = report.pages();
  report.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
    INFO(form);
    // Without a readable definition the cube cannot be opened, so the values of the grid have to
    // come from the saved file.
    writeFile(report.star.definition, "");
    RDReportObject& grid = *opened.definition().GetOlapGrids()[0];
    // The move changes the document but not the text of its pages, so the comparisons with the
    // pages from before still hold.
    must(opened.document().SubmitCommand(std::make_unique<MoveResizeCommand>(
        opened.document(), grid, MoveResizeRequest{.rect = grid.GetContentRect().moved({300, 0})})));
    KeptReport again(opened.save());  // before anybody has looked at a page
    CHECK(again.pages() == pages);
    CHECK(opened.pages() == pages);
  });
}

TEST_CASE("A report is saved with the values of all its grids, also when nobody has looked at its pages") {
  // CountryReport already has a grid in its details, so the first case changes nothing and the
  // others add a second grid elsewhere.
  const struct {
    const char* place;
    void (*change)(CountryReport&);
  } cases[] = {
      {"in the details",
       [](CountryReport&) {
       }},
      {"in a subreport", addGridInSubreport},
      {"behind its chart", hideGridBehindChart},
  };
  for (const auto& test : cases) {
    CAPTURE(std::string(test.place));
    CountryReport seen, unseen;
    // Both reports get the same change, so the pages of the one that is printed are the measure
    // for the one that is not.
    for (CountryReport* report : {&seen, &unseen}) test.change(*report);
    const auto pages = printedLines(seen);
    DataSourceUse records;
    // Reads the records without formatting a page, so saving cannot rely on grid values that
    // printing would have fetched.
    unseen.readRecords(records);
    unseen.forEachSavedForm([&](KeptReport& opened, const std::string& form) {
      INFO(form);
      writeFile(unseen.star.definition, "");
      CHECK(printedLines(opened) == pages);
      // Puts the cube back, so that the next saved form does not begin with an empty definition.
      writeFile(unseen.star.definition, starDefinition("shop.db"));
    });
  }
}

TEST_CASE("While the cube is away, a file keeps the records beside a grid that has lost its values") {
  for (const FileFormat format : {FileFormat::Current, FileFormat::Older}) {
    CAPTURE(int(format));
    const Star star;
    KeptReport report;
    addOlapGrid(*report.definition().GetSection(AreaKind::Report), star,
                {.rows = {{"Region", 2, 2}}, .columns = {{"Date", 2, 2}}});
    static_cast<void>(report.pages());
    KeptReport opened(report.save(format));
    // From here on the records can come only from the file.
    opened.emptyDatabase();
    auto& grid = static_cast<RDOlapGridObject&>(*opened.definition().GetOlapGrids()[0]);
    // The values that were saved with the grid belong to the other setting of the aliases, so they
    // no longer fit it.
    grid.GetDefinition().SetUseAliases(!grid.GetDefinition().GetUseAliases());
    // The saved records must still be there to be selected and sorted anew: amounts above 5,
    // largest first, end the pages with 7.00 and 6.00.
    opened.select("{O.Amount} > 5");
    opened.sortBy("O.Amount", vrDescendingOrder);
    opened.document().SetModified(true);
    // The cube is away only while the report is saved again. It returns before printing, so that
    // both reports can fetch the values of the grid anew.
    writeFile(star.definition, "");
    KeptReport again(opened.save(format));
    writeFile(star.definition, starDefinition("shop.db"));
    const std::string pages = again.pages();
    CHECK(pages.ends_with(" r 7.00 s 6.00"));
    CHECK(pages == opened.pages());
  }
}
