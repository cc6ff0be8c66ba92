// What a built-in function is given when it runs. It reads its arguments, and ends in one of the Return or
// Fail operations, whose answer it passes on:
//
//   bool space(FLCall& call) {
//     const auto count = FLGetInteger(call[0]);
//     if (!count || *count < 0 || *count > 254) return call.Fail(error::badStringCopies);
//     return call.ReturnString(std::string(*count, ' '));
//   }
//
// The arguments have the types that the compiler let through. Any Number may be of the kind Integer.
#pragma once
#include "formula/builtins/function_id.h"
#include "formula/error.h"
#include "formula/run/evaluator.h"

namespace vr {

// One evaluation, as far as functions may see it.
struct FLEvaluation {
  FLFormulaInterface& host;
  FLFormula& formula;
  const FLSources& sources;
  FLRandom& random;
  bool caseSensitive;
  uint32_t position;  // The place in the text that errors name.
  FLFirstError error;
  bool noValue = false;  // it met a field without a value, and ends with a null result

  bool Fail(ErrorCode code, std::string_view text = {}) { return error.Fail(code, &formula, position, text); }
  bool failForHost(ErrorCode);  // keeps the text that the host gave to its error
  bool EndWithoutValue() {
    noValue = true;
    return false;
  }
};

class FLCall {
 public:
  FLCall(FLEvaluation& evaluation, FLFunctionId id, uint16_t userFunction, FLRunValue* arguments, int count)
      : evaluation(evaluation), id(id), userFunction(userFunction), count(count), arguments_(arguments) {}

  FLEvaluation& evaluation;
  const FLFunctionId id;
  const uint16_t userFunction;  // its index, for FLFunctionId::UserFunction
  const int count;              // How many arguments were written.

  // Arguments count from 0. They are the function's own: it may change them, or move them away.
  FLRunValue& operator[](int index) { return arguments_[index]; }
  std::span<FLRunValue> arguments() { return {arguments_, size_t(count)}; }

  // The result takes the place of the first argument.
  bool Return(FLRunValue result) {
    arguments_[0] = std::move(result);
    return true;
  }
  bool ReturnNumber(double amount) { return Return(FLRunValue::Number(FLValueScale(amount))); }  // not scaled
  bool ReturnBoolean(bool truth) { return Return(FLRunValue::Boolean(truth)); }
  bool ReturnString(std::string_view text) { return Return(FLRunValue::String(text)); }
  bool ReturnArray(std::span<FLRunValue> elements);   // no more than the stack could hold
  bool ReturnFieldData(FieldType, const void* data);  // Null data do as ReturnNoValue.
  bool ReturnNoValue() { return evaluation.EndWithoutValue(); }

  // Without a code no message is recorded, and the result is null.
  bool Fail(ErrorCode code = 0, std::string_view text = {}) { return evaluation.Fail(code, text); }
  bool ReportArgumentOutOfRange(std::string_view function, int argument);  // from 1

 private:
  FLRunValue* arguments_;
};

}  // namespace vr
