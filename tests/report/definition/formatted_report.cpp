/*
 * Checks the view that RDFormattedReport gives of a definition for a range of levels: its
 * sections, the fields it needs and the summaries it adds. Build has to succeed before the view is
 * asked anything, and each further Build replaces the former result, so one report serves all rows
 * of a table. Level 0 is the whole report, 1 and 2 are the groups from the outside in, and 3 is
 * the details.
 */
#include "report/definition/formatted_report.h"

#include "report/bands/bands_report.h"
#include "report/fields/used_fields.h"

using namespace vr;

namespace {

// The members are initialised in the order they stand in, which makes outer level 1 and inner
// level 2. The inner group keeps the original order of the records, so it alone is found by
// GetGroupsInOriginalOrder.
struct TwoGroups : BandsReport {
  RDGroupAreaPair& outer = addGroup(field("Customers.Country"));
  RDGroupAreaPair& inner = addGroup(field("Customers.Name"), 0, vrOriginalOrder);
  Ref<RDFormattedReport> view = makeRef<RDFormattedReport>(definition());

  // Places an object in the section with this abbreviation, such as "GF1", and makes it use the
  // field, so that the view can come across it.
  RDFieldDefinition& show(const char* where, RDFieldDefinition& field) {
    addObject(section(where), {}).used.Set(&field);
    return field;
  }
  bool uses(RDFieldDefinition& field) const { return view->GetUsedFields()->Contains(&field); }
};

}  // namespace

// The highest level limits the groups but not the details: with 0 to 1 the second group is missing
// while D stays, until it is hidden. A highest level of 9, beyond the last, is accepted.
TEST_CASE("A view holds the sections of its levels, and the details unless they are hidden") {
  const struct {
    uint16_t lowest, highest;
    bool withPage, detailsHidden;
    const char* sections;
  } cases[] = {
      {0, 3, true, false, "RH PH GH1 GH2 D GF2 GF1 RF PF"},
      {0, 9, false, true, "RH GH1 GH2 D GF2 GF1 RF"},
      {0, 1, false, false, "RH GH1 D GF1 RF"},
      {0, 1, false, true, "RH GH1 GF1 RF"},
      {1, 1, true, true, "PH GH1 GF1 PF"},
  };
  TwoGroups report;
  for (auto& c : cases) {
    // Set in every round, as the report and its options are shared by the rows.
    report.details().GetArea()->GetOptions().edit().hideForDrillDown = c.detailsHidden;
    REQUIRE_FALSE(report.view->Build({c.lowest, c.highest, false, c.withPage}));
    CHECK(BandsReport::abbreviations(report.view->GetSections()) == c.sections);
    CHECK(report.view->GetGroupsInOriginalOrder().size() == (c.highest >= 2));
  }
  // From here on the view is that of the last row, "PH GH1 GF1 PF". It has neither level 0 nor a
  // second group, and GF1 is at index 2.
  CHECK(report.view->GetAreaPairForLevel(1) == &report.outer);
  CHECK((!report.view->GetAreaPairForLevel(0) && !report.view->GetSection(AreaKind::Group, 0, 1)));
  CHECK(report.view->GetSectionIndex(report.view->GetSection(AreaKind::Group, 0, 0, false)) == 2);
}

// Fields come from objects, groups, sorting, the selection formula and alerts. Orders.Shipped,
// Orders.Id and Customers.Country stand in no object, yet are expected in every row.
TEST_CASE("A view collects the fields of what it formats") {
  TwoGroups report;
  report.details().GetArea()->GetOptions().edit().suppress = true;
  RDFieldDefinition& detail =
      report.show("D", addRunningTotal(report, "So far", report.field("Orders.Quantity")));
  RDFieldDefinition& total = report.show("GF1", report.summary(report.field("Orders.Amount"), 1));
  // A summary of level 2, so as a sort key it is expected with a highest level of 3 or 2, but not
  // of 1.
  RDFieldDefinition& key = report.summary(report.field("Orders.Discount"), 2);
  report->SetGroupSortField(0, std::make_unique<RDSortField>(&key));
  report->SetRecordSortField(0, std::make_unique<RDSortField>(&report.field("Orders.Time")));
  must(report->SetSelectionFormula(*report->GetRecordSelectionFormula(), "{Orders.Shipped}",
                                   FLSyntax::Vantrel));
  addAlert(report, "First", "{Orders.Id} = 1");

  const struct {
    uint16_t highest;
    bool withSummaries;
    bool detail, summarized, recordSort, groupSort;
  } cases[] = {
      {3, true, true, true, true, true},
      {1, true, false, true, true, false},
      {2, false, false, false, false, true},  // Groups are sorted by their totals in any case.
  };
  for (auto& c : cases) {
    // The rows have no name, so a failure reports the index.
    CAPTURE(&c - cases);
    REQUIRE_FALSE(report.view->Build({0, c.highest, c.withSummaries}));
    for (const char* name : {"Orders.Shipped", "Orders.Id", "Customers.Country"})
      CHECK(report.uses(report.field(name)));
    CHECK(report.uses(total));
    CHECK(report.uses(detail) == c.detail);
    CHECK(report.view->NeedsRunningTotalsOrAlerts() == c.detail);
    CHECK(report.uses(report.field("Orders.Amount")) == c.summarized);
    CHECK(report.uses(report.field("Orders.Time")) == c.recordSort);
    CHECK(report.uses(key) == c.groupSort);
    CHECK(report.view->GetGroupSortFields().size() == c.groupSort);
  }
}

// Four summaries are shown at first. Level 2 as the lowest adds none; level 1 adds the maximum of
// the amounts for the inner group, whose sum is there already, making 5; repeating it adds
// nothing; level 0 adds the quantity, making 6.
TEST_CASE("Totals of outer levels are added at the innermost, once") {
  TwoGroups report;
  RDFieldDefinition &amount = report.field("Orders.Amount"), &quantity = report.field("Orders.Quantity");
  report.show("RF", report.summary(quantity, 0));
  report.show("GF1", report.summary(amount, 1));
  report.show("GF1", report.summary(amount, 1, vrSTMaximum));
  report.show("GF2", report.summary(amount, 2));
  REQUIRE_FALSE(report.view->Build({0, 3}));
  for (auto [lowestLevel, summaries] : {std::pair(2, 4u), {1, 5}, {1, 5}, {0, 6}}) {
    REQUIRE_FALSE(report.view->AddMissingSummaries(lowestLevel));
    CHECK(report.view->GetUsedFields()->GetAllSummaryFieldCount() == summaries);
  }
  CHECK(report.fields().FindSummaryField(&report.inner, nullptr, {&amount, vrSTMaximum}));
  // The added summaries belong to the view and leave the report's fields when it is released.
  report.view = nullptr;
  CHECK_FALSE(report.fields().FindSummaryField(&report.inner, nullptr, {&amount, vrSTMaximum}));
}
