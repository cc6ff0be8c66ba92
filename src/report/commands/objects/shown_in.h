// Where an object can stand.
#pragma once
#include "report/bands/section.h"
#include "report/objects/report_object.h"

namespace vr {

// Whether pages would show the object there: a cross-tab has the totals of the report, or of a group.
inline bool isShownIn(const RDSection& section, const RDReportObject& object) {
  return !object.IsCrossTabObject() || section.CanInsertSummaryField();
}

}  // namespace vr
