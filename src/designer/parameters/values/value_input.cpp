/*
 * Asks for one value in a typed field or in date and time pickers, and carries it between the two
 * as text. IsPicking decides which form is in use; GetText reads that form, while SetText fills
 * the field and, for dates and times, the pickers too. SetType comes before the text, since the
 * type decides how a text is read and which range the pickers accept.
 */
#include "designer/parameters/values/value_input.h"

#include <algorithm>

#include "designer/parameters/values/typed_value_controls.h"
#include "framework/dialogs/dialog_base.h"
#include "platform/system/locale.h"
#include "report/fields/pick_list_order.h"
#include "values/literal.h"
#include "values/typed_text.h"

namespace vr {
namespace {

// 23:59:59, or 86399. As the time of the last day it keeps that whole day within the range.
constexpr int32_t kLastSecond = 24 * 60 * 60 - 1;

SYSTEMTIME pickedTime(DateTime moment) {
  const CalendarDate date = QMDayNumberToDate(moment.day);
  const TimeOfDay time = QMSecondsToTime(moment.seconds);
  return {.wYear = uint16_t(date.year),
          .wMonth = uint16_t(date.month),
          .wDay = uint16_t(date.day),
          .wHour = time.hour,
          .wMinute = time.minute,
          .wSecond = time.second};
}

}  // namespace

CWnd& ValueInput::field() const {
  return dialog_base::control(owner_, ids_.field);
}
CDateTimeCtrl& ValueInput::picker(uint16_t id) const {
  return dynamic_cast<CDateTimeCtrl&>(dialog_base::control(owner_, id));
}

bool ValueInput::MayPick(FieldType type) {
  return IsMomentType(type) && !std::ranges::count(calendarsOf(userLocale()), CAL_JAPAN, &Calendar::id);
}

bool ValueInput::IsPicking() const {
  // picking_ is no more than the wish. It is on from the start, for numbers and strings as well,
  // and has no effect there.
  return picking_ && MayPick(type_);
}

void ValueInput::SetType(FieldType type, const ParameterLimits& given) {
  type_ = type;
  const ParameterLimits limits = WithAllDateLimits(given);
  const bool isMoment = type == FieldType::DateTime;
  constexpr FLPictureStyle kForPickers{.quoted = true};

  // The range comes first: what is shown keeps to it.
  CDateTimeCtrl& first = picker(ids_.date);
  if (type == FieldType::Time) {
    const ParameterLimits none = WithAllDateLimits({});  // The picker holds a day too, which does not count.
    first.SetRange({pickedTime({none.minimumDate, limits.minimumTime}),
                    pickedTime({none.maximumDate, limits.maximumTime})});
    first.SetFormat(FLValue::TimeToText(kForPickers, false));
    // Setting the picker's own time again shows whether the new range accepts it; if not, the
    // lowest one is taken.
    if (!first.SetTime(first.GetTime())) first.SetTime(*first.GetRange().min);
  } else {
    first.SetRange({pickedTime({isMoment ? limits.minimumDateTime.day : limits.minimumDate, 0}),
                    pickedTime({isMoment ? limits.maximumDateTime.day : limits.maximumDate, kLastSecond})});
    first.SetFormat(FLValue::DateToText(kForPickers));
  }
  first.SetMonthCalColor(MCSC_TITLEBK, rgb(192, 192, 192));
  first.SetMonthCalColor(MCSC_TITLETEXT, rgb(0, 0, 0));

  // Which times a moment may have depends on its date.
  picker(ids_.time).SetFormat(FLValue::TimeToText(kForPickers, true));
}

void ValueInput::SetPicking(bool on) {
  if (on == picking_) return;
  // GetText reads the form that picking_ names, so the text must be taken before the switch.
  // Swapping the visible controls is left to Show.
  const std::string text = GetText();
  picking_ = on;
  SetText(text);
}

void ValueInput::Show(bool shown, bool enabled) {
  const auto place = [&](CWnd& control, bool isUsed) {
    control.ShowWindow(shown && isUsed ? SW_SHOWNA : SW_HIDE);
    control.EnableWindow(enabled);
  };
  const bool picking = IsPicking();
  place(field(), !picking);
  place(picker(ids_.date), picking);
  place(picker(ids_.time), picking && type_ == FieldType::DateTime);
}

// Who types a date then begins with its first part, also where the focus was in another one.
void ValueInput::SetFocus() {
  CWnd& used = IsPicking() ? picker(ids_.date) : field();
  used.SetFocus();
  if (IsPicking()) used.SendMessage(EM_SETSEL, 0, -1);
}

std::string ValueInput::GetText() const {
  if (!IsPicking()) return field().GetWindowText();
  DateTime picked = dateTimeOf(picker(ids_.date).GetTime());
  if (type_ == FieldType::Date) return ParameterValueText(type_, ValueBytes::Of(picked.day));
  if (type_ == FieldType::Time) return ParameterValueText(type_, ValueBytes::Of(picked.seconds));
  // Both pickers hold a day and a time. The day comes from the first and the seconds from the
  // second, whose own day is ignored.
  picked.seconds = dateTimeOf(picker(ids_.time).GetTime()).seconds;
  return ParameterValueText(type_, ValueBytes::Of(picked));
}

void ValueInput::SetText(std::string_view text) {
  CWnd& shown = field();
  // The typed controls need their own SetText, which fits the text to the mask; SetWindowText
  // would pass the mask by.
  if (auto* combo = dynamic_cast<TypedValueCombo*>(&shown)) {
    combo->GetEdit().SetText(text);
  } else if (auto* edit = dynamic_cast<TypedValueEdit*>(&shown)) {
    edit->SetText(text);
  } else {
    shown.SetWindowText(text);
  }
  if (IsMomentType(type_)) showPicked(text);
}

void ValueInput::showPicked(std::string_view text) {
  bool isValue = false;
  const ValueBytes value = FLValue::FromText(type_, text, &isValue);
  if (!isValue) return;
  // A date replaces the day alone and a time the seconds alone, so the other half stays what the
  // picker already held.
  DateTime moment = dateTimeOf(picker(ids_.date).GetTime());
  if (type_ == FieldType::DateTime) {
    moment = valueAs<DateTime>(value.data());
    picker(ids_.time).SetTime(pickedTime(moment));
  } else {
    (type_ == FieldType::Date ? moment.day : moment.seconds) = valueAs<int32_t>(value.data());
  }
  picker(ids_.date).SetTime(pickedTime(moment));
}

}  // namespace vr
