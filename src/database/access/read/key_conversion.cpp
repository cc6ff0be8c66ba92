/*
 * Converts one part of a key from the shape of one field to that of another. DBFindKeyConverter
 * picks a function by the two shapes, and that function then works on raw bytes without checking
 * types or sizes again. Amounts of all types meet in a double of hundredths, so each type needs
 * just a load and a store in kAmountTypes rather than a function for every pair. Texts go through
 * loadKeyText and storeKeyText, which respect the length of the field.
 */
#include "database/access/read/key_conversion.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "framework/base/date.h"
#include "framework/base/decimal.h"

namespace vr {
namespace {

// Amounts are held times 100, as in number fields.
struct AmountType {
  double (*load)(const char*);
  bool (*store)(double amount, char*);
};

template <class Integer>
constexpr AmountType kIntegerAmount = {[](const char* from) { return valueAs<Integer>(from) * kNumberScale; },
                                       [](double amount, char* to) {
                                         // An amount of 250 is 2.5 units and is refused, 300
                                         // becomes 3, and 30000 is 300 units, too many for an
                                         // int8_t. NaN fails the comparison with its truncated
                                         // value, and infinity fails the range.
                                         const double units = amount / kNumberScale;
                                         if (units != std::trunc(units) ||
                                             units < std::numeric_limits<Integer>::min() ||
                                             units > std::numeric_limits<Integer>::max())
                                           return false;
                                         // The cast comes after the range check, because casting a
                                         // double that does not fit is undefined behaviour.
                                         const auto value = Integer(units);
                                         std::memcpy(to, &value, sizeof value);
                                         return true;
                                       }};

constexpr AmountType kNumberAmount = {[](const char* from) { return valueAs<double>(from); },
                                      [](double amount, char* to) {
                                        std::memcpy(to, &amount, sizeof amount);
                                        return true;
                                      }};

constexpr AmountType kBooleanAmount = {
    [](const char* from) { return valueAs<uint16_t>(from) ? kNumberScale : 0; },
    [](double amount, char* to) {
      // Any stored value but 0 loads as one unit, yet only 0 and 1 can be stored: the number 2
      // equals no boolean and is refused.
      return (amount == 0 || amount == kNumberScale) && kIntegerAmount<uint16_t>.store(amount, to);
    }};

// By FieldType, up to the last type that holds an amount.
constexpr AmountType kAmountTypes[] = {
    kIntegerAmount<int8_t>,  kIntegerAmount<uint8_t>,  kIntegerAmount<int16_t>, kIntegerAmount<uint16_t>,
    kIntegerAmount<int32_t>, kIntegerAmount<uint32_t>, kNumberAmount,           kNumberAmount,
    kBooleanAmount,
};
// This checks the length of the table, not its order; the entries must follow the enumerators one
// by one.
static_assert(std::size(kAmountTypes) == size_t(FieldType::Boolean) + 1);

bool holdsAmount(FieldType type) {
  return IsNumericType(type) || type == FieldType::Boolean;
}

const AmountType& amountType(DBValueShape shape) {
  // The index is not checked. DBFindKeyConverter gives out the amount converters only for types
  // that holdsAmount accepts.
  return kAmountTypes[size_t(shape.type)];
}

std::string_view loadKeyText(const char* from, DBValueShape shape) {
  // A text that fills its field without a terminator is read no further than the field's length.
  return {from, strnlen(from, shape.length)};
}

bool storeKeyText(std::string_view text, char* to, DBValueShape shape) {
  // The terminator needs a place: a length of 5 takes four characters. A longer text is refused
  // before anything is written.
  if (text.size() >= shape.length) return false;
  // What is left of a longer key from the last call is cleared; behind that there are zeros already.
  const size_t before = strnlen(to, shape.length);
  std::memcpy(to, text.data(), text.size());
  // When "ab" replaces "abcd", two bytes are cleared. A text that is no shorter than the last one
  // finds its terminator in the zeros behind it.
  if (before > text.size()) std::memset(to + text.size(), 0, before - text.size());
  return true;
}

bool copyKeyValue(const char* from, DBValueShape, char* to, DBValueShape toShape) {
  std::memcpy(to, from, FixedSizeOf(toShape.type));
  return true;
}

bool textToText(const char* from, DBValueShape fromShape, char* to, DBValueShape toShape) {
  return storeKeyText(loadKeyText(from, fromShape), to, toShape);
}

bool amountToAmount(const char* from, DBValueShape fromShape, char* to, DBValueShape toShape) {
  // Whole numbers pass through the double exactly: the largest uint32_t times 100 is about 4.3e11,
  // far below 2^53.
  return amountType(toShape).store(amountType(fromShape).load(from), to);
}

constexpr size_t kLongestNumberText = 64;

bool amountToText(const char* from, DBValueShape fromShape, char* to, DBValueShape toShape) {
  char text[kLongestNumberText];
  const double units = movePoint(amountType(fromShape).load(from), -2);
  const auto written = std::to_chars(text, std::end(text), units, std::chars_format::fixed);
  // An amount with more digits than the buffer holds makes to_chars fail, and no key is written.
  // The written characters have no terminator, so their end is passed along.
  return written.ec == std::errc() && storeKeyText({text, written.ptr}, to, toShape);
}

bool textToAmount(const char* from, DBValueShape fromShape, char* to, DBValueShape toShape) {
  std::string_view text = loadKeyText(from, fromShape);
  while (text.starts_with(' ')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  constexpr int kPlacesOfHundredths = 2;
  // The text " 2.5 " becomes the amount 250, which a number field takes and an integer field
  // refuses.
  const auto amount = movePointInText(text, kPlacesOfHundredths);
  return amount && amountType(toShape).store(*amount, to);
}

bool dateToDateTime(const char* from, DBValueShape, char* to, DBValueShape) {
  const DateTime midnight{valueAs<int32_t>(from), 0};
  std::memcpy(to, &midnight, sizeof midnight);
  return true;
}

bool dateTimeToDate(const char* from, DBValueShape, char* to, DBValueShape) {
  const auto value = valueAs<DateTime>(from);
  std::memcpy(to, &value.day, sizeof value.day);
  // The day has been written by now, but a date-time with a time of day equals no date, so the
  // answer is false.
  return value.seconds == 0;
}

}  // namespace

DBKeyConverter DBFindKeyConverter(DBValueShape from, DBValueShape to) {
  using enum FieldType;
  // A damaged report may store a length that is too short for the type.
  if (from.length < FixedSizeOf(from.type) || to.length < FixedSizeOf(to.type)) return nullptr;
  // Texts come before the test for equal types, because their lengths may differ and copyKeyValue
  // looks only at the size of the type.
  if (from.type == String && to.type == String) return textToText;
  // Values of one type are copied as bytes, without the way through a double. A type without a
  // fixed size gets no converter.
  if (from.type == to.type) return FixedSizeOf(to.type) ? copyKeyValue : nullptr;
  if (holdsAmount(from.type) && holdsAmount(to.type)) return amountToAmount;
  if (holdsAmount(from.type) && to.type == String) return amountToText;
  if (from.type == String && holdsAmount(to.type)) return textToAmount;
  if (from.type == Date && to.type == DateTime) return dateToDateTime;
  if (from.type == DateTime && to.type == Date) return dateTimeToDate;
  return nullptr;
}

}  // namespace vr
