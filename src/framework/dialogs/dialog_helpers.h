// Small things that dialogs share.
#pragma once
#include "platform/window/choice_dialogs.h"
#include "platform/window/wait_cursor.h"
#include "platform/window/window.h"

namespace vr {

class CComboBox;

using QMWaitCursor = CWaitCursor;

class QMWnd : public CWnd {};  // a window without behaviour of its own

// The colour dialog opens on the plain colour, whatever the high byte of `initial` holds.
class QMColourDialog : public CColorDialog {
 public:
  explicit QMColourDialog(Color initial = {}, uint32_t flags = 0, CWnd* parent = nullptr);
};

// Replaces the rows by `count` texts whose ids follow each other. False: there is no such combo box, or a
// text is missing; the texts before that one are in it then.
bool FillComboFromStrings(CComboBox&, uint32_t firstTextId, uint16_t count);
bool FillComboFromStrings(CWnd& dialog, uint16_t comboId, uint32_t firstTextId, uint16_t count);

// Finds the controls of a dialog that the Tab key reaches: its own children that are visible, enabled tab
// stops. All answer null when there is no such control.
struct ControlFinder {
  static CWnd* FindFirst(const CWnd& dialog) { return Find(dialog, 1); }
  static CWnd* FindLast(const CWnd& dialog) { return Find(dialog, -1); }
  static CWnd* Find(const CWnd& dialog, int number);  // from 1; the last one if it is negative or too large
};

Point GetMessagePoint();  // Where on the screen the mouse was at the message that is being handled.

}  // namespace vr
