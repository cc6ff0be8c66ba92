/*
 * Runs a dialog for a moment that either follows the clock or is fixed, and answers it only if the
 * choice differs from the one before. The dialog keeps the moment in shown_: a picker writes to it
 * as soon as it changes, while typed numbers arrive there with the data exchange. Which of the two
 * ways is used is settled when the dialog is built.
 */
#include "designer/options/print_date.h"

#include "designer/parameters/values/value_input.h"
#include "dialogs/print-date.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog.h"
#include "platform/system/time.h"
#include "platform/window/date_time.h"
#include "text_ids.h"
#include "values/literal.h"

namespace vr {
namespace {

constexpr int16_t kFirstYear = 1800, kLastYear = 2200;  // that the user can choose

// The date and the time are picked. Where years are counted by emperors, six numbers are typed instead.
class VSetPrintDateDialog : public QMDialog {
 public:
  // A report that follows the clock starts with the clock's moment. For a fixed one, a part that
  // is not set still comes from the clock, and the years are widened to include its own: a date in
  // 1750 makes the range 1750 to 2200.
  VSetPrintDateDialog(CWnd* parent, const ReportDate& chosen, DateTime clock)
      : QMDialog(kTemplate, parent), clock_(clock), isFixed_(chosen.fixed) {
    if (!isFixed_) return;
    if (chosen.date != kNoDate) shown_.day = chosen.date;
    if (chosen.time != kNoTime) shown_.seconds = chosen.time;
    const int16_t year = QMDayNumberToDate(shown_.day).year;
    firstYear_ = std::min(firstYear_, year);
    lastYear_ = std::max(lastYear_, year);
  }
  bool IsFixed() const { return isFixed_; }
  DateTime GetMoment() const { return shown_; }

 private:
  using enum printDateDialog::Id;
  static constexpr ChoiceOf<bool> kChoices[] = {{kFollowClock, false}, {kOther, true}};

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void exchangeNumbers(CDataExchange&);
  void showPicked(CDateTimeCtrl&) const;
  void takePicked(CDateTimeCtrl& changed, CDateTimeCtrl& other);

