// The options of a group, as commands keep them.
#pragma once
#include <memory>

#include "report/commands/snapshot.h"
#include "report/objects/group_options.h"

namespace vr {

ErrorCode keepGroupOptions(const RDReportDefinition&, const RDGroupOptions&, Snapshot&);
// The options are attached to no group.
ErrorCode readGroupOptions(RDReportDefinition&, const Snapshot&, std::unique_ptr<RDGroupOptions>&);

}  // namespace vr
