// A value of the formula language: of a literal, on the evaluator's stack, in a variable.
//
// Numbers and currency amounts are scaled: they hold 100 times the amount, as fields do. A value has 16 bytes
// and is copied freely. Texts, bounds and elements lie in blocks that the copies share; the counts are not
// atomic, so copies stay with the thread that works on their report.
#pragma once
#include <bit>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "formula/values/type.h"
#include "framework/base/date.h"
#include "framework/base/decimal.h"

namespace vr {

// clang-format off
enum class FLRunKind : uint8_t {
  None = 0,  // no value: a null result, a variable that was never assigned
  Number, Currency,
  Integer,   // a Number that the compiler knows to be whole; not scaled
  Boolean, Date, Time, DateTime, String, Range, Array,
  Reference, // to a variable; only on the stack
};
// clang-format on

enum FLRangeFlags : uint8_t {
  RangeUpperIncluded = 1,
  RangeLowerIncluded = 2,
  RangeBothIncluded = 3,
  RangeNoUpper = 4,
  RangeNoLower = 8,
};

constexpr double FLValueScale(double amount) {
  return amount * kNumberScale;
}

class FLRunValue {
 public:
  FLRunValue() = default;
  FLRunValue(const FLRunValue& other) : head_(other.head_), body_(other.body_) {
    if (hasBlock()) ++block().uses;
  }
  FLRunValue(FLRunValue&& other) noexcept : head_(std::exchange(other.head_, 0)), body_(other.body_) {}
  FLRunValue& operator=(FLRunValue other) noexcept {
    std::swap(head_, other.head_);
    std::swap(body_, other.body_);
    return *this;
  }
  [[gnu::always_inline]] ~FLRunValue() {
    if (hasBlock()) release(head_, body_);
  }

  static FLRunValue Amount(double scaled, FLRunKind numberOrCurrency) {
    return Exact(amountInFormulas(scaled), numberOrCurrency);
  }
  static FLRunValue Number(double scaled) { return Amount(scaled, FLRunKind::Number); }
  static FLRunValue Currency(double scaled) { return Amount(scaled, FLRunKind::Currency); }
  // A number that arithmetic has computed, which keeps all of its bits.
  static FLRunValue Exact(double scaled, FLRunKind kind = FLRunKind::Number) {
    return {uint64_t(kind), std::bit_cast<uint64_t>(scaled)};
  }
  static FLRunValue Integer(int32_t whole) { return word(FLRunKind::Integer, whole); }
  static FLRunValue Boolean(bool truth) { return word(FLRunKind::Boolean, truth); }
  static FLRunValue Date(int32_t day) { return word(FLRunKind::Date, day); }          // or kNoDate
  static FLRunValue Time(int32_t seconds) { return word(FLRunKind::Time, seconds); }  // or kNoTime
  static FLRunValue DateTime(vr::DateTime when) { return word(FLRunKind::DateTime, when.day, when.seconds); }
  static FLRunValue String(std::string_view text, std::string_view appended = {});
  // Takes the bounds as they are given. FLMakeRange also looks after missing ones.
  static FLRunValue Range(FLRunValue lower, FLRunValue upper, uint8_t flags = RangeBothIncluded);
  static FLRunValue Array(std::span<FLRunValue> elements);  // takes them out of the list
  static FLRunValue Reference(uint32_t variable) { return word(FLRunKind::Reference, int32_t(variable)); }

  FLRunKind kind() const { return FLRunKind(head_); }
  bool is(FLRunKind k) const { return kind() == k; }
  bool isNumeric() const { return kind() >= FLRunKind::Number && kind() <= FLRunKind::Integer; }
  explicit operator bool() const { return !is(FLRunKind::None); }

  // ---- Each is asked only of the kinds that it names.
  double scaled() const {  // Number, Currency, Integer
    if (is(FLRunKind::Integer)) [[unlikely]]
      return FLValueScale(integer());
    return std::bit_cast<double>(body_);
  }
  double amount() const { return scaled() / kNumberScale; }
  int32_t integer() const { return int32_t(body_); }  // Integer, Reference; also Date and Time
  bool boolean() const { return integer() != 0; }
  int32_t day() const { return integer(); }                                                 // Date, DateTime
  int32_t seconds() const { return is(FLRunKind::DateTime) ? when().seconds : integer(); }  // Time, DateTime
  vr::DateTime when() const { return {integer(), int32_t(body_ >> 32)}; }

