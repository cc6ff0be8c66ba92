// The options of a report and of its user, as a design host shows them.
#include "client/Section.h"
#include "client/Sections.h"
#include "designer/host/database/hosted_shop.h"
#include "dialogs/layout-options.h"
#include "dialogs/report-options.h"
#include "framework/options/options_store.h"
#include "platform/window/property_sheet.h"
#include "text_ids.h"

namespace vr {

// Opens the settings of the user and of a report from a design host, and reads the outcome back
// from the store, the report and the handle. GetNewReportOptions() gives a reference to options
// shared by the whole program, so a case keeps a copy and puts it back at its end. The cases on
// report options use a shop with real tables, because some changes make the command look at the
// database.
TEST_CASE("The user's settings have eight pages") {
  const auto report = emptyReport();
  const auto design = handleOf<client::DReport>(*report);
  const NewReportOptions before = GetNewReportOptions();
  const auto change = [&](int button) {
    std::string pages;
    DialogScript(textId::defaultSettings)
        .step("pages",
              [&](CDialog& dialog) {
                // The cast to a reference throws if the dialog is not a property sheet.
                auto& sheet = dynamic_cast<CPropertySheet&>(dialog);
                // Ends each caption with a bar, so one comparison checks the names, the order and
                // the number of the pages.
                for (int i = 0; i < sheet.GetPageCount(); ++i) pages += sheet.GetPage(i)->GetCaption() + '|';
                return true;
              })
        .step("rulers",
              onPage(DialogScript(layoutOptionsPage::kTemplate)
                         .check(layoutOptionsPage::kShowRulerInEditWin, !before.ShowRulerInEditWin)))
        .press(uint16_t(button))
        .queue();
    design.fileOptions(0);
    CHECK(DialogScript::failures() == "");
    return pages;
  };
  // The script flips the ruler option before it presses Cancel, so there is a change for Cancel to
  // drop.
  CHECK(change(IDCANCEL) ==
        "Layout|New Report|Database|Editors|Data Source Defaults|Reporting|Fields|Fonts|");
  CHECK(GetNewReportOptions() == before);
  CHECK_FALSE(report->IsModified());
  change(IDOK);
  CHECK(GetNewReportOptions().ShowRulerInEditWin != before.ShowRulerInEditWin);
  // The report is marked as modified even though the option belongs to the user.
  CHECK(report->IsModified());
  GetNewReportOptions() = before;
}

TEST_CASE("Report options verify the tables when they must, and a failure is told") {
  using enum reportOptionsDialog::Id;
  HostedShop shop(HostedShop::OrdersAndCustomers);
  const auto change = [&](DialogScript script) {
    script.press(IDOK).queue();
    const std::string failure = failureOf([&] { shop.design.changeReportOptions(shop.parent); });
    CHECK(DialogScript::failures() == "");
    return failure;
  };
  // OK without a change must leave the report unmodified, which the next call then changes with a
  // single option.
  CHECK(change(DialogScript(kTemplate)) == "");
  CHECK_FALSE(shop.document->IsModified());
  CHECK(change(DialogScript(kTemplate).select(kConvertDateTimes, "To String")) == "");
  CHECK(shop.document->IsModified());

  // The table is dropped only now, so the calls above pass. The next change verifies the tables,
  // shows a message and fails with a text of its own.
  shop.database.execute("DROP TABLE customers");
  DialogScript::answer("could not be found", IDOK);
  CHECK(change(DialogScript(kTemplate).select(kConvertDateTimes, "To Date")) ==
        "The table \"Customers\" does not exist.");
}

TEST_CASE("Options that change the records have them read anew, also beside another date-time option") {
  using enum reportOptionsDialog::Id;
  HostedShop shop(HostedShop::OrdersAndCustomers);  // It has no date-times.
  // Places a field on the report before its records are read, so that there is saved data to lose.
  shop.report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
  shop.report.ReadRecords();
  CHECK(shop.report.HasSavedData());
  // Two options change with one OK. The date-time one has nothing to convert here, so it is the
  // one about nulls that must have the saved data dropped.
  DialogScript(kTemplate).select(kConvertDateTimes, "To Date").check(kConvertNulls).press(IDOK).queue();
  shop.design.changeReportOptions(shop.parent);
  CHECK(DialogScript::failures() == "");
  CHECK(shop.report.ConvertNullFieldToDefault());
  CHECK_FALSE(shop.report.HasSavedData());
}

TEST_CASE("What a host does with a new designer is the user's choice") {
  const auto report = emptyReport();
  const auto design = handleOf<client::DReport>(*report);
  // Prompt starts as true, so it can only be false below if the call has written it.
  bool addViewer = false, setStartPage = false, prompt = true;
  design.setDesignerStartOptions(false);
  design.getDesignerStartOptions(addViewer, setStartPage, prompt);
  CHECK_FALSE(prompt);
  CHECK(addViewer == GetNewReportOptions().AddViewer);
  design.setDesignerStartOptions(true);
  design.getDesignerStartOptions(addViewer, setStartPage, prompt);
  CHECK(prompt);
}

}  // namespace vr
