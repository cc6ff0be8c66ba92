// What the built-in functions take and compute: a row for each, in the file of its family. Their names and
// numbers stand in functions.inc.
//
//   {.id = Mid, .arguments = "S N [N]", .result = String, .folds = true, .run = mid,
//    .textLength = textLength::mid},
//
// Arguments are words with blanks between; one in brackets may be left out, with all behind it. Each word
// takes these types, and answers the first error for their arrays, the second for anything else:
//
//   N     Number                               arrayNotSubscripted, numberRequired
//   Ni    the same; a whole literal becomes an integer
//   NC    Number, Currency                     arrayNotSubscripted, numberOrCurrencyRequired
//   NCn   the same                             arrayNotSubscripted, numberRequired
//   B     Boolean                              arrayNotSubscripted, booleanRequired
//   S     String                               arrayNotSubscripted, stringRequired
//   D     Date, DateTime                       arrayNotSubscripted, dateRequired
//   DT    the same; a date becomes a date-time
//   T     Time, DateTime                       arrayNotSubscripted, timeRequired
//   X     any scalar                           arrayNotSubscripted, scalarRequired
//   NS    Number, String                       arrayNotSubscripted, stringRequired
//   NCS   Number, Currency, String             arrayNotSubscripted, stringRequired
//   NCBS  Number, Currency, Boolean, String    arrayNotSubscripted, stringRequired
//   N!    Number                               numberRequired for both
//   S!    String                               stringRequired for both
//   D!    Date                                 dateRequired for both
//   SA    StringArray                          stringArrayRequired
//   NCA   NumberArray, CurrencyArray           numericArrayRequired
//   A     any array, also of ranges            arrayRequired
#pragma once
#include <span>

#include "formula/builtins/function_id.h"
#include "formula/parse/node.h"

namespace vr {

class FLCall;
class FLFormulaCompiler;

inline constexpr FLValueType kFLTypeOfFirstArgument = FLValueType::Untyped;

// The field that may take the place of a call (compile/summaries.h). Summaries come last.
enum class FLFieldCall : uint8_t {
  None,
  GroupName,
  SpecialVar,
  Summary,
  SummaryOfTwo,
  RankedSummary,
  Percentage
};

struct FLBuiltin {
  FLFunctionId id;
  const char* arguments = "";
  FLValueType result = FLValueType::None;  // or kFLTypeOfFirstArgument
  // For calls that those two cannot describe, in their place: see compile/calls.h.
  bool (*check)(FLFormulaCompiler&, const FLBuiltin&, FLNodePtr& call) = nullptr;
  bool FLProperties::*sets = nullptr;  // in every formula that calls it; never refused
  int64_t number = 0;                  // for its check: a summary operation, a special field, a constant
  FLFieldCall field = FLFieldCall::None;
  bool folds = false;              // with arguments that are known while compiling it is run at once
  bool (*run)(FLCall&) = nullptr;  // Null if its check always replaces the call.
  // For a function that can give a String or StringArray: see compile/text_length.h.
  uint32_t (*textLength)(const FLParseNode& call) = nullptr;

  bool isSummary() const { return field >= FLFieldCall::Summary; }
};

// The usual row, for a function whose result depends on its arguments alone.
constexpr FLBuiltin FLPureFunction(FLFunctionId id, const char* arguments, FLValueType result,
                                   bool (*run)(FLCall&), decltype(FLBuiltin::textLength) length = nullptr) {
  return {
      .id = id, .arguments = arguments, .result = result, .folds = true, .run = run, .textLength = length};
}

const FLBuiltin* FLFindBuiltin(FLFunctionId);  // null for a number that is none

// The families.
std::span<const FLBuiltin> FLRecordFunctions();
std::span<const FLBuiltin> FLMathFunctions();
std::span<const FLBuiltin> FLFinanceFunctions();
std::span<const FLBuiltin> FLChoiceFunctions();
std::span<const FLBuiltin> FLContextFunctions();
std::span<const FLBuiltin> FLDateFunctions();
std::span<const FLBuiltin> FLDateConversionFunctions();
std::span<const FLBuiltin> FLStringFunctions();
std::span<const FLBuiltin> FLConversionFunctions();
std::span<const FLBuiltin> FLReplacedFunctions();  // constants, and all others that never run
std::span<const FLBuiltin> FLLibraryFunctions();   // the one row for all user functions

}  // namespace vr
