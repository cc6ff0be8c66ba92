/*
 * Binds the controls of the page "Time" to the time part of the sample's format, mostly through a
 * table of rows that ties each member to its control and its formula. Two things need code
 * besides: ticking the system default replaces the format's values, and the controls for morning
 * and afternoon depend on the 12-hour clock.
 */
#include "designer/format/values/time_page.h"

#include "report/formats/default_formats.h"

namespace vr {

namespace time_page {
using namespace format_rows;
using enum TimeAttribute;
using V = RDTimeFieldFormatInstance;

using enum timePage::Id;
constexpr ChoiceTexts kDigits{21332, 3}, kSymbolPositions{21335, 2};

// The numbers behind the attributes are the kinds of the formulas' results (FormulaButtons::Add).
constexpr FormatRow<V> kRows[] = {
    radio<&V::timeBase>({k12Hours, k24Hours}).formula(kTimeBaseFormula, TimeBase, 12).leavesSystemDefault(),
    text<&V::amString>(kAm).formula(kAmFormula, AmString, kTextAttribute).leavesSystemDefault(),
    text<&V::pmString>(kPm).formula(kPmFormula, PmString, kTextAttribute).leavesSystemDefault(),
    choice<&V::amPmType>(kSymbolPosition, kSymbolPositions)
        .formula(kSymbolPositionFormula, AmPmType, 16)
        .leavesSystemDefault(),
    choice<&V::hourType>(kHourType, kDigits).formula(kHourTypeFormula, HourType, 13).leavesSystemDefault(),
    choice<&V::minuteType>(kMinuteType, kDigits)
        .formula(kMinuteTypeFormula, MinuteType, 14)
        .leavesSystemDefault(),
    choice<&V::secondType>(kSecondType, kDigits)
        .formula(kSecondTypeFormula, SecondType, 15)
        .leavesSystemDefault(),
    text<&V::hourMinuteSeparator>(kHourMinuteSeparator)
        .formula(kHourMinuteSeparatorFormula, HourMinuteSeparator, kTextAttribute)
        .leavesSystemDefault(),
    text<&V::minuteSecondSeparator>(kMinuteSecondSeparator)
        .formula(kMinuteSecondSeparatorFormula, MinuteSecondSeparator, kTextAttribute)
        .leavesSystemDefault(),
};
}  // namespace time_page

// The rows point into two parts of the same field: the system default is kept in common, the rest
// in time.
void VTimeFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  AddRows(sample.field->common, kSystemDefaultRow);
  AddRows(sample.field->time, time_page::kRows);
}

void VTimeFormatPage::OnRowChanged(uint16_t control) {
  // Acts on the whole field by the type of its value, not just on the time part. Clearing the tick
  // changes no values here, so the user goes on from those of the system.
  if (control == kUseSystemDefault && isChecked(control))
    RDDefaultFieldFormats::GetInstance().ApplySystemDefaults(*sample().field, sample().valueType);
}

void VTimeFormatPage::UpdateControls() {
  using namespace time_page;
  VFormatPage::UpdateControls();
  // Reads the button and not the format. With 24 hours the texts and the position are only
  // disabled; their values stay and are there again when the user returns to 12 hours.
  enable({kAm, kPm, kSymbolPosition, kAmLabel, kPmLabel, kSymbolPositionLabel, kAmFormula, kPmFormula,
          kSymbolPositionFormula},
         isChecked(k12Hours));
}

}  // namespace vr
