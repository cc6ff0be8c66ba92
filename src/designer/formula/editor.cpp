/*
 * Each entry point wraps its formula or expression in a subject, picks a mode and runs the
 * editor's frame as a modal dialog. They differ in what they prepare before and tidy up
 * afterwards: only the conditional formula has a slot to fill and empty, and only the SQL
 * expression needs a database.
 */
#include "designer/formula/editor.h"

#include "database/access/opened_database.h"
#include "database/definition/database_definition.h"
#include "designer/common/log_on.h"
#include "designer/formula/editor_expressions.h"
#include "designer/formula/editor_formulas.h"
#include "designer/formula/editor_frame.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

// Whatever closes the frame other than IDOK counts as not confirmed.
bool runEditor(FormulaEditorSubject& subject, CWnd* parent, const FormulaEditorMode& mode) {
  return FormulaEditorFrame(subject, parent, mode).DoModal() == IDOK;
}

// `startsAnew`: the formula begins with the syntax that the user prefers.
bool editAlone(CWnd* parent, RDFormulaFieldDefinition& formula, bool startsAnew, QMErrorInfoPtr error = {}) {
  EditedFormula subject(formula, EditedFormula::Alone, startsAnew);
  return runEditor(subject, parent, {.single = true, .error = std::move(error)});
}

}  // namespace

bool EditFormulaOfObject(CWnd* parent, RDFormulaFieldDefinition& formula, QMErrorInfoPtr error) {
  return editAlone(parent, formula, /*startsAnew=*/false, std::move(error));
}

// Fills an empty slot before the editor opens, since the editor needs a formula to work on, and
// takes it out again if nothing came of it. Without a field manager, or if the formula can't be
// added, the answer is false and the slot is untouched.
bool EditConditionalFormula(CWnd* parent, FormulaReference& slot, RDFieldManager* fields,
                            const FormulaRole& role) {
  if (!fields) return false;
  const bool isNew = !slot;
  if (isNew) {
    FormulaRole format = role;
    format.kind = FLFormulaKind::Format;
    RDFormulaFieldDefinition* formula = nullptr;
    // The name does not count: the formula is called after its attribute.
    if (fields->AddFormulaField("???", format, formula)) return false;
    slot.Set(formula);
  } else if (slot->GetOwnerObject() != role.ownerObject) {
    // A failure here does not keep the editor from opening.
    static_cast<void>(slot->SetOwnerObject(role.ownerObject));
  }
  const bool confirmed = editAlone(parent, *slot, isNew);
  // After OK the text decides: an empty one clears the slot, even of an older formula, and the
  // answer is still true. After Cancel only a formula made above is taken out.
  if (slot && (confirmed ? !slot->HasText() : isNew)) slot.Set(nullptr);
  return confirmed;
}

bool EditNamedFormula(CWnd* parent, RDFormulaFieldDefinition& formula, bool isNew) {
  EditedFormula subject(formula, isNew ? EditedFormula::NamedDraft : EditedFormula::Named);
  return runEditor(subject, parent, {});
}

// Here isNew only chooses the syntax to begin with; unlike EditNamedFormula, it makes no draft.
bool EditRunningTotalFormula(CWnd* parent, RDFormulaFieldDefinition& formula, bool isNew) {
  return editAlone(parent, formula, isNew);
}

ErrorCode EditSelectionFormulaInEditor(CWnd* parent, RDReportDefinition&, RDFormulaFieldDefinition& formula) {
  EditedFormula subject(formula, EditedFormula::Alone);
  // The user's answer is dropped, so a caller can't tell Cancel from OK by the result.
  runEditor(subject, parent, {.single = true, .syntaxes = FormulaEditorMode::FixedSyntax});
  return 0;
}

bool EditSQLExpression(CWnd* parent, RDSQLExpressionFieldDefinition& expression, bool isNew,
                       QMErrorInfoPtr error) {
  // The first table's server lists its functions and checks the text. Without it the editor opens all the
  // same.
  DBOpenedDatabase& database = expression.GetReportDefinition()->GetDatabaseDefinition().GetOpenedDatabase();
  // With no tables there is no server to log on to, and the step is skipped. A failed logon is
  // ignored.
  if (const auto& tables = database.Connection().Tables(); !tables.empty())
    static_cast<void>(LogOnToRead(database, tables.front().get()));
  EditedSQLExpression subject(expression, isNew);
  return runEditor(subject, parent, {.syntaxes = FormulaEditorMode::OneLanguage, .error = std::move(error)});
}

}  // namespace vr
