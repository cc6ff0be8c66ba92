// The pages of the report expert. Each edits the settings, and lives only while its tab is shown:
//
//   OnInitDialog             shows what the settings hold
//   SendWizardCommand(...)   after every change: whether the expert can finish by now (IsComplete)
//   OnMayLeave               false: the user is told what is wrong, and the page stays
//   DoDataExchange           saves what it has not written yet
//
// The report is there by then. expert_messages.h has the messages; after EXPERT_MSG_GO_TO_TAB the page is
// gone.
#pragma once
#include "designer/experts/report_expert_info.h"
#include "designer/experts/wizard_page_dialog.h"

namespace vr {

// Each of these functions makes a page with `new`. Null: the page cannot be made, and the error is set.
VWizardPageDialog* makeExpertLinksPage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertFieldsPage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertGroupPage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertTotalPage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertDrillPage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertLabelPage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertStylePage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertFormLetterPage(CWnd* expert, ReportExpertInfo&);
VWizardPageDialog* makeExpertFormPage(CWnd* expert, ReportExpertInfo&);

}  // namespace vr
