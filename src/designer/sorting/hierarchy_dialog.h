// The "Hierarchical Options" dialog, in which each group of a report can be arranged as a tree.
#pragma once
#include "framework/base/error.h"

namespace vr {

class CWnd;
class RDReportDocument;

// Has the user edit the hierarchies of all groups, and changes the report in one step that can be undone.
// Answers why that failed; a cancelled dialog changes nothing, and is no failure.
[[nodiscard]] ErrorCode ChangeReportHierarchicalOptions(CWnd* parent, RDReportDocument&);

}  // namespace vr
