// Combo boxes that help with wide rows, and with typing.
#pragma once
#include "framework/controls/list_boxes.h"

namespace vr {

// The rows of its list show tips, unless the program draws them.
class QMToolTipComboBox : public CComboBox {
 public:
  void OnDropDown() override;

 private:
  QMToolTipListBox list_;
};

// A combo box whose list can scroll sideways as far as the widest row needs.
class QMComboBox : public QMToolTipComboBox {
 public:
  // The list gets its extent whenever it drops down. Off at first.
  void SetAutoExtent(bool on) { autoExtent_ = on; }
  // With both settings on, all rows are measured when the list drops down, by GetItemTextWidth, and not as
  // they are added. Off at first.
  void SetRemeasure(bool on) { remeasure_ = on; }
  void RecalcExtent();                      // measures all rows, and sets the extent
  int MeasureText(std::string_view) const;  // the pixels that a row with this text needs
  virtual int GetItemTextWidth(int index) const { return MeasureText(GetLBText(index)); }

  void OnDropDown() override;

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  intptr_t OnAddString(const Msg&);
  intptr_t OnDeleteString(const Msg&);
  intptr_t OnResetContent(const Msg&);

  bool autoExtent_ = false, remeasure_ = false;
  RowWidths widths_;
};

// What the user types is completed to the first row that begins so; the rest is selected. Down opens the
// list, and Enter sends QM_COMBO_ENTER to the windows around it.
class QMAutoCompleteComboBox : public QMComboBox {
 public:
  bool PreTranslateMessage(const Msg&) override;

 protected:
  bool OnChildNotify(const Msg&, intptr_t& answer) override;

 private:
  void OnEditUpdate();
  void tellOfEnter();

  bool completing_ = true;  // The last key was none that erases.
};

}  // namespace vr
