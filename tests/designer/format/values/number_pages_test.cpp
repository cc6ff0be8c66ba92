// The pages "Number" and "Currency Symbol" of the custom styles for numbers.
#include "designer/format/values/currency_symbol_page.h"
#include "designer/format/values/format_styles.h"
#include "designer/format/values/number_page.h"
#include "dialogs/currency-format.h"
#include "dialogs/number-format.h"
#include "platform/window/controls.h"
#include "report/fields/special_fields.h"
#include "report/formats/default_formats.h"
#include "support/format_pages.h"
#include "support/region.h"
#include "support/test_pch.h"

namespace vr::number_pages {
namespace {

// clang-format off
// clang-format on

DialogScript number() {
  return DialogScript(numberPage::kTemplate);
}
DialogScript symbol() {
  return DialogScript(currencySymbolPage::kTemplate);
}

// The amount follows the system, and shows a fixed symbol.
struct AmountPages : FormatPages {
  explicit AmountPages(std::string_view field = "Orders.Amount") : FormatPages(field) {
    *sample.field = SystemFormat(sample.valueType);
  }
  // The value type decides which part of the format is meant: currency for Orders.Amount and
  // number for Orders.Discount. The result refers to the live format, so a value to compare with
  // later has to be copied.
  const RDNumericFieldFormatInstance& amount() const { return *amountOf(*sample.field, sample.valueType); }
  bool followsSystem() const { return sample.field->common->useSystemDefaults; }
};

std::vector<std::string> rowsOf(CDialog& page, uint16_t id) {
  const auto& list = dynamic_cast<CComboBox&>(*page.GetDlgItem(id));
  std::vector<std::string> rows;
  for (int i = 0; i < list.GetCount(); ++i) rows.push_back(list.GetLBText(i));
  return rows;
}

}  // namespace

TEST_CASE("each change on the Number page is in the format at once") {
  using enum numberPage::Id;
  using V = RDNumericFieldFormatInstance;
  // expect changes a copy of the starting values, and the whole result is compared with it, so a
  // case also fails when the page touches an attribute that the case does not name.
  const struct {
    DialogScript change;
    void (*expect)(V&);
    bool followsSystem = false;
  } cases[] = {
      {number(), [](V&) {}, true},
      {number().check(kSuppressIfZero), [](V& v) { v.suppressIfZero = true; }, true},
      {number().select(kDecimalPlaces, "1"),
       [](V& v) {
         // The rows are samples and not counts: "1" means no decimals. The rounding follows the
         // chosen decimals.
         v.decimalPlaces = 0;
         v.roundingType = vrRoundToUnit;
       }},
      {number().select(kRoundingType, "0.001"),
       [](V& v) {
         // It works the other way round too: rounding to 0.001 brings three decimals.
         v.decimalPlaces = 3;
         v.roundingType = vrRoundToThousandth;
       }},
      {number().select(kNegatives, "123-"),
       [](V& v) {
         v.negativeType = vrTrailingMinus;
       }},
      {number().check(kDisplayReverseSign).check(kUseLeadingZero, false),
       [](V& v) {
         v.displayReverseSign = true;
         v.useLeadingZero = false;
       }},
      {number().setText(kDecimalSymbol, "·").setText(kThousandSymbol, "'"),
       [](V& v) {
         v.decimalSymbol = "·";
         v.thousandSymbol = "'";
       }},
      {number().select(kZeroText, "-"),
       [](V& v) {
         v.zeroValueString = "-";
       }},
      {number().setText(kZeroText, "none"),
       [](V& v) {
         v.zeroValueString = "none";
       }},
      {number().setText(kZeroText, "none").select(kZeroText, "<Default Format>"),
       [](V&) {
       }},
  };
  for (const auto& one : cases) {
    AmountPages pages;
    V expected = pages.amount();
    one.expect(expected);
    pages.play<VNumberFormatPage>(one.change);
    CHECK(pages.amount() == expected);
    // Suppressing zero is the one change here that keeps the system's default. In the last case
    // the values are back where they began, yet the default has ended.
    CHECK(pages.followsSystem() == one.followsSystem);
  }
}
TEST_CASE("the system's format and that of accounts replace what was chosen on the Number page") {
  AmountPages pages;
  const RDNumericFieldFormatInstance system = pages.amount();
  RDNumericFieldFormat& currency = pages.sample.field->currency;
  // The formula has to outlast the system's format at the end of the test. No question is answered
  // for it, unlike for the formulas of a date.
  currency.SetFormula(NumericAttribute::UseLeadingZero, pages.report.conditional(kFlagAttribute, "False"));

  pages.play<VNumberFormatPage>(
      number().check(numberPage::kAccounting).step("look", looksRight("number-page")));
  // kAccounting brings more than its flag: the symbol is fixed and zero is shown as a dash.
  CHECK(pages.amount().accountingFormat);
  CHECK(pages.amount().currencySymbolType == vrCSTFixedSymbol);
  CHECK(pages.amount().zeroValueString == "-");
  CHECK(!pages.followsSystem());

  // Choosing how negatives look clears the flag again, although the script does not touch the box
  // for accounts.
  pages.play<VNumberFormatPage>(number().select(numberPage::kNegatives, "123-"));
  CHECK(!pages.amount().accountingFormat);

  pages.play<VNumberFormatPage>(
      number().check(numberPage::kDisplayReverseSign).check(numberPage::kUseSystemDefault));
  CHECK(pages.amount() == system);
  CHECK(pages.followsSystem());
  CHECK(currency.HasFormula(NumericAttribute::UseLeadingZero));
}

TEST_CASE("in the format of accounts the sign stands beside the digits, wherever the region has it") {
  for (const char* region : {"en_US", "de_CH", "de_DE"}) {  // ($1) or -$1, CHF-1, -1 €
    CAPTURE(std::string(region));
    const UserRegion user(region);
    // The defaults are one shared instance, so those of an earlier region must go after the new
    // region is set and before AmountPages asks for the system's format.
    RDDefaultFieldFormats::ReleaseInstance();
    AmountPages pages;
    pages.play<VNumberFormatPage>(number().check(numberPage::kAccounting));
    CHECK(pages.amount().currencyPositionType == vrLeadingCurrencyInsideNegative);
  }
  // The last region's object is out of scope here; the defaults that were built under it must not
  // reach the next tests.
  RDDefaultFieldFormats::ReleaseInstance();
}

TEST_CASE("a number without thousands has no symbol for them") {
  const auto enabled = [](bool on) {
    return [on](CDialog& page) {
      for (uint16_t id :
           std::initializer_list<uint16_t>{numberPage::kThousandSymbol, numberPage::kThousandSymbolFormula})
        CHECK(page.GetDlgItem(id)->IsWindowEnabled() == on);
      return true;
    };
  };
  AmountPages().play<VNumberFormatPage>(
      number().expect(enabled(true)).check(numberPage::kThousands, false).expect(enabled(false)));
}

TEST_CASE("the pages for numbers leave alone what the user did not touch") {
  for (const char* field : {"Orders.Amount", "Orders.Discount"}) {
    AmountPages pages(field);
    RDNumericFieldFormatInstance odd = pages.amount();
    // Values like these test that a page writes just what was changed: one that read back its
    // lists on closing could lose them.
    odd.negativeType = VRNegativeType(7);
    odd.roundingType = VRRoundingType(INT32_MIN);
    odd.currencySymbolType = vrCSTFixedSymbol;
    odd.currencyPositionType = vrTrailingCurrencyInsideNegative;
    odd.currencySymbol = "Taler";
    // SetValues leaves useSystemDefaults set, as the last check relies on, so the pages must not
    // take that flag as a reason to reset the values.
    amountOf(*pages.sample.field, pages.sample.valueType).SetValues(odd);
    pages.play<VNumberFormatPage>(number());
    pages.play<VCurrencySymbolPage>(symbol());
    CHECK(pages.amount() == odd);
    CHECK(pages.followsSystem());
  }
}

TEST_CASE("the currency symbol stands where the chosen sample shows it") {
  using Rows = std::vector<std::string>;
  const struct {
    VRNegativeType sign;
    // A fixed and a floating symbol give the same rows, as the two cases with a leading minus
    // show.
    bool fixed;
    Rows rows;
    // The position that the second row, index 1, stands for. It depends on the sign: with a
    // leading minus that row is "-$123" and gives a leading position, with a trailing minus it is
    // "123$-" and gives a trailing one.
    VRCurrencyPositionType second;
  } cases[] = {
      {vrNotNegative, false, {"$123", "123$"}, vrTrailingCurrencyOutsideNegative},
      {vrLeadingMinus, false, {"$-123", "-$123", "-123$"}, vrLeadingCurrencyOutsideNegative},
      {vrLeadingMinus, true, {"$-123", "-$123", "-123$"}, vrLeadingCurrencyOutsideNegative},
      {vrTrailingMinus, false, {"$123-", "123$-", "123-$"}, vrTrailingCurrencyOutsideNegative},
      {vrBracketed, true, {"$(123)", "($123)", "(123$)", "(123)$"}, vrLeadingCurrencyOutsideNegative},
  };
  for (const auto& one : cases) {
    AmountPages pages;
    RDNumericFieldFormatInstance& format = pages.sample.field->currency.edit();
    format.negativeType = one.sign;
    format.currencySymbolType = one.fixed ? vrCSTFixedSymbol : vrCSTFloatingSymbol;
    // None of the cases expects this position for its second row, so the choice is a real change
    // each time. accountingFormat is set for the same reason, as the choice has to clear it.
    format.currencyPositionType = vrLeadingCurrencyInsideNegative;
    format.accountingFormat = true;
    pages.play<VCurrencySymbolPage>(symbol()
                                        .expect([&](CDialog& page) {
                                          CHECK(rowsOf(page, currencySymbolPage::kPosition) == one.rows);
                                          return true;
                                        })
                                        .select(currencySymbolPage::kPosition, 1)
                                        .step("look", looksRight("currency-symbol-page")));
    CHECK(pages.amount().currencyPositionType == one.second);
    CHECK(!pages.amount().accountingFormat);
    CHECK(!pages.followsSystem());
  }
}

TEST_CASE("a currency symbol has three characters at most") {
  // The limit counts characters and not bytes: a euro sign takes three bytes in UTF-8, so a limit
  // of three bytes would leave one of the four.
  for (const auto& [typed, symbolText] : {std::pair{"€", "€"}, {"EURO", "EUR"}, {"€€€€", "€€€"}}) {
    AmountPages pages;
    pages.play<VCurrencySymbolPage>(symbol().setText(currencySymbolPage::kSymbol, typed));
    CHECK(pages.amount().currencySymbol == symbolText);
    CHECK(!pages.followsSystem());
  }
}

TEST_CASE("a number that gets a currency symbol takes the system's, a currency keeps its own") {
  using enum currencySymbolPage::Id;
  AmountPages discount("Orders.Discount");
  const RDNumericFieldFormatInstance usual = *SystemFormat(FieldType::Currency).currency;
  // This symbol must be replaced: what a plain number has stored does not count when a symbol is
  // first shown.
  discount.sample.field->number.edit().currencySymbol = "Taler";
  discount.play<VCurrencySymbolPage>(symbol().check(kShown));
  CHECK(discount.amount().currencySymbol == usual.currencySymbol);
  CHECK(discount.amount().currencySymbolType == usual.currencySymbolType);
  CHECK(discount.followsSystem());

  AmountPages amount;
  RDNumericFieldFormatInstance& own = amount.sample.field->currency.edit();
  own.accountingFormat = true;
  own.currencySymbol = "Rp";
  // Hiding changes the type and leaves the text, which is why Rp comes back when the symbol is
  // shown again. The system's default then replaces it.
  amount.play<VCurrencySymbolPage>(symbol().check(kShown, false));
  CHECK(amount.amount().currencySymbolType == vrCSTNoSymbol);
  CHECK(!amount.amount().accountingFormat);
  CHECK(!amount.followsSystem());
  amount.play<VCurrencySymbolPage>(symbol().check(kShown).check(kFixed).check(kOnePerPage));
  CHECK(amount.amount().currencySymbol == "Rp");
  CHECK(amount.amount().currencySymbolType == vrCSTFixedSymbol);
  CHECK(amount.amount().useOneSymbolPerPage);
  amount.play<VCurrencySymbolPage>(symbol().check(kUseSystemDefault));
  CHECK(amount.amount().currencySymbol == usual.currencySymbol);
}

TEST_CASE("the symbol of a group's name is never fixed") {
  using enum currencySymbolPage::Id;
  AmountPages pages;
  pages.owner.shownField =
      pages.report.addGroup(pages.report.field("Orders.Amount")).GetGroupOptions().GetGroupNameField();
  pages.sample.field->currency.edit().currencySymbolType = vrCSTNoSymbol;
  pages.play<VCurrencySymbolPage>(symbol().check(kShown).expect([](CDialog& page) {
    CHECK(!page.GetDlgItem(kFixed)->IsWindowEnabled());
    CHECK(page.GetDlgItem(kFloating)->IsWindowEnabled());
    return true;
  }));
  CHECK(pages.amount().currencySymbolType == vrCSTFloatingSymbol);
  // Elsewhere these two boxes bring a fixed symbol; here both have to end with a floating one.
  // kUseSystemDefault comes from the Currency Symbol page but is used on the Number page, so the
  // two ids must be equal.
  for (const uint16_t replaces :
       std::initializer_list<uint16_t>{numberPage::kAccounting, kUseSystemDefault}) {
    pages.play<VNumberFormatPage>(number().check(replaces));
    CHECK(pages.amount().currencySymbolType == vrCSTFloatingSymbol);
  }
  pages.sample.field->currency.edit().currencySymbolType = vrCSTFixedSymbol;  // as older reports have it
  pages.play<VCurrencySymbolPage>(symbol().expect([](CDialog& page) {
    // A stored fixed type is shown as floating. The check is on the button and says nothing about
    // the stored type.
    CHECK(dynamic_cast<CButton&>(*page.GetDlgItem(kFloating)).GetCheck() == BST_CHECKED);
    return true;
  }));
}

}  // namespace vr::number_pages
