// The Chart Expert as a page of another expert.
#pragma once
#include "designer/experts/report_expert_info.h"
#include "designer/experts/wizard_page_dialog.h"

namespace vr {

// The page edits settings.chart. A new chart is wanted once the user has seen its data. `sourceOf` says what
// there is to choose from; what it answers must live as long as the page.
VWizardPageDialog* makeExpertChartPage(CWnd* expert, ReportExpertInfo&,
                                       ChartSource (*sourceOf)(const ReportExpertInfo&));

}  // namespace vr
