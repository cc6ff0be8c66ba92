#include "designer/format/values/time_page.h"

#include "report/formats/default_formats.h"

namespace vr {

namespace time_page {
using namespace format_rows;
using enum TimeAttribute;
using V = RDTimeFieldFormatInstance;

constexpr uint16_t k12Hours = 16721, k24Hours = 16722, kAm = 16723, kPm = 16724, kSymbolPosition = 17384,
                   kAmFormula = 16713, kPmFormula = 16714, kSymbolPositionFormula = 16712, kAmLabel = 17377,
                   kPmLabel = 17376, kSymbolPositionLabel = 17378;
constexpr ChoiceTexts kDigits{21332, 3}, kSymbolPositions{21335, 2};

constexpr FormatRow<V> kRows[] = {
    radio<&V::timeBase>({k12Hours, k24Hours}).formula(16811, TimeBase, 12).leavesSystemDefault(),
    text<&V::amString>(kAm).formula(kAmFormula, AmString, kTextAttribute).leavesSystemDefault(),
    text<&V::pmString>(kPm).formula(kPmFormula, PmString, kTextAttribute).leavesSystemDefault(),
    choice<&V::amPmType>(kSymbolPosition, kSymbolPositions)
        .formula(kSymbolPositionFormula, AmPmType, 16)
        .leavesSystemDefault(),
    choice<&V::hourType>(16725, kDigits).formula(16715, HourType, 13).leavesSystemDefault(),
    choice<&V::minuteType>(16726, kDigits).formula(16813, MinuteType, 14).leavesSystemDefault(),
    choice<&V::secondType>(16727, kDigits).formula(16814, SecondType, 15).leavesSystemDefault(),
    text<&V::hourMinuteSeparator>(16668)
        .formula(16716, HourMinuteSeparator, kTextAttribute)
        .leavesSystemDefault(),
    text<&V::minuteSecondSeparator>(16670)
        .formula(16717, MinuteSecondSeparator, kTextAttribute)
        .leavesSystemDefault(),
};
}  // namespace time_page

void VTimeFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  AddRows(sample.field->common, kSystemDefaultRow);
  AddRows(sample.field->time, time_page::kRows);
}

void VTimeFormatPage::OnRowChanged(uint16_t control) {
  if (control == kUseSystemDefault && isChecked(control))
    RDDefaultFieldFormats::GetInstance().ApplySystemDefaults(*sample().field, sample().valueType);
}

void VTimeFormatPage::UpdateControls() {
  using namespace time_page;
  VFormatPage::UpdateControls();
  enable({kAm, kPm, kSymbolPosition, kAmLabel, kPmLabel, kSymbolPositionLabel, kAmFormula, kPmFormula,
          kSymbolPositionFormula},
         isChecked(k12Hours));
}

}  // namespace vr
