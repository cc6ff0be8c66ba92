// The names that stand between the braces of a field's reference: {Orders.Amount}, {@Total}.
#pragma once
#include <string_view>

namespace vr {

constexpr bool endsFieldReference(char c) {
  return c == '}' || c == '\r' || c == '\n';
}

// What begins with one of these is no column of a table, but a formula, a parameter, a running total, an SQL
// expression or a variable of a cube's server.
inline constexpr std::string_view kFieldPrefixes = "@?#%&";

}  // namespace vr
