/*
 * Runs the report expert as far as its data page, where tables are added, listed and removed, and
 * then gives it up. Scripts for the expert and for dialogs opened from it are queued first, and
 * RunReportExpert then plays them. Since the expert ends with Cancel, its result is false, and the
 * tests look at the page while it is open or at the ReportExpertInfo that outlives it.
 */
#include "designer/database/environment/project_folder.h"
#include "designer/database/import/data_report.h"
#include "dialogs/data-environment.h"
#include "dialogs/report-expert.h"
#include "dialogs/sql-log-on.h"
#include "dialogs/sql-servers.h"
#include "olap/outline/star_report.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/orders_shop.h"

namespace vr {
namespace {

using namespace report_expert;

auto tablesAre(std::string expected) {
  return [expected](CDialog& page) {
    auto& list = dynamic_cast<CListBox&>(*page.GetDlgItem(expertDataPage::kTables));
    // The selected table has a ">" before it and each name a space after it, so Orders and
    // Customers with the first selected read ">Orders Customers ". An empty list gives "".
    std::string tables;
    for (int i = 0; i < list.GetCount(); ++i)
      tables += (i == list.GetCurSel() ? ">" : "") + list.GetText(i) + " ";
    CHECK(tables == expected);
    // The step succeeds even if the lists differ. The CHECK has reported it by then, and the
    // script can go on to close the expert.
    return true;
  };
}

auto isEnabled(uint16_t control, bool expected) {
  return [=](CDialog& page) {
    return page.GetDlgItem(control)->IsWindowEnabled() == expected;
  };
}

// The user gives up the expert afterwards. If that loses something, he is asked first.
DialogScript onDataPage(const DialogScript& steps, bool losesTables = true) {
  // Registered before the expert runs, because the question comes only at the Cancel below. A
  // caller whose list is empty at the end passes false, as no question is expected then.
  if (losesTables) DialogScript::answer("want to leave this expert?", IDYES);
  DialogScript expert(reportExpert::kTemplate);
  expert.step("data", onPage(steps)).press(IDCANCEL);
  return expert;
}

}  // namespace

TEST_CASE("A table can be removed while nothing rests on it") {
  using enum expertDataPage::Id;
  OrdersShop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  ReportExpertInfo settings(document.get());
  RDFieldDefinition* name = nullptr;
  must(document->GetReportDefinition()->GetFieldManager().FindFieldByName("Customers.Name", name));
  // The chosen field is what holds Customers: its table cannot be deleted, while Orders, which no
  // chosen field uses, can. Afterwards only Customers is left and the button stays disabled.
  settings.AddField(*name);
  onDataPage(DialogScript(kTemplate)
                 .expect(tablesAre(">Orders Customers "))
                 .select(kTables, "Customers")
                 .expect(isEnabled(kDelete, false))
                 .select(kTables, "Orders")
                 .press(kDelete)
                 .expect(tablesAre(">Customers "))
                 .expect(isEnabled(kDelete, false)))
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The page lists each table as it is added, beside the explorer") {
  const OrdersShop shop;
  ReportExpertInfo settings;
  // Steps in the explorer's script receive the explorer as their dialog, so the data page is
  // remembered here to look at its list from there.
  CDialog* page = nullptr;
  const auto lists = [&](std::string tables) {
    // The page is captured by reference because it is still null when these checks are built. The
    // first step of the page's script sets it before the explorer opens.
    return [=, &page](CDialog&) {
      return tablesAre(tables)(*page);
    };
  };
  // Pressing kOther opens the explorer, whose script is queued below. The last check of this
  // script therefore sees the list after the explorer is closed, with customers alone.
  onDataPage(DialogScript(expertDataPage::kTemplate)
                 .expect([&](CDialog& shown) {
                   page = &shown;
                   return true;
                 })
                 .press(expertDataPage::kOther)
                 .expect(tablesAre(">customers ")))
      .queue();
  // Each change in the explorer is checked at once, while it is still open. The table added last
  // is the selected one, and after orders is removed the selection returns to customers.
  ShopSource::explorer()
      .doubleClick(ShopSource::kTree, "customers")
      .expect(lists(">customers "))
      .doubleClick(ShopSource::kTree, "orders")
      .expect(lists("customers >orders "))
      .click(ShopSource::kTree, "orders")
      .press(ShopSource::kRemove)
      .expect(lists(">customers "))
      .press(ShopSource::kClose)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("What other steps have chosen survives that the last table goes and none is added") {
  using enum expertDataPage::Id;
  OrdersShop shop;
  ReportExpertInfo settings;
  // The step before kOther prepares the choice of tables, as the button opens the dialog that
  // makes it. An empty list goes through the same dialog without adding a table.
  const auto adds = [](std::vector<std::string> tables) {
    return onPage(
        DialogScript(kTemplate).step("choose", OrdersShop::addsTables(std::move(tables))).press(kOther));
  };
  // Going to Select and back lets that step make its choices while customers is there. Then the
  // only table is deleted, and the chooser is opened once with no table and once with orders.
  DialogScript(reportExpert::kTemplate)
      .step("customers", adds({"customers"}))
      .select(reportExpert::kTabs, "Select")
      .select(reportExpert::kTabs, "Data")
      .step("delete", onPage(DialogScript(kTemplate).press(kDelete)))
      .step("none", adds({}))
      .expect([&](CDialog&) { return settings.document && settings.selection; })
      .step("orders", adds({"orders"}))
      .select(reportExpert::kTabs, "Select")
      .step("give up",
            [](CDialog&) {
              // The answer is registered in a step right before Cancel, not ahead of the whole run
              // as in onDataPage.
              DialogScript::answer("want to leave this expert?", IDYES);
              return true;
            })
      .press(IDCANCEL)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report whose cube was removed reads tables only") {
  const Star star;
  StarReport report(star);
  ReportExpertInfo settings(&report.document());
  // Set by hand, as for a report that reads a cube. Deleting its only source, Sales, has to clear
  // it in the settings even though the expert is cancelled.
  settings.olapSource = true;
  onDataPage(DialogScript(expertDataPage::kTemplate)
                 .select(expertDataPage::kTables, "Sales")
                 .press(expertDataPage::kDelete))
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(settings.olapSource);
}

TEST_CASE("The host's commands become tables") {
  using enum expertDataPage::Id;
  const DataReportFolder project;
  const OrdersShop shop;  // It logs off at the end.
  ReportExpertInfo settings;
  // Without components from a host both buttons are disabled. No table is chosen in this run, so
  // leaving asks nothing.
  onDataPage(
      DialogScript(kTemplate).expect(isEnabled(kEnvironment, false)).expect(isEnabled(kProject, false)),
      false)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));

