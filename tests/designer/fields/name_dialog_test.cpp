#include "designer/fields/name_dialog.h"

#include "dialogs/enter-field-name.h"
#include "support/dialog_look.h"
#include "support/test_report.h"

using namespace vr;

namespace {

bool canFinish(CDialog& dialog) {
  return dialog.GetDlgItem(IDOK)->IsWindowEnabled();
}
std::function<bool(CDialog&)> isCalled(std::string caption) {
  return [caption](CDialog& dialog) {
    return dialog.GetWindowText() == caption;
  };
}
}  // namespace

TEST_CASE("A field gets a name that none of its kind has") {
  using enum fieldNameDialog::Id;
  TestReport report;
  report.addParameter("Since", FieldType::Date);
  report.addFormula("Net", "1");
  DialogScript::answer("Parameter field already exists!", IDOK);
  DialogScript::answer("Invalid Name.", IDOK);
  DialogScript(kTemplate)
      .step("be for a new parameter", isCalled("Parameter Name"))
      .step("want a name", [](CDialog& dialog) { return !canFinish(dialog); })
      .setText(kName, "since")
      .press(IDOK)
      .setText(kName, "Net}")
      .press(IDOK)
      .setText(kName, "  ")
      .step("want more than blanks", [](CDialog& dialog) { return !canFinish(dialog); })
      .setText(kName, " Net ")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  CHECK(askForFieldName(nullptr, report.fields(), FieldKind::Parameter) == "Net");

  // The field itself has the old name.
  DialogScript::answer("Formula name already exists!", IDOK);
  DialogScript(kTemplate)
      .step("be for a rename", isCalled("Rename Formula"))
      .press(IDOK)
      .press(IDCANCEL)
      .queue();
  CHECK(!askForFieldName(nullptr, report.fields(), FieldKind::Formula, "Net"));
  DialogScript(kTemplate).setText(kName, "NET").press(IDOK).queue();
  CHECK(askForFieldName(nullptr, report.fields(), FieldKind::Formula, "Net") == "NET");

  std::string longName;
  for (int i = 0; i < 300; ++i) longName += "ä";
  DialogScript(kTemplate).press(IDOK).queue();
  CHECK(askForFieldName(nullptr, report.fields(), FieldKind::SQLExpression, longName) ==
        longName.substr(0, 506));
  CHECK(DialogScript::failures() == "");
}
