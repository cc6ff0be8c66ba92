/*
 * Binds the settings that depend on the kind of chart: bars, markers and pies on one page, the
 * legend on the second, and the texts beside the values on the third. Each constructor ties
 * controls to attributes of the shared graph, and each UpdateControls enables those that suit the
 * chart type and the check boxes. Several controls stand for more than one attribute, so their
 * setters write all of them together to keep these in step.
 */
#include "plugins/chart/qztdlg/pages/option_pages.h"

#include <cmath>

#include "plugins/chart/qztdlg/marker_shapes.h"
#include "plugins/chart/qztdlg/value_labels.h"

namespace vr::chartDialogs {
namespace {

namespace attribute = chartAttribute;

constexpr int32_t kMostTilt = 75, kMostMargin = 45, kMostInRow = 100;  // degrees, percent, pies
constexpr double kUnitsPerPoint = 100, kLargestMarker = 50;            // of a marker's size; points

// The first three texts are numbered in sequence, but the one for the top has an id of its own.
constexpr ChoiceOf<int16_t> kLegendPlaces[] = {{textId::legendPlacements, kLegendRight},
                                               {textId::legendPlacements + 1, kLegendLeft},
                                               {textId::legendPlacements + 2, kLegendBottom},
                                               {textId::legendAtTop, kLegendTop}};
constexpr ChoiceOf<int16_t> kPieLegends[] = {{textId::legendLayouts, kPieNamesAndPercents},
                                             {textId::legendLayouts + 1, kPieNamesAndAmounts},
                                             {textId::legendLayouts + 2, kPieNamesAndBoth},
                                             {textId::legendLayouts + 3, kPieNames}};

bool hasMarkers(ChartTypeCode type) {
  return type.kind == ChartKind::Line || type.kind == ChartKind::Special;
}

}  // namespace

// ---- Bars, markers and pies

OptionsPage::OptionsPage(EditedChart& chart) : ChartPage(kTemplate, chart) {
  const GraphLook look = chart.look();
  bindNumber(kBarGap, 0, 100, value(attribute::BarGap));
  bindDecimal(kMarkerSize,
              {[=] { return look.get(attribute::MarkerSize) / kUnitsPerPoint; },
               [=](double points) {
                 // The graph stores hundredths of a point, so 7.25 points become 725. Rounding
                 // matters: 1.15 * 100 is slightly below 115 in floating point, and cutting it off
                 // would store 114. The upper limit of 50 points gives 5000, which fits int16_t.
                 const auto size = int16_t(std::lround(points * kUnitsPerPoint));
                 look.set(attribute::MarkerSize, size);
                 look.set(attribute::LegendMarkerSize, size);
               }},
              1, kLargestMarker);
  // The list shows the shape of series 0 for the whole chart. Choosing a shape overwrites those of
  // all series, even ones that were set singly.
  bindChoice(kMarkerShape,
             Bound<int16_t>{value(attribute::MarkerShape, {ChartObject::Riser, 0}).get,
                            [=](int16_t shape) {
                              // Both are set: in black and white, a series with the shape of all gets
                              // one of its own.
                              for (int16_t s = 0; s < look.seriesCount(); ++s)
                                look.set(attribute::MarkerShape, shape, {ChartObject::Riser, s});
                              look.set(attribute::AllMarkerShapes, {.value = shape});
                            }},
             kMarkerShapes);
  bindNumber(kPieTilt, 0, kMostTilt, value(attribute::PieTilt));
  bindNumber(kPieThickness, 0, 100, value(attribute::PieThickness));
  // One number stands for four insets. The left one is shown, so insets that differ are not
  // visible here, and entering a number makes all four equal.
  bindNumber(kPieMargin, 0, kMostMargin,
             Bound<int32_t>{[=]() -> int32_t { return look.get(attribute::PieInsets).left; },
                            [=](int32_t percent) {
                              const auto all = int16_t(percent);
                              look.set(attribute::PieInsets, {all, all, all, all});
                            }});
  bindNumber(kPiesInRow, 1, kMostInRow, value(attribute::PiesInRow));
  bindCheck(kPieTitles, flag(attribute::PieTitles));
}

void OptionsPage::UpdateControls() {
  const ChartTypeCode type = chart_.type();
  enable(kBarGap, HasBars(type));
  enable({kMarkerSize, kMarkerShape}, hasMarkers(type));
  enable({kPieTilt, kPieThickness, kPieMargin}, IsPie(type));
  // This looks at the subtype alone, so it means something just together with the IsPie test
  // below. A single pie has no row to arrange and no titles to tell pies apart.
  const bool isSingle = type.subtype == int16_t(PieChart::Pie) || type.subtype == int16_t(PieChart::Doughnut);
  enable({kPiesInRow, kPieTitles}, IsPie(type) && !isSingle);
}

// ---- The legend

LegendPage::LegendPage(EditedChart& chart) : ChartPage(kTemplate, chart) {
  bindCheck(kShow, flag(attribute::ShowLegend));
  bindChoice(kPlace, value(attribute::LegendPlace), kLegendPlaces);
  bindChoice(kPieLayout, value(attribute::PieLegend), kPieLegends);
}

void LegendPage::UpdateControls() {
  enable(kShow, !IsThreeD(chart_.type()));  // Reports show no legend beside a 3-D chart.
  enable(kPlace, isChecked(kShow));
  // The layout of the legend needs both a pie and a legend that is switched on.
  enable(kPieLayout, isChecked(kShow) && IsPie(chart_.type()));
}

// ---- Texts beside the values

LabelsPage::LabelsPage(EditedChart& chart) : ChartPage(kTemplate, chart) {
  // The lambdas below each keep a copy of this object, since the local one is gone when the
  // constructor ends.
  const ValueLabels labels(chart.look());
  auto shown = [=](ChartValueLabel what) {
    return Bound<bool>{[=] { return labels.shows(what); },
                       [=](bool on) {
                         labels.show(what, on);
                       }};
  };
  bindCheck(kValues, shown(kLabelValue));
  bindCheck(kNames, shown(kLabelName));
  // Values and slices have separate formats, and one control serves both. The callback passes the
  // change on to the labels.
  bindFormat(kFormat, {attribute::ValueFormat, attribute::SliceValueFormat}, [=] { labels.followFormat(); });
}

void LabelsPage::UpdateControls() {
  // A format has no use while the values are not shown, even if the names are.
  enable(kFormat, isChecked(kValues));
}

}  // namespace vr::chartDialogs
