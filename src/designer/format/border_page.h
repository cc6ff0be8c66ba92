// The lines around an object, its shadow, and the colours of lines and background.
#pragma once
#include "designer/format/format_page.h"

namespace vr {

class VBorderFormatPage : public VFormatPage {
 public:
  VBorderFormatPage() : VFormatPage(kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  static constexpr uint16_t kTemplate = 16431;
  void UpdateControls() override;
};

}  // namespace vr
