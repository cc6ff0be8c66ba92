// The ready-made styles of numbers, dates and times, on the Format Editor's pages for them.
#include "designer/format/field_sheets.h"
#include "designer/format/values/number_style_page.h"
#include "platform/window/controls.h"
#include "support/format_pages.h"
#include "support/test_pch.h"
#include "text_ids.h"
#include "values/format.h"
#include "values/moments.h"

namespace vr::style_pages {
namespace {

// clang-format off
enum : uint16_t { kNumberPage = 16840, kDatePage = 101, kStyles = 1000, kCustomize = 1001, kShowSymbol = 1002,
                  kFixed = 1003, kFloating = 1004 };
// clang-format on

template <class Page>
constexpr uint16_t kPageOf = kNumberPage;
template <>
constexpr uint16_t kPageOf<VDateTimeFieldFormatStylePage> = kDatePage;

template <class Page>
std::string shownStyle(FormatPages& pages) {
  std::string shown;
  pages.play<Page>(DialogScript(kPageOf<Page>).expect([&](CDialog& page) {
    const auto& list = dynamic_cast<CListBox&>(*page.GetDlgItem(kStyles));
    if (list.GetCurSel() >= 0) shown = list.GetText(list.GetCurSel());
    return true;
  }));
  return shown;
}

std::string printed(const FormatPages& pages, const ValueBytes& value) {
  FLValueFormat shown;
  FLValueBox box;
  must(FLValue::FormatValue(shown, pages.sample.valueType, value.data(), *pages.sample.field->values(), box));
  return shown.GetKeyText();
}

// The samples show a Wednesday, and hours without the blank that lines them up.
std::string asSample(std::string text) {
  if (const size_t day = text.find("Monday"); day != text.npos) text.replace(day, 6, "Wednesday");
  std::erase(text, ' ');
  return text;
}

template <class Page>
void checkStyles(const char* field, const std::vector<FormatStyle>& styles, size_t count,
                 const ValueBytes& value) {
  CHECK(styles.size() == count);
  for (const FormatStyle& style : styles) {
    INFO(field << " " << style.text);
    FormatPages pages(field);
    pages.play<Page>(DialogScript(kPageOf<Page>).select(kStyles, style.text));
    CHECK(shownStyle<Page>(pages) == style.text);
    const bool isSystemDefault = style.text.starts_with("System Default");
    CHECK(pages.sample.field->common->useSystemDefaults == isSystemDefault);
    if (!isSystemDefault) CHECK(asSample(printed(pages, value)) == asSample(style.text));
  }
}

}  // namespace

TEST_CASE("each style is found again, and its text is what a field prints") {
  using Number = VNumberFieldFormatStylePage;
  using Date = VDateTimeFieldFormatStylePage;
  const int32_t day = date(1999, 3, 1), seconds = clockTime(14, 1, 6);
  checkStyles<Number>("Orders.Discount", NumberStyleList(FieldType::Number), 13, amount(-1123));
  checkStyles<Number>("Orders.Amount", NumberStyleList(FieldType::Currency), 13, amount(-1123));
  checkStyles<Number>("Orders.Quantity", NumberStyleList(FieldType::Int16s), 13,
                      ValueBytes::Of(int16_t(-1123)));
  checkStyles<Date>("Orders.Date", VDateTimeStyleTable(FieldType::Date), 18, ValueBytes::Of(day));
  checkStyles<Date>("Orders.Time", VDateTimeStyleTable(FieldType::Time), 6, ValueBytes::Of(seconds));
  checkStyles<Date>("Orders.Stamp", VDateTimeStyleTable(FieldType::DateTime), 31, moment(day, seconds));
}

TEST_CASE("the Format Editor has the page for the value's type") {
  FormatReport report;
  report.database().add("Orders", "Stars", FieldType::Int8u, {ValueBytes::Of(uint8_t(5))});
  const auto pages = [](const QMPropertySheet& sheet) {
    std::string all;
    for (int i = 0; i < sheet.GetPageCount(); ++i)
      all += std::to_string(sheet.GetPage(i)->templateId()) + " ";
    return all;
  };
  const struct {
    const char* field;
    std::string inObject, inText;
  } cases[] = {
      {"Orders.Amount", "16405 16431 16840 ", "16840 "},
      {"Orders.Quantity", "16405 16431 16840 ", "16840 "},
      {"Orders.Stars", "16405 16431 16840 ", ""},
      {"Orders.Date", "16405 16431 101 ", "101 "},
      {"Orders.Time", "16405 16431 101 ", "101 "},
      {"Orders.Stamp", "16405 16431 101 ", "101 "},
      {"Orders.Notes", "16405 16431 ", ""},
  };
  for (const auto& one : cases) {
    INFO(one.field);
    CHECK(pages(VFieldObjectPropertySheet(nullptr, report.addField(one.field))) == one.inObject);
    RDTextObject& text = report.addText();
    const auto element = makeRef<RDFieldElement>(report.field(one.field), report.font());
    CHECK(pages(VEmbeddedFieldPropertySheet(nullptr, text, *element)) == one.inText);
  }
}

TEST_CASE("the texts of styles") {
  const struct {
    std::vector<FormatStyle> styles;
    size_t row;
    std::string text;
  } cases[] = {
      {NumberStyleList(FieldType::Number), 4, "-1,123.00"},
      {NumberStyleList(FieldType::Number), 10, "(1,123.00)"},
      {NumberStyleList(FieldType::Currency), 4, "$-1,123.00"},
      {VDateTimeStyleTable(FieldType::DateTime), 3, "3/1/99  2:01 pm"},
      {VDateTimeStyleTable(FieldType::DateTime), 27, "Wednesday, March 1, 1999"},
      {VDateTimeStyleTable(FieldType::Time), 0, "System Default Time Format"},
      {VDateTimeStyleTable(FieldType::Time), 5, "14:01.06"},
  };
  for (const auto& one : cases) CHECK(one.styles.at(one.row).text == one.text);
}

TEST_CASE("the row for custom styles gives back the last format that was no style") {
  FormatPages pages("Orders.Date");
  RDFieldFormat& format = *pages.sample.field;
  format.date.edit().firstSeparator = "~";
  const RDDateFieldFormatInstance own = *format.date;
  pages.play<VDateTimeFieldFormatStylePage>(DialogScript(kDatePage)
                                                .select(kStyles, "03/01/1999")
                                                .select(kStyles, "March 1999")
                                                .step("another page's change",
                                                      [&](CDialog&) {
                                                        format.common.edit().suppressIfDuplicated = true;
                                                        return true;
                                                      })
                                                .select(kStyles, "Custom Styles")
                                                .step("look", looksRight("date-time-styles")));
  CHECK(*format.date == own);
  CHECK(format.common->useSystemDefaults);
  CHECK(format.common->suppressIfDuplicated);
}

TEST_CASE("a style that drops formulas asks first") {
  const auto play = [](FormatPages& pages, const DialogScript& steps, const std::vector<int>& answers) {
    VNumberFieldFormatStylePage page;
    page.Init(pages.sample, pages.owner);
    QMPropertySheet sheet(textId::formatEditor);
    sheet.AddPage(page);
    DialogScript script(textId::formatEditor);
    script.step("page", onPage(steps)).press(IDOK);
    for (const int answer : answers) {
      DialogScript::answer("This will delete your previous formulas.", answer);
      if (answer == IDCANCEL) script.press(IDCANCEL);  // The sheet is still open.
    }
    script.queue();
    const int button = int(sheet.DoModal());
    CHECK(DialogScript::failures() == "");
    return button;
  };
  const auto page = [] {
    return DialogScript(kNumberPage);
  };
  const struct {
    DialogScript steps;
    std::vector<int> answers;
    int button = IDOK;
  } cases[] = {
      {page(), {}},
      {page().select(kStyles, "$(1,123)"), {IDOK}},
      {page().select(kStyles, "$(1,123)"), {IDCANCEL}, IDCANCEL},
      {page().select(kStyles, "$(1,123)").select(kStyles, "$(1123)"), {IDOK}},
      {page().select(kStyles, "$(1,123)").select(kStyles, "Custom Styles"), {}},
  };
  for (const auto& one : cases) {
    FormatPages pages("Orders.Amount");
    RDNumericFieldFormat& amount = pages.sample.field->currency;
    amount.SetFormula(NumericAttribute::DecimalPlaces, &pages.report.addFormula("Decimals", "3"));
    CHECK(shownStyle<VNumberFieldFormatStylePage>(pages) == "Custom Styles");
    CHECK(play(pages, one.steps, one.answers) == one.button);
    CHECK(amount.HasFormulas() == one.answers.empty());
  }
}

TEST_CASE("the currency symbol is shown, fixed or left out") {
  FormatPages pages("Orders.Discount");
  const RDNumericFieldFormat& number = pages.sample.field->number;
  const auto play = [&](const DialogScript& steps) {
    pages.play<VNumberFieldFormatStylePage>(steps);
    return number->currencySymbolType;
  };
  CHECK(play(DialogScript(kNumberPage).select(kStyles, "-1,123.00")) == vrCSTNoSymbol);
  CHECK(play(DialogScript(kNumberPage).check(kShowSymbol)) == vrCSTFloatingSymbol);
  CHECK(shownStyle<VNumberFieldFormatStylePage>(pages) == "Custom Styles");
  CHECK(play(DialogScript(kNumberPage).check(kFixed).step("look", looksRight("number-styles"))) ==
        vrCSTFixedSymbol);
  CHECK(play(DialogScript(kNumberPage).check(kShowSymbol, false).check(kShowSymbol)) == vrCSTFixedSymbol);
  CHECK(play(DialogScript(kNumberPage).check(kShowSymbol, false)) == vrCSTNoSymbol);
  CHECK(shownStyle<VNumberFieldFormatStylePage>(pages) == "-1,123.00");
}

}  // namespace vr::style_pages
