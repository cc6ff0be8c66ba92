// The formats that are tables: separated values, DIF and columns of fixed width.
#include "library_export.h"
#include "output/export/options_api.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "sales_report.h"
#include "sheet_cells.h"
#include "support/test_pch.h"

using namespace vr;

// Checks the files that the export libraries write for tables by comparing their contents, line
// ends included. A test builds a small report, changes its fields, groups or sections, and hands
// its document to LibraryExport::run with a format number and options; the answer is the text of
// the file. For "k7msepv", format 0 separates with commas, 1 with tabs, and 2 as its own options
// say. The type of the options counts as much as their values, since ExportDataOptions brings no
// line of column names. Some tests change one report between exports, so there the order of the
// checks matters.
TEST_CASE("sqlite3 reads from separated values what the query answers") {
  SalesReport report;
  LibraryExport values("k7msepv");
  ExportDataOptions plain;
  const TextRows expected = report.sales.query(std::string("SELECT ") + SalesReport::kShown + " FROM Sales");
  // The tab is passed as a backslash and a letter, because sqlite3 itself resolves escapes in
  // .separator; the same goes for the line end below.
  for (const auto& [format, separator] : {std::pair{0, ","}, std::pair{1, "\\t"}}) {
    const std::string file = values.settings / "exported.csv";
    writeFile(file, values.run(report.document(), uint32_t(format), &plain));
    // T has to exist before .import runs. Otherwise sqlite3 would take the first line for column
    // names, and the first sale would be lacking in the answer.
    SampleDatabase imported(BackEnd::Sqlite, "CREATE TABLE T (A, B, C, D, E, F)");
    outputOf({"sqlite3", "-bail", imported.server(), ".mode csv",
              std::string(".separator ") + separator + " \\r\\n", ".import " + file + " T"});
    CHECK(imported.query("SELECT * FROM T") == expected);
  }
}

TEST_CASE("Options say how values are separated and formatted") {
  KeptReport report(2);
  report.show("O.Note");
  LibraryExport values("k7msepv");
  struct Case {
    ExportSeparatedValuesOptions options;
    const char* expected;
  };
  // Only the fourth case puts quotes around values, and there only around texts: s becomes 's',
  // while 2 and the empty note stay bare. The report's number format turns 2 into 2.00.
  const Case cases[] = {
      {{}, "City,Amount,Note\r\ns,2,\r\nr,3,\r\n"},
      {{.columnNames = 0}, "s,2,\r\nr,3,\r\n"},
      {{.stringDelimiter = ',', .columnNames = 0}, "s,2,\r\nr,3,\r\n"},  // as from a client that sets nothing
      {{.stringDelimiter = '\'', .fieldDelimiter = "; "},
       "'City'; 'Amount'; 'Note'\r\n's'; 2; \r\n'r'; 3; \r\n"},
      {{.useReportNumberFormat = 1, .columnNames = 0}, "s,2.00,\r\nr,3.00,\r\n"},
  };
  for (Case c : cases) CHECK(values.run(report.document(), 2, &c.options) == c.expected);
}

TEST_CASE("Where one currency symbol is enough, the first amount has it, also behind a record without one") {
  KeptReport report(9);
  report.select("{O.Id} >= 7");  // The seventh order has no amount.
  auto& amount = static_cast<RDFieldObject&>(*report.details().GetObjects()[1]);
  // The format is changed in a copy, so nothing reaches the field before SetFieldFormat.
  RDFieldFormat format = *amount.GetFieldFormat();
  format.number.edit().currencySymbolType = vrCSTFloatingSymbol;
  format.number.edit().useOneSymbolPerPage = true;
  must(amount.SetFieldFormat(format));
  ExportDataOptions options{.useReportNumberFormat = 1};
  LibraryExport values("k7msepv");
  // Orders 7, 8 and 9 give q, p and s. The empty amount of q does not use up the symbol, so $
  // stands at 9.00 and no longer at 10.00.
  CHECK(values.run(report.document(), 0, &options) == "q,\r\np,$9.00\r\ns,10.00\r\n");
  RDGroupAreaPair& group = report.addGroup(report.field("O.Country"));  // "E", "B" and "D"
  report.show(*group.GetHeaderArea().GetSections()[0], report.field("O.Country"));
  // Sorted by country, the order without an amount comes last, so the symbol is now in the very
  // first row.
  CHECK(values.run(report.document(), 0, &options) == "B,p,$9.00\r\nD,s,10.00\r\nE,q,\r\n");
}

TEST_CASE("The first line names the columns, if the client knows that it can") {
  KeptReport report(1);
  report.show("O.City");
  LibraryExport values("k7msepv");
  ExportValueLinesOptions options;
  // A second column of the same name gets a number, which keeps the names distinct.
  CHECK(values.run(report.document(), 0, &options) == "City,Amount,City 2\r\ns,2,s\r\n");
  CHECK(values.run(report.document(), 1, &options) == "City\tAmount\tCity 2\r\ns\t2\ts\r\n");
  options.columnNames = 0;
  CHECK(values.run(report.document(), 0, &options) == "s,2,s\r\n");
  // This type has no member columnNames, so the client cannot ask for the names and gets the
  // values alone.
  ExportDataOptions older;
  CHECK(values.run(report.document(), 0, &older) == "s,2,s\r\n");
}

