// OLAP grids as tables, in the formats that take records.
#include <regex>

#include "dialogs/sql-log-on.h"
#include "library_export.h"
#include "model/IReport.h"
#include "output/export/options_api.h"
#include "output/print/view_context.h"
#include "platform/window/script.h"
#include "plugins/database/common/sql/log_on_dialog.h"
#include "report/objects/subreport_object.h"
#include "sheet_cells.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/orders_report.h"
#include "support/sample_database.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Without aliases the grid uses the names that the database has, such as France rather than
// Frankreich, so its cells can be compared with the answers of queries. The star is declared
// before the grid because the grid is built from it.
struct SalesTable : KeptReport {
  SalesTable() : KeptReport(Bare{}) { grid.GetDefinition().SetUseAliases(false); }
  Star star;
  RDOlapGridObject& grid =
      addOlapGrid(*definition().GetSection(AreaKind::Report, 0), star,
                  {.rows = {{"Product", 1, 2}, {"Region", 2, 2}},
                   .columns = {{"Date", 1, 2}, {"Measures", 1, 1, {{"\\\\Orders"}, {"\\\\Least"}}}}});
};

// The first cell must not be empty: a comma is left out as long as the line has no text. Later
// cells may be empty and keep their commas.
std::string lineOf(const std::vector<std::string>& cells) {
  std::string all;
  for (const std::string& cell : cells) all += (all.empty() ? "" : ",") + cell;
  return all + "\r\n";
}

}  // namespace

TEST_CASE("A sheet of a report without records has the OLAP grid in its details, as the page has it") {
  KeptReport report(KeptReport::Bare{});
  const Star star;
  addOlapGrid(report.details(), star, {.rows = {{"Product", 2, 2}}, .columns = {{"Date", 2, 2}}});
  CHECK(countOf(report.pages(), "Tools") == 1);
  // With its apostrophe and bar the search matches a whole cell, so one hit means that the grid is
  // there and is not repeated.
  CHECK(countOf(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)), "'Tools|") == 1);
}

TEST_CASE(
    "An OLAP grid becomes a table that has all names in each row and column, and the numbers of the cube") {
  SalesTable report;
  // Three empty cells stand above the names of the rows, then a pair of measures for each year and
  // for the total. Names that a page would show once are repeated in each column.
  const std::string names =
      ",,,Date,Date,Date,Date,Date,Date\r\n"
      ",,,2023,2023,2024,2024,Total,Total\r\n"
      ",,,Orders,Least,Orders,Least,Orders,Least\r\n";
  std::string families, total;
  // The same query runs for each family and, with a condition that is always true, for all of
  // them. Countries are sorted with the missing one last, and nullif turns a count of zero into
  // the empty cell that the grid has there.
  for (const auto& [members, facts] : {std::pair{"'Product', 'Tools'", "family = 'Tools'"},
                                       {"'Product', 'Toys'", "family = 'Toys'"},
                                       {"'Product', 'Total'", "1"}})
    for (const auto& row : report.star.database.query(
             "SELECT " + std::string(members) +
             ", coalesce(country, 'Region Unassigned'),"
             " nullif(count(*) FILTER (WHERE year = 2023), 0), min(amount) FILTER (WHERE year = 2023),"
             " nullif(count(*) FILTER (WHERE year = 2024), 0), min(amount) FILTER (WHERE year = 2024),"
             " count(*), min(amount) FROM " +
             kStarFacts + " WHERE " + facts + " GROUP BY country ORDER BY country IS NULL, country"))
      (row[1] == "Total" ? total : families) += lineOf(row);
  ExportDataOptions options;
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &options) == names + families + total);
  // Only the rows change: the block of totals moves before the families, while the Total columns
  // stay at the end.
  report.grid.GetStyle().options.totalsFirst.rows = true;
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &options) == names + total + families);
  report.grid.GetStyle().options.totalsFirst.rows = false;

  SampleDatabase target(BackEnd::Sqlite, "CREATE TABLE Other (A INTEGER)");
  ExportTableOptions table{.dataSource = target.server().c_str(), .tableName = "Sales"};
  must(LibraryExport("k7modbc").tryRun(report.document(), 0, &table));
  // The names above a column are joined into its name in the database, and a total is left out of
  // it: "Date Orders" is the count over all years.
  CHECK(target.query("SELECT \"Date 2024 Orders\", \"Date Orders\" FROM Sales"
                     " WHERE \"Product, Level 1\" = 'Toys' AND \"Region, Level 1\" = 'France'") ==
        report.star.database.query("SELECT count(*) FILTER (WHERE year = 2024), count(*) FROM " +
                                   std::string(kStarFacts) +
                                   " WHERE family = 'Toys' AND country = 'France'"));
}

