// Where an object of a grid stands, as its conditional formulas see it.
#pragma once
#include "engine/value_grids/value_grid.h"
#include "report/fields/formula_context.h"

namespace vr {

struct ExportGridPlace {
  PerAxis<const DSGridNode*> nodes;  // a heading has one
  Ref<DSDataValue> value;            // null for the title of a total

  // The context points into the list.
  ErrorCode Describe(FormulaContext& context, GroupValueList& groups) const {
    for (const DSGridNode* node : {nodes.rows, nodes.columns})
      if (auto e = node ? DSValueGrid::AddGroupValues(*node, groups) : ErrorCode{}) return e;
    context.grid = &groups.values;
    context.currentFieldValue = value.get();
    return 0;
  }
};

}  // namespace vr
