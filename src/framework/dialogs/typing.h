// For dialogs in which the user chooses something and then types it.
#pragma once
#include "platform/window/controls.h"

namespace vr {

// Gives an edit the focus and selects its text, so that what the user types next replaces it. The edit must
// be enabled. Call it when the user has made a choice that needs the edit, such as "pages from".
inline void typeInto(CWnd& dialog, uint16_t edit) {
  CEdit& field = *dialog.item<CEdit>(edit);
  field.SetFocus();
  field.SetSel(0, -1);
}

}  // namespace vr
