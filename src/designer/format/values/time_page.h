// How a time is shown: the page "Time" of the custom styles for times and date-times.
#pragma once
#include "designer/format/format_page.h"

namespace vr {

class VTimeFormatPage : public VFormatPage {
 public:
  VTimeFormatPage() : VFormatPage(kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  static constexpr uint16_t kTemplate = 16413;
  void OnRowChanged(uint16_t control) override;
  void UpdateControls() override;
};

}  // namespace vr
