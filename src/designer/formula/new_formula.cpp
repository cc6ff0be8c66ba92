/*
 * Asks for a name, adds a formula field under it, and hands that draft to the editor as new; a
 * cancelled name or a failed addition ends it before the editor opens.
 */
#include "designer/formula/new_formula.h"

#include "designer/fields/name_dialog.h"
#include "designer/formula/editor.h"
#include "framework/app/message.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {

bool MakeNamedFormula(CWnd* parent, RDFieldManager& fields) {
  const auto name = askForFieldName(parent, fields, FieldKind::Formula);
  if (!name) return false;
  RDFormulaFieldDefinition* draft = nullptr;
  if (auto e = fields.AddFormulaField(*name, {}, draft)) {
    QMReportError(e, parent);
    return false;
  }
  return EditNamedFormula(parent, *draft, /*isNew=*/true);
}

}  // namespace vr
