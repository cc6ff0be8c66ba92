// What kind of value a field has, and how such a value lies in memory. The codes are stored in reports.
//
//   integers          as they are
//   number, currency  a double that holds the amount times 100
//   boolean           2 bytes, 0 is false
//   date, time        4 bytes each (framework/base/date.h); a date-time is its date, then its time
//   string, memo      UTF-8 with a 0 at its end
//
// Values lie in records without alignment: read them with valueAs.
#pragma once
#include <cstdint>
#include <cstring>
#include <string_view>

namespace vr {

inline constexpr uint32_t kFLMaxTextLength = 254;  // characters of a literal, a variable, a joined text

enum class FieldType : int32_t {
  Int8s,
  Int8u,
  Int16s,
  Int16u,
  Int32s,
  Int32u,
  Number,
  Currency,
  Boolean,
  Date,
  Time,
  String,
  TransientMemo,   // read on demand
  PersistentMemo,  // kept with the record
  Blob,
  DateTime,
  Bitmap = 20,
  Icon,
  Picture,
  Ole,
  Chart,
  Unknown = 255,
};

inline constexpr double kNumberScale = 100;

constexpr bool IsIntegerType(FieldType t) {
  return t >= FieldType::Int8s && t <= FieldType::Int32u;
}
constexpr bool IsNumericType(FieldType t) {
  return t >= FieldType::Int8s && t <= FieldType::Currency;
}
constexpr bool IsMomentType(FieldType t) {
  return t == FieldType::Date || t == FieldType::Time || t == FieldType::DateTime;
}
constexpr bool IsMemoType(FieldType t) {
  return t == FieldType::TransientMemo || t == FieldType::PersistentMemo;
}
constexpr bool IsStringOrMemoType(FieldType t) {
  return t == FieldType::String || IsMemoType(t);
}
constexpr bool IsBinaryType(FieldType t) {
  return t == FieldType::Blob || (t >= FieldType::Bitmap && t <= FieldType::Chart);
}

// The bytes of a value; 0 for the types whose values differ in length.
constexpr uint16_t FixedSizeOf(FieldType t) {
  constexpr uint16_t kSizes[] = {1, 1, 2, 2, 4, 4, 8, 8, 2, 4, 4, 0, 0, 0, 0, 8};
  return uint32_t(t) <= uint32_t(FieldType::DateTime) ? kSizes[uint32_t(t)] : 0;
}

template <class T>
T valueAs(const void* bytes) {
  T value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}
inline std::string_view valueText(const void* bytes) {
  return bytes ? static_cast<const char*>(bytes) : "";
}

}  // namespace vr
