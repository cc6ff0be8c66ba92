/*
 * Turns cells into SQL text and back, and moves the decimal point of numbers without the rounding
 * of a plain multiplication. CellWriter appends piece by piece to the caller's room, as textOf
 * chooses by the cell's kind. For parseMoment, MomentReader takes date, separator, time, fraction
 * and zone from the front of the text, in that order. movePoint tries arithmetic on whole numbers
 * first and goes through the written text only when movePointWithoutText declines.
 */
#include "plugins/database/common/cells/cell.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "framework/base/date.h"
#include "framework/base/decimal.h"

namespace vr::cells {
namespace {

constexpr int64_t kLargestExactInteger = int64_t(1) << 53;  // Beyond it a double leaves out integers.
constexpr int kDigitsOfMicros = 6;

class CellWriter {
 public:
  explicit CellWriter(CellTextRoom& room) : room_(room), at_(room.data()) {}
  std::string_view text() const { return {room_.data(), at_}; }

  // The shortest text that reads as the same number. Very small and very large ones would not fit without an
  // exponent.
  void real(double value) {
    // Written out, 1e300 would take 301 digits, and the room has 48. Zero lies below 1e-4 too, but
    // is simply "0".
    const bool needsExponent = value != 0 && (std::abs(value) < 1e-4 || std::abs(value) >= 1e15);
    const auto format = needsExponent ? std::chars_format::scientific : std::chars_format::fixed;
    at_ = std::to_chars(at_, room_.end(), value, format).ptr;
  }

  void decimal(int64_t digits, int scale) {
    // The sign is written by itself because the whole part may be 0: digits -5 with scale 2 give
    // "-", "0" and ".05".
    if (digits < 0) *at_++ = '-';
    // Not -digits, which the smallest integer has not.
    const uint64_t magnitude = digits < 0 ? 0 - uint64_t(digits) : uint64_t(digits);
    const auto unit = uint64_t(kPowersOfTen[scale]);
    padded(magnitude / unit, 1);
    if (scale > 0) after('.', magnitude % unit, scale);
  }

  void date(int32_t day) {
    const CalendarDate date = QMDayNumberToDate(day);
    if (date.year < 0) *at_++ = '-';
    padded(std::abs(date.year), 4);
    after('-', date.month, 2);
    after('-', date.day, 2);
  }

  void time(int64_t micros) {
    const TimeOfDay time = QMSecondsToTime(int32_t(micros / kMicrosPerSecond));
    padded(time.hour, 2);
    after(':', time.minute, 2);
    after(':', time.second, 2);
    // Past this line at least one of the six digits is not 0, so the loop that strips zeros stops
    // at it: 250000 gives ".250000", then ".25".
    if (micros % kMicrosPerSecond == 0) return;
    after('.', micros % kMicrosPerSecond, kDigitsOfMicros);
    while (at_[-1] == '0') --at_;
  }

  void timestamp(int32_t day, int64_t micros) {
    date(day);
    *at_++ = ' ';
    time(micros);
  }

 private:
  void padded(uint64_t number, int width) {
    char digits[20];
    char* end = std::to_chars(digits, std::end(digits), number).ptr;
    at_ = std::fill_n(at_, std::max(0, width - int(end - digits)), '0');
    at_ = std::copy(digits, end, at_);
  }
  void after(char separator, uint64_t number, int width) {
    *at_++ = separator;
    padded(number, width);
  }

  CellTextRoom& room_;
  char* at_;
};

// Each call takes what it reads from the front of the text, and leaves the text alone when it fails.
struct MomentReader {
  bool take(char c) {
    if (!rest.starts_with(c)) return false;
    rest.remove_prefix(1);
    return true;
  }

  // Answers -1 unless that many digits stand at the position.
  int digitsAt(size_t position, size_t count) const {
    if (rest.size() < position + count) return -1;
    int number = 0;
    for (size_t i = position; i < position + count; ++i) {
      if (rest[i] < '0' || rest[i] > '9') return -1;
      number = number * 10 + (rest[i] - '0');
    }
    return number;
  }

  int32_t takeDay() {
    constexpr size_t kLength = sizeof "2024-02-29" - 1;
    if (rest.size() < kLength || rest[4] != '-' || rest[7] != '-') return kNoDate;
    const int year = digitsAt(0, 4), month = digitsAt(5, 2), dayOfMonth = digitsAt(8, 2);
    if (year < 0 || month < 0 || dayOfMonth < 0) return kNoDate;
    const int32_t day = QMDateToDayNumber(year, month, dayOfMonth);
    if (day != kNoDate) rest.remove_prefix(kLength);
    return day;
  }

