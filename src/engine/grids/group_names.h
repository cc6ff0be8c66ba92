// What formulas call the rows and columns of a grid: GridRowColumnValue ("Country").
#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "values/field_type.h"

namespace vr {

class RDGridGroup;
class RDGridObjectDefinition;

// The alias. A row or column that has none, such as one that a program has added, is known by its field:
// "Orders.Country", or "Region, Level 1" of a cube.
std::string GetNameInFormulas(const RDGridGroup&);
// A group in specified order gives the names of its values. Nothing: it has no field.
std::optional<FieldType> GetTypeInFormulas(const RDGridGroup&);

// Formulas follow, also when groups exchange their aliases.
void SetAliases(const RDGridObjectDefinition&,
                const std::vector<std::pair<RDGridGroup*, std::string>>& wanted);

}  // namespace vr
