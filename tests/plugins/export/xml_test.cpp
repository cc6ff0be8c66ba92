// XML, as xmllint reads it.
#include "library_export.h"
#include "output/export/options_api.h"
#include "sales_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("XML is well formed whatever the values and names are, and XPath finds the totals") {
  SalesReport report;
  report.addGroup(report.field("Sales.Region"));
  report.show(*report.definition().GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0],
              report.summary(report.field("Sales.Amount"), 1));
  LibraryExport xml("k7mxml");
  ExportXmlOptions options;
  const std::string file = report.folder / "sales.xml";
  writeFile(file, xml.run(report.document(), 0, &options));
  const std::pair<const char*, const char*> kCases[] = {
      {"count(//FormattedArea)", "6\n"},
      {"string(//FormattedField[6])", "two\r\nlines\n"},
      {"string((//FormattedField[6])[2])", "<&{\\\n"},
      {"string(//FormattedSection[count(*) = 1]/*)", "12.43\n"},  // the first region's total
  };
  for (const auto& [path, expected] : kCases) CHECK(outputOf({"xmllint", "--xpath", path, file}) == expected);

  // With a name of its own the library writes it itself.
  const std::string own = report.folder / "own.xml";
  options.fileName = own.c_str();
  must(xml.tryRun(report.document(), 0, &options));
  CHECK(readFile(own) == readFile(file));
}
