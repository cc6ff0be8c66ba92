// The design of a report as text.
#include "framework/document/summary_info.h"
#include "library_export.h"
#include "support/test_pch.h"
#include "whole_report.h"

using namespace vr;

TEST_CASE("A report's definition tells its order, sections, objects and fields, and each formula once") {
  WholeReport report;
  report.document().GetSummaryInfo()->SetTitle("Sales of all regions");
  report.select("{Sales.Id} > 0");
  report.sortBy("Sales.Customer", vrDescendingOrder);
  report.addFormula("Double", "{Sales.Amount} * 2");
  // The footer shows only a sum over @Double, not the formula itself, so the formula is reached
  // through another field.
  report.show(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
              report.summary(report.field("@Double"), 0));
  const std::string text = LibraryExport("k7mrdef").run(report.document());
  // Each part is looked for from where the last one was found, so the parts have to stand in this
  // order. A part that is missing leaves the position as it was, and the later ones are still
  // checked.
  size_t from = 0;
  for (const char* part : {
           "Sales of all regions\r\n  Records: {Sales.Id} > 0\r\n  Sorted by: Sales.Customer "
           "(descending)\r\n",
           "  Report Footer\r\n    Field, ",
           "      Sum of Sales.Amount\r\n",
           "  Group Header #1: Sales.Region\r\n",
           "  Details a\r\n",
           "0.42 in left and 0.00 in down, 1.42 in wide and 0.17 in high\r\n      Sales.Customer\r\n",
           "  Details b\r\n    Suppressed\r\n",
           "      Lines\r\n        Records: {Lines.Sale} = {?Sale}\r\n        Details\r\n",
           "Formulas\r\n",
           "  @Double\r\n    {Sales.Amount} * 2\r\n",
           "  @Counted\r\n    WhilePrintingRecords; NumberVar n := n + 1\r\n",
       }) {
    CAPTURE(part);
    const size_t at = text.find(part, from);
    CHECK(at != text.npos);
    if (at != text.npos) from = at;
  }
  // The formula is used by the sum and listed under "Formulas", but its text may stand only in the
  // list.
  CHECK(countOf(text, "{Sales.Amount} * 2") == 1);
}

TEST_CASE("Each section of a suppressed area is told to be suppressed, once") {
  WholeReport report;  // One of its sections is also suppressed by itself.
  RDArea& details = *report.details().GetArea();
  details.GetOptions().edit().suppress = true;
  const std::string text = LibraryExport("k7mrdef").run(report.document());
  CHECK(text.find("  Details a\r\n    Suppressed\r\n    Field") != text.npos);
  // The section that is suppressed by itself as well would add a second line if both reasons were
  // told, and the count would then exceed the number of sections.
  CHECK(countOf(text, "Suppressed\r\n") == size_t(details.GetSections().GetSize()));
}
