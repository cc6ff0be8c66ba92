// The pages "Date" and "Date/Time" of the custom styles.
#include "designer/format/values/date_page.h"

#include "designer/format/values/date_time_page.h"
#include "dialogs/date-time-format.h"
#include "framework/draw/font_manager.h"
#include "platform/window/controls.h"
#include "report/formats/default_formats.h"
#include "support/format_pages.h"
#include "support/test_pch.h"

namespace vr::date_pages {
namespace {

// clang-format off
// clang-format on

DialogScript date() {
  return DialogScript(datePage::kTemplate);
}

std::string chosenRow(CDialog& page, uint16_t id) {
  const auto& list = dynamic_cast<CComboBox&>(*page.GetDlgItem(id));
  // GetCurSel is negative when no row is chosen. The empty text stands for that, and the calendar
  // 14 below is checked with it.
  return list.GetCurSel() < 0 ? "" : list.GetLBText(list.GetCurSel());
}
std::function<bool(CDialog&)> shows(uint16_t id, std::string row) {
  return [=](CDialog& page) {
    CHECK(chosenRow(page, id) == row);
    return true;
  };
}

}  // namespace

TEST_CASE("each change on the Date page is in the format at once, and ends the system's default") {
  using enum datePage::Id;
  // followsSystem also decides the row expected in kDateType: Windows Short while the system is
  // followed, Custom once a change has ended that. The first case presses what is chosen already,
  // which must not count as a change.
  const struct {
    DialogScript change;
    std::string shown;
    bool followsSystem = false;
  } cases[] = {
      {date().check(kYearMonthDay), "99-03-01", true},  // it was chosen already
      {date().check(kDayMonthYear), "01-03-99"},
      {date().select(kMonthType, "Mar").select(kYearType, "1999"), "1999-Mar-01"},
      {date().setText(kPrefixSeparator, "<").setText(kSuffixSeparator, ">"), "<99-03-01>"},
      {date().select(kDayOfWeekType, "Long").setText(kDayOfWeekSeparator, " ").select(kEnclosure, "[]"),
       "[Monday] 99-03-01"},
      {date().select(kDayOfWeekType, "Short").select(kDayOfWeekPosition, "Trailing"), "99-03-01Mon"},
  };
  // Copied, because expect adds to the script and the table is const.
  for (auto one : cases) {
    FormatPages pages("Orders.Date");
    pages.play<VDateFormatPage>(
        one.change.expect(shows(kDateType, one.followsSystem ? "Windows Short" : "Custom")));
    CHECK(pages.shown() == one.shown);
    CHECK(pages.sample.field->common->useSystemDefaults == one.followsSystem);
  }
}

TEST_CASE("a date takes the system's long or short format") {
  using enum datePage::Id;
  const RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
  const RDDateFieldFormatInstance &shortDate = *defaults.GetSystemFormat().date,
                                  &longDate = *defaults.GetSystemLongDateFormat().date;
  // The first three cases change the month, so that the date has left the system's format before
  // it goes back. The last one shows that kUseSystemDefault does not always mean the short format:
  // cleared and set again under Windows Long, it brings back the long one.
  const struct {
    DialogScript change;
    const RDDateFieldFormatInstance& expected;
  } cases[] = {
      {date().select(kMonthType, "March").select(kDateType, "Windows Long"), longDate},
      {date().select(kMonthType, "March").select(kDateType, "Windows Short"), shortDate},
      {date().select(kMonthType, "March").check(kUseSystemDefault), shortDate},
      {date().select(kDateType, "Windows Long").check(kUseSystemDefault, false).check(kUseSystemDefault),
       longDate},
  };
  for (auto one : cases) {
    FormatPages pages("Orders.Stamp");
    pages.play<VDateFormatPage>(one.change.step("look", looksRight("date-page")));
    CHECK(*pages.sample.field->date == one.expected);
    CHECK(pages.sample.field->common->useSystemDefaults);
  }
}

TEST_CASE("a calendar that the region lacks stays until another one is chosen") {
  using enum datePage::Id;
  FormatPages pages("Orders.Date");
  RDDateFieldFormat& format = pages.sample.field->date;
  // Hijri gets a row that says it is not available, and 14 has no row at all, so nothing is
  // chosen. Both values must survive.
  const struct {
    int32_t calendar;
    std::string row;
  } cases[] = {
      {vrGregorianCalendar, "Gregorian Calendar"}, {vrHijriCalendar, "Hijri (not available)"}, {14, ""}};
  for (const auto& one : cases) {
    format.edit().calendarType = VRDateCalendarType(one.calendar);
    // The month is changed and then set to 3, so the page writes to the format while the calendar
    // itself is not touched.
    pages.play<VDateFormatPage>(
        date().select(kMonthType, "Mar").select(kMonthType, "3").expect(shows(kCalendar, one.row)));
    CHECK(format->calendarType == one.calendar);
  }
  // The loop has left 14 here, but the row that has to disappear is the one for Hijri.
  format.edit().calendarType = vrHijriCalendar;
  pages.play<VDateFormatPage>(date().select(kCalendar, "Gregorian Calendar").expect([](CDialog& page) {
    // FindStringExact returns a negative value when the row is missing: once another calendar is
    // chosen, the extra row is gone while the page is still open.
    CHECK(dynamic_cast<CComboBox&>(*page.GetDlgItem(kCalendar)).FindStringExact(-1, "Hijri (not available)") <
          0);
    return true;
  }));
  CHECK(format->calendarType == vrGregorianCalendar);
}

TEST_CASE("only Japanese fonts offer wide brackets") {
  using enum datePage::Id;
  constexpr uint8_t kShiftJis = 128;
  // With character set 0 the list has three rows, and wide brackets are shown as "[]"; with the
  // Japanese one it has five, and they have a row of their own. The format must keep WideBrackets
  // in both cases as long as kEnclosure is not touched, so the month is changed first.
  const struct {
    uint8_t charSet;
    int rows;
    std::string shown;
  } cases[] = {{0, 3, "[]"}, {kShiftJis, 5, " [ ] "}};
  for (const auto& one : cases) {
    FormatPages pages("Orders.Date");
    FontKey font = pages.report.font()->GetKey();
    font.charSet = one.charSet;
    pages.sample.fontColour.SetFont(pages.report.definition().GetFontManager()->GetFont(font));
    RDDateFieldFormat& format = pages.sample.field->date;
    format.edit().dayOfWeekEnclosure = DayOfWeekEnclosure::WideBrackets;
    pages.play<VDateFormatPage>(
        date().select(kMonthType, "Mar").expect(shows(kEnclosure, one.shown)).expect([&](CDialog& page) {
          CHECK(dynamic_cast<CComboBox&>(*page.GetDlgItem(kEnclosure)).GetCount() == one.rows);
          return true;
        }));
    CHECK(format->dayOfWeekEnclosure == DayOfWeekEnclosure::WideBrackets);
    pages.play<VDateFormatPage>(date().select(kEnclosure, "()"));
    CHECK(format->dayOfWeekEnclosure == DayOfWeekEnclosure::Parentheses);
  }
}

TEST_CASE("date and time stand in the chosen order, also when they follow the system") {
  FormatPages pages("Orders.Stamp");
  // Order and separator alone do not end the system's default, unlike the changes on the Date
  // page. The sample is the time, the separator with its blanks, then the date.
  pages.play<VDateTimeFormatPage>(DialogScript(dateTimePage::kTemplate)
                                      .select(dateTimePage::kOrder, "Time Date")
                                      .setText(dateTimePage::kSeparator, " / ")
                                      .step("look", looksRight("date-time-page")));
  CHECK(pages.shown() == "01:23:45 AM / 99-03-01");
  CHECK(pages.sample.field->common->useSystemDefaults);
}

}  // namespace vr::date_pages
