// The page with the look of the chart's values, and of its legend.
#include "charts/chart/chart_style_settings.h"
#include "designer/experts/chart/chart_pages.h"
#include "designer/experts/chart/chart_rows.h"
#include "designer/experts/chart/chart_sheet.h"
#include "dialogs/chart-expert.h"
#include "framework/app/message.h"

namespace vr {

// Shows a value that has no row of its own as one extra last row. Expects the list to be filled
// and its selection set: no selection means that the value is not among the regular rows. With
// four marker shapes, an unlisted shape adds and selects row 4; once one of rows 0 to 3 is
// selected, row 4 goes again. The text of the extra row comes right after the regular ones in the
// resources.
void offerCustomChoice(CComboBox& list, ChoiceTexts texts) {
  const bool isOffered = list.GetCount() > texts.count;
  if (list.GetCurSel() < 0)
    list.SetCurSel(list.AddString(resourceText(texts.first + texts.count)));
  else if (isOffered && list.GetCurSel() < texts.count)
    list.DeleteString(texts.count);
}

namespace chart_options_page {
using namespace format_rows;
using Look = ChartLook;
using Options = ChartTypeOptions;
using Style = ChartStyleSettings;

using enum chartExpertOptionsPage::Id;

// The order here is the order of the list rows, so it must match the order of the texts that start
// at the resource number given below. A value added here needs its text at the same place.
constexpr VRMarkerShape kMarkerShapes[] = {vrRectangleShape, vrCircleShape, vrDiamondShape, vrTriangleShape};
constexpr ChartLegendPosition kPlacements[] = {ChartLegendPosition::Right, ChartLegendPosition::Left,
                                               ChartLegendPosition::Bottom};
constexpr VRViewingAngle kViewingAngles[] = {
    vrStandardAngle,           vrFromTheTopAngle,        vrDistortedAngle,       vrDistortedStandardAngle,
    vrTallAndNarrowAngle,      vrShortAndWideAngle,      vrShorterAndWiderAngle, vrGroupsEyeAngle,
    vrGroupEmphasisAngle,      vrFewSeriesAngle,         vrFewGroupsAngle,       vrThickWallForGroupsAngle,
    vrThickWallForSeriesAngle, vrThickWallStandardAngle, vrBirdsEyeAngle,        vrMaxViewAngle,
};
constexpr ChoiceTexts kMarkerShapeTexts{textId::markerShapes, std::size(kMarkerShapes)},
    kPlacementTexts{textId::legendPlacements, std::size(kPlacements)}, kSizes{textId::pieAndBarSizes, 5};

// A type that the table does not know is not restricted, here or in canShowValues().
bool canShowLabels(ChartTypes types) {
  const ChartTypeRow* row = findChartType(types.type);
  return !row || (row->body != ChartBody::ThreeD && row->points != ChartPoints::Measures);
}
bool canShowValues(ChartTypes types) {
  const ChartTypeRow* row = findChartType(types.type);
  return !row || row->canShowValues;
}

// Makes a row for a value that is reached by functions instead of a member. Callers must name V,
// because a lambda is not turned into a function pointer while V is being deduced.
template <class V>
constexpr FormatRow<V> row(const RowControls& controls, RowValue (*read)(const V&),
                           void (*write)(V&, const RowValue&)) {
  return FormatRow<V>{controls}.through(read, write);
}

constexpr FormatRow<Style> kStyleRows[] = {
    // The chart engine draws no background when this attribute of the graph is set.
    check<&Style::styleValue>(kTransparent),
};

constexpr FormatRow<Options> kOptionRows[] = {
    radio<&Options::colorMode>({kColour, kBlackAndWhite}),
    radio<&Options::dataPoint>({kNoText, kShowLabel, kShowValue}),
    listed<&Options::dataValueFormat, kChartNumberFormats>(kValueFormat, kChartNumberFormatTexts),
    check<&Options::showLegend>(kShowLegend),
    listed<&Options::legendPosition, kPlacements>(kPlacement, kPlacementTexts),
    choice<&Options::pieLegendLayout>(kLayout, {textId::legendLayouts, 4}),
};

// The last two rows share one field with three values: the check box tells "none" from the rest,
// and the radio buttons tell the largest slice from the smallest.
constexpr FormatRow<Look> kLookRows[] = {
    listed<&Look::markerShape, kMarkerShapes>(kMarkerShape, kMarkerShapeTexts),
    row<Look>(
        {RowControls::Choice, {kMarkerSize}, textId::markerSizes, 5},
        [](const Look& look) -> RowValue { return int32_t(look.GetMarkerSize()); },
        [](Look& look, const RowValue& size) { look.SetMarkerSize(VRMarkerSize(std::get<int32_t>(size))); }),
    row<Look>(
        {RowControls::Choice, {kBarSize}, kSizes.first, kSizes.count},
        [](const Look& look) -> RowValue { return int32_t(look.GetBarSize()); },
        [](Look& look, const RowValue& size) { look.SetBarSize(VRBarSize(std::get<int32_t>(size))); }),
    check<&Look::detachedSlice>(kDetachSlice)
        .through([](const Look& look) -> RowValue { return int32_t(look.detachedSlice != vrNoSlice); },
                 [](Look& look, const RowValue& on) {
                   // Only a first value: OnRowChanged() then puts back the slice that the page
                   // remembers.
                   look.detachedSlice = std::get<int32_t>(on) ? vrSmallestSlice : vrNoSlice;
                 }),
    radio<&Look::detachedSlice>({kSmallestSlice, kLargestSlice})
        .through([](const Look& look) -> RowValue { return int32_t(look.detachedSlice == vrLargestSlice); },
                 [](Look& look, const RowValue& largest) {
                   look.detachedSlice = std::get<int32_t>(largest) ? vrLargestSlice : vrSmallestSlice;
                 }),
};

// One list of the page offers the sizes of a pie, or the viewing angles of other charts. A pie's size is how
// much room stays free around it.
constexpr int32_t kPieSizeStep = vrSmallPieSize - vrAveragePieSize;
// The list runs against the stored number, which is free room: row 4 writes 0 and row 0 writes
// four steps.
constexpr FormatRow<Look> kPieSizeRow[] = {
    choice<&Look::pieSize>(kPieSizeOrAngle, kSizes)
        .through(
            [](const Look& look) -> RowValue {
              // Rounds up to whole steps, so a size between two rows shows as the smaller pie.
              // With a step of S, a size of S gives 1 step and row 3, while S + 1 gives 2 steps
              // and row 2.
              const int32_t steps = (look.pieSize + kPieSizeStep - 1) / kPieSizeStep;
              // More room than four steps would give a negative row; six steps give 4 - 6 = -2,
              // which becomes row 0.
              return std::clamp(kSizes.count - 1 - steps, 0, kSizes.count - 1);
            },
            [](Look& look, const RowValue& size) {
              look.pieSize = VRPieSize((kSizes.count - 1 - std::get<int32_t>(size)) * kPieSizeStep);
            }),
};
// Uses the same control as kPieSizeRow, so the page may have only one of the two at a time.
constexpr FormatRow<Options> kAngleRow[] = {
    listed<&Options::viewingAngle, kViewingAngles>(kPieSizeOrAngle,
                                                   {textId::viewingAngles, std::size(kViewingAngles)}),
};

// The rows carry the values between the settings and the controls. The page itself adds what a
// single row cannot express: custom entries, the remembered slice, and which controls suit the
// type.
class VChartExpertOptionsPage : public FormatRowsPage {
 public:
  explicit VChartExpertOptionsPage(VChartExpertSheet& sheet) : FormatRowsPage(kTemplate), sheet_(sheet) {}

