// A list whose order the user changes, by two buttons or a scroll bar. Two texts may tell the position of the
// selected row and the count of rows. It keeps all of them up to date, and each may be missing.
// No dialog has such a list yet.
#pragma once
#include "designer/controls/listened_controls.h"

namespace vr {

class VOrderedListBox : public VListBoxEx {
 public:
  using VListBoxEx::VListBoxEx;

  // The buttons of the list are controls of the same dialog. Their objects live as long as the list.
  void CreateSpinBar(uint16_t id) { SetSpinBar(&spin_.make(GetOwnerDialog(), id)); }
  void CreatePositionText(uint16_t id) { SetPositionText(&position_.make(GetOwnerDialog(), id)); }
  void CreateCountText(uint16_t id) { SetCountText(&count_.make(GetOwnerDialog(), id)); }
  void CreateUpButton(uint16_t id) { SetUpButton(&up_.make(GetOwnerDialog(), id)); }
  void CreateDownButton(uint16_t id) { SetDownButton(&down_.make(GetOwnerDialog(), id)); }
  void SetSpinBar(VSpinScrollBar*);  // null: none
  void SetPositionText(VCounterText* text) { attachText(position_, text); }
  void SetCountText(VCounterText* text) { attachText(count_, text); }
  void SetUpButton(VOrderedListButton* button) { attachButton(up_, button, &VOrderedListBox::MoveUp); }
  void SetDownButton(VOrderedListButton* button) { attachButton(down_, button, &VOrderedListBox::MoveDown); }

  // The row keeps its data, and is selected. Nothing happens unless both places are within the list.
  void MoveItem(int from, int to);
  void MoveSelectedTo(int position) { MoveItem(GetCurSel(), position); }
  void MoveToTop() { MoveSelectedTo(0); }
  void MoveToBottom() { MoveSelectedTo(GetCount() - 1); }
  void MoveUp() { MoveSelectedTo(GetCurSel() - 1); }
  void MoveDown() { MoveSelectedTo(GetCurSel() + 1); }

 protected:
  void SetupWindow() override;
  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void attachText(Attachment<VCounterText>&, VCounterText*);
  void attachButton(Attachment<VOrderedListButton>&, VOrderedListButton*, void (VOrderedListBox::*move)());
  void OnSpinChanged();
  void refresh();

  Attachment<VSpinScrollBar> spin_;
  Attachment<VCounterText> position_, count_;
  Attachment<VOrderedListButton> up_, down_;
  bool moving_ = false;  // A row is being moved: what its removal and insertion change is not shown.
};

}  // namespace vr
