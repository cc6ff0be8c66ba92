/*
 * Lets a value be chosen from a list or typed, and gives it back checked. SetParameter and
 * SetChoices fill offered_ and the combo through offer, row for row. choose shows a value and
 * remembers in chosenText_ what the input then holds; while that text stays, chosen answers with
 * the stored value, so a shown description is not read as a value. GetValue asks chosen first and
 * readTyped otherwise, and what either finds goes through checkLimits.
 */
#include "designer/parameters/values/offered_value_input.h"

#include <algorithm>

#include "designer/parameters/values/pick_list.h"
#include "designer/parameters/values/value_text.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/control_dialog.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr int kMostTyped = 254;  // characters

// A default of 5 described as "Five" is listed as "5 - Five" and shown as "5" in the field, or as
// "Five" in both when only descriptions are wanted. Without a description the value's text is used
// even then.
OfferedValue offeredFrom(const RDPromptingVarFieldDefinition& parameter, const ParameterDefault& given) {
  const bool onlyDescription = parameter.settings().showDescriptionOnly && !given.description.empty();
  const FieldType type = parameter.GetValueType();
  if (onlyDescription) return {given.value, given.description, given.description};
  return {given.value, GetDisplayText(type, given), ParameterValueText(type, given.value)};
}

// People choose the words that would count if they were typed.
void offerBothTruths(std::vector<OfferedValue>& offered) {
  for (const uint16_t truth : {1, 0}) {
    const ValueBytes value = ValueBytes::Of(truth);
    const std::string text = ParameterValueText(FieldType::Boolean, value);
    if (!std::ranges::count(offered, value, &OfferedValue::value)) offered.push_back({value, text, text});
  }
}

}  // namespace

OfferedValueInput::OfferedValueInput(TDialog& owner, ValueInput::Controls ids)
    : owner_(owner), combo_(&owner, ids.field), input_(owner, ids) {}

// ---- What is offered

void OfferedValueInput::SetParameter(const RDPromptingVarFieldDefinition& parameter) {
  const ParameterSettings& settings = parameter.settings();
  type_ = parameter.GetValueType();
  std::vector<OfferedValue> offered;
  if (!isPasswordMask(settings.editMask))
    for (const ParameterDefault& given : settings.defaults) offered.push_back(offeredFrom(parameter, given));
  // Without editing, the defaults are the whole choice; both truths join them only if there are
  // none.
  if (type_ == FieldType::Boolean && (!settings.disallowEditing || offered.empty())) offerBothTruths(offered);
  offer(std::move(offered));

  // A number can have a mask left from when it was a text.
  const bool isString = type_ == FieldType::String;
  TypedValueEdit& edit = combo_.GetEdit();
  edit.SetValueType(type_);
  edit.limits = WithAllDateLimits(settings.limits);
  // A mask wants a text. Lengths that are no limit now may still be in the settings.
  if (isString && !settings.editMask.empty() && !settings.limits.enabled) edit.limits = {.enabled = true};
  edit.SetEditMask(isString || isPasswordMask(settings.editMask) ? settings.editMask : std::string());
  if (edit.GetEditMask().empty()) edit.LimitText(kMostTyped);
  // Whoever may not type must have something to choose. Passwords are not listed: one of several is typed.
  typedOneOf_.clear();
  if (settings.disallowEditing && isPasswordMask(settings.editMask) && settings.defaults.size() > 1)
    for (const ParameterDefault& given : settings.defaults) typedOneOf_.push_back(given.value);
  // With editing disallowed, several password defaults leave the field open, as typedOneOf_ is
  // filled, while a single one makes it read only.
  combo_.SetReadOnly(settings.disallowEditing && !settings.defaults.empty() && typedOneOf_.empty());
  input_.SetType(type_, settings.limits.enabled ? settings.limits : ParameterLimits());
}

void OfferedValueInput::SetChoices(std::vector<OfferedValue> choices) {
  type_ = FieldType::Boolean;
  // Passwords of a former parameter would otherwise still be compared in GetValue.
  typedOneOf_.clear();
  offer(std::move(choices));
  combo_.GetEdit().SetValueType(type_);
  combo_.GetEdit().limits = {};
  combo_.SetReadOnly(true);
  input_.SetType(type_);
}

void OfferedValueInput::offer(std::vector<OfferedValue> offered) {
  TypedValueEdit& edit = combo_.GetEdit();
  // The old mask and length limit go first, so that they do not apply to the texts that follow. A
  // limit of 0 lifts it.
  edit.SetEditMask({});
  edit.LimitText(0);
  edit.SetText({});
  chosen_.reset();
  offered_ = std::move(offered);
  combo_.ResetContent();
  // Rows stand in the order of offered_, since choose and TakeChoice use the index of one for the
  // other.
  for (const OfferedValue& one : offered_) combo_.AddString(one.row);
}

// ---- The value

