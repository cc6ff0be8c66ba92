// How the digits of a number and its sign are shown: the page "Number" of the custom styles for numbers.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/number-format.h"

namespace vr {

class VNumberFormatPage : public VFormatPage {
 public:
  VNumberFormatPage() : VFormatPage(numberPage::kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  intptr_t OnMessage(const Msg&) override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void OnRowChanged(uint16_t control) override;

  RDNumericFieldFormat& amount() const;
  void takeSystemFormat();
  void takeAccountingFormat();
  void takeZeroText(const std::string&);
};

}  // namespace vr
