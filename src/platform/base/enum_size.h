// How many values an enum has, for tables that have a row for each:
//
//   constexpr Row kRows[] = {  // by Colour
//       ...
//   };
//   static_assert(std::size(kRows) == enumSize<Colour>());
#pragma once
#include <cstddef>
#include <string_view>

namespace vr {

// Compilers write a value without a name as "(vr::Colour)14".
template <auto value>
consteval bool isNamedValue() {
  const std::string_view text = __PRETTY_FUNCTION__;
  const char behind = text[text.rfind(')') + 1];
  return behind != '-' && (behind < '0' || behind > '9');
}

// Counts from 0 to the first number without a name. The enum's type must be fixed, as by `enum class`.
template <class E, size_t n = 0>
consteval size_t enumSize() {
  if constexpr (isNamedValue<E(n)>())
    return enumSize<E, n + 1>();
  else
    return n;
}

}  // namespace vr
