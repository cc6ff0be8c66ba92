#include "formula/values/run_value.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/base/text.h"

namespace vr {
namespace {

constexpr int32_t kLastSecond = kSecondsPerDay - 1;

// Room for the content, behind the count of its uses.
template <class T>
T* newBlock(size_t count) {
  auto* uses = static_cast<size_t*>(::operator new(sizeof(size_t) + count * sizeof(T)));
  *uses = 1;
  return reinterpret_cast<T*>(uses + 1);
}

bool isPlainAscii(std::string_view text) {
  uint8_t bits = 0;
  for (char c : text) bits |= uint8_t(c);
  return bits < 0x80;
}

// To a multiple of the place's unit, after moving away from 0 by a part of it.
double cutToPlaces(double scaled, int places, double nudge) {
  double unit = 1;
  for (int place = places; place < 2; ++place) unit *= 10;
  for (int place = places; place > 2; --place) unit *= 0.1;
  const double units = scaled / unit;
  if (!std::isfinite(units)) return scaled;                                   // too large to have such places
  return std::trunc(units > 0 ? units + nudge : units - nudge) * unit + 0.0;  // never -0
}

bool isNull(const FLRunValue& value) {
  if (value.is(FLRunKind::DateTime)) return value.when() == DateTime{};
  return (value.is(FLRunKind::Date) || value.is(FLRunKind::Time)) && value.integer() == kNoDate;
}

bool canBeBound(const FLRunValue& value) {
  const FLValueType type = FLTypeOfValue(value);
  return FLIsScalar(type) && type != FLValueType::Boolean && !value.is(FLRunKind::Integer);
}

FLRunValue wholeDays(const FLRunValue& dates) {
  const auto bound = [](const FLRunValue& date, bool present, bool atStart) {
    return FLRunValue::DateTime({date.day(), !present ? kNoTime : atStart ? 0 : kLastSecond});
  };
  return FLRunValue::Range(bound(dates.lower(), dates.hasLower(), dates.flags() & RangeLowerIncluded),
                           bound(dates.upper(), dates.hasUpper(), !(dates.flags() & RangeUpperIncluded)),
                           dates.flags());
}

}  // namespace

// ---- Values with a block

FLRunValue FLRunValue::String(std::string_view text, std::string_view appended) {
  const size_t size = text.size() + appended.size();
  if (!size) return FLRunValue({.kind = FLRunKind::String, .ascii = true, .as = {.text = ""}});
  char* bytes = newBlock<char>(size + 1);
  *std::ranges::copy(appended, std::ranges::copy(text, bytes).out).out = 0;
  return FLRunValue({.kind = FLRunKind::String,
                     .shared = true,
                     .ascii = isPlainAscii(text) && isPlainAscii(appended),
                     .size = uint32_t(size),
                     .as = {.text = bytes}});
}

FLRunValue FLRunValue::Range(FLRunValue lower, FLRunValue upper, uint8_t flags) {
  FLRunValue bounds[] = {std::move(lower), std::move(upper)};
  FLRunValue range = Array(bounds);
  range.plain_.kind = FLRunKind::Range;
  range.plain_.flags = flags;
  return range;
}

FLRunValue FLRunValue::Array(std::span<FLRunValue> elements) {
  auto* items = newBlock<FLRunValue>(elements.size());
  std::uninitialized_move(elements.begin(), elements.end(), items);
  return FLRunValue(
      {.kind = FLRunKind::Array, .shared = true, .size = uint32_t(elements.size()), .as = {.items = items}});
}

std::span<FLRunValue> FLRunValue::editItems() {
  if (uses() > 1) {
    auto* own = newBlock<FLRunValue>(plain_.size);
    std::uninitialized_copy_n(plain_.as.items, plain_.size, own);
    --uses();
    plain_.as.items = own;
  }
  return {plain_.as.items, plain_.size};
}

void FLRunValue::release() noexcept {
  if (--uses()) return;
  if (!is(FLRunKind::String)) std::destroy_n(plain_.as.items, plain_.size);
  ::operator delete(&uses());
}

uint32_t FLRunValue::countCharacters() const {
  return uint32_t(characterCount(text()));
}

// ---- Numbers

std::optional<int32_t> FLExactInteger(double scaled) {
  const double amount = scaled / kNumberScale;
  if (!(amount >= INT32_MIN && amount <= INT32_MAX) || amount != int32_t(amount)) return {};
  return int32_t(amount);
}

int32_t FLRoundToWhole(const FLRunValue& number) {
  if (number.is(FLRunKind::Integer)) return number.integer();
  const double whole = FLRoundScaled(number.scaled(), 0) / kNumberScale;
  return whole >= INT32_MAX ? INT32_MAX : whole > INT32_MIN ? int32_t(whole) : INT32_MIN;
}

double FLRoundScaled(double scaled, int places) {
  return cutToPlaces(scaled, places, 0.5000000001);
}

double FLTruncScaled(double scaled, int places) {
  return cutToPlaces(scaled, places, 1e-10);
}

// ---- Making values

FLRunValue FLDefaultValue(FLValueType type) {
  if (FLIsArray(type)) {
    FLRunValue element = FLDefaultValue(FLArrayElementType(type));
    return FLRunValue::Array({&element, 1});
  }
  if (FLIsRange(type)) {
    const FLRunValue bound = FLDefaultValue(FLElementType(type));
    return FLMakeRange(bound, bound, RangeBothIncluded);
  }
  switch (type) {
    case FLValueType::Number: return FLRunValue::Number(0);
    case FLValueType::Currency: return FLRunValue::Currency(0);
    case FLValueType::Boolean: return FLRunValue::Boolean(false);
    case FLValueType::Date: return FLRunValue::Date(kNoDate);
    case FLValueType::Time: return FLRunValue::Time(kNoTime);
    case FLValueType::DateTime: return FLRunValue::DateTime({});
    case FLValueType::String: return FLRunValue::String({});
    default: return {};
  }
}

FLValueType FLTypeOfValue(const FLRunValue& value) {
  using enum FLValueType;
  constexpr FLValueType kScalars[] = {None, Number, Currency, Number, Boolean, Date, Time, DateTime, String};
  if (value.kind() <= FLRunKind::String) return kScalars[size_t(value.kind())];
  if (value.is(FLRunKind::Reference) || value.items().empty()) return None;
  const FLValueType inner = FLTypeOfValue(value.items()[0]);
  return value.is(FLRunKind::Range) ? FLRangeType(inner) : FLArrayType(inner);
}

FLRunValue FLValueOfFieldData(FieldType type, const void* data) {
  const auto whole = [](double amount) {
    return FLRunValue::Number(FLValueScale(amount));
  };
  switch (type) {
    case FieldType::Int8s: return whole(valueAs<int8_t>(data));
    case FieldType::Int8u: return whole(valueAs<uint8_t>(data));
    case FieldType::Int16s: return whole(valueAs<int16_t>(data));
    case FieldType::Int16u: return whole(valueAs<uint16_t>(data));
    case FieldType::Int32s: return whole(valueAs<int32_t>(data));
    case FieldType::Int32u: return whole(valueAs<uint32_t>(data));
    case FieldType::Number: return FLRunValue::Number(valueAs<double>(data));
    case FieldType::Currency: return FLRunValue::Currency(valueAs<double>(data));
    case FieldType::Boolean: return FLRunValue::Boolean(valueAs<uint16_t>(data));
    case FieldType::Date: return FLRunValue::Date(valueAs<int32_t>(data));
    case FieldType::Time: return FLRunValue::Time(valueAs<int32_t>(data));
    case FieldType::DateTime: return FLRunValue::DateTime(valueAs<DateTime>(data));
    case FieldType::String: return FLRunValue::String(valueText(data));
    default: return {};
  }
}

FLRunValue FLMakeRange(FLRunValue lower, FLRunValue upper, uint8_t flags) {
  const bool hasLower = !(flags & RangeNoLower), hasUpper = !(flags & RangeNoUpper);
  if ((!hasLower && !hasUpper) || (hasLower && !canBeBound(lower)) || (hasUpper && !canBeBound(upper)))
    return {};
  if (!hasLower) lower = FLDefaultValue(FLTypeOfValue(upper));
  if (!hasUpper) upper = FLDefaultValue(FLTypeOfValue(lower));
  flags &= RangeBothIncluded | RangeNoLower | RangeNoUpper;
  if (isNull(lower)) flags |= RangeNoLower;
  if (isNull(upper)) flags |= RangeNoUpper;
  return FLRunValue::Range(std::move(lower), std::move(upper), flags);
}

bool FLIsDateInRange(int64_t day) {
  static const int32_t first = QMDateToDayNumber(1, 1, 1), last = QMDateToDayNumber(9999, 12, 31);
  return day >= first && day <= last;
}

// ---- Conversions

void FLConvertToRange(FLRunValue& value) {
  if (value.is(FLRunKind::Array))
    std::ranges::for_each(value.editItems(), FLConvertToRange);
  else if (!value.is(FLRunKind::Range))
    value = FLRunValue::Range(value, value);
}

void FLConvertToCurrency(FLRunValue& value) {
  if (value.is(FLRunKind::Array) || value.is(FLRunKind::Range))
    std::ranges::for_each(value.editItems(), FLConvertToCurrency);
  else if (value.isNumeric())
    value = FLRunValue::Exact(value.scaled(), FLRunKind::Currency);
}

void FLConvertToDateTime(FLRunValue& value) {
  if (value.is(FLRunKind::Array))
    std::ranges::for_each(value.editItems(), FLConvertToDateTime);
  else if (value.is(FLRunKind::Date))
    value = FLRunValue::DateTime({value.day(), 0});
  else if (value.is(FLRunKind::Range) && value.lower().is(FLRunKind::Date))
    value = wholeDays(value);
}

}  // namespace vr
