#include "designer/format/values/currency_symbol_page.h"

#include "designer/format/values/format_styles.h"
#include "dialogs/currency-format.h"
#include "platform/base/enum_size.h"
#include "platform/window/controls.h"
#include "report/formats/default_formats.h"

namespace vr {

namespace currency_symbol_page {
using namespace format_rows;
using enum NumericAttribute;
using V = RDNumericFieldFormatInstance;

using enum currencySymbolPage::Id;
constexpr uint16_t kMostSymbolCharacters = 3;

// ---- Where the symbol can stand, by how negative numbers are shown: a row for each VRNegativeType

struct Positions {
  size_t count;
  VRCurrencyPositionType all[4];
};
constexpr Positions kPositions[] = {
    {2, {vrLeadingCurrencyInsideNegative, vrTrailingCurrencyOutsideNegative}},
    {3,
     {vrLeadingCurrencyInsideNegative, vrLeadingCurrencyOutsideNegative, vrTrailingCurrencyInsideNegative}},
    {3,
     {vrLeadingCurrencyOutsideNegative, vrTrailingCurrencyOutsideNegative, vrTrailingCurrencyInsideNegative}},
    {4,
     {vrLeadingCurrencyInsideNegative, vrLeadingCurrencyOutsideNegative, vrTrailingCurrencyOutsideNegative,
      vrTrailingCurrencyInsideNegative}}};
static_assert(std::size(kPositions) == enumSize<VRNegativeType>());

std::span<const VRCurrencyPositionType> positionsOf(const V& v) {
  const Positions& row = kPositions[size_t(v.negativeType) < std::size(kPositions) ? v.negativeType : 0];
  return {row.all, row.count};
}

// A position that the list lacks is shown as the other one on its side: the numbers of the two differ in the
// lowest bit.
RowValue positionRow(const V& v) {
  const auto positions = positionsOf(v);
  const auto rowOf = [&](int32_t position) {
    return int32_t(std::ranges::find(positions, position) - positions.begin());
  };
  const int32_t row = rowOf(v.currencyPositionType);
  return row < int32_t(positions.size()) ? row : rowOf(v.currencyPositionType ^ 1);
}
void setPositionRow(V& v, const RowValue& row) {
  v.currencyPositionType = positionsOf(v)[size_t(std::get<int32_t>(row))];
}

constexpr FormatRow<CurrencySymbolChoice> kTypeRows[] = {
    check<&CurrencySymbolChoice::isShown>(kShown),
    radio<&CurrencySymbolChoice::kind>({kFixed, kFloating}).leavesSystemDefault(),
};
// The numbers behind the attributes are the kinds of the formulas' results (FormulaButtons::Add).
constexpr FormatRow<V> kRows[] = {
    check<&V::useOneSymbolPerPage>(kOnePerPage)
        .formula(kOnePerPageFormula, UseOneSymbolPerPage, kFlagAttribute),
    choice<&V::currencyPositionType>(kPosition, {})
        .through(positionRow, setPositionRow)
        .formula(kPositionFormula, CurrencyPositionType, 19)
        .leavesSystemDefault(),
    text<&V::currencySymbol>(kSymbol, kMostSymbolCharacters)
        .formula(kSymbolFormula, CurrencySymbol, kTextAttribute)
        .leavesSystemDefault(),
};
}  // namespace currency_symbol_page

void VCurrencySymbolPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  using namespace currency_symbol_page;
  VFormatPage::Init(sample, owner);
  AddRows(sample.field->common, kSystemDefaultRow);
  AddRows(symbol_, kTypeRows);
  AddRows(amount(), kRows);
  formulas_.Add(kTypeFormula, amount(), CurrencySymbolType, 20);
}

RDNumericFieldFormat& VCurrencySymbolPage::amount() const {
  return amountOf(*sample().field, sample().valueType);
}

void VCurrencySymbolPage::DoDataExchange(CDataExchange& exchange) {
  if (!exchange.save) {
    symbol_.Take(amount()->currencySymbolType, formulas_.GetOwner().shownField);
    fillPositions();
  }
  VFormatPage::DoDataExchange(exchange);
}

// Each row is what a number would look like.
void VCurrencySymbolPage::fillPositions() {
  const RDNumericFieldFormatInstance& format = *amount();
  RDNumericFieldFormatInstance sample{.negativeType = format.negativeType,
                                      .thousandsSeparators = false,
                                      .useLeadingZero = false,
                                      .decimalPlaces = 0,
                                      .roundingType = vrRoundToUnit,
                                      .currencySymbolType = format.currencySymbolType,
                                      .currencySymbol = format.currencySymbol};
  auto& list = control<CComboBox>(currency_symbol_page::kPosition);
  list.ResetContent();
  for (const VRCurrencyPositionType position : currency_symbol_page::positionsOf(format)) {
    sample.currencyPositionType = position;
    list.AddString(SampleNumber(format.negativeType == vrNotNegative ? 123 : -123, sample));
  }
}

void VCurrencySymbolPage::UpdateControls() {
  using namespace currency_symbol_page;
  VFormatPage::UpdateControls();
  enable(kFixed, symbol_.isShown && mayFixSymbol(formulas_.GetOwner().shownField));
  enable({kFloating, kOnePerPage, kPosition, kSymbol, kOnePerPageFormula, kPositionFormula, kSymbolFormula},
         symbol_.isShown);
}

// The accounting format prescribes the symbol and its place (VNumberFormatPage::takeAccountingFormat). Its
// flag only tells whether that still holds, so other choices clear it.
void VCurrencySymbolPage::OnRowChanged(uint16_t control) {
  using namespace currency_symbol_page;
  if (control == kShown || control == kFixed || control == kFloating) takeSymbolType();
  if (control == kPosition) amount().edit().accountingFormat = false;
  if (control == kUseSystemDefault && isChecked(control)) takeSystemFormat();
  if (!mayFixSymbol(formulas_.GetOwner().shownField)) floatSymbol(amount());
}

// When a number (not a currency) gets a symbol, that of the system's currency comes with it, if the number
// has followed the system so far or has no text for the symbol yet.
void VCurrencySymbolPage::takeSymbolType() {
  const bool isCurrency = sample().valueType == FieldType::Currency;
  const bool isNew = symbol_.isShown && amount()->currencySymbolType == vrCSTNoSymbol;
  RDNumericFieldFormatInstance& format = amount().edit();
  format.currencySymbolType = symbol_.GetType();
  if (!isNew) {
    format.accountingFormat = false;
    if (isCurrency) LeaveSystemDefault();
  } else if (!isCurrency && (sample().field->common->useSystemDefaults || format.currencySymbol.empty())) {
    const RDFieldFormat system = SystemFormat(FieldType::Currency);
    format.currencySymbol = system.currency->currencySymbol;
    format.currencySymbolType = system.currency->currencySymbolType;
    format.currencyPositionType = system.currency->currencyPositionType;
  }
}

// Formulas stay, and so does a number without a symbol.
void VCurrencySymbolPage::takeSystemFormat() {
  const FieldType type = sample().valueType;
  RDFieldFormat format = *sample().field;
  RDDefaultFieldFormats::GetInstance().ApplySystemDefaults(format, type);
  amount().SetValues(*amountOf(format, type));
}

}  // namespace vr
