// What each page of the dialog does to the chart.
#include "platform/window/script.h"
#include "platform/window/script_steps.h"
#include "sample_chart.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr uint16_t kDialog = 50560, kTypePage = 50561, kDataPage = 50562;

namespace attribute = chartAttribute;

DialogScript dialog(DialogScript page, const std::string& look) {
  return std::move(
      DialogScript(kDialog).step("page", onPage(std::move(page))).step("look", looksRight(look)).press(IDOK));
}

}  // namespace

TEST_CASE("the type of a chart is chosen by its kind and variant") {
  SampleChart chart;
  dialog(DialogScript(kTypePage).select(1000, "Line").select(1001, "Stacked, with markers").check(1002),
         "chart-type")
      .queue();
  CHECK(chartBridge::PromptChartTypesDialog(0, 0, &chart.graph, kAllChartTypes, nullptr, 0) ==
        kChartDialogAccepted);
  CHECK(DialogScript::failures() == "");
  CHECK(chart.look().type() == ChartTypeCode{ChartKind::Line, int16_t(LineChart::Stacked)});
  CHECK(chart.look().get(attribute::IsVertical) == 0);
}

TEST_CASE("series and groups change places, and get axes and colours") {
  SampleChart chart;
  dialog(
      DialogScript(kDataPage).check(1000).check(1001).select(1003, "Groups").select(1004, "In its own half"),
      "chart-data")
      .queue();
  CHECK(chartBridge::PromptDataAnalyzerDialog(0, 0, &chart.graph, 0, nullptr, 0) == kChartDialogAccepted);
  CHECK(DialogScript::failures() == "");
  CHECK(chart.look().get(attribute::SwapSeriesAndGroups) == 1);
  CHECK(chart.look().get(attribute::ReverseSeries) == 1);
  CHECK(chart.look().get(attribute::ReverseGroups) == 0);
  CHECK(chart.look().get(attribute::Colouring) == kColourByGroup);
  CHECK(chart.look().type().subtype == int16_t(BarChart::SecondSideBySideApart));
}
