/*
 * Works out the name and the value type by which formulas know a group, and renames groups
 * together. SetAliases compares the names that groups have now with those they would have under
 * the wanted aliases, both through nameInFormulas.
 */
#include "engine/grids/group_names.h"

#include "engine/grids/object/grid_object.h"
#include "framework/base/text.h"
#include "report/fields/field_definition.h"

namespace vr {

static std::string nameInFormulas(const RDGridGroup& group, const std::string& alias) {
  if (!alias.empty()) return alias;
  const RDFieldDefinition* field = group.GetCondition().GetConditionField();
  if (!field) return {};
  const RDGridObjectDefinition* grid = group.GetDefinition();
  return grid && grid->GetGridObject().IsOlapGridObject() ? field->GetName() : field->GetFormulaName();
}

std::string GetNameInFormulas(const RDGridGroup& group) {
  return nameInFormulas(group, group.GetAlias());
}

std::optional<FieldType> GetTypeInFormulas(const RDGridGroup& group) {
  if (group.IsSpecifiedOrder()) return FieldType::String;
  const RDFieldDefinition* field = group.GetCondition().GetConditionField();
  return field ? std::optional(field->GetValueType()) : std::nullopt;
}

// A group that still has a name which another gets waits under a name of its own.
void SetAliases(const RDGridObjectDefinition& definition,
                const std::vector<std::pair<RDGridGroup*, std::string>>& wanted) {
  for (const auto& [group, alias] : wanted) {
    const std::string name = nameInFormulas(*group, alias);
    // Another wanted group that has this name now, and is to give it up, moves aside first. To
    // swap X and Y between A and B, B becomes "Y_" if that is free, A becomes Y, and B's own turn
    // makes it X.
    for (const auto& [other, itsAlias] : wanted) {
      // QMStrCmpI answers 0 for equal names.
      if (other == group || name.empty() || QMStrCmpI(GetNameInFormulas(*other), name) ||
          !QMStrCmpI(nameInFormulas(*other, itsAlias), name))
        continue;
      std::string unused = name;
      while (definition.FindGroupValueType(unused)) unused += '_';
      other->SetAlias(unused);
    }
    group->SetAlias(alias);
  }
}

}  // namespace vr
