#include "designer/selection/selection_page.h"

#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

namespace page {
enum : uint16_t { kPage = 16669, kFields = 4460, kConditions, kAdd, kRemove };
}

// An expert whose only page selects the records.
struct SelectingExpert {
  explicit SelectingExpert(const char* records) {
    RDReportDefinition& definition = report.definition();
    must(definition.SetSelectionFormula(*definition.GetRecordSelectionFormula(), records, FLSyntax::Vantrel));
    editor.emplace(definition);
    stage.open();
    page = new SelectionFieldsExpertPage(&stage, definition, *editor);
    REQUIRE(page->CreateChild(&stage));
    page->ShowWindow();
  }
  ~SelectingExpert() { page->DestroyWindow(); }

  void play(const DialogScript& script) {
    script.run(*page);
    CHECK(DialogScript::failures() == "");
  }
  bool mayLeave() { return page->SendMessage(QM_QUERY_CLOSE); }

  TestReport report;
  std::optional<SelectionEditor> editor;
  Stage stage{"text 5 \"An expert\""};
  SelectionFieldsExpertPage* page = nullptr;
};

}  // namespace

TEST_CASE("A page of the report expert selects records by its fields") {
  SelectingExpert expert("{Orders.Id} in [1, 2]");
  expert.play(DialogScript(page::kPage).step("look", looksRight("selection-page")));
  expert.play(DialogScript(page::kPage)
                  .expand(page::kFields, "Orders")
                  .select(page::kFields, "Amount")
                  .press(page::kAdd)
                  .select(ConditionControls::kOperator, "is less than")
                  .setText(ConditionControls::kFirst, "abc"));
  DialogScript::answer("", IDOK);
  CHECK(!expert.mayLeave());
  expert.play(DialogScript(page::kPage)
                  .setText(ConditionControls::kFirst, "20")
                  .step("look", looksRight("selection-page-value")));
  CHECK(expert.mayLeave());
  CHECK(expert.editor->GetText(SelectionEditor::Records) ==
        "{Orders.Id} in [1, 2] and\r\n{Orders.Amount} < $20.00");
  const std::string chosen = "3";
  expert.play(DialogScript(page::kPage).select(page::kConditions, "Orders.Id"));
  expert.page->SendMessage(VM_VALUE_CHOSEN, 0, intptr_t(&chosen));
  CHECK(expert.mayLeave());
  CHECK(expert.editor->GetText(SelectionEditor::Records) ==
        "{Orders.Amount} < $20.00 and\r\n{Orders.Id} in [3, 1, 2]");
  expert.play(DialogScript(page::kPage).select(page::kConditions, "Orders.Id").press(page::kRemove));
  CHECK(expert.editor->GetText(SelectionEditor::Records) == "{Orders.Amount} < $20.00");
}
