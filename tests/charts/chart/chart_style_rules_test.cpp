/*
 * Checks the rules that ChartStyleSettings keeps without any report or graph: which types fit a
 * number of conditions and values, which type takes the place of one that does not fit, how sizes
 * fall into steps and what each type resets. The cases stand in tables. Apart from the sizes, each
 * row makes its settings anew, so nothing carries over from one case to the next.
 */
#include <doctest/doctest.h>

#include "charts/chart/chart_style_settings.h"

using namespace vr;

namespace {

using enum ChartType;
using Subtype = ChartSubtype;

ChartStyleSettings styleOf(ChartType type, ChartSubtype subtype) {
  ChartStyleSettings style;
  style.types = {type, subtype};
  return style;
}

}  // namespace

TEST_CASE("A type shows only data that it has room for") {
  // The last three columns are what CheckDataFit reports, also for data that fit. Bars with 2
  // conditions have room for a single value, so 3 values do not fit and the needs are 2 and 1;
  // with 1 condition all 3 fit. The last column says that one condition with several values would
  // do too: Pies report it for 1 and 1, but not for 2 and 1, which fit.
  const struct {
    ChartType type;
    Subtype subtype;
    size_t conditions, values;
    bool fits;
    size_t neededConditions, neededValues;
    bool orManyValues;
  } cases[] = {
      {Bar, Subtype::Bars, 1, 3, true, 1, 3, true},
      {Bar, Subtype::Bars, 2, 3, false, 2, 1, true},
      {Radar, Subtype::Radar, 2, 1, true, 2, 1, true},
      {Pie, Subtype::Pie, 1, 1, true, 1, 1, false},
      {Pie, Subtype::DeepPie, 0, 4, true, 0, 4, false},
      {Pie, Subtype::Pie, 2, 1, false, 1, 1, false},
      {Doughnut, Subtype::Doughnut, 1, 2, false, 1, 1, false},
      {Pie, Subtype::Pies, 1, 1, false, 2, 1, true},
      {Pie, Subtype::Pies, 2, 1, true, 2, 1, false},
      {Doughnut, Subtype::Unlisted, 2, 2, false, 2, 1, false},
      {Riser, Subtype::Risers, 1, 1, false, 2, 1, true},
      {Surface, Subtype::Surface, 1, 2, true, 1, 2, false},
      {Scatter, Subtype::Scatter, 1, 2, true, 1, 2, false},
      {Scatter, Subtype::Unlisted, 2, 2, false, 1, 2, false},
      {Bubble, Subtype::Bubbles, 1, 2, false, 1, 3, false},
      {Stock, Subtype::HighLow, 0, 2, true, 0, 2, false},
      {Stock, Subtype::HighLowOpenClose, 1, 2, false, 1, 4, false},
      {Stock, Subtype::Unlisted, 1, 7, true, 1, 7, false},
      {Unlisted, Subtype::Unlisted, 2, 2, true, 0, 0, false},  // Nobody knows what it needs.
  };
  for (const auto& row : cases) {
    CAPTURE(int(row.type));
    CAPTURE(int(row.subtype));
    CAPTURE(row.conditions);
    CAPTURE(row.values);
    // New for each row, so nothing reported for the row before can pass for an answer.
    ChartStyleSettings::DataNeeds needed;
    CHECK(styleOf(row.type, row.subtype).CheckDataFit(row.conditions, row.values, needed) == row.fits);
    CHECK(needed.conditions == row.neededConditions);
    CHECK(needed.values == row.neededValues);
    CHECK(needed.orOneConditionAndManyValues == row.orManyValues);
  }
}