 private:
  bool OnInitDialog() override {
    addRows();
    return FormatRowsPage::OnInitDialog();
  }
  bool OnSetActive() override {
    addRows();  // The type may be another one by now.
    // The list may still hold pie sizes where angles are due, or the reverse, so it is emptied
    // before UpdateData() fills the page from the new rows.
    control<CComboBox>(kPieSizeOrAngle).ResetContent();
    UpdateData(false);
    return FormatRowsPage::OnSetActive();
  }
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  void OnRowChanged(uint16_t control) override {
    // The check box row has just written the smallest slice. If slice_ is the largest one,
    // switching the box off and on again brings the largest back.
    if (control == kDetachSlice && settings().detachedSlice != vrNoSlice) settings().detachedSlice = slice_;
  }

  void addRows();
  void dropImpossibleText();
  void showSizes();
  void enableLegend();

  Style& settings() const { return sheet_.settings(); }

  VChartExpertSheet& sheet_;
  // Taken from the settings when the page is filled, and kept while no slice is detached.
  VRSliceDetachment slice_ = vrSmallestSlice;  // the one that is detached, or was last
};

// The chart would go on showing a text that cannot be turned off here.
void VChartExpertOptionsPage::dropImpossibleText() {
  Style& style = settings();
  // If labels were on and the type is now one with a 3D body, the setting becomes vrNoDataPoint.
  // Values other than labels and values pass untouched.
  const bool isPossible = style.dataPoint == vrShowLabel   ? canShowLabels(style.types)
                          : style.dataPoint == vrShowValue ? canShowValues(style.types)
                                                           : true;
  if (!isPossible) style.dataPoint = vrNoDataPoint;
}

void VChartExpertOptionsPage::addRows() {
  // Comes before the rows are added, so that they start from a text the type can show.
  dropImpossibleText();
  Options& options = settings();
  Look& look = settings();
  // The page adds its rows again on each activation; without this they would pile up.
  ClearRows();
  AddRows(settings(), kStyleRows);
  AddRows(options, kOptionRows);
  AddRows(look, kLookRows);
  // A chart that is neither 3D nor a pie gets the pie row too, but showSizes() hides its list.
  if (settings().types.IsThreeD())
    AddRows(options, kAngleRow);
  else
    AddRows(look, kPieSizeRow);
}

void VChartExpertOptionsPage::DoDataExchange(CDataExchange& x) {
  FormatRowsPage::DoDataExchange(x);
  if (x.save) return;
  // Must follow the base class's exchange: the radio row reads "none" as the smallest slice, so
  // the buttons are set once more from the remembered one.
  if (settings().detachedSlice != vrNoSlice) slice_ = settings().detachedSlice;
  setChecked(kSmallestSlice, slice_ != vrLargestSlice);
  setChecked(kLargestSlice, slice_ == vrLargestSlice);
  // These calls also need the exchange done, as they go by the selection it left in each list.
  offerCustomChoice(control<CComboBox>(kValueFormat), kChartNumberFormatTexts);
  offerCustomChoice(control<CComboBox>(kMarkerShape), kMarkerShapeTexts);
  offerCustomChoice(control<CComboBox>(kPlacement), kPlacementTexts);
  setText(kPieSizeOrAngleLabel,
          resourceText(settings().types.IsThreeD() ? textId::viewingAngleLabel : textId::pieSizeLabel));
  setText(kBarSizeLabel, resourceText(textId::barSizeLabel));
}

void VChartExpertOptionsPage::UpdateControls() {
  FormatRowsPage::UpdateControls();
  const ChartTypes types = settings().types;
  enable({kColour, kBlackAndWhite}, types.type != ChartType::Unlisted);
  enable(kShowLabel, canShowLabels(types));
  enable(kShowValue, canShowValues(types));
  // The number format matters only while values are shown, so it follows the button and not the
  // setting.
  enable({kValueFormatLabel, kValueFormat}, isChecked(kShowValue));
  showSizes();
  enableLegend();
}

void VChartExpertOptionsPage::showSizes() {
  const ChartTypes types = settings().types;
  show({kBarSizeLabel, kBarSize}, types.HasAxes() && types.UsesRiserColors());
  // One list serves both kinds of chart; addRows() decides whether it holds sizes or angles, by
  // the same IsThreeD() test.
  show({kPieSizeOrAngleLabel, kPieSizeOrAngle}, types.IsThreeD() || types.IsPie());
  show({kDetachSlice, kSmallestSlice, kLargestSlice}, types.IsSinglePie());
  enable({kSmallestSlice, kLargestSlice}, isChecked(kDetachSlice));
}

void VChartExpertOptionsPage::enableLegend() {
  const ChartTypes types = settings().types;
  enable(kShowLegend, !types.IsThreeD());
  // The 3D test is repeated because showLegend may still be set, and its box checked, when the
  // type has become a 3D one.
  enable({kPlacementLabel, kPlacement, kLayoutLabel, kLayout}, !types.IsThreeD() && isChecked(kShowLegend));
  show({kLayoutLabel, kLayout}, types.IsSinglePie());
}

}  // namespace chart_options_page

std::unique_ptr<QMPropertyPage> makeChartOptionsPage(VChartExpertSheet& sheet) {
  return std::make_unique<chart_options_page::VChartExpertOptionsPage>(sheet);
}

}  // namespace vr
