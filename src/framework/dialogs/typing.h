#pragma once
#include "platform/window/controls.h"

namespace vr {

// For a choice that an edit completes: what is typed next replaces the edit's text. It must be enabled.
inline void typeInto(CWnd& dialog, uint16_t edit) {
  CEdit& field = *dialog.item<CEdit>(edit);
  field.SetFocus();
  field.SetSel(0, -1);
}

}  // namespace vr
