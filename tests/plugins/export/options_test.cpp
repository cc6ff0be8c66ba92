// What each member of an options block changes, where no other test shows it.
#include <filesystem>

#include "library_export.h"
#include "output/export/options_api.h"
#include "report/objects/field_object.h"
#include "support/test_pch.h"
#include "whole_report.h"

using namespace vr;

// Each case runs three libraries, and the separated values go through two formats. Formats 0 and 2
// take different option types, so the same two settings are passed once in each type.
TEST_CASE("Numbers and dates are plain, or as the report shows them") {
  SalesReport report;
  const struct {
    ExportDataOptions options;
    // The whole second line of the output, without its line ends.
    const char* second;
  } kCases[] = {
      {{}, "2,=1+1,-0.07,1999-12-01,1999-12-01 23:59:59,<&{\\"},
      {{.useReportNumberFormat = 1}, "2.00,=1+1,-0.07,1999-12-01,1999-12-01 23:59:59,<&{\\"},
      {{.useReportDateFormat = 1}, "2,=1+1,-0.07,99-12-01,99-12-01  11:59:59 PM,<&{\\"},
  };
  LibraryExport values("k7msepv");
  for (auto c : kCases) {
    const std::string all = values.run(report.document(), 0, &c.options);
    // The line ends on both sides make this a match of the whole line, so a value too many at
    // either end fails.
    CHECK(all.find(std::string("\r\n") + c.second + "\r\n") != all.npos);
    // Column names are switched off here, since a line of names would make the text differ from
    // that of format 0.
    ExportSeparatedValuesOptions alike{.useReportNumberFormat = c.options.useReportNumberFormat,
                                       .useReportDateFormat = c.options.useReportDateFormat,
                                       .columnNames = 0};
    CHECK(values.run(report.document(), 2, &alike) == all);
    for (const char* other : {"k7mdif", "k7mrec"}) {
      CAPTURE(std::string(other));
      const std::string text = LibraryExport(other).run(report.document(), 0, &c.options);
      // Comparing two truths checks both ways: the decimals must be there with the option and
      // missing without it.
      CHECK((text.find("2.00") != text.npos) == (c.options.useReportNumberFormat != 0));
      CHECK((text.find("99-12-01  11:59:59 PM") != text.npos) == (c.options.useReportDateFormat != 0));
    }
  }
}

TEST_CASE("The text for zero comes without the blanks that keep a column even") {
  SalesReport report;
  report.sales.execute("UPDATE Sales SET Amount = 0 WHERE Id = 2");
  report.formatField(2, [](RDFieldFormat& format) { format.number.edit().zeroValueString = "none"; });
  ExportDataOptions asShown{.useReportNumberFormat = 1};
  // The commas stand right beside the word, so a single blank of padding on either side gives a
  // count of 0.
  CHECK(countOf(LibraryExport("k7msepv").run(report.document(), 0, &asShown), ",none,") == 1);
}

TEST_CASE("A sheet's columns have one width or those of the objects, and come from the chosen area") {
  WholeReport report;
  report.addGroup(report.field("Sales.Customer"));
  RDSection& inner = *report.definition().GetAreaPairForLevel(2)->GetHeaderArea().GetSections()[0];
  // The group's header gets two fields of its own, so that the cases with areaType 3 have objects
  // to take columns from.
  for (const char* name : {"Sales.Customer", "Sales.Id"}) report.show(inner, report.field(name));
  LibraryExport sheet("k7mxls");
  const struct {
    ExportSheetOptions options;
    size_t columns, rows;
    // The beginning of a width, looked for anywhere in the sheet: "19." leaves the decimals open,
    // and "" accepts any width.
    const char* firstWidth;
  } kCases[] = {
      {{}, 8, 17, "9.1"},  // as the longest word of a customer's name
      {{.useConstantColumnWidth = 1, .constantColumnWidth = 20}, 8, 17, "20.7"},
      {{.areaType = 3}, 5, 17, "19."},  // the group's header, and four that got too narrow for their numbers
      {{.areaType = 3, .areaGroupNumber = 2}, 6, 17, ""},
      {{.columnHeadings = 1}, 8, 18, "9.1"},
  };
  for (auto c : kCases) {
    const std::string xml = partOf(sheet.run(report.document(), 8, &c.options), "worksheets/sheet1");
    // The blank after the name keeps the enclosing <cols> element out of the count.
    CHECK(countOf(xml, "<col ") == c.columns);
    CHECK(countOf(xml, "<row ") == c.rows);
    CHECK(xml.find(std::string("width=\"") + c.firstWidth) != xml.npos);
  }
}

TEST_CASE("In tabular form all sections of an area share a row") {
  SalesReport report;
  RDSection& second = report.definition().InsertSection(report.details().CreateSection(1));
  report.show(second, report.field("Sales.Region"));
  LibraryExport sheet("k7mxls");
  // Details now have two sections. In rows of their own they make 8, and sharing a row they make
  // 4.
  for (const auto& [tabular, rows] : {std::pair{0, 8}, std::pair{1, 4}}) {
    ExportSheetOptions options{.tabular = tabular};
    const std::string xml = partOf(sheet.run(report.document(), 8, &options), "worksheets/sheet1");
    CHECK(countOf(xml, "<row ") == size_t(rows));
  }
}

TEST_CASE("A picture fills its place in a sheet, and the next row is free") {
  WholeReport report;
  const std::string drawing = partOf(LibraryExport("k7mxls").run(report.document(), 7), "drawings/drawing1");
  CHECK(countOf(drawing, "<xdr:pic>") == 1);
  CHECK(countOf(drawing, "<xdr:row>0</xdr:row>") == 2);  // where it begins and ends
}

TEST_CASE("Pictures stand beside an XML file, or within it") {
  WholeReport report;
  LibraryExport xml("k7mxml");
  const std::string file = report.folder / "sales.xml", picture = report.folder / "sales_1.png";
  // The pass with separate files comes first, so its picture lies in the folder when the second
  // pass begins.
  for (const uint16_t severalFiles : {1, 0}) {
    // Without this the picture of the first pass would still exist in the second, where none may
    // be written.
    std::filesystem::remove(picture);
    ExportXmlOptions options{.fileName = file.c_str(), .multipleFiles = severalFiles};
    must(xml.tryRun(report.document(), 0, &options));
    CHECK(std::filesystem::exists(picture) == (severalFiles != 0));
    // With several files the XML and the picture are both delivered, otherwise the XML alone.
    CHECK(xml.delivered.size() == (severalFiles ? 2 : 1));
    const char* expected = severalFiles ? ">sales_1.png<" : ">data:image/png;base64,";
    CHECK(readFile(file).find(expected) != std::string::npos);
  }
}
