// One value as a database has it, before it becomes a field of a record.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace vr::cells {

enum class CellKind : uint8_t { Null, Decimal, Real, Boolean, Date, Time, Timestamp, Text, Bytes };

inline constexpr int64_t kMicrosPerSecond = 1'000'000;

struct Cell {
  static Cell decimal(int64_t digits, int scale = 0) {
    return {.kind = CellKind::Decimal, .scale = int16_t(scale), .integer = digits};
  }
  static Cell fromReal(double value) { return {.kind = CellKind::Real, .real = value}; }
  static Cell boolean(bool value) { return {.kind = CellKind::Boolean, .integer = value}; }
  static Cell date(int32_t day) { return {.kind = CellKind::Date, .day = day}; }
  static Cell time(int64_t micros) { return {.kind = CellKind::Time, .integer = micros}; }
  static Cell timestamp(int32_t day, int64_t micros) {
    return {.kind = CellKind::Timestamp, .day = day, .integer = micros};
  }
  static Cell text(std::string_view text) { return {.kind = CellKind::Text, .bytes = text}; }
  static Cell blob(std::string_view bytes) { return {.kind = CellKind::Bytes, .bytes = bytes}; }

  CellKind kind = CellKind::Null;
  int16_t scale = 0;    // How many of a decimal's digits stand behind the point: 0 to kMostDecimalDigits.
  int32_t day = 0;      // The day number of a date or timestamp.
  int64_t integer = 0;  // A decimal's digits, a boolean, or the microseconds since midnight.
  double real = 0;
  std::string_view bytes;  // The cell does not own them.
};
inline constexpr int kMostDecimalDigits = 18;

// The value as SQL writes it, without quotes: "0.29", "true", "2024-02-29 13:05:00.25". The result lies in
// `room`, or where the cell's own bytes lie.
using CellTextRoom = std::array<char, 48>;
std::string_view textOf(const Cell&, CellTextRoom& room);

// Reads "2024-02-29", "13:05", "13:05:00.25", or a date and a time with a blank or "T" between them. A zone
// behind the time is ignored. Answers nothing for any other text and for a day that does not exist.
std::optional<Cell> parseMoment(std::string_view);

// A number times ten to the power of `places` (-2 to 2), as if the point were moved in its shortest text:
// 0.29 gives exactly 29. Texts are read as numbers. Answers nothing for all that is no finite number.
std::optional<double> movePoint(const Cell&, int places);
// The quick way of movePoint, for all but huge decimals and for reals that are whole hundredths. Answers
// false for the rest.
bool movePointWithoutText(const Cell&, int places, double& moved);

std::string_view withoutBlanks(std::string_view);  // Drops those at both ends.

}  // namespace vr::cells
