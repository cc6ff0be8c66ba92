#include "formula/builtins/call.h"

#include "framework/message.h"

namespace vr {

bool FLCall::ReturnCheckedDate(int64_t day) {
  return FLIsDateInRange(day) ? Return(FLRunValue::Date(int32_t(day))) : Fail(error::yearOutOfRange);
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
