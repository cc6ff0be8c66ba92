// How a time is shown: the page "Time" of the custom styles for times and date-times.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/time-format.h"

namespace vr {

class VTimeFormatPage : public VFormatPage {
 public:
  VTimeFormatPage() : VFormatPage(kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  using enum timePage::Id;
  void OnRowChanged(uint16_t control) override;
  void UpdateControls() override;
};

}  // namespace vr
