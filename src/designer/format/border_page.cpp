#include "designer/format/border_page.h"

namespace vr {

namespace border_page {
using namespace format_rows;
using enum BorderAttribute;
using V = RDAdornmentTypeInstance;

constexpr uint16_t kTightHorizontal = 16803, kTightHorizontalFormula = 16714;
constexpr ChoiceTexts kLines{21248, 5};
constexpr int32_t kLineStyle = 5, kColour = 1, kBackground = 2;  // what a formula answers

constexpr FormatRow<V> kRows[] = {
    choice<&V::leftLineStyle>(16798, kLines).formula(16711, LeftLineStyle, kLineStyle),
    choice<&V::topLineStyle>(16799, kLines).formula(16811, TopLineStyle, kLineStyle),
    choice<&V::rightLineStyle>(16800, kLines).formula(16712, RightLineStyle, kLineStyle),
    choice<&V::bottomLineStyle>(16801, kLines).formula(16713, BottomLineStyle, kLineStyle),
    check<&V::tightHorizontal>(kTightHorizontal)
        .formula(kTightHorizontalFormula, TightHorizontal, kFlagAttribute),
    check<&V::dropShadow>(16802).formula(16715, DropShadow, kFlagAttribute),
    colour<&V::borderColour>(16866).formula(16813, BorderColour, kColour),
    optionalColour<&V::backColour>(16867, 16886).formula(16814, BackColour, kBackground),
};
}  // namespace border_page

void VBorderFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  AddRows(sample.border, border_page::kRows);
}

void VBorderFormatPage::UpdateControls() {
  VFormatPage::UpdateControls();
  if (!sample().isTextObject) return;
  enable(border_page::kTightHorizontal, false);
  show(border_page::kTightHorizontalFormula, false);
}

}  // namespace vr
