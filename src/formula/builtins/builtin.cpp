#include "formula/builtins/builtin.h"

#include <algorithm>
#include <array>
#include <utility>

namespace vr {
namespace {

#define VR_NUMBER(name, number) number,
#define VR_NOTHING(name, function)
constexpr int kNumbers[] = {VR_FORMULA_FUNCTIONS(VR_NUMBER, VR_NOTHING) int(FLFunctionId::Previous),
                            int(FLFunctionId::Next), int(FLFunctionId::UserFunction)};
#undef VR_NUMBER
#undef VR_NOTHING

consteval bool haveDifferentNumbers() {
  std::array<bool, kFLFunctionIds> taken{};
  return std::ranges::none_of(kNumbers,
                              [&](int number) { return std::exchange(taken[size_t(number)], true); });
}
static_assert(haveDifferentNumbers(), "Two functions have the same number.");

std::array<const FLBuiltin*, kFLFunctionIds> rowsById() {
  std::array<const FLBuiltin*, kFLFunctionIds> rows{};
  for (auto family : {FLRecordFunctions, FLMathFunctions, FLFinanceFunctions, FLChoiceFunctions,
                      FLContextFunctions, FLDateFunctions, FLDateConversionFunctions, FLStringFunctions,
                      FLConversionFunctions, FLReplacedFunctions, FLLibraryFunctions})
    for (const FLBuiltin& row : family()) rows[size_t(row.id)] = &row;
  return rows;
}

}  // namespace

const FLBuiltin* FLFindBuiltin(FLFunctionId id) {
  static const auto rows = rowsById();
  return size_t(id) < rows.size() ? rows[size_t(id)] : nullptr;
}

}  // namespace vr
