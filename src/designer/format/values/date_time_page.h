// How a date and a time stand together: the page "Date/Time" of their custom styles.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/date-time-format.h"

namespace vr {

class VDateTimeFormatPage : public VFormatPage {
 public:
  VDateTimeFormatPage() : VFormatPage(dateTimePage::kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;
};

}  // namespace vr
