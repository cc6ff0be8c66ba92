/*
 * Carries values between cells and the slots of a record's fields. The table kFieldForms pairs a
 * writer with a reader for each supported type, and fieldWriter hands out the writer once it has
 * checked the length. The fixed types go through writeFixed and a conversion that answers nothing
 * for a misfit; numbers and booleans have a quicker way before it. Numbers and currencies stand in
 * their slots as hundredths in a double. For a misfit, failOnMisfit throws an exception that names
 * the field.
 */
#include "plugins/database/common/cells/field_values.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/base/text.h"
#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::cells {
namespace {

constexpr int kPlacesOfHundredths = 2;

// ---- A cell as the value of a field

// A cell that is no date, time or timestamp gives null.
Cell momentOf(const Cell& cell) {
  if (cell.kind == CellKind::Text) return parseMoment(cell.bytes).value_or(Cell());
  const bool isMoment =
      cell.kind == CellKind::Date || cell.kind == CellKind::Time || cell.kind == CellKind::Timestamp;
  return isMoment ? cell : Cell();
}

std::optional<int32_t> dayOf(const Cell& cell) {
  const auto dateTime = dateTimeOf(cell);
  if (!dateTime) return {};
  return dateTime->day;
}

template <class Integer>
std::optional<Integer> smallIntegerOf(const Cell& cell) {
  const auto integer = integerOf(cell);
  // std::in_range compares the true values, so -1 does not fit an unsigned field, nor 300 an
  // Int8u. Only after this check does the cast lose nothing.
  if (!integer || !std::in_range<Integer>(*integer)) return {};
  return Integer(*integer);
}

std::optional<double> hundredthsOf(const Cell& cell) {
  return movePoint(cell, kPlacesOfHundredths);
}

std::optional<int16_t> booleanFieldOf(const Cell& cell) {
  return truthOf(cell);
}

// ---- Writing and reading slots

template <class Value>
Written putValue(Value value, char* slot) {
  // Copied as bytes, because a slot need not be aligned for the value's type.
  std::memcpy(slot, &value, sizeof value);
  return Written::Value;
}

// `flatten` brings all that `convert` calls into this function: to pass its optional results from call to
// call would take longer than to compute them.
template <auto convert>
[[gnu::flatten, gnu::noinline]] Written writeFixed(const Cell& cell, char* slot, uint16_t) {
  if (const auto value = convert(cell)) return putValue(*value, slot);
  return cell.kind == CellKind::Text && withoutBlanks(cell.bytes).empty() ? Written::Null : Written::Misfit;
}

// For the same reason writeNumber and writeBoolean write the usual cells without any optional.
[[gnu::flatten]] Written writeNumber(const Cell& cell, char* slot, uint16_t length) {
  if (double number; movePointWithoutText(cell, kPlacesOfHundredths, number)) return putValue(number, slot);
  return writeFixed<hundredthsOf>(cell, slot, length);
}

Written writeBoolean(const Cell& cell, char* slot, uint16_t length) {
  // The scale does not matter: 0.5 has the digits 5 and is true, while a zero has the digits 0 at
  // any scale.
  if (cell.kind == CellKind::Boolean || cell.kind == CellKind::Decimal)
    return putValue<int16_t>(cell.integer != 0, slot);
  return writeFixed<booleanFieldOf>(cell, slot, length);
}

Written writeString(const Cell& cell, char* slot, uint16_t length) {
  if (cell.kind == CellKind::Bytes && !isValidText(cell.bytes)) return Written::Misfit;
  CellTextRoom room;
  std::string_view text = cell.kind == CellKind::Text ? cell.bytes : textOf(cell, room);
  // One byte is kept for the closing zero. This needs a length of at least 1, which fieldWriter
  // ensures.
  if (text.size() >= length) text = cutText(text, length - 1);
  // All behind the first zero of a slot is always zero, so what the slot held before needs to be cleared only
  // up to there.
  size_t size = text.empty() ? 0 : strnlen(text.data(), text.size());
  std::copy_n(text.data(), size, slot);
  // "Hi" over "Hello" clears "llo" and stops at the zero behind it.
  for (; size < length && slot[size]; ++size) slot[size] = 0;
  return Written::Value;
}

Written writeWholeString(const Cell& cell, char* slot, uint16_t length) {
  CellTextRoom room;
  std::string_view text = cell.kind == CellKind::Text ? cell.bytes : textOf(cell, room);
  if (text.size() >= length) {
    // What follows a zero never reaches the slot, so only the text before it has to fit. With
    // length 4, "abc" and two blanks shrink to "abc" and pass, but "abcd" is a misfit. writeString
    // then starts from the whole cell and cuts it itself.
    text = text.substr(0, text.find('\0'));
    text = text.substr(0, text.find_last_not_of(' ') + 1);
  }
  return text.size() < length ? writeString(cell, slot, length) : Written::Misfit;
}

template <class Integer>
Cell readInteger(const char* slot, uint16_t) {
  return Cell::decimal(valueAs<Integer>(slot));
}

Cell readNumber(const char* slot, uint16_t) {
  // Undoes what writeNumber did: 29 in the slot counts as 2900 hundredths, and the power -4 makes
  // 0.29 of them. A number that is not finite is read as null.
  const auto number = movePoint(Cell::fromReal(valueAs<double>(slot)), -kPlacesOfHundredths);
  return number ? Cell::fromReal(*number) : Cell();
}

Cell readBoolean(const char* slot, uint16_t) {
  return Cell::boolean(valueAs<int16_t>(slot) != 0);
}

Cell readDate(const char* slot, uint16_t) {
  const auto day = valueAs<int32_t>(slot);
  return day == kNoDate ? Cell() : Cell::date(day);
}

Cell readTime(const char* slot, uint16_t) {
  const auto seconds = valueAs<int32_t>(slot);
  return seconds == kNoTime ? Cell() : Cell::time(seconds * kMicrosPerSecond);
}

Cell readDateTime(const char* slot, uint16_t) {
  const auto [day, seconds] = valueAs<DateTime>(slot);
  // Without a time (kNoTime is negative) it is midnight.
  return day == kNoDate ? Cell() : Cell::timestamp(day, std::max(seconds, 0) * kMicrosPerSecond);
}

Cell readString(const char* slot, uint16_t length) {
  return Cell::text({slot, strnlen(slot, length)});
}

struct FieldForm {
  FieldType type;
  FieldWriter write;
  Cell (*read)(const char* slot, uint16_t length);
};
// Writer and reader of a row must agree on the bytes: smallIntegerOf and readInteger need the same
// integer type, and both number rows count in hundredths.
constexpr FieldForm kFieldForms[] = {
    {FieldType::String, writeString, readString},
    {FieldType::Number, writeNumber, readNumber},
    {FieldType::Currency, writeNumber, readNumber},
    {FieldType::Int32s, writeFixed<smallIntegerOf<int32_t>>, readInteger<int32_t>},
    {FieldType::Int32u, writeFixed<smallIntegerOf<uint32_t>>, readInteger<uint32_t>},
    {FieldType::Int16s, writeFixed<smallIntegerOf<int16_t>>, readInteger<int16_t>},
    {FieldType::Int16u, writeFixed<smallIntegerOf<uint16_t>>, readInteger<uint16_t>},
    {FieldType::Int8s, writeFixed<smallIntegerOf<int8_t>>, readInteger<int8_t>},
    {FieldType::Int8u, writeFixed<smallIntegerOf<uint8_t>>, readInteger<uint8_t>},
    {FieldType::Boolean, writeBoolean, readBoolean},
    {FieldType::Date, writeFixed<dayOf>, readDate},
    {FieldType::Time, writeFixed<secondsOf>, readTime},
    {FieldType::DateTime, writeFixed<dateTimeOf>, readDateTime},
};

}  // namespace

