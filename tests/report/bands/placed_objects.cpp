/*
 * Checks what a report keeps about objects that it must find again: cross-tabs by identifier,
 * objects by the fields that they use, and alerts by name and level. A cross-tab gets its
 * identifier first and is registered after that, and only then is it looked up.
 */
#include "report/bands/placed_objects.h"

#include "cross_tab.h"
#include "report/bands/layout_edits.h"

using namespace vr;

TEST_CASE("256 cross-tabs get different identifiers, and the next gets none") {
  BandsReport report;
  for (int32_t i = 0; i < 256; ++i) {
    CrossTab& grid = addCrossTab(report);
    grid.identifier = NewGridIdentifier(report.definition(), grid, 42).value();
    CHECK(report->RegisterGridObject(grid) == i);
    // Registering the same cross-tab again gives its old index and adds nothing.
    CHECK(report->RegisterGridObject(grid) == i);
    CHECK(FindCrossTab(report.definition(), grid.identifier) == &grid);
  }
  CHECK_FALSE(NewGridIdentifier(report.definition(), addCrossTab(report), 42));
  CHECK_FALSE(FindOlapGrid(report.definition(), 0));
}

TEST_CASE("Objects go with a field that they use") {
  BandsReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  CrossTab& grid = addCrossTab(report);
  report->RegisterGridObject(grid);
  grid.used.Set(&report.summary(amount));
  // This object reaches the amount only through a formula, and must still go with it.
  report.addObject(report.details(), {}).used.Set(&report.addFormula("Twice", "{Orders.Amount} * 2"));
  report.addObject(report.details(), {}).used.Set(&report.field("Orders.Id"));
  CHECK(HasCrossTabWithData(report.definition()));

  // Takes cross-tabs alone, so both objects in the details stay until the next call.
  DeleteCrossTabsUsingField(report.definition(), amount);
  CHECK(report->GetCrossTabs().empty());
  CHECK(report.details().GetObjects().GetSize() == 2);
  DeleteObjectsUsingField(report.definition(), amount);
  CHECK(report.details().GetObjects().GetSize() == 1);
  CHECK_FALSE(amount.IsUsed());
}

TEST_CASE("Alerts have names of their own, and the inner ones come first") {
  BandsReport report;
  // Higher levels sort first, and equal ones keep the order in which they were added: b before d,
  // a before e.
  for (auto [name, level] : {std::pair("a", 1), {"b", 3}, {"Ärger", 2}, {"d", 3}, {"e", 1}})
    addAlert(report, name, "").SetEvaluationLevel(level);
  report->SortReportAlerts();
  std::string names;
  for (size_t i = 0; RDReportAlert* alert = report->GetReportAlert(i); ++i) names += alert->GetName() + " ";
  CHECK(names == "b d Ärger a e ");

  const auto twin = makeRef<RDReportAlert>(&report.definition());
  // Names compare without regard to case, also beyond ASCII.
  twin->SetName("äRGER");
  CHECK_FALSE(report->AddReportAlert(twin));
  CHECK_FALSE(report->AddReportAlert(nullptr));
  // Removal goes by the object and not by its name, so the twin cannot remove its namesake.
  CHECK_FALSE(report->RemoveReportAlert(*twin));
  CHECK(report->RemoveReportAlert(*report->FindReportAlert("ÄRGER")));
  CHECK(report->AddReportAlert(twin));
}
