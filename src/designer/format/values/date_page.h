// How a date is shown: the page "Date" of the custom styles for dates and date-times.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/date-time-format.h"

namespace vr {

class VDateFormatPage : public VFormatPage {
 public:
  VDateFormatPage() : VFormatPage(datePage::kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  void LeaveSystemDefault() override;
  void OnRowChanged(uint16_t control) override;
  void DoDataExchange(CDataExchange&) override;

  bool hasWideBrackets_ = false;
};

}  // namespace vr