FieldWriter fieldWriter(FieldType type, uint16_t length) {
  const auto* form = std::ranges::find(kFieldForms, type, &FieldForm::type);
  // The writers of fixed types ignore the length they are given, so a slot that is too short must
  // be refused here, or they would write past its end.
  if (form == std::end(kFieldForms) || length == 0 || length < FixedSizeOf(type)) return nullptr;
  return form->write;
}

FieldWriter wholeFieldWriter(FieldType type, uint16_t length) {
  const FieldWriter writer = fieldWriter(type, length);
  return writer == writeString ? writeWholeString : writer;
}

Cell fieldValue(FieldType type, const char* slot, uint16_t length) {
  return std::ranges::find(kFieldForms, type, &FieldForm::type)->read(slot, length);
}

void failOnMisfit(const std::string& name, const Cell& cell) {
  constexpr size_t kMostBytesShown = 40;
  CellTextRoom room;
  // The bytes of a blob may be no valid text, hence repairText. Failure formats its message while
  // it is constructed, so `shown` has to live only until then.
  const std::string shown = repairText(cutText(textOf(cell, room), kMostBytesShown));
  throw Failure(DriverCode::Failed, textId::sqlValueMisfit, {name, shown.c_str()});
}

void failOnMisfit(const std::string& name, const Cell& cell, FieldType type, uint16_t length) {
  constexpr uint32_t kTextTooLong = 50326;  // a text in res/strings
  CellTextRoom room;
  // Bytes that are no valid text are a misfit at any size; when short enough, they get the general
  // message below. The sizes named are in bytes, without the closing zero.
  if (const size_t size = textOf(cell, room).size(); type == FieldType::String && size >= length)
    throw TextTooLong(DriverCode::Failed, kTextTooLong,
                      {name, std::to_string(size), std::to_string(length - 1)});
  failOnMisfit(name, cell);
}

