// The lines around an object, its shadow, and the colours of lines and background.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/border-format.h"

namespace vr {

class VBorderFormatPage : public VFormatPage {
 public:
  VBorderFormatPage() : VFormatPage(kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  using enum borderPage::Id;
  void UpdateControls() override;
};

}  // namespace vr
