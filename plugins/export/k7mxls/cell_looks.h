// How a report's objects look as cells, for the current record.
#pragma once
#include "plugins/export/k7mxls/workbook.h"

namespace vr {

// Whether formulas or a client change the look from record to record.
bool hasChangingLook(const ExportReportObjectInfo&);
// The look of an object, as the callbacks tell it.
CellLook lookOf(const ExportJobInfo&, const ExportReportInfo&, const ExportReportObjectInfo&);

}  // namespace vr