  // Takes "13:05", or "13:05:00" when the text goes on so.
  int32_t takeSeconds() {
    const int hour = digitsAt(0, 2), minute = digitsAt(3, 2);
    // Two digits at position 3 prove that rest[2] exists; likewise digitsAt(6, 2) is asked before
    // rest[5]. For "13:05:7" hasSecond is false, and restIsZone refuses the ":7" left over.
    if (hour < 0 || minute < 0 || rest[2] != ':') return kNoTime;
    const bool hasSecond = digitsAt(6, 2) >= 0 && rest[5] == ':';
    const int32_t seconds = QMTimeToSeconds(hour, minute, hasSecond ? digitsAt(6, 2) : 0);
    if (seconds != kNoTime) rest.remove_prefix(hasSecond ? 8 : 5);
    return seconds;
  }

  // In microseconds. Further digits are dropped.
  int64_t takeFraction() {
    if (!take('.')) return 0;
    int64_t micros = 0;
    // ".25" gives 2 * 100000 + 5 * 10000 = 250000. After six digits `unit` is 0, so the loop still
    // removes what follows but adds nothing.
    for (int64_t unit = kMicrosPerSecond / 10; digitsAt(0, 1) >= 0; unit /= 10) {
      micros += unit * digitsAt(0, 1);
      rest.remove_prefix(1);
    }
    return micros;
  }

  bool restIsZone() const {
    if (rest.empty() || rest == "Z") return true;
    // An offset needs at least two digits behind its sign, as in "+02", "+0200" or "+02:00".
    return (rest[0] == '+' || rest[0] == '-') && digitsAt(1, 2) >= 0 &&
           rest.find_first_not_of("0123456789:", 1) == rest.npos;
  }

  std::string_view rest;
};

}  // namespace

std::string_view textOf(const Cell& cell, CellTextRoom& room) {
  CellWriter writer(room);
  switch (cell.kind) {
    case CellKind::Null: break;
    case CellKind::Decimal: writer.decimal(cell.integer, cell.scale); break;
    case CellKind::Real: writer.real(cell.real); break;
    case CellKind::Boolean: return cell.integer ? "true" : "false";
    case CellKind::Date: writer.date(cell.day); break;
    case CellKind::Time: writer.time(cell.integer); break;
    case CellKind::Timestamp: writer.timestamp(cell.day, cell.integer); break;
    case CellKind::Text:
    case CellKind::Bytes: return cell.bytes;
  }
  return writer.text();
}

std::optional<Cell> parseMoment(std::string_view text) {
  MomentReader reader{withoutBlanks(text)};
  // A failed takeDay leaves the text whole, so a time alone is read from its start. "2024-02-31"
  // cannot pass as a time, since a "-" stands where takeSeconds needs the second digit of the
  // minute.
  const int32_t day = reader.takeDay();
  if (day != kNoDate && reader.rest.empty()) return Cell::date(day);
  if (day != kNoDate && !reader.take(' ') && !reader.take('T')) return {};

  const int32_t seconds = reader.takeSeconds();
  if (seconds == kNoTime) return {};
  const int64_t micros = seconds * kMicrosPerSecond + reader.takeFraction();
  if (!reader.restIsZone()) return {};
  return day == kNoDate ? Cell::time(micros) : Cell::timestamp(day, micros);
}

bool movePointWithoutText(const Cell& cell, int places, double& moved) {
  if (cell.kind == CellKind::Decimal || cell.kind == CellKind::Boolean) {
    // Within these bounds the conversion to double is exact. The decimal 0.29 has digits 29 and
    // scale 2, so with places 2 the power is 0 and the result 29.
    if (cell.integer < -kLargestExactInteger || cell.integer > kLargestExactInteger) return false;
    moved = timesPowerOfTen(double(cell.integer), places - cell.scale);
    return true;
  }
  double hundredths = 0;
  if (cell.kind != CellKind::Real || !asWholeHundredths(cell.real, hundredths)) return false;
  // The double 0.29 times 100 would be 28.999999999999996. Starting from 29 whole hundredths,
  // places 2 leave the power 0 and the number 29.
  moved = timesPowerOfTen(hundredths, places - 2);
  return true;
}

std::optional<double> movePoint(const Cell& cell, int places) {
  if (double moved; movePointWithoutText(cell, places, moved)) return moved;
  if (cell.kind != CellKind::Decimal && cell.kind != CellKind::Real && cell.kind != CellKind::Text) return {};
  CellTextRoom room;
  std::string_view text = withoutBlanks(textOf(cell, room));
  if (text.starts_with('+')) text.remove_prefix(1);
  return movePointInText(text, places);
}

// Only the space counts as a blank; tabs and line ends stay. The result points into the same
// bytes, and is empty if there were only spaces.
std::string_view withoutBlanks(std::string_view text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  return text;
}

}  // namespace vr::cells
