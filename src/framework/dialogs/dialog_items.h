// The control objects for the plain controls.
#pragma once
#include <optional>
#include <span>

#include "framework/controls/combo_boxes.h"
#include "framework/dialogs/control_object.h"
#include "platform/draw/font.h"
#include "platform/window/controls.h"
#include "platform/window/range_controls.h"

namespace vr {

class TDialogItem : public ControlObject<CButton> {
 public:
  using ControlObject::ControlObject;

 protected:
  virtual bool OnClicked() { return false; }  // True: the dialog does not hear of the click.
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
};

// This and TDialogListBox are names for what they derive from, and add nothing.
class TDialogButton : public TDialogItem {
 public:
  using TDialogItem::TDialogItem;
};

using TDialogTextItem = ControlObject<CStatic>;
using TDialogListBoxBase = ControlObject<QMExtentListBox>;

class TDialogListBox : public TDialogListBoxBase {
 public:
  using TDialogListBoxBase::TDialogListBoxBase;
};

// An edit, despite its name. `textSize` is one more than the characters that can be typed; below 2 there is
// no limit.
class TDialogComboBoxItem : public ControlObject<CEdit> {
 public:
  TDialogComboBoxItem(CWnd* owner, uint16_t id, int textSize = 0, uint32_t flags = 0)
      : ControlObject(owner, id, flags), textSize_(textSize) {}
  std::string storedText;  // for the owner's TransferData

 protected:
  void SetupWindow() override;

 private:
  int textSize_;
};

// `textSize` is as for TDialogComboBoxItem.
class TDialogComboBox : public ControlObject<QMComboBox> {
 public:
  TDialogComboBox(CWnd* owner, uint16_t id, int textSize = 0, uint32_t flags = 0)
      : ControlObject(owner, id, flags), textSize_(textSize) {}
  uintptr_t storedValue = 0;  // for the owner

  // Adding a text widens the list's horizontal extent to the widest text so far, and answers the new row.
  int ComboBoxAddStringWidened(std::string_view);
  int ComboBoxInsertStringWidened(int index, std::string_view);

 protected:
  void SetupWindow() override;

 private:
  void widenFor(std::string_view);

  int textSize_;
  int widest_ = 0;  // pixels
};

// A scroll bar that moves its own thumb before its dialog hears of the step.
class TDialogScrollBar : public ControlObject<CScrollBar> {
 public:
  using ControlObject::ControlObject;
  int lineStep = 1, pageStep = 10;

  void ScrollBarSetPos(int64_t position);  // the nearest one within the range
  // What the user can do. "Track": the thumb is dragged; "Position": it was let go.
  virtual void ScrollBarToBottom() { ScrollBarSetPos(GetScrollRange().max); }
  virtual void ScrollBarLineDown() { moveBy(lineStep); }
  virtual void ScrollBarLineUp() { moveBy(-lineStep); }
  virtual void ScrollBarPageDown() { moveBy(pageStep); }
  virtual void ScrollBarPageUp() { moveBy(-pageStep); }
  virtual void ScrollBarThumbPosition(int position) { ScrollBarSetPos(position); }
  virtual void ScrollBarThumbTrack(int position) { ScrollBarSetPos(position); }
  virtual void ScrollBarToTop() { ScrollBarSetPos(GetScrollRange().min); }

 protected:
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void moveBy(int64_t distance) { ScrollBarSetPos(GetScrollPos() + distance); }
  void step(uint16_t code, int thumb);
};

// ---- Operations on any list or combo box

// Selects or deselects the rows, the last one first, up to the first that fails. Answers how many were set.
int ListBoxSelectItems(CListBox&, std::span<const int> rows, bool select);
int ListBoxSelectAllItems(CListBox&, bool select);          // LB_ERR for a list that selects one row only
std::optional<std::string> ListBoxGetSelText(CListBox&);    // nothing without a selection
int ListBoxGetSelTextLength(CListBox&);                     // LB_ERR without a selection
int ListBoxGetSelCount(CListBox&);                          // also for a list that selects one row only
std::optional<std::string> ComboBoxGetSelText(CComboBox&);  // nothing without a selection
void ComboBoxSetText(CComboBox&, std::string_view);         // and selects all of it
inline LOGFONT GetWindowFont(const CWnd& window) {
  return window.GetFont();
}

}  // namespace vr
