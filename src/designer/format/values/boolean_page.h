// The words in which a boolean value prints.
#pragma once
#include "designer/format/format_page.h"

namespace vr {

class VBooleanFormatPage : public VFormatPage {
 public:
  VBooleanFormatPage() : VFormatPage(16392) {}
  void Init(FormatSample&, const FormulaOwner&) override;
};

}  // namespace vr
