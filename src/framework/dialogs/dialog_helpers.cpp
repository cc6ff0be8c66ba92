/*
 * Fills combo boxes from consecutive text resources, finds the tab stops of a dialog and prepares
 * the colour for the colour dialog. The FillComboFromStrings that takes an id looks up the combo
 * box and leaves the rest to the other one.
 */
#include "framework/dialogs/dialog_helpers.h"

#include "framework/app/message.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"

namespace vr {

QMColourDialog::QMColourDialog(Color initial, uint32_t flags, CWnd* parent)
    : CColorDialog(Color(uint32_t(initial) & 0xFFFFFF), flags, parent) {}

bool FillComboFromStrings(CComboBox& combo, uint32_t firstTextId, uint16_t count) {
  combo.ResetContent();
  for (uint32_t i = 0; i < count; ++i) {
    auto text = QMLoadString(firstTextId + i);
    if (!text) return false;
    combo.AddString(*text);
  }
  return true;
}

bool FillComboFromStrings(CWnd& dialog, uint16_t comboId, uint32_t firstTextId, uint16_t count) {
  auto* combo = dialog.item<CComboBox>(comboId);
  return combo && FillComboFromStrings(*combo, firstTextId, count);
}

CWnd* ControlFinder::Find(const CWnd& dialog, int number) {
  CWnd* found = nullptr;
  int count = 0;
  for (CWnd* child : dialog.children()) {
    // Both bits are tested at once: the result equals WS_TABSTOP when that bit is set and
    // WS_DISABLED is clear.
    if (child->IsWindowVisible() && (child->GetStyle() & (WS_TABSTOP | WS_DISABLED)) == WS_TABSTOP) {
      found = child;
      ++count;
    }
    // A negative number never stops the loop, so the last match stays in `found`. With 3 and two
    // tab stops, the second is the answer.
    if (number >= 0 && count >= number) break;
  }
  return found;
}

// The toolkit keeps the mouse's place at its latest event, and each message is handled during its event.
Point GetMessagePoint() {
  return GetCursorPos();
}

}  // namespace vr
