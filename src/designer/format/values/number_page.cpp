#include "designer/format/values/number_page.h"

#include "designer/format/values/currency_symbol_choice.h"
#include "designer/format/values/format_styles.h"
#include "dialogs/number-format.h"
#include "framework/app/message.h"
#include "framework/dialogs/dialog_helpers.h"
#include "platform/window/controls.h"
#include "text_ids.h"

namespace vr {

namespace number_page {
using namespace format_rows;
using enum NumericAttribute;
using V = RDNumericFieldFormatInstance;

using enum numberPage::Id;

// Decimals and rounding correct each other.
RowValue decimalsRow(const V& v) {
  return v.decimalPlaces;
}
void setDecimalsRow(V& v, const RowValue& row) {
  v.SetDecimalPlaces(uint16_t(std::get<int32_t>(row)));
}
RowValue roundingRow(const V& v) {
  return v.roundingType < vrRoundToTenBillionth ? -1 : v.roundingType - vrRoundToTenBillionth;
}
void setRoundingRow(V& v, const RowValue& row) {
  v.SetRoundingType(std::get<int32_t>(row) + vrRoundToTenBillionth);
}

// Behind each list stand the id and the number of its texts, behind each attribute the kind of its formula's
// result (FormulaButtons::Add).
constexpr FormatRow<V> kRows[] = {
    check<&V::accountingFormat>(kAccounting),
    check<&V::suppressIfZero>(kSuppressIfZero)
        .formula(kSuppressIfZeroFormula, SuppressIfZero, kFlagAttribute),
    choice<&V::decimalPlaces>(kDecimalPlaces, {21344, 11})
        .through(decimalsRow, setDecimalsRow)
        .formula(kDecimalPlacesFormula, DecimalPlaces, 24)
        .leavesSystemDefault(),
    choice<&V::roundingType>(kRoundingType, {21355, 17})
        .through(roundingRow, setRoundingRow)
        .formula(kRoundingTypeFormula, RoundingType, 24)
        .leavesSystemDefault(),
    choice<&V::negativeType>(kNegatives, {21372, 4})
        .formula(kNegativeTypeFormula, NegativeType, 18)
        .leavesSystemDefault(),
    check<&V::displayReverseSign>(kDisplayReverseSign)
        .formula(kDisplayReverseSignFormula, DisplayReverseSign, kFlagAttribute)
        .leavesSystemDefault(),
    check<&V::allowFieldClipping>(kAllowFieldClipping)
        .formula(kAllowFieldClippingFormula, AllowFieldClipping, kFlagAttribute),
    text<&V::decimalSymbol>(kDecimalSymbol)
        .formula(kDecimalSymbolFormula, DecimalSymbol, kTextAttribute)
        .leavesSystemDefault(),
    check<&V::thousandsSeparators>(kThousands)
        .formula(kThousandsSeparatorsFormula, ThousandsSeparators, kFlagAttribute)
        .leavesSystemDefault(),
    text<&V::thousandSymbol>(kThousandSymbol)
        .formula(kThousandSymbolFormula, ThousandSymbol, kTextAttribute)
        .leavesSystemDefault(),
    check<&V::useLeadingZero>(kUseLeadingZero)
        .formula(kUseLeadingZeroFormula, UseLeadingZero, kFlagAttribute)
        .leavesSystemDefault(),
};
}  // namespace number_page

void VNumberFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  AddRows(sample.field->common, kSystemDefaultRow);
  AddRows(amount(), number_page::kRows);
}

RDNumericFieldFormat& VNumberFormatPage::amount() const {
  return amountOf(*sample().field, sample().valueType);
}

void VNumberFormatPage::UpdateControls() {
  using namespace number_page;
  VFormatPage::UpdateControls();
  enable({kThousandSymbol, kThousandSymbolFormula}, isChecked(kThousands));
}

void VNumberFormatPage::OnRowChanged(uint16_t control) {
  using namespace number_page;
  // The accounting format prescribes how negative numbers look, so another choice ends it.
  if (control == kNegatives) amount().edit().accountingFormat = false;
  if (control == kUseSystemDefault && isChecked(control)) takeSystemFormat();
  if (control == kAccounting && isChecked(control)) takeAccountingFormat();
  if (!mayFixSymbol(formulas_.GetOwner().shownField)) floatSymbol(amount());
}

// Formulas stay.
void VNumberFormatPage::takeSystemFormat() {
  const FieldType type = sample().valueType;
  amount().SetValues(*amountOf(SystemFormat(type), type));
}

// As in account books: the currency symbol stands at the edge of the field, and a dash for zero. All that
// this changes counts as chosen by the user, so that other selected objects take it too.
void VNumberFormatPage::takeAccountingFormat() {
  const RDFieldFormat system = SystemFormat(FieldType::Currency);
  const RDNumericFieldFormatInstance& usual = *system.currency;
  RDNumericFieldFormatInstance& format = amount().edit();
  format.negativeType = usual.negativeType;
  format.currencySymbol = usual.currencySymbol;
  format.currencySymbolType = vrCSTFixedSymbol;
  // The sign stays beside the digits: "$   -1". Where it follows them, both positions look alike, and the
  // page "Currency Symbol" offers the other one.
  format.currencyPositionType = usual.negativeType == vrTrailingMinus ? vrLeadingCurrencyOutsideNegative
                                                                      : vrLeadingCurrencyInsideNegative;
  format.zeroValueString = "-";
  for (const NumericAttribute taken :
       {NumericAttribute::NegativeType, NumericAttribute::CurrencySymbol,
        NumericAttribute::CurrencySymbolType, NumericAttribute::CurrencyPositionType})
    sample().chosen.amount |= 1u << int(taken);
  sample().chosen.zeroText = true;
  LeaveSystemDefault();
}

// ---- What is shown for zero can be chosen or typed

void VNumberFormatPage::DoDataExchange(CDataExchange& exchange) {
  VFormatPage::DoDataExchange(exchange);
  if (exchange.save) return;
  auto& zero = control<CComboBox>(number_page::kZeroText);
  if (!zero.GetCount()) FillComboFromStrings(zero, textId::zeroValues, 3);
  const std::string& stored = amount()->zeroValueString;
  const std::string shown = stored == kDefaultFormatName ? resourceText(textId::zeroValues) : stored;
  if (zero.GetWindowText() != shown) zero.SetWindowText(shown);
}

intptr_t VNumberFormatPage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(number_page::kAccounting): sample().chosen.accounting = true; break;
    case command(number_page::kZeroText, CBN_SELCHANGE):
    case command(number_page::kZeroText, CBN_EDITCHANGE):
      takeZeroText(text(number_page::kZeroText));
      return 0;
  }
  return VFormatPage::OnMessage(m);
}

void VNumberFormatPage::takeZeroText(const std::string& chosen) {
  sample().chosen.zeroText = true;
  RDNumericFieldFormatInstance& format = amount().edit();
  format.zeroValueString = chosen == resourceText(textId::zeroValues) ? kDefaultFormatName : chosen;
  format.accountingFormat = false;
  LeaveSystemDefault();
  UpdateData(false);
}

}  // namespace vr
