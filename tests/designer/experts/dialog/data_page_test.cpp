#include "designer/database/environment/project_folder.h"
#include "designer/database/import/data_report.h"
#include "olap/outline/star_report.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/orders_shop.h"

namespace vr {
namespace {

using namespace report_expert;

auto tablesAre(std::string expected) {
  return [expected](CDialog& page) {
    auto& list = dynamic_cast<CListBox&>(*page.GetDlgItem(kTables));
    std::string tables;
    for (int i = 0; i < list.GetCount(); ++i)
      tables += (i == list.GetCurSel() ? ">" : "") + list.GetText(i) + " ";
    CHECK(tables == expected);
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
  if (losesTables) DialogScript::answer("want to leave this expert?", IDYES);
  DialogScript expert(kExpert);
  expert.step("data", onPage(steps)).press(IDCANCEL);
  return expert;
}

}  // namespace

TEST_CASE("A table can be removed while nothing rests on it") {
  OrdersShop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  ReportExpertInfo settings(document.get());
  RDFieldDefinition* name = nullptr;
  must(document->GetReportDefinition()->GetFieldManager().FindFieldByName("Customers.Name", name));
  settings.AddField(*name);
  onDataPage(DialogScript(kDataPage)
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
  CDialog* page = nullptr;
  const auto lists = [&](std::string tables) {
    return [=, &page](CDialog&) {
      return tablesAre(tables)(*page);
    };
  };
  onDataPage(DialogScript(kDataPage)
                 .expect([&](CDialog& shown) {
                   page = &shown;
                   return true;
                 })
                 .press(kOther)
                 .expect(tablesAre(">customers ")))
      .queue();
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
  OrdersShop shop;
  ReportExpertInfo settings;
  const auto adds = [](std::vector<std::string> tables) {
    return onPage(
        DialogScript(kDataPage).step("choose", OrdersShop::addsTables(std::move(tables))).press(kOther));
  };
  DialogScript(kExpert)
      .step("customers", adds({"customers"}))
      .select(kTabs, "Select")
      .select(kTabs, "Data")
      .step("delete", onPage(DialogScript(kDataPage).press(kDelete)))
      .step("none", adds({}))
      .expect([&](CDialog&) { return settings.document && settings.selection; })
      .step("orders", adds({"orders"}))
      .select(kTabs, "Select")
      .step("give up",
            [](CDialog&) {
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
  settings.olapSource = true;
  onDataPage(DialogScript(kDataPage).select(kTables, "Sales").press(kDelete)).queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(settings.olapSource);
}

TEST_CASE("The host's commands become tables") {
  const DataReportFolder project;
  const OrdersShop shop;  // It logs off at the end.
  ReportExpertInfo settings;
  onDataPage(
      DialogScript(kDataPage).expect(isEnabled(kEnvironment, false)).expect(isEnabled(kProject, false)),
      false)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));

  settings.host.components = OpenProjectFolder(project.folder.path);
  const auto chooses = [](std::string command) {
    return [command](CDialog&) {
      constexpr uint16_t kCommands = 16584, kTree = 17160;
      DialogScript(kCommands)
          .expand(kTree, "Shop")
          .expand(kTree, "Archive")
          .expand(kTree, "Customers")
          .doubleClick(kTree, command)
          .queue();
      return true;
    };
  };
  onDataPage(DialogScript(kDataPage)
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
  const auto choosesTable = [](CDialog&) {
    constexpr uint16_t kServers = 16641, kTypes = 4060, kChooseTable = 16640, kNames = 4076, kLogOn = 50304;
    DialogScript(kServers).select(kTypes, "Commands (ADO) - Shop").press(IDOK).queue();
    DialogScript(kLogOn).press(IDOK).queue();
    DialogScript(kChooseTable).select(kNames, "customers").press(IDOK).press(IDCANCEL).queue();
    return true;
  };
  ReportExpertInfo settings;
  settings.host.components = OpenProjectFolder(project.folder.path);
  onDataPage(DialogScript(kDataPage)
                 .step("choose", choosesTable)
                 .press(kProject)
                 .expect(tablesAre(">customers "))
                 .step("look", looksRight("expert-data")))
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr
