// An input that also offers values in a drop-down list. Each value is kept beside its text, so that only what
// the user has typed is read.
#pragma once
#include "designer/parameters/values/typed_value_controls.h"
#include "designer/parameters/values/value_input.h"

namespace vr {

class TDialog;

struct OfferedValue {
  ValueBytes value;
  std::string row;   // in the list
  std::string text;  // in the field, while it is chosen
};

class OfferedValueInput {
 public:
  OfferedValueInput(TDialog& owner, ValueInput::Controls ids);

  // Each setter begins anew, without a value. SetParameter offers the default values, but never a password.
  void SetParameter(const RDPromptingVarFieldDefinition&);
  void SetChoices(std::vector<OfferedValue>);  // Nothing else can be entered.

  void SetPicking(bool);  // of dates and times, as ValueInput does; the value stays
  void Show(bool shown, bool enabled) { input_.Show(shown, enabled); }
  void SetFocus();  // What is typed next takes the place of the text.

  void SetValue(const ValueBytes&);  // The value is offered from now on. Null empties the field.
  void ChooseNext();                 // Does nothing at the end of the list, and after a value that was typed.
  void TakeChoice();                 // The user has chosen a row of the list.

  bool IsEmpty() const;
  std::string GetText() const { return input_.GetText(); }  // of a date or time also while it is picked
  // Nothing: the user was told what is wrong, and led there. What is offered must keep to the limits, too.
  std::optional<ValueBytes> GetValue();

 private:
  void offer(std::vector<OfferedValue>);
  void choose(const OfferedValue&);
  const OfferedValue* chosen() const;
  std::optional<ValueBytes> readTyped();
  std::optional<ValueBytes> checkLimits(ValueBytes);

  CWnd& owner_;
  TypedValueCombo combo_;
  ValueInput input_;
  FieldType type_ = FieldType::String;
  std::vector<OfferedValue> offered_;   // the rows of the list
  std::vector<ValueBytes> typedOneOf_;  // Nothing else may be typed, unless it is empty.
  std::optional<OfferedValue> chosen_;
  std::string chosenText_;  // As long as the input has it, the chosen value holds.
};

}  // namespace vr
