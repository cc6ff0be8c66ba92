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

constexpr int32_t kLastSecond = 24 * 60 * 60 - 1;

bool hasDate(FieldType type) {
  return type == FieldType::Date || type == FieldType::DateTime;
}
bool hasTime(FieldType type) {
  return type == FieldType::Time || type == FieldType::DateTime;
}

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
  return (hasDate(type) || hasTime(type)) &&
         !std::ranges::count(calendarsOf(userLocale()), CAL_JAPAN, &Calendar::id);
}

bool ValueInput::IsPicking() const {
  return picking_ && MayPick(type_);
}

void ValueInput::SetType(FieldType type, const ParameterLimits& given) {
  type_ = type;
  const ParameterLimits limits = WithAllDateLimits(given);
  const bool isMoment = type == FieldType::DateTime;
  constexpr FLPictureStyle kForPickers{.quoted = true};

  CDateTimeCtrl& date = picker(ids_.date);
  const int32_t firstDay = isMoment ? limits.minimumDateTime.day : limits.minimumDate;
  const int32_t lastDay = isMoment ? limits.maximumDateTime.day : limits.maximumDate;
  date.SetFormat(FLValue::DateToText(kForPickers));
  date.SetRange({pickedTime({firstDay, 0}), pickedTime({lastDay, kLastSecond})});
  date.SetMonthCalColor(MCSC_TITLEBK, rgb(192, 192, 192));
  date.SetMonthCalColor(MCSC_TITLETEXT, rgb(0, 0, 0));

  // Which times a moment may have depends on its date: only a time alone is limited here.
  CDateTimeCtrl& time = picker(ids_.time);
  const int32_t anyDay = QMDateToDayNumber(1998, 1, 1);
  time.SetFormat(FLValue::TimeToText(kForPickers, isMoment));
  time.SetRange({pickedTime({anyDay, isMoment ? 0 : limits.minimumTime}),
                 pickedTime({anyDay, isMoment ? kLastSecond : limits.maximumTime})});
  if (!time.SetTime(time.GetTime())) time.SetTime(*time.GetRange().min);
}

void ValueInput::SetPicking(bool on) {
  if (on == picking_) return;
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
  place(picker(ids_.date), picking && hasDate(type_));
  place(picker(ids_.time), picking && hasTime(type_));
}

void ValueInput::SetFocus() {
  if (!IsPicking()) {
    field().SetFocus();
  } else {
    picker(hasDate(type_) ? ids_.date : ids_.time).SetFocus();
  }
}

std::string ValueInput::GetText() const {
  if (!IsPicking()) return field().GetWindowText();
  const SYSTEMTIME date = picker(ids_.date).GetTime(), time = picker(ids_.time).GetTime();
  const DateTime picked{QMDateToDayNumber(date.wYear, date.wMonth, date.wDay),
                        QMTimeToSeconds(time.wHour, time.wMinute, time.wSecond)};
  if (type_ == FieldType::DateTime) return ParameterValueText(type_, ValueBytes::Of(picked));
  return ParameterValueText(type_, ValueBytes::Of(hasDate(type_) ? picked.day : picked.seconds));
}

void ValueInput::SetText(std::string_view text) {
  CWnd& shown = field();
  if (auto* combo = dynamic_cast<TypedValueCombo*>(&shown)) {
    combo->GetEdit().SetText(text);
  } else if (auto* edit = dynamic_cast<TypedValueEdit*>(&shown)) {
    edit->SetText(text);
  } else {
    shown.SetWindowText(text);
  }
  if (hasDate(type_) || hasTime(type_)) showPicked(text);
}

void ValueInput::showPicked(std::string_view text) {
  bool isValue = false;
  const ValueBytes value = FLValue::FromText(type_, text, &isValue);
  if (!isValue) return;
  DateTime moment{QMDateToDayNumber(1998, 1, 1), 0};
  if (type_ == FieldType::DateTime) {
    moment = valueAs<DateTime>(value.data());
  } else {
    (hasDate(type_) ? moment.day : moment.seconds) = valueAs<int32_t>(value.data());
  }
  if (hasDate(type_)) picker(ids_.date).SetTime(pickedTime(moment));
  if (hasTime(type_)) picker(ids_.time).SetTime(pickedTime(moment));
}

}  // namespace vr
