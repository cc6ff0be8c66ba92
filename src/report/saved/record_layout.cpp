/*
 * Chooses by field type the constant bytes that stand for null; they are static, so callers free
 * nothing.
 */
#include "report/saved/record_layout.h"

namespace vr {

const void* defaultValueOf(FieldType type) {
  alignas(8) static constexpr uint8_t kZero[8] = {};
  static constexpr int32_t kNoDateAndTime[2] = {-1, -1};
  if (IsMomentType(type)) return kNoDateAndTime;
  return FixedSizeOf(type) || type == FieldType::String ? kZero : nullptr;
}

}  // namespace vr
