#include "designer/format/format_page.h"

namespace vr {

void VFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  sample_ = &sample;
  formulas_.SetOwner(owner);
  ClearRows();
}

void VFormatPage::LeaveSystemDefault() {
  if (sample_->field->common->useSystemDefaults) sample_->field->common.edit().useSystemDefaults = false;
}

void VFormatPage::OnAttributeChosen(const RDFormatOptionsBase& format, uint8_t attribute) {
  const uint32_t bit = 1u << attribute;
  if (&format == &sample_->object) sample_->chosen.object |= bit;
  if (&format == &sample_->border) sample_->chosen.border |= bit;
}

bool VFormatPage::OnInitDialog() {
  const bool focusFree = FormatRowsPage::OnInitDialog();
  sampleView_.Open(*this, *sample_);
  return focusFree;
}

void VFormatPage::UpdateControls() {
  FormatRowsPage::UpdateControls();
  if (sampleView_) sampleView_.Invalidate();
}

}  // namespace vr
