/*
 * Turns the stored bytes of a value into a Cell, with a reader for each way of storing one.
 * setColumnType looks up a column's letter and width in kColumnTypes and puts the field type and
 * the reader into the Column; reading a value then means calling that reader with the value's
 * bytes. The readers keep no state. Those for a fixed width do not check the size themselves, but
 * count on the width that the lookup has matched.
 */
#include "plugins/database/common/xbase/column.h"

#include <bit>

#include "framework/base/date.h"
#include "platform/base/ascii.h"
#include "plugins/database/common/xbase/source_file.h"

namespace vr::xbase {
namespace {

constexpr int kMoneyDecimals = 4;
// Day numbers are one less than Julian days. These are the first and the last day of the years 1 to 9999.
constexpr uint32_t kFirstJulianDay = 1721426, kLastJulianDay = 5373484;
constexpr uint32_t kMillisPerSecond = 1000, kMillisPerDay = kSecondsPerDay * kMillisPerSecond;

// Some programs fill with zeros instead of blanks.
bool isFiller(char c) {
  return c == ' ' || c == 0;
}

// Blanks go eight at a time first, then singly together with zeros: eleven blanks behind a text
// take one long step and three short ones.
std::string_view withoutTrailingFiller(std::string_view bytes) {
  constexpr std::string_view kManyBlanks = "        ";
  while (bytes.ends_with(kManyBlanks)) bytes.remove_suffix(kManyBlanks.size());
  while (!bytes.empty() && isFiller(bytes.back())) bytes.remove_suffix(1);
  return bytes;
}

std::string_view withoutFiller(std::string_view bytes) {
  while (!bytes.empty() && isFiller(bytes.front())) bytes.remove_prefix(1);
  while (!bytes.empty() && isFiller(bytes.back())) bytes.remove_suffix(1);
  return bytes;
}

Cell readTextColumn(std::string_view bytes) {
  return Cell::text(withoutTrailingFiller(bytes));
}

// A number with an exponent or with very many digits is left to those who read texts.
Cell readNumberColumn(std::string_view bytes) {
  const std::string_view text = withoutFiller(bytes);
  // Stars stand for a number that was too wide for its column.
  if (text.empty() || text.front() == '*') return {};
  const bool isNegative = text.front() == '-';
  // The digits are gathered as if there were no point. "-12.50" gives 1250 with two digits before
  // the point, and so -1250 with 4 - 2 = 2 decimals.
  int64_t digits = 0;
  int digitCount = 0, digitsBeforePoint = -1;
  for (const char c : text.substr(isNegative)) {
    // Leading zeros count towards the limit too. A digit beyond it, like a second point, falls to
    // the last branch, which hands over the whole text.
    if (isAsciiDigit(c) && digitCount < cells::kMostDecimalDigits) {
      digits = digits * 10 + (c - '0');
      ++digitCount;
    } else if ((c == '.' || c == ',') && digitsBeforePoint < 0) {
      digitsBeforePoint = digitCount;
    } else {
      return Cell::text(text);
    }
  }
  // Only a sign or a point was there, which counts as null.
  if (digitCount == 0) return {};
  return Cell::decimal(isNegative ? -digits : digits,
                       digitsBeforePoint < 0 ? 0 : digitCount - digitsBeforePoint);
}

Cell readDateColumn(std::string_view bytes) {
  // Filler counts as the digit 0, so a blank column ends as 0 and is null. The eight digits of the
  // column fit an int: 20240229 is split into 2024, 2 and 29.
  int number = 0;
  for (const char c : bytes) {
    if (!isFiller(c) && (c < '0' || c > '9')) return Cell::text(bytes);
    number = number * 10 + (isFiller(c) ? 0 : c - '0');
  }
  if (number == 0) return {};
  const int32_t day = QMDateToDayNumber(number / 10000, number / 100 % 100, number % 100);
  return day == kNoDate ? Cell::text(bytes) : Cell::date(day);
}

Cell readLogicalColumn(std::string_view bytes) {
  // Setting the bit of the blank turns capitals into small letters, so 'T' and 't' meet in one
  // case. Anything else, such as a blank or '?', is null.
  switch (bytes.front() | ' ') {
    case 't':
    case 'y': return Cell::boolean(true);
    case 'f':
    case 'n': return Cell::boolean(false);
    default: return {};
  }
}

Cell readIntegerColumn(std::string_view bytes) {
  // The cast brings back the sign: four bytes of 0xFF are -1.
  return Cell::decimal(int32_t(littleEndianAt<uint32_t>(bytes, 0)));
}

Cell readMoneyColumn(std::string_view bytes) {
  // The bytes 39 30 and six zeros are 12345, which stands for 1.2345.
  return Cell::decimal(int64_t(littleEndianAt<uint64_t>(bytes, 0)), kMoneyDecimals);
}

Cell readDoubleColumn(std::string_view bytes) {
  return Cell::fromReal(std::bit_cast<double>(littleEndianAt<uint64_t>(bytes, 0)));
}

Cell readTimestampColumn(std::string_view bytes) {
  const auto day = littleEndianAt<uint32_t>(bytes, 0);
  // It may be raised by one below: 46799999 becomes 46800000, which is 13:00:00. The last
  // millisecond of a day stays as it is, since one more would belong to the next day.
  auto millis = littleEndianAt<uint32_t>(bytes, 4);
  // The bytes are tested for blanks as well, because four blanks read as a day are 538976288,
  // which would come out as a text instead of null.
  if (day == 0 || withoutFiller(bytes).empty()) return {};
  if (day < kFirstJulianDay || day > kLastJulianDay || millis >= kMillisPerDay) return Cell::text(bytes);
  // FoxPro often stores a whole second as one millisecond less.
  if (millis % kMillisPerSecond == kMillisPerSecond - 1 && millis + 1 < kMillisPerDay) ++millis;
  return Cell::timestamp(int32_t(day - 1), int64_t(millis) * (cells::kMicrosPerSecond / kMillisPerSecond));
}

Cell readBlockColumn(std::string_view bytes) {
  // Four blanks are an empty number as a text.
  const bool isBinary = bytes.size() == sizeof(uint32_t) && bytes != "    ";
  const Cell block = isBinary ? Cell::decimal(littleEndianAt<uint32_t>(bytes, 0)) : readNumberColumn(bytes);
  // Block 0 means that there is no memo. A text that is no number is passed on as it is.
  return block.kind == CellKind::Decimal && block.integer == 0 ? Cell() : block;
}

struct ColumnType {
  char letter;
  uint16_t width;  // 0: any
  FieldType type;
  CellReader read;
};
// The first match counts, so the B of width 8 must stand before the B of any width; otherwise
// doubles would be read as block numbers.
constexpr ColumnType kColumnTypes[] = {
    {'C', 0, FieldType::String, readTextColumn},        {'N', 0, FieldType::Number, readNumberColumn},
    {'F', 0, FieldType::Number, readNumberColumn},      {'D', 8, FieldType::Date, readDateColumn},
    {'L', 1, FieldType::Boolean, readLogicalColumn},    {'I', 4, FieldType::Int32s, readIntegerColumn},
    {'Y', 8, FieldType::Currency, readMoneyColumn},     {'B', 8, FieldType::Number, readDoubleColumn},
    {'T', 8, FieldType::DateTime, readTimestampColumn}, {'M', 0, FieldType::PersistentMemo, readBlockColumn},
    {'B', 0, FieldType::Blob, readBlockColumn},         {'G', 0, FieldType::Blob, readBlockColumn},
    {'P', 0, FieldType::Blob, readBlockColumn},
};

}  // namespace

// The width must be set before the call, since it takes part in the choice. A width of 0 is
// refused even for a known letter, as readers such as readLogicalColumn need at least one byte.
bool setColumnType(Column& column, char letter) {
  for (const ColumnType& type : kColumnTypes) {
    if (type.letter != letter || (type.width && type.width != column.width)) continue;
    column.type = type.type;
    column.read = type.read;
    return column.width > 0;
  }
  return false;
}

}  // namespace vr::xbase
