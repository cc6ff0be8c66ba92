// The worksheets of old formats, as another program reads them.
#include "library_export.h"
#include "sales_report.h"
#include "support/orders_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// The numbers double as the format that the export library is asked for.
enum Generation : uint32_t { First, Second, Third };

std::string readWorksheet(const std::string& file, const std::string& codePage = "CP850", int sheets = 1) {
  const TestFolder folder;
  writeFile(folder / "exported", file);
  return outputOf({"wks2csv", "-n", std::to_string(sheets), "-e", codePage, "-D", "%Y-%m-%d", "-T", "%H h %M",
                   folder / "exported"});
}

// The message; without a failure it is empty.
std::string failureOf(LibraryExport& worksheets, KeptReport& report, Generation generation) {
  std::string message;
  if (worksheets.tryRun(report.document(), generation))
    CHECK(QMGetCurrentError().GetDescribedMessage(message) != 0);
  return message;
}

}  // namespace

TEST_CASE("Worksheets have numbers, dates and texts in their cells") {
  SalesReport report;
  report.show(report.details(), report.addFormula("Opens", "#12:30 PM#"));
  LibraryExport worksheets("k7mwks");
  for (const Generation generation : {First, Second, Third}) {
    CAPTURE(int(generation));
    // The reader writes time cells as hours and minutes with an h between, so 12 h 30 proves a
    // real time, while 12:30:00 is a text.
    const std::string opens = generation == First ? "12:30:00" : "12 h 30";  // The first has no times.
    CHECK(readWorksheet(worksheets.run(report.document(), generation)) ==
          "Col1,Col2,Col3,Col4,Col5,Col6,Col7\n"
          "\"1\",\"Smith, \"\"Joe\"\"\",\"12.5\",\"2026-01-31\",\"2026-01-31 08:05:09\",\"two lines\",\"" +
              opens +
              "\"\n"
              "\"2\",\"=1+1\",\"-0.07\",\"1999-12-01\",\"1999-12-01 23:59:59\",\"<&{\\\",\"" +
              opens +
              "\"\n"
              "\"3\",\"Omega Lódz\",\"1.23457e+06\",\"\",\"\",\"\",\"" +
              opens +
              "\"\n"
              "\"4\",\"O'Hara; tab here\",\"\",\"2026-02-28\",\"2026-02-28\",\"plain\",\"" +
              opens + "\"\n\n");
  }
}

TEST_CASE("A text in a worksheet stands where a condition puts it for its record") {
  KeptReport report(3);
  RDReportObject& city = *report.details().GetObjects()[0];
  RDReportObjectFormat format = *city.GetObjectFormat();
  // The value 3 puts the text of record 2 at the right, and 1 puts the others at the left.
  format.SetFormula(ObjectAttribute::HorAlignment,
                    report.conditional(kNumberAttribute, "If {O.Id} = 2 Then 3 Else 1"));
  must(city.SetObjectFormat(format));
  const std::string file = LibraryExport("k7mwks").run(report.document(), Second);
  // A worksheet marks the side with the character in front of the text, an apostrophe for left and
  // a quotation mark for right. The zero byte ends the text, so the search covers it whole.
  for (const char* text : {"'s", "\"r", "'q"}) CHECK(file.find(std::string(text) + '\0') != file.npos);
}

TEST_CASE("Letters that not all programs would read are spelled in others") {
  KeptReport report(1);
  RDFormulaFieldDefinition& text = report.addFormula("Text", "''");
  report.show(report.details(), text);
  LibraryExport worksheets("k7mwks");
  // ã and Ø exist in code page 850 but not in 437, so they are replaced, while ü, ß and ñ have the
  // same byte in both and stay. The umbrella has no spelling and becomes a question mark.
  const std::pair<const char*, const char*> kCases[] = {
      {"Grüße, España", "Grüße, España"},
      {"São Ørsted", "Sao Orsted"},
      {"Łódź Ψυχή 北京", "Lódz Psyche bei jing"},
      {"12 € ☂", "12 EUR ?"},
  };
  for (const auto& [letters, expected] : kCases) {
    text.SetFormulaText(std::string("'") + letters + "'");
    // The result must not depend on which of the two code pages a reader assumes.
    for (const char* codePage : {"CP437", "CP850"})
      CHECK(readWorksheet(worksheets.run(report.document(), Third), codePage) ==
            std::string("Col1,Col2,Col3\n\"s\",\"2\",\"") + expected + "\"\n\n");
  }
}

TEST_CASE("A full worksheet goes on in the next, or the export says that there is no room") {
  LibraryExport worksheets("k7mwks");
  // Sizes at a limit and one beyond it: 8193 rows are too many for First, while Third starts a
  // second sheet for them; 256 columns fit in Second, and 257 fail even in Third.
  const struct {
    Generation generation;
    int rows, columns;
    const char* failure;
  } kCases[] = {
      {First, 8192, 2, ""}, {First, 8193, 2, "8192 rows"},  {Third, 8193, 2, ""},
      {Second, 1, 256, ""}, {Third, 1, 257, "256 columns"},
  };
  for (const auto& c : kCases) {
    CAPTURE(c.rows);
    CAPTURE(c.columns);
    KeptReport report(c.rows);
    // The report starts with two columns, so the loop adds c.columns - 2 more.
    for (int shown = 2; shown < c.columns; ++shown) report.show("O.City");
    CHECK(failureOf(worksheets, report, c.generation).find(c.failure) != std::string::npos);
    if (*c.failure) continue;
    const std::string read = readWorksheet(worksheets.delivered.at(0), "CP850", c.rows > 8192 ? 2 : 1);
    // Beside the records there are a line of headings and an empty line at the end. One record in
    // 256 columns gives 3 line ends and 2 * 255 = 510 commas.
    CHECK(countOf(read, "\n") == size_t(c.rows) + 2);
    CHECK(countOf(read, ",") == size_t(c.rows + 1) * size_t(c.columns - 1));
  }
}

TEST_CASE("A text that is too long for a cell fails the export, and is not cut") {
  LibraryExport worksheets("k7mwks");
  // The message has to name the limit: 239 characters fail in Second because of 238, and 511 in
  // Third because of 510.
  const struct {
    Generation generation;
    size_t length;
    const char* failure;
  } kCases[] = {
      {Second, 238, ""},
      {Second, 239, "238 characters"},
      {Third, 510, ""},
      {Third, 511, "510 characters"},
  };
  for (const auto& c : kCases) {
    CAPTURE(c.length);
    const std::string text(c.length, 'x');
    const SampleDatabase database(
        BackEnd::Sqlite, "CREATE TABLE Texts (Note TEXT); INSERT INTO Texts VALUES ('" + text + "')");
    KeptReport report(KeptReport::Bare{});
    addOrdersTables(report.definition().GetDatabaseDefinition(), {database.server()}, {"Texts"});
    report.show("Texts.Note");
    CHECK(failureOf(worksheets, report, c.generation).find(c.failure) != std::string::npos);
    if (!*c.failure) CHECK(readWorksheet(worksheets.delivered.at(0)).find(text) != std::string::npos);
  }
}
