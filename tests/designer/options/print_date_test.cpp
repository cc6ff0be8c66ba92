/*
 * Runs the print date dialog from scripts and compares its answer as text. One ask queues the
 * script, opens the dialog at a made-up clock and checks that no step failed; the other turns the
 * optional answer into a string, so that "nothing changed" and a date fit into one table column.
 * The dialog takes either a date and a time or six separate numbers, depending on the user's
 * region, and the tests switch the region with a scoped UserRegion.
 */
#include "designer/options/print_date.h"

#include "dialogs/print-date.h"
#include "platform/window/script.h"
#include "support/change_controls.h"
#include "support/dialog_look.h"
#include "support/region.h"
#include "support/test_pch.h"

namespace vr::print_date_test {
namespace {

// clang-format off
// clang-format on

DialogScript dialog() {
  return DialogScript(printDateDialog::kTemplate);
}

// "2001-02-28 9:30:00", "clock" before it if that is followed, or "" if nothing was changed.
std::string ask(const std::optional<ReportDate>& chosen) {
  if (!chosen) return "";
  const CalendarDate date = QMDayNumberToDate(chosen->date);
  const TimeOfDay time = QMSecondsToTime(chosen->time);
  return std::string(chosen->fixed ? "" : "clock ") + std::to_string(date.year) + "-" +
         std::to_string(date.month) + "-" + std::to_string(date.day) + " " + std::to_string(time.hour) + ":" +
         std::to_string(time.minute) + ":" + std::to_string(time.second);
}
// The clock is passed in, so the expected texts do not depend on the day the test runs. Months and
// days come out without leading zeros: February 2000 reads "2000-2-29".
std::string ask(const ReportDate& chosen, DialogScript steps) {
  steps.press(IDOK).queue();
  const DateTime clock{QMDateToDayNumber(2026, 12, 27), QMTimeToSeconds(15, 30, 45)};
  const std::string answer = ask(askForPrintDate(nullptr, chosen, clock));
  CHECK(DialogScript::failures() == "");
  return answer;
}

// The plain 60 is in seconds, one minute past midnight. It differs from the clock in ask, so a
// stored time that slips into an answer would show.
const ReportDate kFollowing{QMDateToDayNumber(2001, 2, 3), 60, false},
    kFixed{QMDateToDayNumber(2001, 2, 3), QMTimeToSeconds(4, 5, 6), true},
    kFarOff{QMDateToDayNumber(9999, 12, 31), 0, true},
    kOnlyDate{QMDateToDayNumber(2001, 2, 3), kNoTime, true};

}  // namespace

TEST_CASE("a report prints the date that is picked, or follows the clock") {
  using enum printDateDialog::Id;
  // The clock fills in whatever the report does not fix. Checking kOther on kFollowing starts from
  // 2026-12-27 15:30:45, not from its stored 2001-2-3, and kOnlyDate gets 15:30:45 when only its
  // date is changed. Going to the clock and back also drops the old fixed date.
  const struct {
    ReportDate before;
    DialogScript steps;
    std::string after;
  } cases[] = {
      {kFollowing, dialog(), ""},
      {kFixed, dialog(), ""},
      {kFarOff, dialog(), ""},
      {kFollowing, dialog().check(kOther), "2026-12-27 15:30:45"},
      {kFollowing, dialog().check(kOther).setText(kDate, "2000-02-29"), "2000-2-29 15:30:45"},
      {kFixed, dialog().setText(kTime, "23:59:58"), "2001-2-3 23:59:58"},
      {kFixed, dialog().setText(kTime, "23:59:58").setText(kDate, "2001-12-31"), "2001-12-31 23:59:58"},
      {kOnlyDate, dialog().setText(kDate, "2001-12-31"), "2001-12-31 15:30:45"},
      {kFixed, dialog().setText(kDate, "2001-12-31").check(kFollowClock), "clock 2026-12-27 15:30:45"},
      {kFixed, dialog().check(kFollowClock).check(kOther), "2026-12-27 15:30:45"},
  };
  for (const auto& one : cases) CHECK(ask(one.before, one.steps) == one.after);
}

TEST_CASE("where years are counted by emperors, six numbers are typed") {
  using enum printDateDialog::Id;
  ask(kFixed, dialog());  // The first window of a process finds its font, which depends on the region.
  const UserRegion japan("ja_JP");
  // The limit for the day follows the month and year on show: kFixed is in February 2001, so 29 is
  // refused with a maximum of 28.
  const struct {
    std::string wrong, message;
    uint16_t edit;
  } cases[] = {
      {"1799", "between 1800 and 2200", kYear}, {"2201", "between 1800 and 2200", kYear},
      {"13", "between 1 and 12", kMonth},       {"29", "between 1 and 28", kDay},
      {"24", "between 0 and 23", kHour},        {"60", "between 0 and 59", kMinute},
      {"60", "between 0 and 59", kSecond},
  };
  for (const auto& one : cases) {
    INFO(one.wrong);
    DialogScript::answer(one.message, IDOK);
    // The refused OK leaves the dialog open with the focus on the wrong number. The 5 mends that
    // one, and the year 2000 then makes 29 a valid day even in February, so the OK that ask adds
    // succeeds.
    CHECK(ask(kFixed, dialog()
                          .setText(one.edit, one.wrong)
                          .press(IDOK)
                          .expect([&](CDialog&) { return CWnd::GetFocus()->GetDlgCtrlID() == one.edit; })
                          .setText(one.edit, "5")
                          .setText(kYear, "2000")
                          .setText(kDay, "29"))
              .starts_with("2000-"));
  }
  CHECK(ask(kFixed, dialog()) == "");
  // The year 9999 is outside 1800 to 2200, yet it raises no message as long as nobody touches it.
  CHECK(ask(kFarOff, dialog()) == "");
  CHECK(ask(kFollowing, dialog()) == "");
  // A year that is no number does not matter once the clock is followed.
  CHECK(
      ask(kFixed,
          dialog().setText(kYear, "oops").check(kFollowClock).step("look", looksRight("print-date-typed"))) ==
      "clock 2026-12-27 15:30:45");
}

TEST_CASE("Cancel gives no print date, whatever was chosen") {
  using enum printDateDialog::Id;
  const struct {
    const char* region;
    DialogScript steps;
  } cases[] = {
      {"C.UTF-8", dialog().setText(kDate, "2001-12-31").setText(kTime, "23:59:58")},
      {"ja_JP", dialog().step("all numbers", changesEverything())},
  };
  for (const auto& one : cases) {
    const UserRegion region(one.region);
    for (const uint16_t last : {kOther, kFollowClock}) {
      // Works on a copy, so that the second choice starts from the same steps as the first.
      DialogScript(one.steps).check(last).press(IDCANCEL).queue();
      CHECK(!askForPrintDate(nullptr, kFixed, {}));
      CHECK(DialogScript::failures() == "");
    }
  }
}

TEST_CASE("the print date's dialog looks right") {
  ask(kFixed, dialog().step("look", looksRight("print-date")));
}

}  // namespace vr::print_date_test
