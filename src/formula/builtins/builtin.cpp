/*
 * Finds the row of a built-in function by its id, in a table gathered from the families at the
 * first lookup. The table points into their arrays, which must outlive it.
 */
#include "formula/builtins/builtin.h"

#include <array>

namespace vr {
namespace {

std::array<const FLBuiltin*, kFLFunctionIds> rowsById() {
  // Starts with nulls, so an id without a row is answered with null.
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