TEST_CASE("An engine that sends plain records gets the same file") {
  KeptReport report(5);
  report.addGroup(report.field("O.Country"));
  ExportDataOptions options;
  const std::string table = LibraryExport("k7msepv").run(report.document(), 0, &options);
  // Five records make five lines: the group shows nothing and adds no line of its own.
  CHECK(countOf(table, "\n") == 5);
  CHECK(LibraryExport("k7msepv", "KOMProcessRecordEx").run(report.document(), 0, &options) == table);
}

TEST_CASE("Each row begins with what the page says of its groups, but for their totals") {
  const struct {
    std::vector<const char*> header, footer;  // "" is the name of the group
    const char* table;
    const char* name = nullptr;  // a formula for it
  } kCases[] = {
      {{}, {}, "City,Amount\r\ns,6\r\nq,4\r\n"},
      {{""}, {""}, "Country,City,Amount\r\nA,s,6\r\nB,q,4\r\n"},
      {{}, {"O.Id", ""}, "Country,City,Amount\r\nA,s,6\r\nB,q,4\r\n"},
      {{"O.Country"}, {""}, "Country,City,Amount\r\nA,s,6\r\nB,q,4\r\n"},
      {{"O.Country", ""},
       {},
       "Country,Country 2,City,Amount\r\nA,in A,s,6\r\nB,in B,q,4\r\n",
       "'in ' + {O.Country}"},
      {{"", "O.Id", "O.City"}, {}, "Country,Id,City,Amount\r\nA,5,s,6\r\nB,3,q,4\r\n"},
  };
  LibraryExport values("k7msepv");
  for (auto& c : kCases) {
    KeptReport report(5);
    RDGroupAreaPair& country = report.addGroup(report.field("O.Country"));
    const auto show = [&](RDArea& area, const std::vector<const char*>& names) {
      // The loop variable is a std::string made from each pointer, which is what allows
      // name.empty() below.
      for (const std::string name : names)
        report.show(*area.GetSections()[0],
                    name.empty() ? *country.GetGroupOptions().GetGroupNameField() : report.field(name));
    };
    if (c.name) {
      country.GetGroupOptions().SetGroupNameFormula(&report.addFormula("Name", c.name));
      country.GetGroupOptions().groupNameSource = RDGroupOptions::kNameFromFormula;
    }
    show(country.GetHeaderArea(), c.header);
    show(country.GetFooterArea(), c.footer);
    // The total stands in the group's footer beside the fields of the case, and must not become a
    // column.
    report.showTotal(1);
    ExportValueLinesOptions options;
    // Only the names and the first two of five records are compared, countries A and B.
    CHECK(values.run(report.document(), 0, &options).starts_with(c.table));
  }
}

TEST_CASE("A group for each month, or longer, is called as on the page") {
  // Order 1 gives 1 March 2024. A group by day keeps a full date, while month and year are written
  // as the group's name, 3/2024 and 2024.
  for (const auto& [condition, table] : {std::pair(vrGCDaily, "Day,City,Amount\r\n2024-03-01,s,2\r\n"),
                                         {vrGCMonthly, "Day,City,Amount\r\n3/2024,s,2\r\n"},
                                         {vrGCAnnually, "Day,City,Amount\r\n2024,s,2\r\n"}}) {
    KeptReport report(1);
    RDGroupAreaPair& group = report.addGroup(report.addFormula("Day", "Date (2024, 3, {O.Id})"), condition);
    report.show(*group.GetHeaderArea().GetSections()[0], *group.GetGroupOptions().GetGroupNameField());
    ExportValueLinesOptions options;
    CHECK(LibraryExport("k7msepv").run(report.document(), 0, &options) == table);
  }
}

TEST_CASE("The name of a group is the same where only the details show it") {
  KeptReport report(1);
  const RDGroupAreaPair& month =
      report.addGroup(report.addFormula("Day", "Date (2024, 3, {O.Id})"), vrGCMonthly);
  // Neither header nor footer shows the name here, so its column comes last, where the details
  // have it.
  report.show(report.details(), *month.GetGroupOptions().GetGroupNameField());
  ExportValueLinesOptions options;
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &options) == "City,Amount,Day\r\ns,2,3/2024\r\n");
}

