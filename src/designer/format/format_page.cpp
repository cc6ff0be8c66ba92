/*
 * Binds the rows of a page to one sample and shows that sample in a view, which is redrawn
 * whenever the controls are updated. What the user picks is also noted as bits in the sample's
 * masks, so that it can be applied where the value did not differ.
 */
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
  FormatSample::Chosen& chosen = sample_->chosen;
  const auto note = [&](const RDFormatOptionsBase& part, uint32_t& attributes) {
    // Parts are told apart by address, so rows must be bound to the sample's own formats, not to
    // copies. Attribute 3 sets the bit with the value 8.
    if (&part == &format) attributes |= 1u << attribute;
  };
  note(sample_->object, chosen.object);
  note(sample_->border, chosen.border);
  if (!sample_->field) return;
  const RDFieldFormat& field = *sample_->field;
  note(field.common, chosen.common);
  note(field.number, chosen.amount);
  // Shares its mask with the number format, so a choice in either counts for both.
  note(field.currency, chosen.amount);
  note(field.boolean, chosen.boolean);
  note(field.date, chosen.date);
  note(field.time, chosen.time);
  note(field.dateTime, chosen.dateTime);
  note(field.string, chosen.string);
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
