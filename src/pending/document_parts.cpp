// What a report's document asks of the object model.
#include "report/needs/automation.h"

namespace vr {

// Clients cannot reach a report's members yet, so there is nothing to keep in step.
void updateReportMembers(RDReportDocument&, int32_t, QMChangeData&) {}

}  // namespace vr
