#include "designer/format/values/boolean_page.h"

#include "dialogs/boolean-format.h"

namespace vr {

void VBooleanFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  using namespace format_rows;
  // Five texts from 21253 on; 21 is the kind of the formula's result (FormulaButtons::Add).
  static constexpr FormatRow<RDBooleanFieldFormatInstance> kRows[] = {
      choice<&RDBooleanFieldFormatInstance::outputType>(booleanPage::kOutputType, {21253, 5})
          .formula(booleanPage::kOutputTypeFormula, BooleanAttribute::OutputType, 21)};
  VFormatPage::Init(sample, owner);
  AddRows(sample.field->boolean, kRows);
}

}  // namespace vr