  // It must be declared before shown_, which is initialized from it.
  const DateTime clock_;
  const bool picks_ = ValueInput::MayPick(FieldType::DateTime);
  bool isFixed_;
  DateTime shown_ = clock_;
  int16_t firstYear_ = kFirstYear, lastYear_ = kLastYear;  // also that of a report that lies further off
};

bool VSetPrintDateDialog::OnInitDialog() {
  if (picks_) {
    constexpr FLPictureStyle kForPickers{.quoted = true};
    auto& date = control<CDateTimeCtrl>(kDate);
    date.SetFormat(FLValue::DateToText(kForPickers));
    // The date picker carries a time of day as well, so the range ends with the last second of the
    // last year.
    date.SetRange({SYSTEMTIME{.wYear = uint16_t(firstYear_), .wMonth = 1, .wDay = 1},
                   SYSTEMTIME{.wYear = uint16_t(lastYear_),
                              .wMonth = 12,
                              .wDay = 31,
                              .wHour = 23,
                              .wMinute = 59,
                              .wSecond = 59}});
    date.SetMonthCalColor(MCSC_TITLEBK, rgb(192, 192, 192));
    date.SetMonthCalColor(MCSC_TITLETEXT, rgb(0, 0, 0));
    control<CDateTimeCtrl>(kTime).SetFormat(FLValue::TimeToText(kForPickers, /*ofDateTime=*/false));
    // The pickers take over the labels of the year and the hour. These two stay visible, while the
    // other four are hidden below.
    setText(kYearLabel, resourceText(textId::dateType));
    setText(kHourLabel, resourceText(textId::timeType));
  }
  show({kYear, kMonth, kDay, kHour, kMinute, kSecond, kMonthLabel, kDayLabel, kMinuteLabel, kSecondLabel},
       !picks_);
  show({kDate, kTime}, picks_);
  return QMDialog::OnInitDialog();
}

void VSetPrintDateDialog::DoDataExchange(CDataExchange& x) {
  DDX_Radio(x, isFixed_, kChoices);
  if (!picks_) return exchangeNumbers(x);
  if (x.save) return;  // What was picked is known already.
  for (uint16_t picker : {kDate, kTime}) showPicked(control<CDateTimeCtrl>(picker));
}

// How many days there are depends on month and year, so the day comes last.
void VSetPrintDateDialog::exchangeNumbers(CDataExchange& x) {
  CalendarDate date = QMDayNumberToDate(shown_.day);
  TimeOfDay time = QMSecondsToTime(shown_.seconds);
  // For February 2023 the limit of the day is worked out from the year 2023 and the month 1, which
  // gives 28. When saving, both must have been read by then.
  DDX_Number(x, kMonth, date.month, 1, 12);
  DDX_Number(x, kYear, date.year, firstYear_, lastYear_);
  DDX_Number(x, kHour, time.hour, 0, 23);
  DDX_Number(x, kMinute, time.minute, 0, 59);
  DDX_Number(x, kSecond, time.second, 0, 59);
  // QMDaysInMonth counts months from 0.
  DDX_Number(x, kDay, date.day, 1, uint16_t(QMDaysInMonth(date.year, date.month - 1)));
  // Filling the edits leaves shown_ alone. A save replaces it as a whole, after the last number
  // was read.
  if (x.save)
    shown_ = {QMDateToDayNumber(date.year, date.month, date.day),
              QMTimeToSeconds(time.hour, time.minute, time.second)};
}

void VSetPrintDateDialog::UpdateControls() {
  enable({kYear, kMonth, kDay, kHour, kMinute, kSecond, kDate, kTime}, isChecked(kOther));
}

intptr_t VSetPrintDateDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(kFollowClock):
    case command(kOther):
      // This comes before UpdateData, which sets the radio buttons from it. A fixed moment starts
      // with what is shown now; going back to the clock drops what was picked.
      isFixed_ = isChecked(kOther);
      if (isFixed_) return 0;
      shown_ = clock_;
      UpdateData(false);
      return 0;
    case notify(kDate, DTN_DATETIMECHANGE):
      takePicked(control<CDateTimeCtrl>(kDate), control<CDateTimeCtrl>(kTime));
      return 0;
    case notify(kTime, DTN_DATETIMECHANGE):
      takePicked(control<CDateTimeCtrl>(kTime), control<CDateTimeCtrl>(kDate));
      return 0;
  }
  return QMDialog::OnMessage(m);
}

void VSetPrintDateDialog::showPicked(CDateTimeCtrl& picker) const {
  const CalendarDate date = QMDayNumberToDate(shown_.day);
  const TimeOfDay time = QMSecondsToTime(shown_.seconds);
  // Each picker gets both date and time, although it shows only one of them, so that takePicked
  // can read a whole moment from either.
  picker.SetTime({.wYear = uint16_t(date.year),
                  .wMonth = date.month,
                  .wDay = date.day,
                  .wHour = time.hour,
                  .wMinute = time.minute,
                  .wSecond = time.second});
}

// The pickers of the date and of the time hold the same moment.
void VSetPrintDateDialog::takePicked(CDateTimeCtrl& changed, CDateTimeCtrl& other) {
  const SYSTEMTIME picked = changed.GetTime();
  shown_ = {QMDateToDayNumber(picked.wYear, picked.wMonth, picked.wDay),
            QMTimeToSeconds(picked.wHour, picked.wMinute, picked.wSecond)};
  // If the date goes from 3 May, 10:15 to 4 May, the time picker must learn of it. Otherwise the
  // next change of the time would bring back 3 May.
  showPicked(other);
}

}  // namespace

std::optional<ReportDate> askForPrintDate(CWnd* parent, const ReportDate& chosen, DateTime clock) {
  VSetPrintDateDialog dialog(parent, chosen, clock);
  // Asked of the dialog rather than taken from `chosen`, where a part may not be set. The clock
  // fills such a part, and that alone must not count as a change.
  const DateTime before = dialog.GetMoment();
  if (dialog.DoModal() != IDOK) return {};
  const DateTime now = dialog.GetMoment();
  // The moment matters only for a fixed date: two answers that both follow the clock are the same.
  if (dialog.IsFixed() == chosen.fixed && (!chosen.fixed || now == before)) return {};
  return ReportDate{now.day, now.seconds, dialog.IsFixed()};
}

}  // namespace vr
