// Cross-tabs as tables, in each format that takes records.
#include <algorithm>

#include "engine/grids/cross_tab_definition.h"
#include "library_export.h"
#include "office.h"
#include "output/export/options_api.h"
#include "sheet_cells.h"
#include "support/cross_tab.h"
#include "support/kept_report.h"
#include "support/sample_database.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// The amounts of four orders by country and city, and by their notes. The details are suppressed.
struct CityTable : KeptReport {
  // With the details suppressed, an export has nothing but the cross-tab, which stands in the
  // footer of the report.
  CityTable() : KeptReport(4) {
    details().GetDesignOptions().edit().suppress = true;
    object = &addGrid(*definition().GetSection(AreaKind::Report, 0, 0, false), {"O.Country", "O.City"});
  }
  // Only the rows vary: the columns are always the notes and the values are sums of the amounts.
  // Without any row groups, just the row of the grand total is left.
  RDCrossTabObject& addGrid(RDSection& section, std::vector<CrossTabGroup> rows) {
    return addCrossTab(section, {rows, {"O.Note"}, {{"O.Amount"}}});
  }
  RDCrossTabObject* object;
};

// Adds flags to a group, counted from 0 at the outermost one. The options are copied, changed and
// set as a whole, so flags that were there before stay.
void suppress(RDCrossTabObject& object, Axis axis, size_t number, std::initializer_list<size_t> flags) {
  auto& group = static_cast<RDCrossTabGroup&>(*object.GetDefinition().GetGroup(axis, number));
  RDGroupOptions options = group.GetGroupOptions();
  for (const size_t flag : flags) options.groupFlags[flag] = true;
  group.SetGroupOptions(options);
}

// "France,Lyon,12|": each row ends in a bar.
std::string separated(RDReportDocument& document, ExportDataOptions options = {}) {
  std::string table = LibraryExport("k7msepv").run(document, 0, &options);
  // Each search starts again from the front, which ends because the bar that is put in has no line
  // break.
  for (size_t at; (at = table.find("\r\n")) != table.npos;) table.replace(at, 2, "|");
  return table;
}

// What may change the table that pages show.
const struct {
  // In the tables below, the quoted "" is the title of the column for orders whose note is empty,
  // while nothing between two commas means no title. "B,q,0,4,4" has 0 under the empty note, 4
  // under n3 and 4 in all. The last row adds up the cities: 0 + 2 + 5 + 3 = 10, and 10 + 4 = 14.
  std::function<void(RDCrossTabObject&)> change;
  const char* table;
} kTables[] = {
    {[](RDCrossTabObject&) {},
     ",,\"\",n3,Total|B,q,0,4,4|,Total,0,4,4|C,s,2,0,2|,Total,2,0,2|D,p,5,0,5|,Total,5,0,5|E,r,3,0,3|"
     ",Total,3,0,3|Total,,10,4,14|"},
    {[](RDCrossTabObject& object) {
       // The name of a country moves to the row of its total, as that is now where the group
       // begins.
       object.GetStyle().options.totalsFirst = {true, true};
     },
     ",,Total,\"\",n3|Total,,14,10,4|B,Total,4,0,4|,q,4,0,4|C,Total,2,2,0|,s,2,2,0|D,Total,5,5,0|,p,5,5,0|"
     "E,Total,3,3,0|,r,3,3,0|"},
    {[](RDCrossTabObject& object) {
       // The first flag is for rows and the second for columns, so only the totals of countries
       // move to the front. Both grand totals go, the last row as well as the last column.
       object.GetStyle().options.totalsFirst = {true, false};
       object.GetStyle().crossTab.hideGrandTotal = {true, true};
     },
     ",,\"\",n3|B,Total,0,4|,q,0,4|C,Total,2,0|,s,2,0|D,Total,5,0|,p,5,0|E,Total,3,0|,r,3,0|"},
    {[](RDCrossTabObject& object) { suppress(object, Axis::Rows, 0, {kSuppressSubtotalFlag}); },
     ",,\"\",n3,Total|B,q,0,4,4|C,s,2,0,2|D,p,5,0,5|E,r,3,0,3|Total,,10,4,14|"},
    {[](RDCrossTabObject& object) {  // The title of the grand total stays.
       suppress(object, Axis::Rows, 0, {kSuppressSubtotalFlag, kSuppressLabelFlag});
     },
     ",\"\",n3,Total|q,0,4,4|s,2,0,2|p,5,0,5|r,3,0,3|Total,10,4,14|"},
    {[](RDCrossTabObject& object) {  // An indented name stands in the row of its total.
       object.GetStyle().options.indentRowLabels = true;
       // The row that would have held the name is gone with the total, so the table equals the one
       // of the case before.
       suppress(object, Axis::Rows, 0, {kSuppressSubtotalFlag});
     },
     ",\"\",n3,Total|q,0,4,4|s,2,0,2|p,5,0,5|r,3,0,3|Total,10,4,14|"},
    {[](RDCrossTabObject& object) {  // The innermost groups are named in any case.
       // The comparison serves as the group's number: 1 for the rows, where the city is innermost,
       // and 0 for the columns, which have the note alone.
       for (Axis axis : kAxes)
         suppress(object, axis, axis == Axis::Rows, {kSuppressSubtotalFlag, kSuppressLabelFlag});
     },
     ",,\"\",n3,Total|B,q,0,4,4|,Total,0,4,4|C,s,2,0,2|,Total,2,0,2|D,p,5,0,5|,Total,5,0,5|E,r,3,0,3|"
     ",Total,3,0,3|Total,,10,4,14|"},
    {[](RDCrossTabObject& object) {  // Without groups, the only column has all values.
       object.GetDefinition().Delete(Axis::Columns, 1);
       // The column stays although it is set to be hidden, or no values would be left.
       object.GetStyle().crossTab.hideGrandTotal.columns = true;
     },
     ",,Total|B,q,4|,Total,4|C,s,2|,Total,2|D,p,5|,Total,5|E,r,3|,Total,3|Total,,14|"},
};

}  // namespace

