// The types of formula expressions. All that differs from type to type stands in one table.
#pragma once
#include <cstdint>

#include "errors.h"
#include "values/field_type.h"

namespace vr {

// clang-format off
enum class FLValueType : int32_t {
  None = 0,  // not known yet; in the table: there is no such type
  Number, Currency, Boolean, Date, Time, DateTime, String,
  NoValue,   // the type of a function's name
  NumberRange, CurrencyRange, DateRange, TimeRange, DateTimeRange, StringRange,
  NumberArray, CurrencyArray, BooleanArray, DateArray, TimeArray, DateTimeArray, StringArray,
  NumberRangeArray, CurrencyRangeArray, DateRangeArray, TimeRangeArray, DateTimeRangeArray, StringRangeArray,
  Untyped, UntypedArray,  // An untyped variable takes the type of its first value.
};
// clang-format on
inline constexpr int32_t kFLValueTypes = 30;

// The longest text as the length of a field, which counts the end: kFLMaxTextLength + 1.
inline constexpr uint32_t kFLAnyTextLength = 255;
inline constexpr uint32_t kFLMaxArrayItems = 1000;
inline constexpr uint32_t kFLMaxNesting = 500;  // of brackets and statements, and of formulas in formulas

struct FLTypeRow {
  FLValueType element;                // the scalar that it is made of; what is not made of one gives itself
  FLValueType range;                  // NumberArray gives NumberRangeArray; ranges give themselves
  FLValueType array;                  // arrays give themselves
  FLValueType arrayElement;           // NumberRangeArray gives NumberRange
  FieldType fieldType;                // The field type of a formula that gives this scalar.
  uint16_t fieldLength;               // 0: not a scalar
  uint16_t storedSize;                // Only tells types apart in stored value sets: value_set_records.cpp.
  ErrorCode required;                 // "A number is required here."
  int32_t parameterCode, returnCode;  // what user function libraries call it; 0: they know no such type
};
const FLTypeRow& FLTypeRowOf(FLValueType);  // the row of None for a number that is no type

// The type of a field's values in formulas; none for what no formula can read: memos, blobs, pictures.
FLValueType FLTypeOfField(FieldType);
constexpr bool FLIsMemoOrBlob(FieldType t) {
  return IsMemoType(t) || t == FieldType::Blob;
}

constexpr bool FLIsScalar(FLValueType t) {
  return t >= FLValueType::Number && t <= FLValueType::String;
}
constexpr bool FLIsRange(FLValueType t) {
  return t >= FLValueType::NumberRange && t <= FLValueType::StringRange;
}
constexpr bool FLIsArray(FLValueType t) {  // Also true for an array of ranges.
  return t >= FLValueType::NumberArray && t <= FLValueType::StringRangeArray;
}
constexpr bool FLIsRangeArray(FLValueType t) {
  return t >= FLValueType::NumberRangeArray && t <= FLValueType::StringRangeArray;
}
constexpr bool FLHasRanges(FLValueType t) {
  return FLIsRange(t) || FLIsRangeArray(t);
}
inline FLValueType FLElementType(FLValueType t) {
  return FLTypeRowOf(t).element;
}
inline FLValueType FLRangeType(FLValueType t) {
  return FLTypeRowOf(t).range;
}
inline FLValueType FLArrayType(FLValueType t) {
  return FLTypeRowOf(t).array;
}
inline FLValueType FLArrayElementType(FLValueType t) {
  return FLTypeRowOf(t).arrayElement;
}
inline bool FLIsNumberLike(FLValueType t) {  // made of numbers or of currency amounts
  return FLElementType(t) == FLValueType::Number || FLElementType(t) == FLValueType::Currency;
}
inline bool FLIsDateLike(FLValueType t) {  // made of dates or of date-times
  return FLElementType(t) == FLValueType::Date || FLElementType(t) == FLValueType::DateTime;
}

}  // namespace vr
