#include "designer/options/layout_page.h"

#include <algorithm>
#include <cmath>

#include "designer/common/measurement.h"
#include "dialogs/layout-options.h"
#include "framework/dialogs/number_fields.h"

namespace vr {

namespace layout_page {
using namespace format_rows;
using View = NewReportOptions;

using enum layoutOptionsPage::Id;
constexpr int32_t kSmallestGrid = 15;  // twips; with less, the options take the usual size

// What the design window shows in place of a field's value. The radio buttons follow in this order.
enum Shown : int32_t { FieldNames, ObjectNames, FormatSymbols };

constexpr FormatRow<View> kViewRows[] = {
    radio<&View::ShowFields>({kFieldNames, kObjectNames, kFormatSymbols})
        .through(
            [](const View& v) -> RowValue {
              if (!v.ShowFields) return FormatSymbols;
              return v.ShowObjectsNames ? ObjectNames : FieldNames;
            },
            [](View& v, const RowValue& shown) {
              v.ShowFields = shown != RowValue(FormatSymbols);
              v.ShowObjectsNames = shown == RowValue(ObjectNames);
            }),
    check<&View::ShowRulerInEditWin>(kShowRulerInEditWin),
    check<&View::ShowFieldView>(kShowFieldView),
    check<&View::SnapToGrid>(kSnapToGrid),
    check<&View::GridVisibleInEditWin>(kGridVisibleInEditWin),
    check<&View::AddViewer>(kAddViewer),
    check<&View::SetViewerStartupPage>(kViewerIsStartup),
    check<&View::PromptToAddViewer>(kPrompt),
    check<&View::ShowHiddenSectionInEditWin>(kShowHiddenSectionInEditWin),
    check<&View::ShowPageBreaksInWidePages>(kShowPageBreaksInWidePages),
};
constexpr FormatRow<NewObjectOptions> kNewObjectRows[] = {
    check<&NewObjectOptions::InsertHeadings>(kInsertHeadings),
    check<&NewObjectOptions::InsertGroupName>(kInsertGroupName),
};
}  // namespace layout_page

VLayoutOptionsPage::VLayoutOptionsPage()
    : OptionsPage(layout_page::kTemplate), view_(AddOptions(GetNewReportOptions, layout_page::kViewRows)) {
  AddOptions(GetNewObjectOptions, layout_page::kNewObjectRows);
}

void VLayoutOptionsPage::DoDataExchange(CDataExchange& x) {
  OptionsPage::DoDataExchange(x);
  DDX_MeasurementUnit(x, layout_page::kGridUnit);
  exchangeGridSize(x);
}

void VLayoutOptionsPage::exchangeGridSize(CDataExchange& x) {
  using namespace layout_page;
  // What the user types stays when a change of another control shows all values again.
  if (!x.save && !text(kGridSize).empty()) return;
  const int unit = GetMeasurementSystem();
  // A twip is more than a thousandth of a centimetre, so what was typed may lie beside it.
  const double exact = TwipsToUnits(view_.GridSize, unit), plain = std::round(exact * 100) / 100;
  auto size = float(UnitsToTwips(plain, unit) == view_.GridSize ? plain : exact);
  const float shown = size;
  DDXFloat(x, kGridSize, size, /*fixed=*/true);
  if (size == shown) return;

  constexpr double kThousandths = 1000;
  const double typed = std::round(size * kThousandths) / kThousandths;
  if (unit == kUnitInches)  // Both ranges say the same, in inches and in centimetres.
    DDVMinMaxDouble(x, typed, 0.010, 1.000);
  else
    DDVMinMaxDouble(x, typed, 0.026, 2.540);
  view_.GridSize = std::max(UnitsToTwips(typed, unit), kSmallestGrid);
}

void VLayoutOptionsPage::UpdateControls() {
  OptionsPage::UpdateControls();
  enable({layout_page::kAddViewer, layout_page::kPrompt}, hostAddsViewers);
  enable(layout_page::kViewerIsStartup, hostAddsViewers && isChecked(layout_page::kAddViewer));
}

}  // namespace vr
