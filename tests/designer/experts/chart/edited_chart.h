// A chart in a report, which a user changes with the Chart Expert.
#pragma once
#include <optional>
#include <vector>

#include "designer/experts/chart/chart_sheet.h"
#include "designer/experts/chart/expert_ids.h"
#include "platform/window/script_steps.h"
#include "support/charted_report.h"

namespace vr::chart_expert {

struct EditedChart : ChartedReport {
  explicit EditedChart(ChartTypes types = kBars, const std::function<void(ChartStyleSettings&)>& change = {});

  // The user works on one page, and presses OK. Data that the type cannot show are no hindrance to him.
  // Others that open meanwhile have their scripts. Nothing: the chart stays as it is.
  std::optional<ChartStyleSettings> edit(const DialogScript& page,
                                         const std::vector<DialogScript>& others = {});

  RDChartObject* chart;
};

// The settings of the sheet around a page, while it is open.
ChartStyleSettings& settingsShownBy(const CWnd& page);
std::string pagesOf(const CPropertySheet&);  // "Type Data Text"

}  // namespace vr::chart_expert
