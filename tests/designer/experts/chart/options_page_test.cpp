/*
 * Runs scripts on the options page of the Chart Expert and compares the chart settings that come
 * out with expected ones. A test builds an EditedChart of some type, often with settings changed
 * beforehand, and hands it a page script. An empty result means that the expert found nothing to
 * change. The last test drives the expert directly, because it inspects the controls and then
 * cancels.
 */
#include "designer/experts/chart/edited_chart.h"
#include "dialogs/chart-expert.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

namespace vr::options_page_test {
namespace {

using namespace chart_expert;
using Style = ChartStyleSettings;

// clang-format off
// clang-format on
constexpr ChartTypes kPie{ChartType::Pie, ChartSubtype::Pie}, kPies{ChartType::Pie, ChartSubtype::Pies},
    kRisers{ChartType::Riser, ChartSubtype::Risers}, kLines{ChartType::Line, ChartSubtype::MarkedLines},
    kBubbles{ChartType::Bubble, ChartSubtype::Bubbles}, kSurface{ChartType::Surface, ChartSubtype::Surface};

DialogScript page() {
  return DialogScript(chartExpertOptionsPage::kTemplate);
}

TEST_CASE("Each choice on the page is in the chart's style") {
  using enum chartExpertOptionsPage::Id;
  // Each case pairs the user's choices with the same change made directly on a style, so a row
  // needs both halves to agree.
  const struct {
    ChartTypes types;
    DialogScript page;
    std::function<void(Style&)> change;
  } cases[] = {
      {kBars, page().check(kBlackAndWhite),
       [](Style& s) {
         s.colorMode = vrBlackAndWhiteGraph;
       }},
      {kBars, page().check(kShowLabel),
       [](Style& s) {
         s.dataPoint = vrShowLabel;
       }},
      {kBars, page().check(kShowValue).select(kValueFormat, "$1K"),
       [](Style& s) {
         s.dataPoint = vrShowValue;
         s.dataValueFormat = vrCurrencyThousands;
       }},
      {kBars, page().check(kTransparent),
       [](Style& s) {
         s.styleValue = 1;
       }},
      {kBars, page().select(kBarSize, "Small"),
       [](Style& s) {
         s.SetBarSize(vrSmallBarSize);
       }},
      {kLines, page().select(kMarkerSize, "Large").select(kMarkerShape, "Triangle"),
       [](Style& s) {
         s.SetMarkerSize(vrLargeMarkers);
         s.markerShape = vrTriangleShape;
       }},
      {kBars, page().select(kPlacement, "Bottom"),
       [](Style& s) {
         s.legendPosition = ChartLegendPosition::Bottom;
       }},
      {kBars, page().check(kShowLegend, false),
       [](Style& s) {
         s.showLegend = false;
       }},
      {kPie, page().select(kPieSizeOrAngle, "Minimum").select(kLayout, "Both"),
       [](Style& s) {
         s.pieSize = vrMinimumPieSize;
         s.pieLegendLayout = vrPercentAndAmountLayout;
       }},
      {kPie, page().check(kDetachSlice),
       [](Style& s) {
         // Detaching a slice without saying which one takes the smallest; the next case chooses
         // the largest explicitly.
         s.detachedSlice = vrSmallestSlice;
       }},
      {kPie, page().check(kDetachSlice).check(kLargestSlice),
       [](Style& s) {
         s.detachedSlice = vrLargestSlice;
       }},
      {kPie,  // The page remembers which slice it was.
       page().check(kDetachSlice).check(kLargestSlice).check(kDetachSlice, false).check(kDetachSlice),
       [](Style& s) {
         // Unchecking and checking again must bring back the largest slice, not the smallest that
         // a first check gives.
         s.detachedSlice = vrLargestSlice;
       }},
      {kRisers, page().select(kPieSizeOrAngle, "Bird's Eye"),
       [](Style& s) {
         s.viewingAngle = vrBirdsEyeAngle;
       }},
  };
  for (const auto& one : cases) {
    EditedChart edited(one.types);
    // A copy made before the edit. With just the case's own change applied to it, the comparison
    // also catches settings that the page altered unasked.
    Style expected = edited.chart->GetChartStyle()->settings;
    const auto changed = edited.edit(one.page);
    REQUIRE(changed);
    one.change(expected);
    // Titles are taken over from the result, which leaves them out of the comparison.
    expected.titles = changed->titles;
    CHECK(*changed == expected);
  }
}

TEST_CASE("What the page cannot show survives, and is offered as long as it is chosen") {
  for (const ChartTypes types : {kBars, kPie, kRisers}) {
    // Gives the chart settings that have no entry of their own on the page, such as a pie size of
    // 40 or a marker shape of 9.
    EditedChart edited(types, [](Style& s) {
      s.viewingAngle = VRViewingAngle(0);
      s.pieSize = VRPieSize(40);
      s.barPercentage = 50;
      s.markerWidth = 800;
      s.markerShape = VRMarkerShape(9);
      s.dataValueFormat = vrCustomNumberFormat;
      s.legendPosition = ChartLegendPosition::Custom;
    });
    // Confirming the untouched page must yield no change, so these values may not be replaced by
    // the nearest entry on offer.
    CHECK_FALSE(edited.edit(page()));
    // The legend's list is tried with bars only; for the other types the check above is enough.
    if (types != kBars) continue;
    auto rows = [](uint16_t control, int count) {
      return [=](CDialog& dialog) {
        return dynamic_cast<CComboBox&>(*dialog.GetDlgItem(control)).GetCount() == count;
      };
    };
    // The custom position is a fourth row while it is the current one. Once "Left" is chosen it
    // disappears, leaving three.
    const auto changed = edited.edit(page()
                                         .expect(rows(chartExpertOptionsPage::kPlacement, 4))
                                         .select(chartExpertOptionsPage::kPlacement, "Left")
                                         .expect(rows(chartExpertOptionsPage::kPlacement, 3)));
    REQUIRE(changed);
    CHECK(changed->legendPosition == ChartLegendPosition::Left);
    // A change to one setting must not disturb another that the page cannot show.
    CHECK(changed->markerShape == VRMarkerShape(9));
  }
}

TEST_CASE("A text that charts of the type cannot show is none once the page was seen") {
  // Risers offer no label, so merely confirming the page turns vrShowLabel into vrNoDataPoint. The
  // expert therefore returns changed settings although the user chose nothing.
  EditedChart edited(kRisers, [](Style& s) { s.dataPoint = vrShowLabel; });
  const auto changed = edited.edit(page());
  REQUIRE(changed);
  CHECK(changed->dataPoint == vrNoDataPoint);
}

TEST_CASE("The page offers what charts of the type can show") {
  using enum chartExpertOptionsPage::Id;
  // A letter for each control that can be used.
  constexpr std::pair<uint16_t, char> kControls[] = {
      {kShowLabel, 'L'},   {kShowValue, 'V'}, {kPieSizeOrAngle, 'S'}, {kBarSize, 'B'},
      {kDetachSlice, 'D'}, {kLayout, 'P'},    {kShowLegend, 'K'}};
  const struct {
    ChartTypes types;
    // Letters stand in the order of kControls, because the step below collects them in that order:
    // a pie gives "LVSDPK", not the same letters sorted.
    const char* offered;
  } cases[] = {{kBars, "LVBK"}, {kLines, "LVK"}, {kPie, "LVSDPK"}, {kPies, "LVSK"},
               {kRisers, "VS"}, {kSurface, "S"}, {kBubbles, "VK"}};
  for (const auto& one : cases) {
    EditedChart edited(one.types, [](Style& s) { s.dataPoint = vrShowLabel; });
    DialogScript(kExpert)
        .step(
            "page",
            onPage(page()
                       .step("controls",
                             [&](CDialog& dialog) {
                               std::string offered;
                               for (const auto& [control, letter] : kControls) {
                                 const CWnd& window = *dialog.GetDlgItem(control);
                                 // A control counts as offered only if it is both visible and
                                 // enabled, so hiding and disabling are equally accepted for what
                                 // a type cannot show.
                                 if (window.IsWindowVisible() && window.IsWindowEnabled()) offered += letter;
                               }
                               CHECK(offered == one.offered);
                               const bool isNone = dialog.GetDlgItem(kNoText)->SendMessage(BM_GETCHECK);
                               // The chart starts with labels on. "No text" must therefore be
                               // checked exactly where labels are not offered: for risers with
                               // "VS", but not for lines with "LVK".
                               CHECK(isNone == (offered.find('L') == offered.npos));
                               return true;
                             })
                       .step("look", looksRight("chart-options-" + std::to_string(int(one.types.subtype))))))
        .press(IDCANCEL)
        .queue();
    // The sheet was cancelled, so nothing may come back; checks inside the step have already run
    // by then.
    CHECK_FALSE(InsertChartWithExpert(nullptr, edited.definition(), edited.chart));
    CHECK(DialogScript::failures() == "");
  }
}

}  // namespace
}  // namespace vr::options_page_test
