// The numbers by which compiled formulas know the built-in functions. Their table is functions.inc.
#pragma once
#include <algorithm>
#include <cstdint>

namespace vr {

enum class FLFunctionId : uint16_t {
#define NAME(name, number) name = number,
#include "formula/builtins/functions.inc"
  // Each syntax has its own words for a record's neighbours.
  Previous = 4,
  Next = 5,
  // Any function of a library.
  UserFunction = 296,
};

inline constexpr int kFLFunctionIds = 1 + std::max({
#define NAME(name, number) number,
#include "formula/builtins/functions.inc"
                                              int(FLFunctionId::UserFunction)});

}  // namespace vr
