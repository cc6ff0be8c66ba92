/*
 * Describes the border settings as a table of rows, and lets the base page do the work with them.
 * Init ties the table to the sample's border, and UpdateControls then takes away what a text
 * object cannot use. A new setting thus needs a row in the table, and code only if it depends on
 * the kind of object.
 */
#include "designer/format/border_page.h"

namespace vr {

namespace border_page {
using namespace format_rows;
using enum BorderAttribute;
using V = RDAdornmentTypeInstance;

using enum borderPage::Id;
constexpr ChoiceTexts kLines{21248, 5};
constexpr int32_t kLineStyle = 5, kColour = 1, kBackground = 2;  // what a formula answers (FormulaButtons)

// A row ties a member of the format to its control, and formula() adds the button, the attribute
// and the kind of answer. The background is one member with two controls.
constexpr FormatRow<V> kRows[] = {
    choice<&V::leftLineStyle>(kLeftLineStyle, kLines)
        .formula(kLeftLineStyleFormula, LeftLineStyle, kLineStyle),
    choice<&V::topLineStyle>(kTopLineStyle, kLines).formula(kTopLineStyleFormula, TopLineStyle, kLineStyle),
    choice<&V::rightLineStyle>(kRightLineStyle, kLines)
        .formula(kRightLineStyleFormula, RightLineStyle, kLineStyle),
    choice<&V::bottomLineStyle>(kBottomLineStyle, kLines)
        .formula(kBottomLineStyleFormula, BottomLineStyle, kLineStyle),
    check<&V::tightHorizontal>(kTightHorizontal)
        .formula(kTightHorizontalFormula, TightHorizontal, kFlagAttribute),
    check<&V::dropShadow>(kDropShadow).formula(kDropShadowFormula, DropShadow, kFlagAttribute),
    colour<&V::borderColour>(kBorderColour).formula(kBorderColourFormula, BorderColour, kColour),
    optionalColour<&V::backColour>(kHasBackground, kBackgroundColour)
        .formula(kBackColourFormula, BackColour, kBackground),
};
}  // namespace border_page

void VBorderFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  AddRows(sample.border, border_page::kRows);
}

void VBorderFormatPage::UpdateControls() {
  // The base class goes first, so that the two changes below have the last word.
  VFormatPage::UpdateControls();
  if (!sample().isTextObject) return;  // Only the border of a field can fit its value.
  enable(border_page::kTightHorizontal, false);
  show(border_page::kTightHorizontalFormula, false);
}

}  // namespace vr