TEST_CASE("Each row and column names its own members only, wherever totals stand") {
  const Star star;
  KeptReport report(KeptReport::Bare{});
  // Of 2023 only its fourth quarter is chosen, but of 2024 both the year and its second quarter.
  // So the grid has a parent to show for Q2 and none for Q4.
  RDOlapGridObject& grid = addOlapGrid(
      *report.definition().GetSection(AreaKind::Report, 0), star,
      {.rows = {{"Product", 1, 2}, {"Measures", 1, 1, {{"\\\\Orders"}}}},
       .columns = {{"Date", 2, 3, {{R"(\\Date\\2023\\Q4)"}, {R"(\\Date\\2024)"}, {R"(\\Date\\2024\\Q2)"}}}}});
  // Cuts the numbers of each row down to a bar, so that only the names are compared.
  const auto namesOf = [&](bool totalsFirst) {
    grid.GetStyle().options.totalsFirst = {totalsFirst, totalsFirst};
    ExportDataOptions options;
    return std::regex_replace(LibraryExport("k7msepv").run(report.document(), 0, &options),
                              std::regex("Orders[,0-9]*\r\n"), "| ");
  };
  // Q4 names its year itself and has an empty cell above, as 2023 is not shown. Both columns of
  // 2024 have the year above them, wherever its total stands.
  CHECK(namesOf(false) ==
        ",,,,2024,2024\r\n,,,2023 Q4,2024 Q2,Total\r\nProduct,Tools,| Product,Toys,| Product,Total,| ");
  CHECK(namesOf(true) ==
        ",,,,2024,2024\r\n,,,2023 Q4,Total,2024 Q2\r\nProduct,Total,| Product,Tools,| Product,Toys,| ");
}

TEST_CASE("In a database, a city that the grid shows without its country has none") {
  const Star star;
  KeptReport report(KeptReport::Bare{});
  addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0), star,
              {.rows = {{"Region", 2, 3, {{R"(\\Region\\France)"}, {R"(\\Region\\Germany\\Halle (Saale))"}}}},
               .columns = {{"Date", 2, 2}}})
      .GetDefinition()
      .SetUseAliases(false);
  SampleDatabase target(BackEnd::Sqlite, "CREATE TABLE Other (A INTEGER)");
  ExportTableOptions table{.dataSource = target.server().c_str(), .tableName = "Cities"};
  must(LibraryExport("k7modbc").tryRun(report.document(), 0, &table));
  // coalesce makes a missing name visible as "-", so it cannot be mistaken for an empty text.
  CHECK(target.query(
            "SELECT coalesce(\"Region, Level 1\", '-'), coalesce(\"Region, Level 2\", '-') FROM Cities") ==
        TextRows{{"France", "-"}, {"-", "Halle (Saale)"}});
}

