#include "designer/olap/members/fields_page.h"

#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

namespace page {
enum : uint16_t {
  kPage = 16577,
  kTree = 16407,
  kAdd = 17127,
  kAddAll,
  kRemove,
  kRemoveAll,
  kChosen = 17125,
  kHeading = 17153,
  kUp = 17158,
  kDown = 17160
};
}

// An expert that shows only this page.
struct FieldsExpert {
  explicit FieldsExpert(TestReport& report) : settings(&report.document()) {
    settings.relationalSource = true;
    stage.describe = [](const Msg& m) {
      const std::string on = m.wParam ? "+" : "-";
      return m.id == EXPERT_MSG_ENABLE_FINISH ? on + "finish" : m.id == EXPERT_MSG_ENABLE_NEXT ? on + "next" : "";
    };
    stage.open();
  }

  void show() {
    page = makeExpertFieldsPage(&stage, settings);
    REQUIRE(page->CreateChild(&stage));
    page->ShowWindow();
  }
  void play(const DialogScript& script) {
    script.run(*page);
    CHECK(DialogScript::failures() == "");
  }
  std::string chosen() const {
    std::string rows;
    auto& list = dynamic_cast<CListBox&>(*page->GetDlgItem(page::kChosen));
    for (int row = 0; row < list.GetCount(); ++row)
      addWord(rows, (row == list.GetCurSel() ? ">" : "") + list.GetText(row));
    return rows;
  }
  // As the expert does before it shows another page.
  std::string save() {
    CHECK(page->UpdateData(true));
    std::exchange(page, nullptr)->DestroyWindow();
    std::string names;
    for (const FieldReference& field : settings.fields) addWord(names, field->GetFormulaName());
    return names;
  }

  ReportExpertInfo settings;
  Stage stage{"text 5 \"An expert\""};
  VWizardPageDialog* page = nullptr;
};

}  // namespace

TEST_CASE("The user chooses the fields of a report and their order") {
  TestReport report;
  report.addFormula("Net", "{Orders.Amount} * 2");
  FieldsExpert expert(report);
  expert.show();
  expert.play(DialogScript(page::kPage).step("look", looksRight("fields-page-empty")));
  expert.play(DialogScript(page::kPage)
                  .expand(page::kTree, "Orders")
                  .select(page::kTree, "Id")
                  .press(page::kAdd)
                  .press(page::kAdd)  // the next row of the tree
                  .doubleClick(page::kTree, "Date"));
  CHECK(expert.chosen() == "Orders.Id Orders.Amount >Orders.Date");
  expert.play(DialogScript(page::kPage).press(page::kUp).press(page::kUp));
  CHECK(expert.chosen() == ">Orders.Date Orders.Id Orders.Amount");
  expert.play(DialogScript(page::kPage)
                  .press(page::kDown)
                  .setText(page::kHeading, "Ordered on")
                  .step("look", looksRight("fields-page"))
                  .select(page::kChosen, "Orders.Amount")
                  .press(page::kRemove));
  CHECK(expert.save() == "Orders.Id Orders.Date");
  CHECK(report.field("Orders.Date").GetColumnHeading() == "Ordered on");

  expert.show();
  CHECK(expert.chosen() == ">Orders.Id Orders.Date");
}

TEST_CASE("All columns take the place of the fields that were chosen") {
  TestReport report;
  FieldsExpert expert(report);
  expert.settings.AddField(report.field("Customers.Name"));
  expert.show();
  expert.play(DialogScript(page::kPage).press(page::kAddAll));
  const std::string all = expert.chosen();
  CHECK(all.starts_with("Orders.Id Orders.Amount "));
  CHECK(all.ends_with(" Customers.Name >Customers.Country"));
  CHECK(expert.stage.takeHeard().ends_with("+finish +next"));
  expert.play(DialogScript(page::kPage).press(page::kRemoveAll));
  CHECK(expert.stage.takeHeard().ends_with("-finish -next"));
  CHECK(expert.save() == "");
}
