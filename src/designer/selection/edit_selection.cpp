/*
 * Lets the user edit the record and group selection formulas of a report in a SelectionEditor,
 * then carries over only those that differ from the report's. Edits by the user are submitted as
 * commands, one for each changed formula, while WriteSelections sets the texts directly. The table
 * kOwnSelections ties each selection to the report's formula, and the loops over both selections
 * run on it. Changes are collected while the editor exists and submitted after its end.
 */
#include "designer/selection/edit_selection.h"

#include <algorithm>

#include "designer/formula/editor.h"
#include "dialogs/selection-formula.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/dialog.h"
#include "platform/window/message_box.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "text_ids.h"

namespace vr {
namespace {

using Selection = SelectionEditor::Selection;

struct OwnSelection {
  Selection selection;
  // A pointer to the report's getter, so that changesOf can handle both selections in one loop.
  RDFormulaFieldDefinition* (RDReportDefinition::*formula)() const;
  uint32_t name;
};
constexpr OwnSelection kOwnSelections[] = {
    {SelectionEditor::Records, &RDReportDefinition::GetRecordSelectionFormula,
     textId::recordSelectionFormula},
    {SelectionEditor::Groups, &RDReportDefinition::GetGroupSelectionFormula, textId::groupSelectionFormula},
};

class ChooseSelectionFormulaDialog : public QMDialog {
 public:
  ChooseSelectionFormulaDialog(CWnd* parent, Selection& chosen)
      : QMDialog(kTemplate, parent), chosen_(chosen) {}

 private:
  using enum selectionFormulaDialog::Id;
  static constexpr ChoiceOf<Selection> kChoices[] = {{kRecord, SelectionEditor::Records},
                                                     {kGroup, SelectionEditor::Groups}};
  // The choice is written through the reference, so the caller's variable must outlive the dialog.
  // Its value on opening is the button that is set first.
  void DoDataExchange(CDataExchange& x) override { DDX_Radio(x, chosen_, kChoices); }

  Selection& chosen_;
};

// Points to the formula of the report, not the editor's, and owns its text. So it stays usable
// when the editor is gone.
struct SelectionChange {
  RDFormulaFieldDefinition* formula;
  FormulaText text;
};

std::vector<SelectionChange> changesOf(const RDReportDefinition& report, const SelectionEditor& editor) {
  std::vector<SelectionChange> changes;
  for (const OwnSelection& own : kOwnSelections) {
    RDFormulaFieldDefinition* formula = (report.*own.formula)();
    const RDFormulaFieldDefinition& edited = editor.GetFormula(own.selection);
    const FormulaText text{edited.GetFormulaText(), edited.GetSyntax()};
    // The syntax of a blank text means nothing: two empty texts with different syntax are no
    // change. But "  " in place of "" is one, since the texts themselves are compared exactly.
    const bool sameSyntax = text.syntax == formula->GetSyntax() || QMIsAllWhiteSpace(text.text);
    if (text.text != formula->GetFormulaText() || !sameSyntax) changes.push_back({formula, text});
  }
  return changes;
}

// Moves the text out of the change, so each change can be submitted only once.
ErrorCode submitChange(RDReportDefinition& report, SelectionChange& change) {
  RDReportDocument& document = *report.GetDocument();
  return document.ConfirmAndSubmitCommand(
      std::make_unique<EditFormulaCommand>(document, *change.formula, std::move(change.text)));
}

// A text without a statement gives no node either, but it compiles.
bool cannotBeParsed(RDFormulaFieldDefinition& formula) {
  return !ParseSelectionFormula(formula) && formula.Compile();
}

}  // namespace

bool EditSelectionFormula(CWnd* parent, RDReportDefinition& report, const SelectExpertStart& start) {
  std::vector<SelectionChange> changes;
  bool submitted = true;
  {
    SelectionEditor editor(report, start.groupsOnly);
    // One Basic formula is enough to send both selections to the formula editor, and then neither
    // is parsed here.
    const bool usesBasic = std::ranges::any_of(kOwnSelections, [&](const OwnSelection& own) {
      return editor.GetFormula(own.selection).GetSyntax() == FLSyntax::Basic;
    });
    for (const OwnSelection& own : kOwnSelections)
      if (!usesBasic && cannotBeParsed(editor.GetFormula(own.selection))) {
        // The user gets this message whatever is wrong with the formula.
        QMMessageBoxFmt(parent, own.name, error::variableNameExpected.value, MB_ICONEXCLAMATION);
        return false;
      }
    bool asText = usesBasic;
    // The expert shows both selections together, so it is used only if both can be shown as
    // conditions.
    for (const OwnSelection& own : kOwnSelections)
      if (!editor.HasConditions(own.selection)) asText = true;  // It has several statements.
    if (!asText) {
      if (!RunSelectExpert(parent, report, editor, start)) return false;
    } else {
      Selection chosen = SelectionEditor::Records;
      // Leaves before any change is collected, so the report stays as it is.
      if (ChooseSelectionFormulaDialog(parent, chosen).DoModal() != IDOK) return true;
      if (auto e = EditSelectionFormulaInEditor(parent, report, editor.GetFormula(chosen))) {
        QMReportError(e, parent);
        return false;
      }
    }
    // Has to happen inside this block, as the editor ends with it.
    changes = changesOf(report, editor);
  }  // An edit may delete fields that the editor still used.

  for (SelectionChange& change : changes)
    if (auto e = submitChange(report, change)) {
      QMReportError(e, parent);
      submitted = false;
    }
  return submitted;
}

// After Cancel the editor's text equals the report's, so there is no change to submit and the
// answer is 0. Unlike EditSelectionFormula, it stops at the first failure and leaves the message
// to the caller.
ErrorCode EditSelectionAsText(CWnd* parent, RDReportDefinition& report, Selection selection) {
  std::vector<SelectionChange> changes;
  {
    SelectionEditor editor(report);
    if (auto e = EditSelectionFormulaInEditor(parent, report, editor.GetFormula(selection))) return e;
    changes = changesOf(report, editor);
  }
  for (SelectionChange& change : changes)
    if (auto e = submitChange(report, change)) return e;
  return 0;
}

ErrorCode WriteSelections(RDReportDefinition& report, const SelectionEditor& editor) {
  ErrorCode failure = 0;
  for (SelectionChange& change : changesOf(report, editor)) {
    const ErrorCode e =
        report.SetSelectionFormula(*change.formula, std::move(change.text.text), change.text.syntax);
    // The first failure is the answer, but the second text is still written.
    if (!failure) failure = e;
  }
  return failure;
}

}  // namespace vr
