// The "Record Sort Order" dialog.
#pragma once
#include "framework/base/array.h"

namespace vr {

class CWnd;
class RDReportDefinition;
class RDSortField;

// Has the user edit the keys, which are a copy of the report's. False: they are as they were.
bool RunSortOrderDialog(CWnd* parent, RDReportDefinition&, QMOwnerArray<RDSortField>& keys);

}  // namespace vr
