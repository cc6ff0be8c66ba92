// What all kinds of objects share: whether they print, their alignment, growth and rotation.
#pragma once
#include "designer/format/format_page.h"
#include "dialogs/common-format.h"

namespace vr {

class VCommonFormatPage : public VFormatPage {
 public:
  VCommonFormatPage() : VFormatPage(kTemplate) {}
  void Init(FormatSample&, const FormulaOwner&) override;

 private:
  intptr_t OnMessage(const Msg&) override;
  using enum commonPage::Id;
  void OnRowChanged(uint16_t control) override;
  void UpdateControls() override;
  bool mayGrow() const;
};

}  // namespace vr
