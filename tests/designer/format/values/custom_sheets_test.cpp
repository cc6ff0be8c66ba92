// The sheets "Custom Styles", opened by the Format Editor's pages.
#include "designer/format/values/custom_sheets.h"

#include "designer/format/values/number_style_page.h"
#include "dialogs/currency-format.h"
#include "dialogs/date-time-format.h"
#include "dialogs/format-pages.h"
#include "dialogs/number-format.h"
#include "dialogs/time-format.h"
#include "platform/window/controls.h"
#include "support/field_uses.h"
#include "support/format_pages.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr::custom_sheets {
namespace {

// A step for a page of styles: presses "Customize", works on pages of the sheet, and closes it.
std::function<bool(CDialog&)> customizes(std::vector<DialogScript> pages, int button,
                                         std::string* tabs = nullptr) {
  // The step runs after customizes has returned, so it copies the scripts. Of tabs it copies just
  // the pointer, so the caller's string has to live until the step has run.
  return [=](CDialog& page) {
    DialogScript script{uint16_t(textId::customStyles)};
    if (tabs)
      script.expect([=](CDialog& open) {
        *tabs = tabsOf(dynamic_cast<CPropertySheet&>(open));
        return true;
      });
    for (const DialogScript& one : pages) script.step("page", onPage(one));
    // SendMessage returns once the click has been handled, so the script for the sheet must be in
    // the queue before the button is clicked.
    script.press(uint16_t(button)).queue();
    // play runs this step on the page for numbers too, so both templates must give the button the
    // same id. The same goes for kStyles in showsStyle.
    page.GetDlgItem(dateTimeStylePage::kCustomize)->SendMessage(BM_CLICK);
    return true;
  };
}

std::function<bool(CDialog&)> showsStyle(std::string style) {
  return [=](CDialog& page) {
    const auto& list = dynamic_cast<CListBox&>(*page.GetDlgItem(dateTimeStylePage::kStyles));
    CHECK(list.GetText(list.GetCurSel()) == style);
    return true;
  };
}

struct Case {
  const char* field;
  // What tabsOf must return for the open sheet. The scripts in changes need not follow this order:
  // for numbers, Currency Symbol is first here, but its script comes second.
  std::string tabs;
  std::vector<DialogScript> changes;  // one for each page
};
// Each change also ends the system's default.
std::vector<Case> cases() {
  using enum currencySymbolPage::Id;
  // In the script for the symbol, kShown is cleared and set again so that it makes a change
  // whether or not the field already shows a symbol: it is used for Orders.Amount and for
  // Orders.Quantity.
  const DialogScript number = DialogScript(numberPage::kTemplate).setText(numberPage::kDecimalSymbol, "·"),
                     symbol = DialogScript(kTemplate).check(kShown, false).check(kShown).check(kFixed),
                     dateTime = DialogScript(dateTimePage::kTemplate).setText(dateTimePage::kSeparator, "~"),
                     date = DialogScript(datePage::kTemplate).select(datePage::kMonthType, "Mar"),
                     time = DialogScript(timePage::kTemplate).select(timePage::kMinuteType, "5");
  return {{"Orders.Amount", "Currency Symbol, Number*", {number, symbol}},
          {"Orders.Quantity", "Currency Symbol, Number*", {number, symbol}},
          {"Orders.Date", "Date*", {date}},
          {"Orders.Time", "Time*", {time}},
          {"Orders.Stamp", "Date/Time*, Date, Time", {dateTime, date, time}}};
}

// The value type picks the class of the page and its template; the steps are the same for both.
// The page is checked with after once the sheet is closed. The default also fits a sheet closed
// with Cancel or without a change, as the first test uses it for both.
void play(FormatPages& pages, const std::function<bool(CDialog&)>& step,
          std::function<bool(CDialog&)> after = showsStyle("Custom Styles")) {
  if (IsNumericType(pages.sample.valueType))
    pages.play<VNumberFieldFormatStylePage>(
        DialogScript(numberStylePage::kTemplate).step("customize", step).expect(std::move(after)));
  else
    pages.play<VDateTimeFieldFormatStylePage>(
        DialogScript(dateTimeStylePage::kTemplate).step("customize", step).expect(std::move(after)));
}

bool isSameFormat(const RDFieldFormat& a, const RDFieldFormat& b) {
  return *a.common == *b.common && *a.number == *b.number && *a.currency == *b.currency &&
         *a.date == *b.date && *a.time == *b.time && *a.dateTime == *b.dateTime;
}

}  // namespace

