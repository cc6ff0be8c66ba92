/*
 * Names a subreport, renames it and takes its design from its file again. The methods reach the
 * shown report through subreport(), which ends the call with an exception when the object has
 * none. A rename is checked in full before anything is changed, so a refused one leaves the design
 * as it was.
 */
#include "automation/objects/subreport_object_proxy.h"

#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/reimport.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"

namespace vr {

RDReportDocument& RDSubreportObjectProxy::subreport() const {
  RDReportDocument* report = object().GetSubreportDocument();
  if (!report) throw COleException(E_POINTER);
  return *report;
}

std::string RDSubreportObjectProxy::SubreportName() const {
  return subreport().GetReportName();
}

Status RDSubreportObjectProxy::SetSubreportName(Ready, std::string name) {
  RDReportDocument& own = subreport();
  if (name.empty()) return QMSetError(error::invalidSubreportName);
  // GetSubreport gives null past the last one, which ends the loop. The report itself is passed
  // over.
  for (int32_t i = 0; const RDReportDocument* other = document()->GetSubreport(i); ++i)
    if (other != &own && other->GetReportName() == name) return QMSetError(error::invalidSubreportName);
  // Made before SetReportName, while the old name can still be had.
  RenameNotice notice(object(), own.GetReportName());
  if (name == notice.name) return {};
  RecordChange();
  own.SetReportName(std::move(name));
  own.InvalidateData();  // Its formulas may name its title.
  document()->GetReportDefinition()->Changed(ChangeSubreportName, &notice);
  return {};
}

Result<bool> RDSubreportObjectProxy::ReimportSubreport(Ready) {
  const SubreportImportInfo& file = subreport().importInfo;
  if (file.path.empty()) return QMSetError(error::subreportNotReimported);
  if (!NeedsReimport(file, ReimportMode::OnRequest)) return false;
  ReimportResult result;
  // The vr:: is needed: the method of the same name hides the free function here.
  if (auto e = vr::ReimportSubreport(object(), ReimportMode::OnRequest, result)) return e;
  return result.done;
}

}  // namespace vr
