/*
 * Records the errors of the host and of functions in the running evaluation, and wraps arrays and
 * field data as results.
 */
#include "formula/builtins/call.h"

#include "framework/app/message.h"

namespace vr {

bool FLEvaluation::failForHost(ErrorCode code) {
  const QMErrorInfoPtr told = QMGetCurrentError();
  // A current error with another code does not belong to this failure, so its text is not used.
  if (told.code() != code) return Fail(code);
  if (error.code || !FLFormulaErrorInfo::FindInChain(told)) return Fail(code, told->text());
  error.code = code;  // An error stays that of the other formula, where it can be mended.
  return false;
}

bool FLCall::ReturnArray(std::span<FLRunValue> elements) {
  if (elements.size() > FLEvaluator::kStackSize) return Fail(error::formulaTooComplex);
  return Return(FLRunValue::Array(elements));
}

bool FLCall::ReturnFieldData(FieldType type, const void* data) {
  if (!data) return ReturnNoValue();
  // An empty value means that data of this type cannot become a run value.
  FLRunValue value = FLValueOfFieldData(type, data);
  return value ? Return(std::move(value)) : Fail(error::badFormulaInstruction);
}

bool FLCall::ReportArgumentOutOfRange(std::string_view function, int argument) {
  return Fail(error::argumentOutOfRange,
              QMFormatMessage(error::argumentOutOfRangeText.value, argument, function).value_or(""));
}

}  // namespace vr
