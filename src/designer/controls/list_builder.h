// Combo boxes with which the user builds a list of values, by an Add and a Remove button.
//
//   VFieldComboBox value_{this, kValue};
//
//   ValuesDialog(CWnd* parent) : DialogWithHelp(parent, kDialog) {
//     value_.CreateList(kValues);
//     value_.CreateAddButton(kAdd);
//     value_.CreateRemoveButton(kRemove);
//   }
#pragma once
#include "designer/controls/list_combo_box.h"

namespace vr {

// The list enables its buttons itself. The dialog hears of their clicks too, after the list has changed, and
// of the Delete key as a change of the list's selection.
class VListBuilderComboBox : public VComboBoxEx {
 public:
  enum Option : uint16_t {
    kRemovesIntoField = 1,  // Otherwise the selection goes to the row that takes the removed one's place.
    kDoubleClickEdits = 2,  // A double click removes a row into the field.
    kDeleteKeyRemoves = 4,
    kKeepsChosenText = 8  // A text that was chosen from the drop-down list stays in the field.
  };
  using VComboBoxEx::VComboBoxEx;

  VButtonEx& CreateAddButton(uint16_t id);
  VButtonEx& CreateRemoveButton(uint16_t id);
  void SetAddButton(VButtonEx*);  // null: none
  void SetRemoveButton(VButtonEx*);
  void SetOptions(uint16_t options) { options_ = options; }
  uint16_t GetOptions() const { return options_; }

  // Selects the text in the list, where it is put at the top unless it is there. The field is emptied. An
  // empty text does nothing.
  void AddText(std::string_view);
  void AddEditText();
  void AddComboItem(int index);
  void RemoveCurrent(bool toEdit);  // With `toEdit` the field gets its text, and the focus.
  void UpdateAddButton();
  void UpdateRemoveButton();
  using VComboBoxEx::PostSetText;

 protected:
  void SetupWindow() override;
  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;
  bool OnListNotify(uint16_t code) override;
  void OnListMessage(const Msg&) override;
  void OnListAttached() override { updateButtons(); }

  Attachment<VButtonEx> addButton_, removeButton_;

 private:
  void updateButtons();
  void OnDeleteKey();
  ButtonListener listenerFor(std::function<void()> onClick);

  uint16_t options_ = 0;
};

// What is chosen from its drop-down list is added at once.
class VEditComboBox : public VListBuilderComboBox {
 public:
  using VListBuilderComboBox::VListBuilderComboBox;

 protected:
  intptr_t OnMessage(const Msg&) override;
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void OnCloseUp();
};

// A list with a field. While it has the focus, Enter presses its Add button.
class VFieldComboBox : public VEditComboBox {
 public:
  using VEditComboBox::VEditComboBox;

 protected:
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void takeDefault();
  void giveDefaultBack();

  std::optional<uint16_t> savedDefault_;  // while the Add button is the default; 0: the dialog had none
};

}  // namespace vr
