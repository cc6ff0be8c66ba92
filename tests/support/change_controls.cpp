/*
 * Makes a step that walks through a dialog's children and plays a short script on each one that is
 * visible and enabled.
 */
#include "support/change_controls.h"

#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "platform/window/style.h"

namespace vr {

std::function<bool(CDialog&)> changesEverything() {
  return [](CDialog& dialog) {
    for (CWnd* control : dialog.children()) {
      if (!control->IsWindowVisible() || !control->IsWindowEnabled()) continue;
      DialogScript user(dialog.templateId());
      const uint16_t id = control->GetDlgCtrlID();
      // The comparison serves as the index: from entry 0 it goes to 1, from any other to 0. The
      // choice thus always changes, which takes at least two entries.
      if (const auto* combo = dynamic_cast<CComboBox*>(control); combo && combo->GetCount() > 1)
        user.select(id, combo->GetCurSel() == 0);
      else if (const auto* list = dynamic_cast<CListBox*>(control); list && list->GetCount() > 1)
        user.select(id, list->GetCurSel() == 0);
      else if (dynamic_cast<CEdit*>(control))
        user.setText(id, "1");
      else if (const uint32_t kind = control->GetStyle() & BS_TYPEMASK;
               dynamic_cast<CButton*>(control) && (kind == BS_AUTOCHECKBOX || kind == BS_AUTORADIOBUTTON))
        user.press(id);
      // Run at once, so that the next control is tested for being visible and enabled after this
      // change.
      user.run(dialog);
    }
    return true;
  };
}

}  // namespace vr