void OfferedValueInput::SetPicking(bool on) {
  const OfferedValue* present = chosen();
  // A copy, taken before the switch: afterwards the input can have another text, and choose
  // overwrites chosen_, to which the pointer may lead.
  const std::optional<OfferedValue> kept = present ? std::optional(*present) : std::nullopt;
  input_.SetPicking(on);
  if (kept) choose(*kept);
}

void OfferedValueInput::SetFocus() {
  input_.SetFocus();
  if (!input_.IsPicking()) combo_.GetEdit().SetSel(0, -1);
}

// The row is selected too, so that the arrow keys go on from there.
void OfferedValueInput::choose(const OfferedValue& value) {
  const auto row = std::ranges::find(offered_, value.value, &OfferedValue::value);
  // Selecting a row puts its text, such as "5 - Five", into the edit field of a combo box, so the
  // field's own text has to be set after it. A value without a row selects none.
  combo_.SetCurSel(row == offered_.end() ? -1 : int(row - offered_.begin()));
  const std::string text = input_.IsPicking() ? ParameterValueText(type_, value.value) : value.text;
  if (text == ParameterValueText(type_, value.value))
    input_.SetText(text);
  else
    combo_.GetEdit().ShowDescription(text);
  // Read back from the input, because chosen compares with what the input returns, which need not
  // be the text it was given.
  chosenText_ = input_.GetText();
  chosen_ = value;
  // A date that cannot be picked leaves the pickers as they are.
  if (input_.IsPicking() && chosenText_ != text) chosen_.reset();
}

void OfferedValueInput::SetValue(const ValueBytes& value) {
  if (value.IsNull()) {
    chosen_.reset();
    input_.SetText({});
    return;
  }
  const auto known = std::ranges::find(offered_, value, &OfferedValue::value);
  if (known != offered_.end()) return choose(*known);
  const std::string text = ParameterValueText(type_, value);
  // The row and the entry are added together to keep their indexes equal. A password gets neither,
  // so it is not listed.
  if (!combo_.GetEdit().IsPassword()) {
    combo_.AddString(text);
    offered_.push_back({value, text, text});
  }
  choose({value, text, text});
}

void OfferedValueInput::ChooseNext() {
  const OfferedValue* present = chosen();
  if (!present) return;
  const auto row = std::ranges::find(offered_, present->value, &OfferedValue::value);
  if (row != offered_.end() && row + 1 != offered_.end()) choose(row[1]);
}

void OfferedValueInput::TakeChoice() {
  const int row = combo_.GetCurSel();
  if (row >= 0 && size_t(row) < offered_.size()) choose(offered_[size_t(row)]);
}

// Pickers always have a value.
bool OfferedValueInput::IsEmpty() const {
  return !input_.IsPicking() && combo_.GetEdit().IsEmpty();
}

const OfferedValue* OfferedValueInput::chosen() const {
  const std::string text = input_.GetText();
  // The stored value counts while the text is unchanged. Otherwise a text equal to an offered one
  // counts as that value, the first in the list if several share it.
  if (chosen_ && text == chosenText_) return &*chosen_;
  const auto typed = std::ranges::find(offered_, text, &OfferedValue::text);
  return typed == offered_.end() ? nullptr : &*typed;
}

std::optional<ValueBytes> OfferedValueInput::GetValue() {
  if (const OfferedValue* present = chosen()) return checkLimits(present->value);
  auto value = readTyped();
  if (value && !typedOneOf_.empty() && std::ranges::find(typedOneOf_, *value) == typedOneOf_.end()) {
    QMMessageBox(&owner_, resourceText(error::incorrectPassword.value),
                 resourceText(textId::enterParameterValues), MB_ICONEXCLAMATION);
    SetFocus();
    return {};
  }
  return value ? checkLimits(std::move(*value)) : value;
}

std::optional<ValueBytes> OfferedValueInput::readTyped() {
  const std::string text = input_.GetText();
  TypedValueEdit& edit = combo_.GetEdit();
  const bool isString = type_ == FieldType::String;
  // A string is checked even when it is empty. Another type is checked here only if it was typed
  // and has text; an empty field goes on to the reading below.
  const bool isChecked = isString || (!text.empty() && !input_.IsPicking());
  if (isChecked && !edit.ValidateControlText()) return {};
  if (isString) return ValueBytes::OfText(edit.GetValueText());
  bool isValue = false;
  ValueBytes value = ReadParameterValueText(type_, text, isValue);
  if (isValue) return value;
  ShowParameterValueTypeError(&owner_, resourceText(textId::enterParameterValues), type_);
  SetFocus();
  return {};
}

std::optional<ValueBytes> OfferedValueInput::checkLimits(ValueBytes value) {
  TypedValueEdit& edit = combo_.GetEdit();
  // The value's own text is checked, not the shown one, which may be a description.
  const auto fault = edit.ValidateText(ParameterValueText(type_, value));
  if (!fault) return value;
  QMMessageBox(&owner_, fault->message, resourceText(textId::insertParameterField), MB_ICONEXCLAMATION);
  SetFocus();
  if (!input_.IsPicking()) edit.SetSel(fault->position, fault->position + 1);
  return {};
}

}  // namespace vr
