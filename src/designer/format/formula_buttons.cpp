/*
 * Shows beside each attribute whether it has a formula, and runs the editor when its button is
 * pressed. Both tasks walk through the buttons that Add has collected and reach the formats only
 * through the getters and setters stored there. Editing does not change the picture by itself: the
 * dialog has to call Refresh afterwards.
 */
#include "designer/format/formula_buttons.h"

#include "designer/formula/editor.h"
#include "framework/controls/image_button.h"

namespace vr {

void showFormulaPicture(QMImageButton& button, const RDFormulaFieldDefinition* formula) {
  // A formula that exists but has no text counts as none.
  const char* picture = formula && formula->HasText() ? "FFEDITFORMULA" : "FFNEWFORMULA";
  if (button.GetImageName() != picture) button.LoadImage(picture);
}

void FormulaButtons::Refresh() {
  for (const Button& one : buttons_) {
    auto& button = dynamic_cast<QMImageButton&>(dialog_base::control(dialog_, one.id));
    showFormulaPicture(button, one.get());
    if (!owner_.fields) button.ShowWindow(SW_HIDE);
  }
}

bool FormulaButtons::OnMessage(const Msg& m) {
  for (const Button& one : buttons_) {
    if (m.key() != command(one.id)) continue;
    edit(one);
    return true;
  }
  return false;
}

void FormulaButtons::edit(const Button& button) {
  FormulaReference formula(nullptr, button.get());
  const FormulaRole role{.formatAttribute = button.resultKind,
                         .attributeName = button.name,
                         .currentFieldValue = owner_.shownField,
                         .ownerObject = owner_.object};
  // The format gets the formula only if the editor answers true; otherwise it keeps the one it
  // had.
  if (EditConditionalFormula(&dialog_, formula, owner_.fields, role)) button.set(formula.get());
}

}  // namespace vr
