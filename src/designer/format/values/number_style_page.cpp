/*
 * Adds the currency symbol's rows to the style page whose list the base class runs. The rows edit
 * symbol_, not the format: DoDataExchange fills it from the format, and OnRowChanged writes a
 * changed choice back.
 */
#include "designer/format/values/number_style_page.h"

#include "designer/format/values/custom_sheets.h"
#include "dialogs/format-pages.h"

namespace vr {

namespace number_style_page {
using namespace format_rows;
using enum numberStylePage::Id;
constexpr FormatRow<CurrencySymbolChoice> kRows[] = {
    check<&CurrencySymbolChoice::isShown>(kShown).leavesSystemDefault(),
    radio<&CurrencySymbolChoice::kind>({kFixed, kFloating}).leavesSystemDefault(),
};
}  // namespace number_style_page

void VNumberFieldFormatStylePage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatStylePage::Init(sample, owner);
  AddRows(symbol_, number_style_page::kRows);
}

std::vector<ValueStyle> VNumberFieldFormatStylePage::MakeStyles() const {
  const FieldType type = sample().valueType;
  std::vector<ValueStyle> styles = NumberStyleList(type);
  // A field that may not have a fixed symbol gets no style with one, in line with UpdateControls,
  // which disables that button.
  if (!mayFix())
    for (ValueStyle& style : styles) floatSymbol(amountOf(style.format, type));
  return styles;
}

void VNumberFieldFormatStylePage::Customize() {
  VNumberCustomStyleSheet(this, sample(), formulas_.GetOwner()).DoModal();
}

void VNumberFieldFormatStylePage::DoDataExchange(CDataExchange& exchange) {
  // Must precede the base call, or the rows would show the choice of the format before.
  if (!exchange.save) symbol_.Take(amount()->currencySymbolType, formulas_.GetOwner().shownField);
  VFormatStylePage::DoDataExchange(exchange);
}

void VNumberFieldFormatStylePage::UpdateControls() {
  using namespace number_style_page;
  VFormatStylePage::UpdateControls();
  enable(kFixed, symbol_.isShown && mayFix());
  enable(kFloating, symbol_.isShown);
}

void VNumberFieldFormatStylePage::OnRowChanged(uint16_t control) {
  RDNumericFieldFormatInstance& format = amount().edit();
  format.currencySymbolType = symbol_.GetType();
  // Only switching the symbol on fetches the system's text; going from fixed to floating keeps the
  // text that the format has.
  if (control == number_style_page::kShown && symbol_.isShown)
    format.currencySymbol = SystemFormat(FieldType::Currency).currency->currencySymbol;
}

}  // namespace vr
