// The options of a report, and those of its user.
#include "designer/database/options/defaults_page.h"
#include "designer/database/options/options_page.h"
#include "designer/host/report_design.h"
#include "designer/options/editor_page.h"
#include "designer/options/fields_page.h"
#include "designer/options/fonts_page.h"
#include "designer/options/layout_page.h"
#include "designer/options/new_report_page.h"
#include "designer/options/report_options.h"
#include "designer/options/reporting_page.h"
#include "framework/options/options_store.h"
#include "report/definition/report_definition.h"
#include "report/sources/reading_options.h"

namespace vr {

Status ReportDesign::changeReportOptions(Ready, HostWindow parent) {
  const std::string readBefore = DescribeReadingOptions(object());
  const std::optional<ChangedReportOptions> changed = RunReportOptionsDialog(parent, report());
  if (!changed) return {};
  object().SetModified(true);
  if (changed->discardData) OnReadingOptionsChanged(object(), readBefore);
  QMErrorInfoPtr failure;
  if (changed->verifyDatabase) {  // It discards nothing where no column gets another type.
    failure = QMMakeCurrentError(verify(parent, {.silently = true}));
    if (!failure) object().UpdateAllViews(nullptr, ChangeDatabaseOptions);
  }
  object().UpdateAllViews(nullptr, ChangeReportProperties);
  return unlessCancelled(QMSetCurrentError(failure));
}

// These options are the user's, and no report stores them. All the same, hosts expect that OK marks the
// report as modified.
Status ReportDesign::fileOptions(Ready, HostWindow parent) {
  VLayoutOptionsPage layout;
  VNewReportOptionsPage newReport;
  VDatabaseOptionsPage database;
  VFileOptEditorPage editors;
  VDataSourceDefaultsPage dataSources;
  VReportingOptionsPage reporting;
  VFieldsOptionsPage fields;
  VFontsOptionsPage fonts;
  if (ChangeOptions(parent,
                    {&layout, &newReport, &database, &editors, &dataSources, &reporting, &fields, &fonts}))
    object().SetModified(true);
  return {};
}

Status ReportDesign::getDesignerStartOptions(VARIANT_BOOL& addViewer, VARIANT_BOOL& setViewerStartPage,
                                             VARIANT_BOOL& promptToAddViewer) const {
  // A host that asks can add viewers to its project. So the page "Layout" offers these options from now on.
  VLayoutOptionsPage::hostAddsViewers = true;
  const NewReportOptions& options = GetNewReportOptions();
  addViewer = options.AddViewer;
  setViewerStartPage = options.SetViewerStartupPage;
  promptToAddViewer = options.PromptToAddViewer;
  return {};
}

Status ReportDesign::setDesignerStartOptions(bool promptToAddViewer) {
  GetNewReportOptions().PromptToAddViewer = promptToAddViewer;
  return {};
}

}  // namespace vr