TEST_CASE("The members of its slices stand above the table, as they do on pages") {
  const Star star;
  KeptReport report(KeptReport::Bare{});
  addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0), star,
              {.rows = {{"Region", 2, 2}},
               .columns = {{"Date", 2, 2}},
               .slices = {{"Product", "\\\\Product\\\\Toys"}},
               .heading = {"Product", "Measures"}});
  ExportDataOptions options;
  // The first line has the slice's member and the measure; the years follow in the second, moved
  // right by the column of row names.
  CHECK(LibraryExport("k7msepv")
            .run(report.document(), 0, &options)
            .starts_with("Toys,Amount\r\n,2023,2024\r\nDeutschland,"));
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7))
            .starts_with("A1 'Toys|B1 'Amount|B2 '2023|C2 '2024|A3 'Deutschland|"));

  SampleDatabase target(BackEnd::Sqlite, "CREATE TABLE Other (A INTEGER)");
  ExportTableOptions table{.dataSource = target.server().c_str(), .tableName = "Toys"};
  must(LibraryExport("k7modbc").tryRun(report.document(), 0, &table));
  // The slice adds nothing to the names of columns, so the year alone is the name. Five regions
  // have an amount in 2023, as count skips rows without one.
  CHECK(target.query("SELECT count(\"2023\") FROM Toys") == TextRows{{"5"}});
}

TEST_CASE("The rows below a heading beside its grid keep their columns in a text with tabs") {
  const Star star;
  KeptReport report(KeptReport::Bare{});
  addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0), star,
              {.rows = {{"Product", 2, 2}},
               .columns = {{"Date", 2, 2}},
               .slices = {{"Measures", "\\\\Orders"}},
               .heading = {"Region"},
               .placement = OLAPItemEntry::Left});
  // The heading takes a column of its own at the left. The rows below it start with an empty cell,
  // so that their names stay in the second column and the numbers under their years.
  CHECK(LibraryExport("k7mtext").run(report.document(), 1) ==
        "Region\t\t2023\t2024\n\tTools\t61.00\t67.00\n\tToys\t77.00\t70.00\n");
}

namespace {

// Three records with a grid each, just opened. The database of their cube has gone.
struct CubeAway {
  // The grid has to be built while the database can still be reached. After that the cube's
  // definition is changed to name a file that does not exist, so whatever needs the cube next asks
  // for a log-on.
  explicit CubeAway(bool inSubreport, bool behindChart = false) {
    RDSection* section =
        behindChart ? report.definition().GetSection(AreaKind::Report, 0) : &report.details();
    // The grid moves to the header of a subreport that stands in the details, so it still comes
    // once for each of the three records.
    if (inSubreport) {
      RDReportDefinition& subreport = addSubreport(report.document());
      RDReportObject& shown = report.details().AddObject(std::make_unique<RDSubreportObject>(
          &report.details(), nullptr, Color{}, subreport.GetDocument()->GetSubdocumentNumber()));
      shown.SetSize({6000, 240});
      section = subreport.GetSection(AreaKind::Report, 0);
    }
    RDOlapGridObject& grid = addOlapGrid(
        *section, star, {.rows = {{"Region", 1, 2}, {"Product", 1, 3}}, .columns = {{"Date", 1, 1}}});
    if (behindChart) hideBehindChart(grid);
    RDOlapCubeInfo& cube = *grid.GetDefinition().GetCubeInfo();
    // The texts are taken before Clear, as the same ones are put back after it.
    const OlapCubeTexts texts = cube.GetTexts();
    cube.Clear();
    cube.SetTexts(texts);
    // Only the file changes. The original stays in the member definition, from which returnCube
    // writes it back.
    writeFile(star.definition, std::regex_replace(definition, std::regex("shop\\.db"), "gone.db"));
    choosePdf(report.definition(), printed);
    must(report.document().GetPrintExportJob(job));
  }

  void returnCube() const { writeFile(star.definition, definition); }
  // Queues the answers in advance, so it must be called before the action that opens the dialogs,
  // with as many answers as dialogs are expected.
  static void refuseLogOns(int times) {
    for (int i = 0; i < times; ++i) DialogScript(logOnDialog::kTemplate).press(IDCANCEL).queue();
  }
  // PrintOut is expected to return S_OK even when the log-on is cancelled, so whether anything was
  // printed is told by the file. It must not exist before the call.
  bool print() const {
    const Variant missing;
    CHECK(job->PrintOut(Variant(false), missing, missing, missing, missing, IReport::iid) == S_OK);
    return std::filesystem::exists(printed);
  }

