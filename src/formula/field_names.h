// The names that stand between the braces of a field's reference: {Orders.Amount}, {@Total}.
#pragma once
#include <string_view>

#include "values/field_type.h"

namespace vr {

constexpr bool endsFieldReference(char c) {
  return c == '}' || c == '\r' || c == '\n';
}

inline constexpr size_t kMostReferenceCharacters = kFLMaxTextLength;  // between the braces
// Of a formula, parameter, running total or SQL expression: one of the characters is its prefix.
inline constexpr size_t kLongestFieldName = kMostReferenceCharacters - 1;

// What begins with one of these is no column of a table, but a formula, a parameter, a running total, an SQL
// expression or a variable of a cube's server.
inline constexpr std::string_view kFieldPrefixes = "@?#%&";

}  // namespace vr
