// Edits into which only numbers can be typed. What they refuse is not typed, without a message. Control
// characters always pass, so that editing and the clipboard work.
#pragma once
#include "framework/dialogs/dialog_items.h"

namespace vr {

enum class MinusSign { Refused, Allowed };
enum class DecimalSign { Point, OfUser };

// Whole numbers. A minus that is allowed may stand anywhere.
class VFilteredEdit : public CEdit {
 public:
  explicit VFilteredEdit(MinusSign minus) : minus_(minus) {}
  void SetUnsigned(uint32_t value) { SetWindowText(std::to_string(value)); }
  // The digits that the text begins with, at most UINT32_MAX; 0 without any. Nothing: it is empty.
  std::optional<uint32_t> GetUnsigned() const;

 protected:
  virtual bool AcceptsCharacter(char32_t);
  intptr_t OnMessage(const Msg&) override;

 private:
  MinusSign minus_;
};

// Numbers with one decimal sign at most, and a minus only in front.
class VFilteredComboEdit : public CEdit {
 public:
  VFilteredComboEdit(MinusSign minus, DecimalSign decimal) : minus_(minus), decimal_(decimal) {}
  void SetDouble(double value, int decimals);
  std::optional<double> GetDouble() const;  // 0 for a text that is no number. Nothing: it is empty.

 protected:
  virtual bool AcceptsCharacter(char32_t);
  intptr_t OnMessage(const Msg&) override;

 private:
  char32_t decimalCharacter() const;

  MinusSign minus_;
  DecimalSign decimal_;
};

class VFilteredComboBox : public CComboBox {
 public:
  VFilteredComboBox(MinusSign minus, DecimalSign decimal) : field_(minus, decimal) {}
  bool SubclassEdit();  // Call it once the combo box has its window. False: that has no field.
  VFilteredComboEdit& GetEdit() { return field_; }

 private:
  VFilteredComboEdit field_;
};

// Digits only.
class VDigitsItemEdit : public TDialogComboBoxItem {
 public:
  using TDialogComboBoxItem::TDialogComboBoxItem;
  void SetWindowNumberText(int value) { SetWindowText(std::to_string(value)); }
  // Reads the digits that the text begins with, as 65535 at most. Answers the count of its characters, up
  // to 6.
  int GetWindowNumberText(uint16_t& value) const;

 protected:
  intptr_t OnMessage(const Msg&) override;
};

// A field that keeps its selection when the Tab key leads into it.
class VNoSelectAllEdit : public TDialogComboBoxItem {
 public:
  using TDialogComboBoxItem::TDialogComboBoxItem;

 protected:
  intptr_t OnMessage(const Msg&) override;
};

}  // namespace vr