TEST_CASE("A cross-tab becomes the table that pages show, and names each group where it begins") {
  for (auto& c : kTables) {
    CityTable report;
    c.change(*report.object);
    report.object->Layout();
    CHECK(separated(report.document()) == c.table);
  }
}

TEST_CASE("It stands where the report has it, and its numbers are formatted if that is wanted") {
  CityTable report;
  report.object->GetStyle().crossTab.hideGrandTotal.rows = true;
  report.details().GetDesignOptions().edit().suppress = false;
  // The records of the details come first, since the cross-tab is in the footer. The number format
  // turns 4 into 4.00, in the records as in the table.
  CHECK(separated(report.document(), {.useReportNumberFormat = 1})
            .starts_with("s,2.00|r,3.00|q,4.00|p,5.00|,,\"\",n3,Total|B,q,0.00,4.00,4.00|"));

  CityTable grouped;
  RDGroupAreaPair& country = grouped.addGroup(grouped.field("O.Country"));
  RDSection& footer = *country.GetFooterArea().GetSections()[0];
  // In the footer of a group the cross-tab has the orders of that group alone. B has just one
  // order with note n3, so there is no column for the empty note, while C has only that one.
  grouped.addGrid(footer, {});
  grouped.show(footer, grouped.field("O.Country"));
  // The table that CityTable itself puts at the end of the report is not compared.
  CHECK(separated(grouped.document()).starts_with(",n3,Total|Total,4,4|B|,\"\",Total|Total,2,2|C|"));
}

TEST_CASE("It is left out where it has nothing but empty rows or columns, which are suppressed") {
  for (const Axis axis : kAxes) {
    CityTable report;
    // Each value of this cross-tab is 0, so all its rows and all its columns are empty.
    report.addFormula("None", "{O.Amount} * 0");
    const std::string table = separated(report.document());
    RDCrossTabObject& empty = addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
                                          {{"O.Country"}, {"O.Note"}, {{"@None"}}});
    // Shows that the empty cross-tab is written at first. Otherwise the last check would pass
    // without the option having done anything.
    CHECK(separated(report.document()).size() > table.size());
    // Suppressing along one axis is enough: without rows there are no columns to show, and the
    // other way round.
    empty.GetStyle().options.suppressEmpty[axis] = true;
    CHECK(separated(report.document()) == table);
  }
}

TEST_CASE("Other formats have the same table") {
  CityTable report;
  ExportDataOptions plain;
  // One row of titles, a row and a total for each of four countries, and the grand total make 1 +
  // 4 * 2 + 1 = 10.
  CHECK(countOf(LibraryExport("k7mdif").run(report.document(), 0, &plain), "BOT") == 10);
  CHECK(LibraryExport("k7mdif").run(report.document(), 0, &plain).find("VECTORS\r\n0,0000000005") !=
        std::string::npos);
  CHECK(LibraryExport("k7mrec")
            .run(report.document(), 0, &plain)
            .starts_with("               n3 Total\r\n"
                         "B     q      0  4     4\r\n"
                         "      Total  0  4     4\r\n"));
  LibraryExport sheet("k7mxls");
  ExportSheetOptions tabular{.tabular = 1};
  for (const std::string& file :
       {sheet.run(report.document(), 7), sheet.run(report.document(), 8, &tabular)}) {
    // The first title is in D1, because A and B hold the names of the groups and the title of
    // column C is empty.
    CHECK(cellsOf(file).starts_with("D1 'n3|E1 'Total|A2 'B|B2 'q|C2 0|D2 4|E2 4|B3 'Total|C3 0|D3 4|E3 4|"));
    const std::string part = partOf(file, "worksheets/sheet1");
    CHECK(countOf(part, "customWidth") == 5);            // each column is as wide as its objects
    CHECK(countOf(part, "width=\"15.85546875\"") == 2);  // those of the names, whatever "Total" spans
  }
  ExportXmlOptions xml;
  const std::string file = report.folder / "grid.xml";
  writeFile(file, LibraryExport("k7mxml").run(report.document(), 0, &xml));
  // The last cell of the last row is the grand total of both notes, 10 + 4.
  CHECK(outputOf({"xmllint", "--xpath", "string(//FormattedGrid/Row[last()]/Cell[last()])", file}) == "14\n");
}

