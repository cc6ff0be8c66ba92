/*
 * Ties the settings that all objects share to their controls, and adds those that only texts or
 * only fields have. Init chooses the tables of rows by the kind of object in the sample. When
 * growth or rotation changes, OnRowChanged corrects the sample's dependent values, and
 * UpdateControls enables, clears or hides controls to match. Both rely on mayGrow, so that the
 * rule for growth stands in one place.
 */
#include "designer/format/common_page.h"

#include "platform/base/enum_size.h"

namespace vr {

namespace common_page {
using namespace format_rows;
using enum ObjectAttribute;
using V = RDReportObjectFormatInstance;

using enum commonPage::Id;
constexpr ChoiceTexts kAlignments{21258, 5}, kAngles{20489, 3};
constexpr uint16_t kDegrees[] = {0, 90, 270};  // by VRRotationAngle
// The list's row number is the index here, so a new angle in the enumeration must get its degrees
// too.
static_assert(std::size(kDegrees) == enumSize<VRRotationAngle>());

// An alignment that the list lacks is shown as "Default", and such an angle as "0".
RowValue alignmentRow(const V& v) {
  // Up to vrJustified, an alignment's value is also its row number.
  return v.horAlignment > vrJustified ? vrDefaultAlign : v.horAlignment;
}
void setAlignmentRow(V& v, const RowValue& row) {
  v.horAlignment = std::get<int32_t>(row);
}
RowValue angleRow(const V& v) {
  // 270 gives row 2. An angle such as 45 is not found and gives row 0.
  const auto found = std::ranges::find(kDegrees, v.rotation);
  return found == std::end(kDegrees) ? 0 : int32_t(found - kDegrees);
}
void setAngleRow(V& v, const RowValue& row) {
  // The row is used as an index unchecked, so it must be 0 to 2.
  v.rotation = kDegrees[std::get<int32_t>(row)];
}

// The last argument of formula() says what the formula must answer (FormulaButtons::Add).
constexpr FormatRow<V> kRows[] = {
    invertedCheck<&V::shown>(kSuppress).formula(kSuppressFormula, Suppress, kFlagAttribute),
    choice<&V::horAlignment>(kAlignment, kAlignments)
        .through(alignmentRow, setAlignmentRow)
        .formula(kAlignmentFormula, HorAlignment, 3),
    check<&V::keepTogether>(kKeepTogether).formula(kKeepTogetherFormula, KeepTogether, kFlagAttribute),
    invertedCheck<&V::notClosedAtPageBreak>(kCloseAtPageBreak)
        .formula(kCloseAtPageBreakFormula, CloseAtPageBreak, kFlagAttribute),
    check<&V::canGrow>(kCanGrow).formula(kCanGrowFormula, CanGrow, kFlagAttribute),
    choice<&V::rotation>(kRotation, kAngles)
        .through(angleRow, setAngleRow)
        .formula(kRotationFormula, Rotation, 30),
};
// These rows and kStringRows use controls that kTextRows uses as well. Init must therefore not add
// both kinds for one sample; a text's sample has no field format.
constexpr FormatRow<RDCommonFieldFormatInstance> kFieldRows[] = {
    check<&RDCommonFieldFormatInstance::suppressIfDuplicated>(kSuppressDuplicates)
        .formula(kSuppressDuplicatesFormula, CommonAttribute::SuppressIfDuplicated, kFlagAttribute)};
constexpr FormatRow<RDStringFieldFormatInstance> kStringRows[] = {
    number<&RDStringFieldFormatInstance::maxNumberOfLines>(kMostLines)};
constexpr FormatRow<FormatSample> kTextRows[] = {
    check<&FormatSample::suppressIfDuplicated>(kSuppressDuplicates),
    check<&FormatSample::suppressEmbeddedFieldBlankLines>(kSuppressBlankLines),
    number<&FormatSample::maxNumberOfLines>(kMostLines),
};
}  // namespace common_page

void VCommonFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  using namespace common_page;
  VFormatPage::Init(sample, owner);
  AddRows(sample.object, kRows);
  // The tool tip has no value of its own on this page, only a formula.
  formulas_.Add(kToolTipFormula, sample.object, ObjectAttribute::ToolTipText, kTextAttribute);
  if (sample.isTextObject) AddRows(sample, kTextRows);
  if (sample.field) AddRows(sample.field->common, kFieldRows);
  if (sample.field && IsStringOrMemoType(sample.valueType)) AddRows(sample.field->string, kStringRows);
}

bool VCommonFormatPage::mayGrow() const {
  const FormatSample& edited = sample();
  // Any rotation rules out growth: a text turned by 90 degrees may not grow, though an upright one
  // may.
  return edited.mayGrow && !edited.object->rotation &&
         (edited.isTextObject || edited.isBlobField || edited.isSubreport ||
          IsStringOrMemoType(edited.valueType));
}

intptr_t VCommonFormatPage::OnMessage(const Msg& m) {
  // A text keeps these two beside its format, whose rows would note what was chosen.
  if (m.key() == command(common_page::kMostLines, EN_CHANGE))
    sample().chosen.string |= 1u << int(StringAttribute::MaxNumberOfLines);
  // The bit is set even if the value ends up as it was. takeTextChanges then still gives it to the
  // other selected fields, which may have had another value.
  if (m.key() == command(common_page::kSuppressDuplicates))
    sample().chosen.common |= 1u << int(CommonAttribute::SuppressIfDuplicated);
  return VFormatPage::OnMessage(m);
}

void VCommonFormatPage::OnRowChanged(uint16_t control) {
  using namespace common_page;
  if (control != kCanGrow && control != kRotation) return;
  FormatSample& edited = sample();
  // Turning an object that can grow by 90 degrees takes its growth away here.
  if (!mayGrow() && edited.object->canGrow) edited.object.edit().canGrow = false;
  if (edited.object->canGrow) return;
  // The limit on lines goes with growth. It is reset in both places, as texts keep it in the
  // sample and fields in their format.
  edited.maxNumberOfLines = 0;
  if (edited.field) edited.field->string.edit().maxNumberOfLines = 0;
}

void VCommonFormatPage::UpdateControls() {
  using namespace common_page;
  VFormatPage::UpdateControls();
  const FormatSample& edited = sample();
  const bool isText = edited.isTextObject, isField = edited.field.has_value();

  enable({kAlignmentLabel, kAlignment, kAlignmentFormula}, isText || isField || edited.isSubreport);
  enable({kKeepTogether, kKeepTogetherFormula}, !edited.isGrid);
  enable({kCanGrow, kCanGrowFormula}, mayGrow());
  if (edited.isGrid) setChecked(kKeepTogether, false);
  // This must come before the next step, which reads the check box to decide about the number of
  // lines.
  if (!mayGrow()) setChecked(kCanGrow, false);
  enable({kMostLinesLabel, kMostLines, kNoLimitLabel},
         isChecked(kCanGrow) && !edited.isBlobField && !edited.isSubreport);

  // The sheet for default formats passes an empty owner, so its formula buttons are hidden.
  const bool hasFormulas = formulas_.GetOwner().fields;
  show({kToolTipLabel, kToolTipFormula}, hasFormulas);
  show({kRotationLabel, kRotation, kDegreesLabel}, isText || isField);
  show(kRotationFormula, hasFormulas && (isText || isField));
  show({kSeparator, kSuppressDuplicates}, isText || isField);
  // For a text this setting has no formula: its row in kTextRows names none.
  show(kSuppressDuplicatesFormula, hasFormulas && isField);
  if (isText) show(kAlignmentFormula, false);
  show(kSuppressBlankLines, isText);
}

}  // namespace vr
