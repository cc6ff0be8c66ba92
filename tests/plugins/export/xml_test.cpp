// XML, as xmllint reads it.
#include "library_export.h"
#include "output/export/options_api.h"
#include "report/objects/report_object.h"
#include "report/objects/xml_tag.h"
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
  // string() takes the first match in the document, so field 6 belongs to the first record and [2]
  // moves to the second. An XML parser turns a raw carriage return with its line feed into one
  // line feed, so \r comes back only if it was written as a character reference. The last line
  // feed of each expected text is xmllint's own.
  const std::pair<const char*, const char*> kCases[] = {
      {"count(//FormattedArea)", "6\n"},
      {"string(//FormattedField[6])", "two\r\nlines\n"},
      {"string((//FormattedField[6])[2])", "<&{\\\n"},
      {"string(//FormattedSection[count(*) = 1]/*)", "12.43\n"},  // the first region's total
  };
  for (const auto& [path, expected] : kCases) CHECK(outputOf({"xmllint", "--xpath", path, file}) == expected);

  // With a name of its own the library writes it itself.
  const std::string own = report.folder / "own.xml";
  // The options hold a bare pointer into own, so the string has to live until the run is over.
  options.fileName = own.c_str();
  must(xml.tryRun(report.document(), 0, &options));
  CHECK(readFile(own) == readFile(file));
}

TEST_CASE("Elements and attributes have the names that the design gives them, as far as XML allows") {
  SalesReport report;
  report.details().GetXmlTag().name = "Sale";
  // With literal off, the attribute takes its value from the field for each record; the unit below
  // carries a fixed text instead.
  report.details().GetXmlTag().AddAttribute({.name = "number", .sourceName = "Sales.Id", .literal = false});
  const auto tagOf = [&](int32_t object) -> RDXmlTag& {
    return *report.details().GetObjects()[object]->GetXmlTag();
  };
  tagOf(1).name = "Sold to";
  // An XML name may not start with a digit or contain blanks and brackets: an underscore goes in
  // front of the 2, and the blank and both brackets become one each, which gives _2nd__net_.
  tagOf(2).name = "2nd (net)";
  tagOf(2).AddAttribute({.name = "unit", .text = "<\"€\">"});
  tagOf(5).name = "Note";
  tagOf(5).suppressed = true;
  report.definition().GetXmlTag().name = "Sales";
  report.definition().GetXmlTag().suppressed = true;  // A document has one element around all others.
  ExportXmlOptions options;
  const std::string file = report.folder / "sales.xml";
  writeFile(file, LibraryExport("k7mxml").run(report.document(), 0, &options));
  const std::pair<const char*, const char*> kCases[] = {
      {"count(//Sale)", "4\n"},
      {"string(//Sale[@number = 3]/Sold_to)", "Ωmega Łódź\n"},
      {"string(//Sale[1]/_2nd__net_)", "12.5\n"},
      {"string(//Sale[1]/_2nd__net_/@unit)", "<\"€\">\n"},
      {"count(//Note)", "0\n"},
      {"count(/Sales)", "1\n"},
  };
  for (const auto& [path, expected] : kCases) CHECK(outputOf({"xmllint", "--xpath", path, file}) == expected);
}

TEST_CASE("An attribute may name a field of hidden details, also where a server could form the groups") {
  enum Place { Report, Area, Section, Object };
  for (const Place place : {Report, Area, Section, Object}) {
    std::string expected;
    for (const bool serverGroups : {false, true}) {
      CAPTURE(int(place));
      SalesReport report;
      report.definition().SetPerformGroupingOnServer(serverGroups);
      report.definition().GetDatabaseDefinition().options().useIndexForSpeed = true;
      report.addGroup(report.field("Sales.Region"));
      // With details hidden the server could send one row for each region, which would lack the
      // customer that the attribute asks for.
      report.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
      RDArea& footer = report.definition().GetAreaPairForLevel(1)->GetFooterArea();
      RDSection& section = *footer.GetSections()[0];
      report.show(section, report.field("Sales.Region"));
      // The order has to follow that of Place, whose values are the indexes.
      RDXmlTag* const tags[] = {&report.definition().GetXmlTag(), &footer.GetXmlTag(), &section.GetXmlTag(),
                                section.GetObjects()[0]->GetXmlTag()};
      tags[place]->AddAttribute({.name = "customer", .sourceName = "Sales.Customer", .literal = false});
      ExportXmlOptions options;
      const std::string xml = LibraryExport("k7mxml").run(report.document(), 0, &options);
      CHECK(countOf(xml, " customer=\"") > 0);
      // The run without server grouping comes first and sets the measure; the second has to give
      // the same XML to the letter.
      if (!serverGroups) expected = xml;
      CHECK(xml == expected);
    }
  }
}
