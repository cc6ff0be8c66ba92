// What formulas call the rows and columns of a grid: GridRowColumnValue ("Country").
#pragma once
#include <string>
#include <utility>
#include <vector>

namespace vr {

class RDGridGroup;
class RDGridObjectDefinition;

// The alias. A row or column that has none, such as one that a program has added, is known by its field:
// "Orders.Country", or "Region, Level 1" of a cube.
std::string GetNameInFormulas(const RDGridGroup&);

// Formulas follow, also when groups exchange their aliases.
void SetAliases(const RDGridObjectDefinition&,
                const std::vector<std::pair<RDGridGroup*, std::string>>& wanted);

}  // namespace vr
