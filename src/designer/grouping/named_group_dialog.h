// The "Define Named Group" dialog.
#pragma once
#include "report/objects/group_options.h"

namespace vr {

class CWnd;

// Edits the name and the condition of a named group of `grouped`, the field by which the report is grouped.
// False, with the group as it was: the user cancelled, or was told that the condition cannot be shown.
bool RunDefineNamedGroup(CWnd* parent, RDReportDefinition&, RDFieldDefinition& grouped, RDValueRange&);

}  // namespace vr