  std::string_view text() const { return {content<char>(), size()}; }  // a zero follows it
  bool isAscii() const { return head_ & kAscii; }  // then positions and bytes are the same
  uint32_t length() const { return isAscii() ? size() : countCharacters(); }
  void append(const FLRunValue& text);  // Copies of the value keep the old text.

  uint8_t flags() const { return uint8_t(head_ >> kFlagsShift); }
  bool hasLower() const { return !(flags() & RangeNoLower); }
  bool hasUpper() const { return !(flags() & RangeNoUpper); }
  const FLRunValue& lower() const { return items()[0]; }  // a missing bound holds a default value
  const FLRunValue& upper() const { return items()[1]; }

  std::span<const FLRunValue> items() const { return {content<FLRunValue>(), size()}; }  // also both bounds
  std::span<FLRunValue> editItems();  // Copies of the value keep the old items.

  // Any scalar except an Integer, in the form in which fields hold it. Valid while this value stays as it is.
  const void* data() const { return is(FLRunKind::String) ? content<void>() : &body_; }

 private:
  // A value has two halves, head and body, which are only ever written whole: a processor is slow to read at
  // once what it wrote in pieces.
  //
  //   head   bits 0-7 kind | 8-15 range flags | 16 it has a block | 17 plain ASCII | 32-63 bytes or items
  //   body   a double | one or two 32-bit numbers | the address of the content, which lies behind its Block
  static constexpr int kFlagsShift = 8, kSizeShift = 32;
  static constexpr uint64_t kHasBlock = 1 << 16, kAscii = 1 << 17;
  struct Block {
    uint32_t uses, room;  // for bytes or items
  };

  FLRunValue(uint64_t head, uint64_t body) : head_(head), body_(body) {}
  static FLRunValue word(FLRunKind kind, int32_t first, int32_t second = 0) {
    return {uint64_t(kind), uint32_t(first) | uint64_t(uint32_t(second)) << 32};
  }
  static FLRunValue withBlock(FLRunKind, size_t size, size_t room, uint64_t marks = 0);  // not yet filled
  static void release(uint64_t head, uint64_t body) noexcept;

  bool hasBlock() const { return head_ & kHasBlock; }
  uint32_t size() const { return uint32_t(head_ >> kSizeShift); }
  template <class T>
  T* content() const {
    return reinterpret_cast<T*>(body_);
  }
  Block& block() const { return *reinterpret_cast<Block*>(body_ - sizeof(Block)); }
  uint32_t countCharacters() const;

  uint64_t head_ = 0, body_ = 0;
};
static_assert(sizeof(FLRunValue) == 16);

// ---- Numbers

// Answers nothing if it has a fraction, or needs more than 32 bits.
std::optional<int32_t> FLExactInteger(double scaled);
inline std::optional<int32_t> FLGetInteger(const FLRunValue& number) {
  return number.is(FLRunKind::Integer) ? number.integer() : FLExactInteger(number.scaled());
}
int32_t FLRoundToWhole(const FLRunValue& number);  // what lies beyond 32 bits becomes their limit
double FLRoundScaled(double scaled, int places);   // halves go away from 0; places may be negative
double FLTruncScaled(double scaled, int places);

// ---- Making values

// 0, false, no date, the empty text; ranges between two of them, arrays of one. None for what has no values.
FLRunValue FLDefaultValue(FLValueType);
FLValueType FLTypeOfValue(const FLRunValue&);                // None for references and empty arrays
FLRunValue FLValueOfFieldData(FieldType, const void* data);  // None for what no formula can read
// A bound is missing when the flags say so, and then not read, or when it is a null date or time. None when
// the flags leave no bound, and for kinds that have no ranges, such as Integer.
FLRunValue FLMakeRange(FLRunValue lower, FLRunValue upper, uint8_t flags);
bool FLIsDateInRange(int64_t day);  // True within the years 1 to 9999.

// ---- Conversions in place. Arrays are converted element by element; what has the form already stays.

void FLConvertToRange(FLRunValue&);     // The range goes from the value to itself.
void FLConvertToCurrency(FLRunValue&);  // Also converts the bounds of ranges.
void FLConvertToDateTime(FLRunValue&);  // a date starts its day; a range of dates covers whole days

}  // namespace vr