TEST_CASE("OK keeps what was changed in the sheet, and Cancel nothing") {
  for (const Case& one : cases()) {
    INFO(one.field);
    FormatPages pages(one.field);
    const RDFieldFormat before = *pages.sample.field;
    // Taken before a sheet opens: a cancelled sheet must leave the uses of the report's fields as
    // they were, and not just the values of the format.
    const std::string uses = usesOf(pages.report.fields());
    std::vector<DialogScript> untouched;
    for (const DialogScript& page : one.changes) untouched.push_back(DialogScript(page.templateId()));

    std::string tabs;
    // The order of the three runs matters, as they share one format: the two that must leave it
    // equal to before come first, and the one that changes it comes last.
    play(pages, customizes(untouched, IDOK, &tabs));
    CHECK(tabs == one.tabs);
    CHECK(isSameFormat(*pages.sample.field, before));
    play(pages, customizes(one.changes, IDCANCEL));
    CHECK(isSameFormat(*pages.sample.field, before));
    CHECK(usesOf(pages.report.fields()) == uses);

    play(pages, customizes(one.changes, IDOK));
    CHECK(!isSameFormat(*pages.sample.field, before));
    CHECK(!pages.sample.field->common->useSystemDefaults);
  }
}

TEST_CASE("a format that was customized into a style is shown as that style") {
  FormatPages pages("Orders.Date");
  // Customize starts from this style, so changing the year from 1999 to 99 gives 1-Mar-99. That is
  // a row of the list as well, and is expected in place of Custom Styles.
  pages.play<VDateTimeFieldFormatStylePage>(
      DialogScript(dateTimeStylePage::kTemplate).select(dateTimeStylePage::kStyles, "1-Mar-1999"));
  play(pages, customizes({DialogScript(datePage::kTemplate).select(datePage::kYearType, "99")}, IDOK),
       showsStyle("1-Mar-99"));
}

TEST_CASE("the system's format asks before it drops the formulas of a date") {
  using enum datePage::Id;
  FormatPages pages("Orders.Date");
  RDDateFieldFormat& date = pages.sample.field->date;
  const auto addFormula = writesFormula(kMonthTypeFormula, "2");
  play(pages, customizes({DialogScript(kTemplate).step("formula", addFormula)}, IDOK));
  CHECK(date.GetFormula(DateAttribute::MonthType)->GetFormulaText() == "2");

  // Taken again now that the formula exists, because the cancelled sheet has to keep it. No answer
  // is prepared for that run; the question is expected with OK.
  const std::string uses = usesOf(pages.report.fields());
  play(pages, customizes({DialogScript(kTemplate).select(kDateType, "Windows Long")}, IDCANCEL));
  CHECK(date.HasFormulas());
  CHECK(usesOf(pages.report.fields()) == uses);
  // The answer has to be ready before play, since the question comes up while play is running.
  DialogScript::answer("This will delete your previous formulas.", IDOK);
  play(pages, customizes({DialogScript(kTemplate).select(kDateType, "Windows Long")}, IDOK),
       showsStyle("System Default Long Format"));
  CHECK(!date.HasFormulas());
}

TEST_CASE("the system's format asks also where date and time have an order of their own") {
  FormatPages pages("Orders.Stamp");
  pages.sample.field->dateTime.edit().order = DateTimeOrder::TimeThenDate;
  const auto addFormula = writesFormula(timePage::kHourTypeFormula, "1");
  play(pages, customizes({DialogScript(timePage::kTemplate).step("formula", addFormula)}, IDOK));
  CHECK(pages.sample.field->time.HasFormulas());
  DialogScript::answer("This will delete your previous formulas.", IDOK);
  // The box is cleared first so that checking it is a change whatever its state was.
  play(pages, customizes({DialogScript(timePage::kTemplate)
                              .check(timePage::kUseSystemDefault, false)
                              .check(timePage::kUseSystemDefault)},
                         IDOK));
  CHECK(!pages.sample.field->time.HasFormulas());
}

}  // namespace vr::custom_sheets
