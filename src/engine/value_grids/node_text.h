// What a row or column of the values says, where that is a text: the name of a cube's member, for example.
#pragma once
#include <string>

#include "engine/value_grids/value_grid.h"
#include "report/fields/field_definition.h"
#include "values/data_value.h"

namespace vr {

// Empty for null, and for values that are no texts.
inline std::string TextOfNode(const DSGridNode& node) {
  const void* bytes = nullptr;
  const DSDataValue* value = node.values[0].get();
  const RDFieldDefinition* field = value ? value->GetField() : nullptr;
  if (!field || !IsStringOrMemoType(field->GetValueType()) || value->GetValuePtr(bytes) || !bytes) return {};
  return std::string(valueText(bytes));
}

}  // namespace vr
