/*
 * Wraps the object in a notice that lasts for the call, and passes it to the object's report.
 */
#include "report/definition/change.h"

#include "report/definition/report_definition.h"
#include "report/objects/report_object.h"

namespace vr {

void TellObjectChanged(RDReportObject& object, ChangeCode code) {
  ReportObjectNotice notice(object);
  object.GetReportDefinition()->Changed(code, &notice);
}

}  // namespace vr
