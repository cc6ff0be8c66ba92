/*
 * Runs scripted input through the axes page of the chart expert and compares the chart style
 * settings that come out with expected ones. Each test builds an EditedChart of some type, puts a
 * script for the flat or the solid axes panel into a script for the page, and passes that to
 * edit(). The result is empty when the expert changed nothing, and the tests rely on this: one
 * requires a result, one falls back to the chart's own settings, and one requires that there is
 * none.
 */
#include "designer/experts/chart/edited_chart.h"
#include "dialogs/chart-expert.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

namespace vr::axes_page_test {
namespace {

using namespace chart_expert;
using Style = ChartStyleSettings;

// Of the types used here, the risers get the solid panel. Bars get the flat one, even with a
// subtype that is not listed.
constexpr ChartTypes kRisers{ChartType::Riser, ChartSubtype::Risers},
    kOddBars{ChartType::Bar, ChartSubtype::Unlisted};
// The same control can belong to different axes. The third lines and the "other" divisions mean
// kSecond on the flat panel but kData on the solid one, whose second lines belong to kSeries.
constexpr StyleAxis kData = StyleAxis::Data, kSecond = StyleAxis::SecondData, kSeries = StyleAxis::Series;

DialogScript flat() {
  return DialogScript(flatAxesPanel::kTemplate);
}
DialogScript solid() {
  return DialogScript(solidAxesPanel::kTemplate);
}

// The scripts for the solid panel use the flat panel's ids too, so both templates must give these
// controls the same numbers.
TEST_CASE("Each axis has its grid lines, its range and its divisions") {
  using enum flatAxesPanel::Id;
  const struct {
    ChartTypes types;
    DialogScript panel;
    std::function<void(Style&)> change;
  } cases[] = {
      {kBars, flat().check(kMajorGroupLines).check(kMinorGroupLines),
       [](Style& s) {
         s.groupGridlines = vrMajorAndMinorGridlines;
       }},
      {kBars, flat().check(kMajorSecondLines, false).check(kMinorSecondLines),
       [](Style& s) {
         // The data axis starts with major lines, so unchecking these and checking the minor ones
         // leaves minor lines alone. In the risers' case below, checking just the minor lines of
         // that axis gives both.
         s.axis(kData).gridlines = vrMinorGridlines;
       }},
      {kBars, flat().check(kAutoScale),
       [](Style& s) {
         s.axis(kData).autoScale = true;
       }},
      {kBars, flat().check(kAutoRange, false).setText(kMaximum, "80.5").setText(kMinimum, "-10"),
       [](Style& s) {
         s.axis(kData).autoRange = false;
         s.axis(kData).minimum = -10;
         s.axis(kData).maximum = 80.5;
       }},
      {kBars, flat().check(kAutoRange, false).select(kFormat, "1.00%"),
       [](Style& s) {
         s.axis(kData).autoRange = false;
         s.axis(kData).format = vrPercentTwoDecimal;
       }},
      {kBars, flat().press(kManual).keys("250"),
       [](Style& s) {
         s.axis(kData).divisionMethod = vrManualDivision;
         // The typed 250 ends as 100 divisions, so input is limited. A stored 250 that nobody
         // touches is kept, as the last test shows.
         s.axis(kData).divisions = 100;
       }},
      {kOddBars, flat().check(kMajorThirdLines).check(kOtherManual).setText(kOtherDivisions, "4"),
       [](Style& s) {
         s.axis(kSecond).gridlines = vrMajorGridlines;
         s.axis(kSecond).divisionMethod = vrManualDivision;
         s.axis(kSecond).divisions = 4;
       }},
      {kRisers,
       solid()
           .check(kMinorSecondLines)
           .check(kMinorThirdLines)
           .check(kOtherManual)
           .setText(kOtherDivisions, "4"),
       [](Style& s) {
         s.axis(kSeries).gridlines = vrMinorGridlines;
         s.axis(kData).gridlines = vrMajorAndMinorGridlines;
         s.axis(kData).divisionMethod = vrManualDivision;
         s.axis(kData).divisions = 4;
       }},
  };
  for (const auto& one : cases) {
    EditedChart edited(one.types);
    // Copied before the edit, so that it holds the initial settings and then just the one change
    // of the case.
    Style expected = edited.chart->GetChartStyle()->settings;
    const auto changed =
        edited.edit(DialogScript(chartExpertAxesPage::kTemplate).step("panel", onPage(one.panel)));
    REQUIRE(changed);
    one.change(expected);
    // Titles are left out of the comparison by taking them from the result. Every other setting
    // must match, so a control that also altered another axis would fail here.
    expected.titles = changed->titles;
    CHECK(*changed == expected);
  }
}

// The limit entered last wins and pulls the other one along. From 0.005 to 10, a minimum of 50
// raises the maximum to 50, and a maximum of -3 lowers the minimum to -3. If the maximum becomes
// 200 first, a minimum of 50 fits and nothing else moves. An emptied field leaves the old 0.005.
TEST_CASE("The minimum is never above the maximum") {
  using enum flatAxesPanel::Id;
  const struct {
    DialogScript panel;
    double minimum, maximum;
  } cases[] = {
      {flat().setText(kMinimum, "50"), 50, 50},
      {flat().setText(kMaximum, "-3"), -3, -3},
      {flat().setText(kMaximum, "200").setText(kMinimum, "50"), 50, 200},
      {flat().setText(kMinimum, ""), 0.005, 10},
  };
  for (const auto& one : cases) {
    EditedChart edited(kBars, [](Style& s) {
      s.axis(kData).autoRange = false;
      s.axis(kData).minimum = 0.005;
      s.axis(kData).maximum = 10;
    });
    const auto changed =
        edited.edit(DialogScript(chartExpertAxesPage::kTemplate).step("panel", onPage(one.panel)));
    // An edit without effect returns nothing, and then the chart's own settings are the ones to
    // check.
    const Style& after = changed ? *changed : edited.chart->GetChartStyle()->settings;
    CHECK(after.axis(kData).minimum == one.minimum);
    CHECK(after.axis(kData).maximum == one.maximum);
  }
}

// The stored values break what the page would accept from input: the minimum 0.005 is above the
// maximum 0.001, there are 250 divisions, and the format is a custom one. Showing the panel must
// not round, swap or limit them, so the edit has to report no change at all.
TEST_CASE("What the panels show less exactly stays as it is") {
  for (const ChartTypes types : {kBars, kOddBars, kRisers}) {
    EditedChart edited(types, [](Style& s) {
      for (ChartValueAxis& axis : s.axes) {
        axis = {.minimum = 0.005,
                .maximum = 0.001,
                .format = vrCustomNumberFormat,
                .autoRange = false,
                .divisionMethod = vrManualDivision,
                .divisions = 250};
      }
    });
    const DialogScript panel(types == kRisers ? solidAxesPanel::kTemplate : flatAxesPanel::kTemplate);
    CHECK_FALSE(
        edited.edit(DialogScript(chartExpertAxesPage::kTemplate)
                        .step("panel", onPage(panel))
                        .step("look", looksRight("chart-axes-" + std::to_string(int(types.subtype))))));
  }
}

}  // namespace
}  // namespace vr::axes_page_test