// It would leave the two decimals of the sheet's cells in a text.
TEST_CASE("LibreOffice reads the same table, with numbers as numbers" * doctest::skip(!hasOffice())) {
  const TestFolder folder;
  std::vector<std::string> names, files;
  for (auto& c : kTables) {
    CityTable report;
    c.change(*report.object);
    report.object->Layout();
    ExportDataOptions options;
    // The name is the index of the case, by which the second loop finds the expected table. For
    // case 0, "0s.csv" is read back from "read/0s.csv" and "0x.xlsx" from "read/0x.csv".
    const std::string name = std::to_string(names.size());
    writeFile(folder / (name + "s.csv"), LibraryExport("k7msepv").run(report.document(), 0, &options));
    writeFile(folder / (name + "x.xlsx"), LibraryExport("k7mxls").run(report.document(), 7));
    for (const char* file : {"s.csv", "x.xlsx"}) files.push_back(folder / (name + file));
    names.push_back(name);
  }
  convertToCsv(files, folder / "read");
  for (const std::string& name : names)
    for (const char* file : {"s.csv", "x.csv"}) {
      CAPTURE(name + file);
      std::string table = readFile(folder / ("read/" + name + file)),
                  expected = kTables[std::stoi(name)].table;
      std::ranges::replace(table, '\n', '|');
      // The expected tables quote an empty title. The quotation marks go from both sides, so that
      // only the values are compared.
      for (std::string* text : {&table, &expected}) std::erase(*text, '"');
      CHECK(table == expected);
    }
}

TEST_CASE("As a table of a database it has the names of all groups in each row") {
  CityTable report;
  SampleDatabase target(BackEnd::Sqlite, "CREATE TABLE Other (A INTEGER)");
  ExportTableOptions options{.dataSource = target.server().c_str(), .tableName = "Cities"};
  must(LibraryExport("k7modbc").tryRun(report.document(), 0, &options));
  // Rows of a database have no order to rely on, so the total of D repeats its country, where the
  // text formats leave it out. The grand total has no city, and its title stands under Country.
  CHECK(target.query("SELECT Country, City, n3, Total FROM Cities WHERE Total > 4") ==
        TextRows{{"D", "p", "0", "5"}, {"D", "Total", "0", "5"}, {"Total", "", "4", "14"}});

  // Without the column of countries, the titles of all totals stand under City, so the query can
  // leave them out by that name.
  suppress(*report.object, Axis::Rows, 0, {kSuppressLabelFlag});
  options.tableName = "CitiesAlone";
  must(LibraryExport("k7modbc").tryRun(report.document(), 0, &options));
  CHECK(target.query("SELECT City, n3, Total FROM CitiesAlone WHERE Total > 4 AND City <> 'Total'") ==
        TextRows{{"p", "0", "5"}});
}

TEST_CASE("Numbers and texts of two cross-tabs share the columns that both name alike") {
  CityTable report;
  // For D the first table has 5 in the row of p and 5 in its total. This one has the greatest name
  // of a city, "p", under the same title, so the column must take numbers and texts alike.
  addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
              {{"O.Country"}, {"O.Note"}, {{"O.City", vrSTMaximum}}}, {0, 6000});
  LibraryExport table("k7modbc");
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    SampleDatabase target(backEnd, "CREATE TABLE Other (A INTEGER)");
    ExportTableOptions options{.dataSource = target.server().c_str(),
                               .userId = kPostgresUser,
                               .password = kPostgresPassword,
                               .tableName = "Cities"};
    REQUIRE(table.tryRun(report.document(), 0, &options) == 0);
    // PostgreSQL would turn names without quotation marks into lower case and not find them.
    CHECK(target.query("SELECT \"Total\" FROM \"Cities\" WHERE \"Country\" = 'D' ORDER BY 1") ==
          TextRows{{"5"}, {"5"}, {"p"}});
  }
}

TEST_CASE("The definition of a report names the fields of a cross-tab") {
  CityTable report;
  const std::string text = LibraryExport("k7mrdef").run(report.document());
  // The groups of the rows come first, from the outermost inwards, and then that of the columns.
  CHECK(text.find("      O.Country\r\n      O.City\r\n      O.Note\r\n") != text.npos);
}
