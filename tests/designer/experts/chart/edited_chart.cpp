/*
 * Sets up a report with one chart and runs the Chart Expert on it by script, returning the
 * settings that result. Helpers let a step reach the open sheet from one of its pages.
 */
#include "designer/experts/chart/edited_chart.h"

#include "dialogs/chart-expert.h"
#include "support/test_pch.h"

namespace vr::chart_expert {

EditedChart::EditedChart(ChartTypes types, const std::function<void(ChartStyleSettings&)>& change) {
  showTotal(1);
  Ref<RDChartStyle> look = style(types);
  // Changes come before ApplyToGraph(), so that the graph is built from the changed settings.
  if (change) change(look->settings);
  look->ApplyToGraph();
  chart = &addChart(section(AreaKind::Report), look);
}

std::optional<ChartStyleSettings> EditedChart::edit(const DialogScript& page,
                                                    const std::vector<DialogScript>& others) {
  DialogScript(kExpert).step("page", onPage(page)).press(IDOK).queue();
  // Queued after the expert's own script, in the order in which the dialogs are expected.
  for (DialogScript other : others) other.queue();
  ChartStyleSettings::DataNeeds needed;
  // The question about unsuitable data gets an answer only when the check predicts it.
  if (!chart->GetChartStyle()->settings.CheckDataFit(1, 1, needed))
    DialogScript(chartDataTypeDialog::kTemplate).check(chartDataTypeDialog::kContinue).press(IDOK).queue();
  const auto made = InsertChartWithExpert(nullptr, definition(), chart);
  CHECK(DialogScript::failures() == "");
  return made ? std::optional(made->style->settings) : std::nullopt;
}

ChartStyleSettings& settingsShownBy(const CWnd& page) {
  CWnd* around = page.GetParent();
  while (around && !dynamic_cast<VChartExpertSheet*>(around)) around = around->GetParent();
  // The cast throws if no expert surrounds the page.
  return dynamic_cast<VChartExpertSheet&>(*around).settings();
}

std::string pagesOf(const CPropertySheet& sheet) {
  std::string pages;
  for (int i = 0; i < sheet.GetPageCount(); ++i) pages += (i ? " " : "") + sheet.GetPage(i)->GetCaption();
  return pages;
}

}  // namespace vr::chart_expert
