// The ready-made styles of numbers, dates and times, on the Format Editor's pages for them.
#include "designer/format/field_sheets.h"
#include "designer/format/values/number_style_page.h"
#include "dialogs/date-time-format.h"
#include "dialogs/format-pages.h"
#include "platform/window/controls.h"
#include "report/document/report_document.h"
#include "report/fields/special_fields.h"
#include "report/formats/default_formats.h"
#include "support/format_pages.h"
#include "support/region.h"
#include "support/test_pch.h"
#include "text_ids.h"
#include "values/format.h"
#include "values/moments.h"

namespace vr::style_pages {
namespace {

// clang-format off
// clang-format on

template <class Page>
constexpr uint16_t kPageOf = numberStylePage::kTemplate;
// A page without an entry of its own gets the number page's template, so shownStyle would look for
// the date and time page under the wrong id.
template <>
constexpr uint16_t kPageOf<VDateTimeFieldFormatStylePage> = dateTimeStylePage::kTemplate;

// Opens the page with a script that changes nothing and returns the selected row, or an empty text
// if no row is selected. The list is looked up by the date page's id for number pages too, so both
// pages must keep the same id for it.
template <class Page>
std::string shownStyle(FormatPages& pages) {
  std::string shown;
  pages.play<Page>(DialogScript(kPageOf<Page>).expect([&](CDialog& page) {
    const auto& list = dynamic_cast<CListBox&>(*page.GetDlgItem(dateTimeStylePage::kStyles));
    if (list.GetCurSel() >= 0) shown = list.GetText(list.GetCurSel());
    return true;
  }));
  return shown;
}

// Formats the bytes as they are, by the value type of the field's definition and the field's own
// format. They must therefore have the width and layout of that type.
std::string printed(RDFieldObject& object, const ValueBytes& value) {
  FLValueFormat shown;
  FLValueBox box;
  must(FLValue::FormatValue(shown, object.GetFieldDefinition()->GetValueType(), value.data(),
                            *object.GetFieldFormat()->values(), box));
  return shown.GetKeyText();
}

// The samples show hours without the blank that lines them up.
std::string asSample(std::string text) {
  std::erase(text, ' ');
  return text;
}

// Chooses each style in the Format Editor of a field, and opens it again.
void checkStyles(const char* field, uint16_t page, const std::vector<ValueStyle>& styles, size_t count,
                 const ValueBytes& value) {
  // The loop below sees just the styles it is given and would pass on an empty table. The count
  // catches a row that was lost or added.
  CHECK(styles.size() == count);
  FormatReport report;
  RDFieldObject& object = report.addField(field);
  // DoModal returns when the sheet has closed, so the script with its final OK is queued before.
  // The changes reach the report as commands, and the next call builds a new sheet from the
  // object, so the second opening shows what was stored.
  const auto edit = [&](const DialogScript& steps) {
    DialogScript(uint16_t(textId::formatEditor)).step("page", onPage(steps)).press(IDOK).queue();
    VFieldObjectPropertySheet sheet(nullptr, object, FormatTab::Value);
    sheet.DoModal();
    CHECK(DialogScript::failures() == "");
    return report.document().ConfirmAndSubmitCommand(sheet.AddChangeCommands());
  };
  // The field is not reset in between, so each choice starts from the format that the style before
  // it left.
  for (const ValueStyle& style : styles) {
    INFO(field << " " << style.text);
    must(edit(DialogScript(page).select(dateTimeStylePage::kStyles, style.text)));
    must(edit(DialogScript(page).expect([&](CDialog& open) {
      const auto& list = dynamic_cast<CListBox&>(*open.GetDlgItem(dateTimeStylePage::kStyles));
      CHECK(list.GetText(list.GetCurSel()) == style.text);
      return true;
    })));
    // These rows bear a name and not a sample, so only the flag can be compared. The other rows
    // must clear the flag and print what their own text says.
    const bool isSystemDefault = style.text.starts_with("System Default");
    CHECK(object.GetFieldFormat()->common->useSystemDefaults == isSystemDefault);
    if (!isSystemDefault) CHECK(asSample(printed(object, value)) == asSample(style.text));
  }
}

}  // namespace

TEST_CASE("each style is found again, and its text is what a field prints") {
  // The samples are written with this moment and amount. A month and day of one digit tell
  // "3/1/99" from "03/01/1999", and hour 14 tells "2:01 pm" from "14:01".
  const int32_t day = date(1999, 3, 1), seconds = clockTime(14, 1, 6);
  // Quantity holds integers of 16 bits, and printed converts nothing, so -1123 is needed in two
  // bytes as well as in the form for numbers and currencies.
  const ValueBytes number = amount(-1123), small = ValueBytes::Of(int16_t(-1123));
  checkStyles("Orders.Discount", numberStylePage::kTemplate, NumberStyleList(FieldType::Number), 13, number);
  checkStyles("Orders.Amount", numberStylePage::kTemplate, NumberStyleList(FieldType::Currency), 13, number);
  checkStyles("Orders.Quantity", numberStylePage::kTemplate, NumberStyleList(FieldType::Int16s), 13, small);
  checkStyles("Orders.Date", dateTimeStylePage::kTemplate, VDateTimeStyleTable(FieldType::Date), 18,
              ValueBytes::Of(day));
  checkStyles("Orders.Time", dateTimeStylePage::kTemplate, VDateTimeStyleTable(FieldType::Time), 6,
              ValueBytes::Of(seconds));
  checkStyles("Orders.Stamp", dateTimeStylePage::kTemplate, VDateTimeStyleTable(FieldType::DateTime), 31,
              moment(day, seconds));
}

TEST_CASE("a new field has the system's style") {
  const struct {
    const char* field;
    std::string style;
  } cases[] = {{"Orders.Discount", "System Default Number Format"},
               {"Orders.Quantity", "System Default Number Format"},
               {"Orders.Amount", "System Default Currency Format"},
               {"Orders.Date", "System Default Short Format"},
               {"Orders.Time", "System Default Time Format"},
               {"Orders.Stamp", "System Default Short Format"}};
  for (const auto& one : cases) {
    FormatPages pages(one.field);
    const FieldType type = pages.sample.valueType;
    RDDefaultFieldFormats::GetInstance().CopyDefaultInto(*pages.sample.field, type);
    CHECK((IsNumericType(type) ? shownStyle<VNumberFieldFormatStylePage>(pages)
                               : shownStyle<VDateTimeFieldFormatStylePage>(pages)) == one.style);
  }
}

TEST_CASE("the Format Editor has the page for the value's type") {
  FormatReport report;
  report.database().add("Orders", "Stars", FieldType::Int8u, {ValueBytes::Of(uint8_t(5))});
  // The star stands behind one tab of each list: Common for a field that is an object of its own,
  // the value's tab for a field inside a text, which has neither Border nor Hyperlink.
  const struct {
    const char* field;
    std::string inObject, inText;
  } cases[] = {
      {"Orders.Amount", "Common*, Border, Font, Currency, Hyperlink", "Currency*, Font"},
      {"Orders.Quantity", "Common*, Border, Font, Number, Hyperlink", "Number*, Font"},
      {"Orders.Stars", "Common*, Border, Font, Number, Hyperlink", "Number*, Font"},
      {"Orders.Date", "Common*, Border, Font, Date, Hyperlink", "Date*, Font"},
      {"Orders.Time", "Common*, Border, Font, Time, Hyperlink", "Time*, Font"},
      {"Orders.Stamp", "Common*, Border, Font, Date Time, Hyperlink", "Date Time*, Font"},
      {"Orders.Notes", "Common*, Border, Font, Paragraph Formatting, Hyperlink",
       "Paragraph Formatting*, Font"},
  };
  for (const auto& one : cases) {
    INFO(one.field);
    CHECK(tabsOf(VFieldObjectPropertySheet(nullptr, report.addField(one.field))) == one.inObject);
    RDTextObject& text = report.addText();
    const auto element = makeRef<RDFieldElement>(report.field(one.field), report.font());
    CHECK(tabsOf(VEmbeddedFieldPropertySheet(nullptr, text, *element)) == one.inText);
  }
}

TEST_CASE("the texts of styles") {
  const struct {
    std::vector<ValueStyle> styles;
    size_t row;
    std::string text;
  } cases[] = {
      {NumberStyleList(FieldType::Number), 4, "-1,123.00"},
      {NumberStyleList(FieldType::Number), 10, "(1,123.00)"},
      {NumberStyleList(FieldType::Currency), 4, "$-1,123.00"},
      {VDateTimeStyleTable(FieldType::DateTime), 3, "3/1/99  2:01 pm"},
      {VDateTimeStyleTable(FieldType::DateTime), 27, "Monday, March 1, 1999"},
      {VDateTimeStyleTable(FieldType::Time), 0, "System Default Time Format"},
      {VDateTimeStyleTable(FieldType::Time), 5, "14:01.06"},
  };
  for (const auto& one : cases) CHECK(one.styles.at(one.row).text == one.text);
}

TEST_CASE("the name of a group follows the system, but with a symbol beside it") {
  {
    const UserRegion region("de_DE");  // "-1,00 €", with the symbol at the edge of the column
    // The default formats are one shared instance. It is dropped after the region has changed, so
    // that the formats are built again from the German settings.
    RDDefaultFieldFormats::ReleaseInstance();
    FormatPages pages("Orders.Amount");
    // The sample is still that of Amount, but the owner now names a group's name as the shown
    // field, and the symbol must float instead of standing at the edge.
    pages.owner.shownField =
        pages.report.addGroup(pages.report.field("Orders.Amount")).GetGroupOptions().GetGroupNameField();
    const std::string style = "System Default Currency Format";
    pages.play<VNumberFieldFormatStylePage>(
        DialogScript(numberStylePage::kTemplate).select(numberStylePage::kStyles, style));
    CHECK(pages.sample.field->currency->currencySymbol == " €");
    CHECK(pages.sample.field->currency->currencySymbolType == vrCSTFloatingSymbol);
    CHECK(shownStyle<VNumberFieldFormatStylePage>(pages) == style);
  }
  // Dropped again after the block has ended the region, so that later tests do not inherit the
  // German defaults.
  RDDefaultFieldFormats::ReleaseInstance();
}

TEST_CASE("the row for custom styles gives back the last format that was no style") {
  using enum dateTimeStylePage::Id;
  FormatPages pages("Orders.Date");
  RDFieldFormat& format = *pages.sample.field;
  // This separator makes the format one that matches no style. The edit goes past the page and
  // leaves the flag for the system's default set, which is why the flag must be set again at the
  // end.
  format.date.edit().firstSeparator = "~";
  const RDDateFieldFormatInstance own = *format.date;
  // Two styles are chosen in a row, so the page has to keep the custom format itself and not
  // merely the format before the last choice.
  pages.play<VDateTimeFieldFormatStylePage>(DialogScript(kTemplate)
                                                .select(kStyles, "03/01/1999")
                                                .select(kStyles, "March 1999")
                                                .step("another page's change",
                                                      [&](CDialog&) {
                                                        // Changed while the page is open. The custom row
                                                        // must bring back the date format and the default
                                                        // flag without undoing this newer change beside
                                                        // them.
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
  using enum numberStylePage::Id;
  // Runs the page in a sheet of its own and returns the button that closed it. The answers hold
  // one entry for each question expected.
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
    return DialogScript(kTemplate);
  };
  // What counts is the state at OK, not each choice: two styles in a row ask once, and going back
  // to "Custom Styles" keeps the formula and asks nothing.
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
    // The formulas are gone after the cancelled run too. The page has changed the sample by then,
    // and IDCANCEL is merely handed to the caller, with nothing undone here.
    CHECK(amount.HasFormulas() == one.answers.empty());
  }
}

TEST_CASE("the currency symbol is shown, fixed or left out") {
  using enum numberStylePage::Id;
  FormatPages pages("Orders.Discount");
  const RDNumericFieldFormat& number = pages.sample.field->number;
  // Each call opens the page on the format that the last one left, so the checks below depend on
  // their order.
  const auto play = [&](const DialogScript& steps) {
    pages.play<VNumberFieldFormatStylePage>(steps);
    return number->currencySymbolType;
  };
  CHECK(play(DialogScript(kTemplate).select(kStyles, "-1,123.00")) == vrCSTNoSymbol);
  CHECK(play(DialogScript(kTemplate).check(kShown)) == vrCSTFloatingSymbol);
  CHECK(shownStyle<VNumberFieldFormatStylePage>(pages) == "Custom Styles");
  CHECK(play(DialogScript(kTemplate).check(kFixed).step("look", looksRight("number-styles"))) ==
        vrCSTFixedSymbol);
  // Switched off and on within one opening, the symbol returns to its fixed place and not to
  // floating, as it did when first shown.
  CHECK(play(DialogScript(kTemplate).check(kShown, false).check(kShown)) == vrCSTFixedSymbol);
  CHECK(play(DialogScript(kTemplate).check(kShown, false)) == vrCSTNoSymbol);
  CHECK(shownStyle<VNumberFieldFormatStylePage>(pages) == "-1,123.00");
}

}  // namespace vr::style_pages
