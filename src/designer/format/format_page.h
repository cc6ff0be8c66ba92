// A page of the Format Editor and of the sheets that it opens: rows over the formats of a sample, and the
// sample itself below them.
//
//   void VTimeFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
//     VFormatPage::Init(sample, owner);
//     AddRows(sample.field->common, kSystemDefaultRow);
//     AddRows(sample.field->time, kRows);
//   }
#pragma once
#include "designer/format/format_rows.h"
#include "designer/format/format_sample.h"
#include "dialogs/number-format.h"

namespace vr {

// "Use System Default Format", which has the same id in all pages. Rows that leave the default clear it.
inline constexpr FormatRow<RDCommonFieldFormatInstance> kSystemDefaultRow[] = {
    format_rows::check<&RDCommonFieldFormatInstance::useSystemDefaults>(numberPage::kUseSystemDefault)};

class VFormatPage : public FormatRowsPage {
 public:
  using FormatRowsPage::FormatRowsPage;
  // Called once, before the page opens. The sample must outlive the page's window. An override calls its
  // base, and then adds its rows.
  virtual void Init(FormatSample&, const FormulaOwner&);

 protected:
  FormatSample& sample() const { return *sample_; }
  void LeaveSystemDefault() override;
  void OnAttributeChosen(const RDFormatOptionsBase&, uint8_t attribute) override;

  bool OnInitDialog() override;
  void UpdateControls() override;

 private:
  FormatSample* sample_ = nullptr;
  FormatSampleView sampleView_;
};

}  // namespace vr
