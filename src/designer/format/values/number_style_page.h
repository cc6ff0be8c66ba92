// The Format Editor's page for a number or a currency: its style, and the kind of its currency symbol.
#pragma once
#include "designer/format/values/currency_symbol_choice.h"
#include "designer/format/values/style_page.h"
#include "dialogs/format-pages.h"

namespace vr {

class VNumberFieldFormatStylePage : public VFormatStylePage {
 public:
  VNumberFieldFormatStylePage() : VFormatStylePage(numberStylePage::kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  std::vector<ValueStyle> MakeStyles() const override;
  void Customize() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void OnRowChanged(uint16_t control) override;

  RDNumericFieldFormat& amount() const { return amountOf(*sample().field, sample().valueType); }
  bool mayFix() const { return mayFixSymbol(formulas_.GetOwner().shownField); }

  CurrencySymbolChoice symbol_{.kind = CurrencySymbolChoice::Floating};
};

}  // namespace vr
