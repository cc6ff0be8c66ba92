// A combo box that is the entry field of a list.
#pragma once
#include "designer/controls/listened_controls.h"

namespace vr {

// A text that the program sets, or that the user chooses, is selected in its field.
class VComboBoxEx : public TDialogComboBox {
 public:
  using TDialogComboBox::TDialogComboBox;

  VListBoxEx& CreateList(uint16_t id);  // for a control of the same dialog; it lives as long as this does
  void SetList(VListBoxEx*);            // null: none
  VListBoxEx* GetList() const { return list_.get(); }

  std::string GetItemText(int index) const { return GetLBText(index); }  // empty: there is no such row
  std::string GetListItemText(int index) const;                          // empty: there is no such row

  // ---- Operations of the list. They answer LB_ERR while there is none, or it has no window.
  int ListAddString(std::string_view);
  int ListInsertString(int index, std::string_view);
  int ListDeleteString(int index) { return sendToList(LB_DELETESTRING, index); }
  int ListResetContent() { return sendToList(LB_RESETCONTENT); }
  int ListSetCurSel(int index) { return sendToList(LB_SETCURSEL, index); }
  int ListGetCurSel() const { return sendToList(LB_GETCURSEL); }
  int ListGetText(int index, std::string& text) const {
    return sendToList(LB_GETTEXT, index, intptr_t(&text));
  }
  int ListGetTextLen(int index) const { return sendToList(LB_GETTEXTLEN, index); }
  int ListGetCount() const { return sendToList(LB_GETCOUNT); }
  int ListSelectString(int after, std::string_view start);
  int ListFindString(int after, std::string_view start) const;
  int ListGetCaretIndex() const { return std::max(sendToList(LB_GETCARETINDEX), 0); }  // 0 without a list
  int ListSetCaretItemData(uintptr_t data) {
    return sendToList(LB_SETITEMDATA, ListGetCaretIndex(), intptr_t(data));
  }
  int ListShowWindow(bool show);

 protected:
  virtual bool OnListNotify(uint16_t code) { return false; }
  virtual void OnListMessage(const Msg&) {}
  virtual void OnListAttached() {}  // also when another list is set
  // Sets the text once the present message is over, unless another one is set before that.
  void PostSetText(std::string_view);

  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

  Attachment<VListBoxEx> list_;

 private:
  int sendToList(uint32_t message, int row = 0, intptr_t argument = 0) const;
  void setPostedText(uintptr_t repeats);

  std::optional<std::string> postedText_;
};

}  // namespace vr