TEST_CASE("A group of days has no time in the report's format, as on the page") {
  // The time is 5 March 2024, 14:07, as {O.Id} is 1. The week is named by its Sunday, 3 March, and
  // only the group by second keeps the time of day.
  for (const auto& [condition, row] : {std::pair(int32_t(vrGCDaily), "3/5/2024,s,2\r\n"),
                                       {int32_t(vrGCWeekly), "3/3/2024,s,2\r\n"},
                                       {int32_t(kDateTimeBySecond), "3/5/2024   2:07:00PM,s,2\r\n"}}) {
    KeptReport report(1);
    RDGroupAreaPair& group =
        report.addGroup(report.addFormula("At", "DateTime (2024, 3, {O.Id} + 4, 14, 7, 0)"), condition);
    report.show(*group.GetHeaderArea().GetSections()[0], *group.GetGroupOptions().GetGroupNameField());
    ExportSeparatedValuesOptions options{.useReportDateFormat = 1, .columnNames = 0};
    CHECK(LibraryExport("k7msepv").run(report.document(), 2, &options) == row);
  }
}

TEST_CASE("A time alone is exported, too, where others have a date") {
  KeptReport report(2);
  report.show(report.details(),
              report.addFormula("Opens", "if {O.City} = 's' then #12:30 PM# else #2024-05-09 8:00#"));
  ExportDataOptions plain;
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &plain) ==
        "s,2,12:30:00\r\nr,3,2024-05-09 08:00:00\r\n");
  // In the sheet, the time alone is a text, marked by the quote, but the date is a number: day
  // 45421 and a third, for 8:00.
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
        "A1 's|B1 2|C1 '12:30:00 PM|A2 'r|B2 3|C2 45421.33333333334|");
}

TEST_CASE("Without details, a row is one of the innermost groups, or the whole report") {
  KeptReport report(6);
  for (const char* name : {"O.Country", "O.City"}) {
    report.addGroup(report.field(name));
    // The group just added is the innermost, so the number of groups is also its level.
    const auto level = uint16_t(report.definition().GetNumberOfGroups());
    report.show(*report.definition().GetAreaPairForLevel(level)->GetHeaderArea().GetSections()[0],
                report.field(name));
  }
  for (const uint16_t level : {2, 1, 0}) report.showTotal(level);
  LibraryExport values("k7msepv");
  ExportDataOptions plain;
  const auto hide = [](RDSection& section) {
    section.GetDesignOptions().edit().suppress = true;
  };
  const auto hideGroup = [&](uint16_t level) {
    RDAreaPair& pair = *report.definition().GetAreaPairForLevel(level);
    for (RDArea* area : {&pair.GetHeaderArea(), &pair.GetFooterArea()}) hide(*area->GetSections()[0]);
  };
  // Sections are hidden from the inside outwards and stay hidden, so each check builds on those
  // before it.
  hide(report.details());
  CHECK(values.run(report.document(), 0, &plain) == "A,s,6\r\nB,q,4\r\nC,r,7\r\nC,s,2\r\nD,p,5\r\nE,r,3\r\n");
  hideGroup(2);
  // Without the cities, C has one row with 7 + 2 = 9.
  CHECK(values.run(report.document(), 0, &plain) == "A,6\r\nB,4\r\nC,9\r\nD,5\r\nE,3\r\n");
  hideGroup(1);
  // Only the total of the report is left: 6 + 4 + 9 + 5 + 3 = 27.
  CHECK(values.run(report.document(), 0, &plain) == "27\r\n");
}

TEST_CASE("DIF has typed cells, and says how many there are") {
  KeptReport report(1);
  ExportDataOptions plain;
  // VECTORS counts the two columns and TUPLES the one row, in ten digits. BOT begins a row, "1,0"
  // announces a text on the next line, "0,2" holds the number 2 itself, and EOD ends the data.
  CHECK(LibraryExport("k7mdif").run(report.document(), 0, &plain) ==
        "TABLE\r\n0,1\r\n\"\"\r\nVECTORS\r\n0,2\r\n\"\"\r\nTUPLES\r\n0,0000000001\r\n\"\"\r\nDATA\r\n0,"
        "0\r\n\"\"\r\n"
        "-1,0\r\nBOT\r\n1,0\r\n\"s\"\r\n0,2\r\nV\r\n-1,0\r\nEOD\r\n");
}

TEST_CASE("Columns of fixed width are as wide as their longest value") {
  SalesReport report;
  ExportDataOptions plain;
  // Widths count letters, not bytes: Ω and Ł take one place each, and so does the tab in the
  // longest name, which has 16. Numbers stand at the right, texts at the left, and an empty value
  // is filled with blanks.
  CHECK(LibraryExport("k7mrec").run(report.document(), 0, &plain) ==
        "1 Smith, \"Joe\"            12.5 2026-01-31 2026-01-31 08:05:09 two lines\r\n"
        "2 =1+1                   -0.07 1999-12-01 1999-12-01 23:59:59 <&{\\     \r\n"
        "3 Ωmega Łódź       1234567.891                                         \r\n"
        "4 O'Hara; tab\there             2026-02-28 2026-02-28 00:00:00 plain    \r\n");
}
