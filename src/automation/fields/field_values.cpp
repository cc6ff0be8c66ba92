/*
 * Translates field types between the engine's enum and the clients', and stored values into
 * Variants. Types are shifted by one of two constant offsets, in both directions, so the ranges
 * tested in the two functions must stay in step with each other. ValueToVariant reads the bytes as
 * the type says and picks a Variant type that shows the number rightly.
 */
#include "automation/fields/field_values.h"

#include "framework/base/decimal.h"
#include "framework/base/variant.h"

namespace vr {
namespace {

// Clients' value types and ours count alike, in two runs: up to the pictures, and from there on.
constexpr int32_t kPlainOffset = int32_t(vrInt8sField) - int32_t(FieldType::Int8s);
constexpr int32_t kPictureOffset = int32_t(vrBitmapField) - int32_t(FieldType::Bitmap);

// A value that its own width would show wrongly gets the next wider type.
Variant wholeNumber(int64_t value, size_t width) {
  // -5 in one byte goes on to the 16-bit case, as VT_UI1 has no sign; 200 stays a byte.
  if (width == 1 && value >= 0) {
    Variant byte;
    byte.vt = VT_UI1;
    byte.bVal = uint8_t(value);
    return byte;
  }
  // 40000 from an unsigned 16-bit field becomes -25536 as int16_t, so the comparison fails and it
  // goes out as 32 bits.
  if (width <= 2 && value == int16_t(value)) return int16_t(value);
  if (value == int32_t(value)) return int32_t(value);
  // Only unsigned 32-bit values above 2147483647 get here, and a double holds them exactly.
  return double(value);
}

template <class T>
Variant wholeNumberAt(const void* bytes) {
  return wholeNumber(valueAs<T>(bytes), sizeof(T));
}

}  // namespace

VRFieldValueType ToAutomationValueType(FieldType type) {
  if (type >= FieldType::Int8s && type <= FieldType::DateTime)
    return VRFieldValueType(int32_t(type) + kPlainOffset);
  if (type >= FieldType::Bitmap && type <= FieldType::Chart)
    return VRFieldValueType(int32_t(type) + kPictureOffset);
  return vrUnknownField;
}

FieldType FromAutomationValueType(VRFieldValueType type) {
  if (type >= vrInt8sField && type <= vrDateTimeField) return FieldType(int32_t(type) - kPlainOffset);
  if (type >= vrBitmapField && type <= vrChartField) return FieldType(int32_t(type) - kPictureOffset);
  return FieldType::Unknown;
}

Variant ValueToVariant(FieldType type, const void* bytes) {
  if (!bytes) return {};
  switch (type) {
    case FieldType::Int8s: return wholeNumberAt<int8_t>(bytes);
    case FieldType::Int8u: return wholeNumberAt<uint8_t>(bytes);
    case FieldType::Int16s: return wholeNumberAt<int16_t>(bytes);
    case FieldType::Int16u: return wholeNumberAt<uint16_t>(bytes);
    case FieldType::Int32s: return wholeNumberAt<int32_t>(bytes);
    case FieldType::Int32u: return wholeNumberAt<uint32_t>(bytes);
    case FieldType::Number:
    // A stored 12345 goes out as 123.45.
    case FieldType::Currency: return movePoint(valueAs<double>(bytes), -2);  // from hundredths
    case FieldType::Boolean: return valueAs<uint16_t>(bytes) != 0;
    case FieldType::Date: return DateToVariant(valueAs<int32_t>(bytes));
    case FieldType::Time: return TimeToVariant(valueAs<int32_t>(bytes));
    case FieldType::String: return valueText(bytes);
    case FieldType::DateTime: {
      const DateTime moment = valueAs<DateTime>(bytes);
      return DateTimeToVariant(moment.day, moment.seconds);
    }
    default: return {};
  }
}

}  // namespace vr
