// The words in which a boolean value prints.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/boolean-format.h"

namespace vr {

class VBooleanFormatPage : public VFormatPage {
 public:
  VBooleanFormatPage() : VFormatPage(booleanPage::kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;
};

}  // namespace vr