  // The star comes first, as the two strings below and the report's grid are made from it.
  const Star star;
  const std::string definition = readFile(star.definition), printed = star.folder / "printed.pdf";
  KeptReport report{3};
  PrintExportJob* job = nullptr;
};

}  // namespace

TEST_CASE(
    "Who does not log on to the cube sees pages without its grids, but they are not exported or printed") {
  for (const bool inSubreport : {false, true}) {
    CAPTURE(inSubreport);
    const CubeAway away(inSubreport);
    ExportPageRangeOptions all;
    LibraryExport pdf("k7mpdf");
    // One refusal is enough here: an export stops at the first cancelled log-on and delivers
    // nothing, and so does printing.
    away.refuseLogOns(1);
    CHECK(QMIsUserCancelled(pdf.tryRun(away.report.document(), 0, &all)));
    CHECK(pdf.delivered.empty());
    away.refuseLogOns(1);
    CHECK_FALSE(away.print());
    // A page is shown all the same, so each of the three records asks for its own grid and is
    // refused.
    away.refuseLogOns(3);
    uint32_t page = 1;
    CHECK(away.job->GetPage({}, page, IReport::iid) == S_OK);
    CHECK(page == 1);
  }
}

// Pages formatted without their grids must not be reused once the cube can be read: each way of
// output has to format them anew.
TEST_CASE("Pages that were seen without their grids are printed, exported and counted with them") {
  enum class Output { Print, Export, Count };
  for (const bool inSubreport : {false, true})
    for (const Output output : {Output::Print, Output::Export, Output::Count}) {
      CAPTURE(inSubreport);
      CAPTURE(int(output));
      const CubeAway seen(inSubreport);
      seen.refuseLogOns(3);
      uint32_t pages = 1;
      CHECK(seen.job->GetPage({}, pages, IReport::iid) == S_OK);
      seen.returnCube();
      // Counted before printing, so that the number comes from the count itself and not from pages
      // which printing has just made.
      if (output == Output::Count) CHECK(seen.job->GetNumberOfPages(pages, IReport::iid) == S_OK);
      ExportPageRangeOptions all;
      // Written where print() would put its file, so the checks below read the same path for each
      // way of output.
      if (output == Output::Export)
        writeFile(seen.printed, LibraryExport("k7mpdf").run(seen.report.document(), 0, &all));
      else
        CHECK(seen.print());
      const std::string text = outputOf({"pdftotext", seen.printed, "-"});
      // At least one France for each of the three records, so no grid is missing.
      CHECK(countOf(text, "Frankreich") >= 3);
      CHECK(countOf(text, "\f") > 1);
      // pdftotext ends each page with a form feed, so their number is that of the pages.
      if (output == Output::Count) CHECK(countOf(text, "\f") == pages);
    }
}

// Here the grid is not shown itself but feeds a chart. An export of records still needs the cube
// for it, and is cancelled as a whole rather than delivered without the chart.
TEST_CASE("Nor are records exported without the chart of such a grid") {
  for (const bool inSubreport : {false, true}) {
    CAPTURE(inSubreport);
    const CubeAway away(inSubreport, /*behindChart=*/true);
    LibraryExport sheet("k7mxls");
    away.refuseLogOns(1);
    CHECK(QMIsUserCancelled(sheet.tryRun(away.report.document(), 7)));
    CHECK(sheet.delivered.empty());
    away.returnCube();
    // With the cube back, the same report can be exported, and the chart stands in the sheet's
    // drawing as a picture.
    CHECK(partOf(sheet.run(away.report.document(), 7), "drawings/drawing1").find("<xdr:pic>") !=
          std::string::npos);
  }
}
