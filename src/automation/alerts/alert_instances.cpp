#include "automation/alerts/alert_instances.h"

#include "output/print/print_export_job.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"

namespace vr {
namespace {

// Whether the records of the report or of its subreports raised it, when `running` was run.
bool wasRaisedBy(RDReportDocument& running, const RDReportAlert& alert) {
  PrintExportJob* job = nullptr;
  DSReportParameters* parameters = nullptr;
  QMThrowError(running.GetPrintExportJob(job));
  QMThrowError(job->GetCurrentParameters(parameters));
  const DSDataSourceParameters* own = parameters->Find(running);
  const DSDataSourceManager* sources = running.GetDataSourceManager();
  const DSDataSourceBase* source = own && sources ? sources->FindDataSource(*own) : nullptr;
  return source && source->IsAlertTriggered(alert, /*withChildren=*/true);
}

}  // namespace

// Asks only the report: the alert may be gone, and then has no instances.
HRESULT CMReportAlertInstances::admits(Need need) const {
  return reportAdmits(document(), need);
}

RDReportAlert* CMReportAlertInstances::alert() const {
  return static_cast<QMProxy*>(GetParent())->engine<RDReportAlert>();
}

int32_t CMReportAlertInstances::Count() const {
  const RDReportAlert* watched = alert();
  RDReportDocument& report = *document();
  if (!watched) return 0;
  // A client may also run a subreport by itself.
  return wasRaisedBy(report.GetMainReport(), *watched) ||
         (report.IsSubreport() && wasRaisedBy(report, *watched));
}

Result<Kept<CMReportAlertInstance>> CMReportAlertInstances::Item(int32_t index) const {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  return makeKept<CMReportAlertInstance>(*alert());
}

Result<CCmdTarget*> CMReportAlertInstances::Parent() const {
  if (!alert()) return E_POINTER;
  return GetParent();
}

}  // namespace vr
