// Whether, where and how a number shows a currency symbol: the page "Currency Symbol" of the custom styles
// for numbers.
#pragma once
#include "designer/format/format_page.h"
#include "designer/format/values/currency_symbol_choice.h"
#include "dialogs/currency-format.h"

namespace vr {

class VCurrencySymbolPage : public VFormatPage {
 public:
  VCurrencySymbolPage() : VFormatPage(currencySymbolPage::kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void OnRowChanged(uint16_t control) override;

  RDNumericFieldFormat& amount() const;
  void fillPositions();
  void takeSymbolType();
  void takeSystemFormat();

  CurrencySymbolChoice symbol_;
};

}  // namespace vr
