// Who names the groups of a report or grid.
#pragma once

namespace vr {

class RDFieldDefinition;
class RDFormulaFieldDefinition;
class RDGroupOptions;

// The formula by which the groups are called, or null: options may keep one that is not in force.
RDFormulaFieldDefinition* NamingFormulaOf(const RDGroupOptions&);

// Whether numbers stand in the field's objects, and so at the right by default. What a formula calls a
// report's group is a text, also if the group is formed on a number.
bool ShowsNumbers(const RDFieldDefinition&);

}  // namespace vr