TEST_CASE("A type gives way to one that can show the data") {
  // The last column is how many of the values the chart takes. A pie with 2 conditions and 2
  // values becomes several pies, and the conditions leave room for 1 value. A scatter chart with 1
  // and 3 becomes a bubble chart, but with 0 and 3 it falls back to bars, since bubbles need a
  // condition.
  const struct {
    ChartTypes before;
    size_t conditions, values;
    ChartTypes after;
    size_t shownValues;
  } cases[] = {
      {{Pie, Subtype::Pie}, 2, 2, {Pie, Subtype::Pies}, 1},
      {{Pie, Subtype::DeepPie}, 1, 2, {Pie, Subtype::Pies}, 2},
      {{Pie, Subtype::ProportionalPies}, 1, 1, {Pie, Subtype::Pie}, 1},
      {{Pie, Subtype::Unlisted}, 2, 1, {Pie, Subtype::Unlisted}, 1},
      {{Doughnut, Subtype::Doughnut}, 2, 1, {Doughnut, Subtype::Doughnuts}, 1},
      {{Doughnut, Subtype::ProportionalDoughnuts}, 1, 1, {Doughnut, Subtype::Doughnut}, 1},
      {{Riser, Subtype::Pyramids}, 1, 1, {Bar, Subtype::Bars}, 1},
      {{Surface, Subtype::Surface}, 2, 1, {Surface, Subtype::Surface}, 1},
      {{Scatter, Subtype::Scatter}, 0, 2, {Scatter, Subtype::Scatter}, 2},
      {{Scatter, Subtype::Scatter}, 1, 3, {Bubble, Subtype::Bubbles}, 3},
      {{Scatter, Subtype::Scatter}, 0, 3, {Bar, Subtype::Bars}, 3},
      {{Scatter, Subtype::Scatter}, 1, 4, {Bar, Subtype::Bars}, 4},  // Not a stock chart.
      {{Bubble, Subtype::Bubbles}, 1, 2, {Scatter, Subtype::Scatter}, 2},
      {{Stock, Subtype::HighLow}, 1, 4, {Stock, Subtype::HighLowOpenClose}, 4},
      {{Stock, Subtype::HighLowOpenClose}, 1, 2, {Stock, Subtype::HighLow}, 2},
      {{Stock, Subtype::HighLow}, 1, 3, {Bar, Subtype::Bars}, 3},
      {{Line, Subtype::Lines}, 2, 5, {Line, Subtype::Lines}, 1},
  };
  for (const auto& row : cases) {
    CAPTURE(int(row.before.subtype));
    CAPTURE(row.conditions);
    CAPTURE(row.values);
    ChartStyleSettings style = styleOf(row.before.type, row.before.subtype);
    // A copy, as AdaptTypeToData changes the count in place.
    size_t values = row.values;
    style.AdaptTypeToData(row.conditions, values);
    CHECK(style.types == row.after);
    CHECK(values == row.shownValues);
  }
}

TEST_CASE("Sizes in between count as the next smaller step") {
  // The steps change between the rows: 80 is still average and 81 is large, 98 is still large and
  // 100 is the maximum.
  const struct {
    int32_t percentage;
    VRBarSize bars;
  } bars[] = {{0, vrMinimumBarSize}, {36, vrSmallBarSize}, {80, vrAverageBarSize},
              {81, vrLargeBarSize},  {98, vrLargeBarSize}, {100, vrMaximumBarSize}};
  ChartStyleSettings style;
  for (const auto& row : bars) {
    style.barPercentage = row.percentage;
    CHECK(style.GetBarSize() == row.bars);
  }
  // What the setter writes must fall into the same step when it is read.
  for (VRBarSize size :
       {vrMinimumBarSize, vrSmallBarSize, vrAverageBarSize, vrLargeBarSize, vrMaximumBarSize}) {
    style.SetBarSize(size);
    CHECK(style.GetBarSize() == size);
  }
  // A cast can put other numbers into the enum, so the setter needs an answer for them: 7 gives 51
  // percent.
  style.SetBarSize(VRBarSize(7));
  CHECK(style.barPercentage == 51);

  style.markerWidth = 600;
  CHECK(style.GetMarkerSize() == vrMediumMarkers);
  style.SetMarkerSize(vrLargeMarkers);
  CHECK(style.markerWidth == 1250);
  CHECK(style.GetMarkerSize() == vrLargeMarkers);
}

TEST_CASE("Each type has its own defaults") {
  const struct {
    ChartType type;
    Subtype subtype;
    bool legend;
    VRGridlineType dataGridlines;
    VRGraphDataPoint dataPoint;
  } cases[] = {
      {Bar, Subtype::Bars, true, vrMajorGridlines, vrNoDataPoint},
      {Line, Subtype::MarkedLines, false, vrMajorGridlines, vrNoDataPoint},
      {Line, Subtype::StackedLines, true, vrMajorGridlines, vrNoDataPoint},
      {Line, Subtype::Unlisted, true, vrMajorGridlines, vrNoDataPoint},
      {Pie, Subtype::Pie, true, vrNoGridlines, vrShowLabel},
      {Surface, Subtype::Surface, false, vrMajorGridlines, vrNoDataPoint},
      {Radar, Subtype::Radar, false, vrMajorGridlines, vrNoDataPoint},
      {Unlisted, Subtype::Unlisted, true, vrMinorGridlines, vrShowValue},  // It keeps what it has.
      {ChartType::None, Subtype::Unlisted, false, vrMinorGridlines, vrShowValue},
  };
  for (const auto& row : cases) {
    CAPTURE(int(row.type));
    ChartStyleSettings style = styleOf(row.type, row.subtype);
    ChartValueAxis& data = style.axis(StyleAxis::Data);
    // These are set beforehand so that a row shows what ResetAxisOptions overwrites and what it
    // leaves. Unlisted and None keep the minor gridlines and the shown value, while Bars get major
    // gridlines and no data point.
    data.gridlines = vrMinorGridlines;
    data.autoRange = false;
    style.dataPoint = vrShowValue;
    style.ResetAxisOptions();
    CHECK(style.showLegend == row.legend);
    CHECK(data.gridlines == row.dataGridlines);
    CHECK(style.dataPoint == row.dataPoint);
    // The range was made manual above. It becomes automatic again for all types here but pies,
    // even for Unlisted, whose gridlines stay.
    CHECK(data.autoRange == !style.types.IsPie());
  }
}
