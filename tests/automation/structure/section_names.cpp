/*
 * Checks how a short name leads to a place in the report's list of all sections. The group number
 * and the section letter may each be left out and then mean the first one, so GH and GH1a find the
 * same section. A name that fits no section gives no place, and a subreport has no page header to
 * find.
 */
#include "automation/structure/section_names.h"

#include "support/test_report.h"

using namespace vr;

TEST_CASE("Sections are found by their short names") {
  TestReport report;
  RDGroupAreaPair& country = report.addGroup(report.field("Customers.Country"));
  report.addGroup(report.field("Orders.Amount"));
  RDSection& second = report.definition().InsertSection(country.CreateSection(true, 1));

  const struct {
    const char* name;
    const RDSection* section;
  } kNames[] = {
      {"D", &report.details()},
      {"GH", country.GetHeaderArea().GetSections()[0]},
      {"GH1a", country.GetHeaderArea().GetSections()[0]},
      {"GH1b", &second},
      {"GHb", &second},
      {"GH1c", nullptr},
      {"GF2", report.definition().GetGroupAreaPair(1)->GetFooterArea().GetSections()[0]},
      {"GF3", nullptr},
      {"GH0", nullptr},
      {"GH99999999999", nullptr},
      {"PH", report.definition().GetPageAreaPair()->GetHeaderArea().GetSections()[0]},
      {"Db", nullptr},
      {"D1", nullptr},
      {"", nullptr},
  };
  for (auto& row : kNames) {
    CAPTURE(row.name);
    const auto place = findSectionByShortName(report.definition(), row.name);
    // No place compares as null, so the rows with nullptr expect that nothing is found.
    CHECK((place ? report.definition().GetSections()[size_t(*place)] : nullptr) == row.section);
  }
  CHECK(!findSectionByShortName(addSubreport(report.document()), "PH"));
}