std::optional<int64_t> integerOf(const Cell& cell) {
  // Taken directly, a decimal keeps all its digits, while a double is exact only up to 2^53. Those
  // with a scale go on: 12.00 gives 12, 12.50 nothing.
  if (cell.kind == CellKind::Decimal && cell.scale == 0) return cell.integer;
  const auto number = movePoint(cell, 0);
  // 2^63 is the first double too large for int64_t, and casting it would be undefined.
  if (!number || *number != std::trunc(*number) || std::abs(*number) >= 0x1p63) return {};
  return int64_t(*number);
}

std::optional<bool> truthOf(const Cell& cell) {
  constexpr std::pair<std::string_view, bool> kWords[] = {
      {"true", true},   {"t", true},  {"yes", true}, {"y", true},
      {"false", false}, {"f", false}, {"no", false}, {"n", false},
  };
  // Numbers come first, so the text "0" is false and "2" is true; the words are tried only for
  // texts that are no number.
  if (const auto number = movePoint(cell, 0)) return *number != 0;
  if (cell.kind != CellKind::Text) return {};
  // This bit tells a small letter from a capital.
  const auto inSmallLetters = [](char c) {
    // A blank is 0x20, so 'T' (0x54) becomes 't' (0x74). Other characters change too, but none of
    // them into a small letter, so they cannot match a word by mistake.
    return char(c | ' ');
  };
  for (const auto& [word, truth] : kWords)
    if (std::ranges::equal(withoutBlanks(cell.bytes), word, {}, inSmallLetters)) return truth;
  return {};
}

std::optional<DateTime> dateTimeOf(const Cell& cell) {
  const Cell moment = momentOf(cell);
  if (moment.kind != CellKind::Date && moment.kind != CellKind::Timestamp) return {};
  // Cell::date leaves `integer` at 0, which makes the midnight. Fractions of a second are dropped.
  return DateTime{moment.day, int32_t(moment.integer / kMicrosPerSecond)};
}

std::optional<int32_t> secondsOf(const Cell& cell) {
  const Cell moment = momentOf(cell);
  // A timestamp gives its time of day, but a date alone gives nothing here, not midnight.
  if (moment.kind != CellKind::Time && moment.kind != CellKind::Timestamp) return {};
  return int32_t(moment.integer / kMicrosPerSecond);
}

}  // namespace vr::cells
