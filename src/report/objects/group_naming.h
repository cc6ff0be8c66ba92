// Who names the groups of a report or grid.
#pragma once

namespace vr {

class RDFormulaFieldDefinition;
class RDGroupOptions;

// The formula by which the groups are called, or null: options may keep one that is not in force.
RDFormulaFieldDefinition* NamingFormulaOf(const RDGroupOptions&);

}  // namespace vr
