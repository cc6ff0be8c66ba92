// An edit and a combo box for typed values. While a mask holds, they show it whole, and a key types over one
// position (masked_field.h).
#pragma once
#include <functional>

#include "designer/parameters/values/masked_field.h"
#include "designer/parameters/values/value_validator.h"
#include "framework/dialogs/control_object.h"
#include "platform/window/controls.h"

namespace vr {

class TypedValueEdit : public CEdit, public ValueTextValidator {
 public:
  // The text moves into the new mask; only a password's is dropped, so that it never shows. Sets the limit of
  // what can be typed.
  void SetEditMask(std::string_view) override;
  std::string GetText() const;               // with the mask's literals, and blanks where nothing was typed
  void SetText(std::string_view);            // likewise
  std::string GetValueText() const;          // as it is stored: without blanks at a mask's end
  bool IsEmpty() const;                      // whether nothing was typed: a mask's literals don't count
  void ShowDescription(const std::string&);  // whatever the mask
  // Tells the user of a fault and leads there. False: there was one.
  bool ValidateControlText();

 protected:
  intptr_t OnMessage(const Msg&) override;
  virtual void showText(const std::string& text) { SetWindowText(text); }

 private:
  void editMasked(const std::function<void(MaskedField&)>& change);
  void fixCaret();
  intptr_t onKeyDown(const Msg&);
  intptr_t onCharacter(const Msg&);
  intptr_t onButtonUp(const Msg&);

  std::string revertText_;         // what Escape brings back: the text at focus
  int32_t anchor_ = 0;             // where Shift selects from
  std::optional<int32_t> passed_;  // as MaskedField has it
  int32_t pressX_ = 0;             // where the mouse was pressed
};

// The edit field has the typed value; the list offers values for it.
class TypedValueCombo : public ControlObject<CComboBox> {
 public:
  using ControlObject::ControlObject;
  TypedValueEdit& GetEdit() { return field_; }
  const TypedValueEdit& GetEdit() const { return field_; }
  void SetReadOnly(bool on) { field_.SetReadOnly(on); }  // Values can still be picked from the list.

 protected:
  void SetupWindow() override;

 private:
  class TypedValueComboEdit : public TypedValueEdit {
   public:
    explicit TypedValueComboEdit(TypedValueCombo& owner) : owner_(owner) {}

   protected:
    void showText(const std::string&) override;  // Chooses the entry with just this text, if there is one.

   private:
    TypedValueCombo& owner_;
  };

  TypedValueComboEdit field_{*this};
};

}  // namespace vr
