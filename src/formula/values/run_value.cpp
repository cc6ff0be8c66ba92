/*
 * Builds, rounds and converts the values that formulas work with. Texts, ranges and arrays get
 * their memory from withBlock, copies raise the count in that block, and release frees it with the
 * last use. Before changing content, append and editItems make sure that no other copy sees it,
 * and the conversions rely on this when they work in place. Rounding and truncating share
 * cutToPlaces, which works on hundredths. Range stores bounds as given, while FLMakeRange checks
 * them, fills in missing ones and sets the flags that later steps read.
 */
#include "formula/values/run_value.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "formula/values/amount.h"
#include "platform/base/text.h"

namespace vr {
namespace {

constexpr int32_t kLastSecond = kSecondsPerDay - 1;

constexpr size_t kLeastTextRoom = 31;  // most joined texts then grow where they are

// Answers whether it was plain ASCII. A zero follows it.
bool copyText(std::string_view text, char* to) {
  // Gathers the bits of each byte, so bit 7 ends up set if one byte is not ASCII. One byte more
  // than the text has is written, and the block must have room for it.
  uint8_t bits = 0;
  for (char c : text) bits |= uint8_t(*to++ = c);
  *to = 0;
  return bits < 0x80;
}

// To a multiple of the place's unit, after moving away from 0 by `part` of it. A number whose binary fraction
// just misses what was written counts as written: 1048.59 has no less than that in three places.
double cutToPlaces(double scaled, int places, double part) {
  constexpr double kFirstWithoutFraction = 0x1p52, kLeastMiss = 1e-10, kMostMiss = 0x1p-4,
                   kRelativeMiss = 0x1p-50;
  // From this size on amounts count as whole, so the number of places matters only if it is
  // negative.
  if (places >= 0 && std::abs(scaled) >= FLValueScale(kFirstWithoutDecimals))
    return FLValueScale(std::trunc(FLAmountOf(scaled) + std::copysign(part, scaled)));
  // In hundredths the second place is a unit of 1. Powers of ten are exact, tenths are not.
  double unit = 1, parts = 1;
  // For 0 places unit is 100, for -1 it is 1000, and for 3 places parts is 10. At least one of the
  // two stays 1.
  for (int place = places; place < 2; ++place) unit *= 10;
  for (int place = places; place > 2; --place) parts *= 10;
  // Rounding 12.345 to 2 places: 1234.5 units plus 0.5 and the small miss are cut to 1235, which
  // is 12.35. Working on the size and restoring the sign takes -2.5 to -3 for 0 places.
  const double units = scaled * parts / unit, size = std::abs(units);
  // Written as a negation so that NaN is returned here too.
  if (!(size < kFirstWithoutFraction)) return scaled;  // too large to have such places
  const double miss = std::clamp(size * kRelativeMiss, kLeastMiss, kMostMiss);
  return std::copysign(std::trunc(size + part + miss), units) * unit / parts + 0.0;  // never -0
}

bool isNull(const FLRunValue& value) {
  if (value.is(FLRunKind::DateTime)) return value.when() == DateTime{};
  return (value.is(FLRunKind::Date) || value.is(FLRunKind::Time)) && value.integer() == kNoDate;
}

// FLTypeOfValue gives Number for an Integer, so the kind has to be tested as well.
bool canBeBound(const FLRunValue& value) {
  const FLValueType type = FLTypeOfValue(value);
  return FLIsScalar(type) && type != FLValueType::Boolean && !value.is(FLRunKind::Integer);
}

// An empty date has no time either.
FLRunValue timeOfDay(const FLRunValue& date, int32_t seconds) {
  return FLRunValue::DateTime({date.day(), date.day() == kNoDate ? kNoTime : seconds});
}

// The later day ends the range, also where it is named first. The day of a bound lies in the range as a
// whole, or outside of it as a whole.
FLRunValue wholeDays(const FLRunValue& dates) {
  if (dates.flags() == 0 && dates.lower().day() == dates.upper().day()) {
    // Nothing lies between both bounds. As the end and the start of the day, they would stand the wrong way
    // round, and have the day between them.
    const FLRunValue start = timeOfDay(dates.lower(), 0);
    return FLRunValue::Range(start, start, 0);
  }
  // A missing bound holds a default day that says nothing about the order, so both must be
  // present.
  const bool isReversed = dates.hasLower() && dates.hasUpper() && dates.lower().day() > dates.upper().day();
  // An included start begins at second 0 and an excluded one at the last second, which leaves out
  // its day; for the end it is the other way round. So 1 May included to 3 May excluded runs from
  // 0:00 on 1 May up to, but without, 0:00 on 3 May.
  const auto bound = [&](const FLRunValue& date, uint8_t included, bool isStart) {
    return timeOfDay(date, isStart == bool(dates.flags() & included) ? 0 : kLastSecond);
  };
  return FLRunValue::Range(bound(dates.lower(), RangeLowerIncluded, !isReversed),
                           bound(dates.upper(), RangeUpperIncluded, isReversed), dates.flags());
}

}  // namespace

// ---- Values with a block

FLRunValue FLRunValue::withBlock(FLRunKind kind, size_t size, size_t room, uint64_t marks) {
  // Items get raw memory. The caller must construct `size` of them before the value ends, because
  // release destroys that many. A text has one more byte for its zero.
  const size_t bytes = kind == FLRunKind::String ? room + 1 : room * sizeof(FLRunValue);
  auto* block = static_cast<Block*>(std::malloc(sizeof(Block) + bytes));
  if (!block) throw std::bad_alloc();
  *block = {1, uint32_t(room)};
  return {uint64_t(kind) | kHasBlock | marks | size << kSizeShift, reinterpret_cast<uint64_t>(block + 1)};
}

// Gives up one use. The last one destroys the items, which may release blocks of their own, and
// then frees the memory from the Block on, where malloc began.
void FLRunValue::release(uint64_t head, uint64_t body) noexcept {
  const FLRunValue value(head & ~kHasBlock, body);  // without the mark, since its end must not release again
  if (--value.block().uses) return;
  if (!value.is(FLRunKind::String)) std::destroy_n(value.content<FLRunValue>(), value.size());
  std::free(&value.block());
}

FLRunValue FLRunValue::String(std::string_view text, std::string_view appended) {
  const size_t size = text.size() + appended.size();
  // The empty text points to a literal and has no block, so append has to allocate one.
  if (!size) return {uint64_t(FLRunKind::String) | kAscii, reinterpret_cast<uint64_t>("")};
  FLRunValue value = withBlock(FLRunKind::String, size, std::max(size, kLeastTextRoom));
  const bool ascii = copyText(text, value.content<char>());
  // The second copy overwrites the zero of the first. It must stand before ascii in the test, or
  // it would be skipped after a text that is not ASCII.
  if (copyText(appended, value.content<char>() + text.size()) && ascii) value.head_ |= kAscii;
  return value;
}

// Grows in place if this value alone uses the block and the result fits: 20 bytes and 11 more fill
// a room of 31, while 12 more need a new block. The new text is built before the old one is given
// up, so a value can be appended to itself.
void FLRunValue::append(const FLRunValue& other) {
  if (!hasBlock() || block().uses > 1 || &other == this || size() + other.size() > block().room) {
    *this = String(text(), other.text());
    return;
  }
  if (!copyText(other.text(), content<char>() + size())) head_ &= ~kAscii;
  // The size is the upper half of the head, so this sum leaves kind and marks as they are.
  head_ += uint64_t(other.size()) << kSizeShift;
}

FLRunValue FLRunValue::Range(FLRunValue lower, FLRunValue upper, uint8_t flags) {
  FLRunValue range = withBlock(FLRunKind::Range, 2, 2, uint64_t(flags) << kFlagsShift);
  std::construct_at(range.content<FLRunValue>(), std::move(lower));
  std::construct_at(range.content<FLRunValue>() + 1, std::move(upper));
  return range;
}

// Moving leaves None in the caller's elements, so their destructors release nothing.
FLRunValue FLRunValue::Array(std::span<FLRunValue> elements) {
  FLRunValue array = withBlock(FLRunKind::Array, elements.size(), elements.size());
  std::uninitialized_move(elements.begin(), elements.end(), array.content<FLRunValue>());
  return array;
}

// Needs a range or an array, since a block is assumed. A shared block is left to the other copies;
// the new one copies the items one level deep, and nested blocks stay shared until they are edited
// in turn.
std::span<FLRunValue> FLRunValue::editItems() {
  if (block().uses > 1) {
    FLRunValue own = withBlock(kind(), size(), size(), uint64_t(flags()) << kFlagsShift);
    std::uninitialized_copy_n(content<FLRunValue>(), size(), own.content<FLRunValue>());
    *this = std::move(own);
  }
  return {content<FLRunValue>(), size()};
}

uint32_t FLRunValue::countCharacters() const {
  return uint32_t(characterCount(text()));
}

// ---- Numbers

std::optional<int32_t> FLExactInteger(double scaled) {
  const double amount = scaled / kNumberScale;
  // The limits are tested first because converting a double beyond 32 bits to int32_t is
  // undefined; NaN fails here as well. 300 gives 3, and 250 gives nothing.
  if (!(amount >= INT32_MIN && amount <= INT32_MAX) || amount != int32_t(amount)) return {};
  return int32_t(amount);
}

int32_t FLRoundToWhole(const FLRunValue& number) {
  if (number.is(FLRunKind::Integer)) return number.integer();
  const double whole = FLRoundScaled(number.scaled(), 0) / kNumberScale;
  // NaN fails both tests and becomes INT32_MIN.
  return whole >= INT32_MAX ? INT32_MAX : whole > INT32_MIN ? int32_t(whole) : INT32_MIN;
}

double FLRoundScaled(double scaled, int places) {
  return cutToPlaces(scaled, places, 0.5);
}

// With nothing added, 12.349 to 2 places is 1234.9 units, cut to 1234.
double FLTruncScaled(double scaled, int places) {
  return cutToPlaces(scaled, places, 0);
}

// ---- Making values

FLRunValue FLDefaultValue(FLValueType type) {
  if (FLIsArray(type)) {
    FLRunValue element = FLDefaultValue(FLArrayElementType(type));
    return FLRunValue::Array({&element, 1});
  }
  if (FLIsRange(type)) {
    // For dates both bounds are null, and FLMakeRange marks both ends as missing.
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
  // Indexed by kind, so the order must follow FLRunKind; the assertion below checks just the
  // length.
  constexpr FLValueType kScalars[] = {None, Number, Currency, Number, Boolean, Date, Time, DateTime, String};
  static_assert(std::size(kScalars) == size_t(FLRunKind::String) + 1);
  if (value.kind() <= FLRunKind::String) return kScalars[size_t(value.kind())];
  if (value.is(FLRunKind::Reference) || value.items().empty()) return None;
  // The first item speaks for the rest. In a range that is the lower bound, which therefore needs
  // a value of the right type even when it is missing.
  const FLValueType inner = FLTypeOfValue(value.items()[0]);
  return value.is(FLRunKind::Range) ? FLRangeType(inner) : FLArrayType(inner);
}

FLRunValue FLValueOfFieldData(FieldType type, const void* data) {
  // Integer fields hold plain amounts, so 5 becomes 500; Number and Currency fields already hold
  // hundredths.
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
  const bool isOpen = !hasLower && !hasUpper;  // at both ends: the values only say of which type it is
  // With one end missing, just the other value is checked, for the missing one is replaced below.
  // With both missing, both are checked and then become defaults of the upper value's type.
  if (((hasLower || isOpen) && !canBeBound(lower)) || ((hasUpper || isOpen) && !canBeBound(upper))) return {};
  if (!hasLower) lower = FLDefaultValue(FLTypeOfValue(upper));
  if (!hasUpper) upper = FLDefaultValue(FLTypeOfValue(lower));
  flags &= RangeBothIncluded | RangeNoLower | RangeNoUpper;
  // A null date given as a bound opens the range at that end.
  if (isNull(lower)) flags |= RangeNoLower;
  if (isNull(upper)) flags |= RangeNoUpper;
  return FLRunValue::Range(std::move(lower), std::move(upper), flags);
}

bool FLIsDateInRange(int64_t day) {
  // Both limits are worked out once, at the first call. The 64-bit parameter lets a day beyond 32
  // bits be tested before it is narrowed.
  static const int32_t first = QMDateToDayNumber(1, 1, 1), last = QMDateToDayNumber(9999, 12, 31);
  return day >= first && day <= last;
}

// ---- Conversions

void FLConvertToRange(FLRunValue& value) {
  // Range keeps the value as it is, where FLMakeRange would turn down an Integer and open the
  // range at a null date.
  if (value.is(FLRunKind::Array))
    std::ranges::for_each(value.editItems(), FLConvertToRange);
  else if (!value.is(FLRunKind::Range))
    value = FLRunValue::Range(value, value);
}

// Goes down through arrays and ranges, with editItems keeping other copies unchanged. Exact keeps
// the bits of the amount, and scaled turns the Integer 3 into 300.
void FLConvertToCurrency(FLRunValue& value) {
  if (value.is(FLRunKind::Array) || value.is(FLRunKind::Range))
    std::ranges::for_each(value.editItems(), FLConvertToCurrency);
  else if (value.isNumeric())
    value = FLRunValue::Exact(value.scaled(), FLRunKind::Currency);
}

// A range is judged by its lower bound, which holds a date even when that end is missing, as
// FLMakeRange fills it in. DateTimes match no branch and stay as they are.
void FLConvertToDateTime(FLRunValue& value) {
  if (value.is(FLRunKind::Array))
    std::ranges::for_each(value.editItems(), FLConvertToDateTime);
  else if (value.is(FLRunKind::Date))
    value = timeOfDay(value, 0);
  else if (value.is(FLRunKind::Range) && value.lower().is(FLRunKind::Date))
    value = wholeDays(value);
}

}  // namespace vr
