#include "report/commands/fields/experts.h"

#include "report/definition/format_styles.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

ErrorCode StyleExpertCommand::Do() {
  RDReportDefinition& report = GetReportDefinition();
  int32_t style = report.settings.formatStyle;
  bool accepted = false;
  if (auto e = runStyleExpert(parent_, style, accepted)) return e;
  if (!accepted) return QMSetError(error::userCancelled);
  ChangeReportFormatStyle(report, style);
  return 0;
}

ErrorCode ReportExpertCommand::Do() {
  if (auto e = runReportExpert(parent_, GetDocument(), hostData_.get(), cubeGrid_, change_)) return e;
  if (!change_) return 0;
  if (auto e = change_->Check()) return e;
  return change_->Do();
}

}  // namespace vr