  // The same settings are used again, now with the project's components, which is what makes the
  // environment button usable.
  settings.host.components = OpenProjectFolder(project.folder.path);
  const auto chooses = [](std::string command) {
    return [command](CDialog&) {
      // Queued from within a step, just before the button that opens this dialog is pressed. The
      // tree is opened level by level because the command has to be visible for the double click.
      DialogScript(dataEnvironmentDialog::kTemplate)
          .expand(dataEnvironmentDialog::kTree, "Shop")
          .expand(dataEnvironmentDialog::kTree, "Archive")
          .expand(dataEnvironmentDialog::kTree, "Customers")
          .doubleClick(dataEnvironmentDialog::kTree, command)
          .queue();
      return true;
    };
  };
  // The command Orders of the connection Shop is listed as Shop_Orders. Deleting it empties the
  // list again, so this run also ends without the question.
  onDataPage(DialogScript(kTemplate)
                 .step("choose", chooses("Orders"))
                 .press(kEnvironment)
                 .expect(tablesAre(">Shop_Orders "))
                 .press(kDelete)
                 .expect(tablesAre("")),
             false)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The project's data sources are those of the driver for commands") {
  const DataReportFolder project;
  OrdersShop shop;
  // Three dialogs follow one another after kProject is pressed: the choice of the source, its
  // log-on and its tables. Their scripts are queued in that order.
  const auto choosesTable = [](CDialog&) {
    DialogScript(logOnServerDialog::kTemplate)
        .select(logOnServerDialog::kTypes, "Commands (ADO) - Shop")
        .press(IDOK)
        .queue();
    DialogScript(logOnDialog::kTemplate).press(IDOK).queue();
    DialogScript(serverTablesDialog::kTemplate)
        .select(serverTablesDialog::kTables, "customers")
        .press(IDOK)
        .press(IDCANCEL)
        .queue();
    return true;
  };
  ReportExpertInfo settings;
  settings.host.components = OpenProjectFolder(project.folder.path);
  onDataPage(DialogScript(expertDataPage::kTemplate)
                 .step("choose", choosesTable)
                 .press(expertDataPage::kProject)
                 .expect(tablesAre(">customers "))
                 .step("look", looksRight("expert-data")))
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr
