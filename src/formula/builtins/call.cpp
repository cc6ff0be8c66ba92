#include "formula/builtins/call.h"

#include "framework/app/message.h"

namespace vr {

bool FLEvaluation::failForHost(ErrorCode code) {
  const QMErrorInfoPtr told = QMGetCurrentError();
  return Fail(code, told.code() == code ? std::string_view(told->text()) : "");
}

bool FLCall::ReturnArray(std::span<FLRunValue> elements) {
  if (elements.size() > FLEvaluator::kStackSize) return Fail(error::formulaTooComplex);
  return Return(FLRunValue::Array(elements));
}

bool FLCall::ReturnFieldData(FieldType type, const void* data) {
  if (!data) return ReturnNoValue();
  FLRunValue value = FLValueOfFieldData(type, data);
  return value ? Return(std::move(value)) : Fail(error::badFormulaInstruction);
}

bool FLCall::ReportArgumentOutOfRange(std::string_view function, int argument) {
  return Fail(error::argumentOutOfRange,
              QMFormatMessage(error::argumentOutOfRangeText.value, argument, function).value_or(""));
}

}  // namespace vr
