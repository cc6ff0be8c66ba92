// Names of tables that formulas can write: {Orders.Amount} names a column of the table "Orders".
#pragma once
#include <algorithm>
#include <string>

#include "formula/field_names.h"

namespace vr {

inline bool DBCanNameTable(std::string_view name) {
  return !name.empty() && kFieldPrefixes.find(name.front()) == kFieldPrefixes.npos &&
         std::ranges::none_of(name, endsFieldReference);
}

// The name with "_" for each character that such a name cannot have: a server's "#temporary" becomes
// "_temporary".
inline std::string DBNameForTable(std::string name) {
  std::ranges::replace_if(name, endsFieldReference, '_');
  if (!name.empty() && !DBCanNameTable(name)) name.front() = '_';
  return name;
}

}  // namespace vr
