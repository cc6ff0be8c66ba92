// Numbers as text, and back.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "framework/base/date.h"

namespace vr {

// A number in at least `width` characters, filled with zeros or blanks from the left.
std::string formatPadded(int64_t value, bool zeros = false, int width = 0);
std::string isoDate(const CalendarDate&);  // "2024-03-05"
std::string isoTime(const TimeOfDay&);     // "14:05:09"

namespace QMString {
// formatPadded by other names, which nothing here uses.
inline std::string FormatUnsignedPadded(uint16_t v, bool zeros, int width) {
  return formatPadded(v, zeros, width);
}
inline std::string FormatSignedPadded(int16_t v, bool zeros, int width) {
  return formatPadded(v, zeros, width);
}
inline std::string FormatULongPadded(uint32_t v, bool zeros, int width) {
  return formatPadded(v, zeros, width);
}
inline std::string FormatLongPadded(int32_t v, bool zeros, int width) {
  return formatPadded(v, zeros, width);
}
// The digits without a sign, 15 of them significant. The value is in hundredths unless inUnits is set.
std::string FormatDouble(double value, bool& negative, int decimals, bool inUnits);
}  // namespace QMString

inline std::string QMFormatIntWidth(int16_t v, int width) {  // Also called QMMakeWidthFormat.
  return formatPadded(v, false, width);
}
// With `fixed` the precision counts decimals. Else it counts digits, and an exponent is written where that is
// shorter.
std::string formatNumber(double value, int precision, bool fixed);    // "." separates
std::string QMFormatNumber(double value, int precision, bool fixed);  // the user's separator
std::optional<double> QMParseNumber(std::string_view);                // "." separates; blanks only in front
std::optional<double> QMParseNumberLocale(std::string_view);          // the user's separator
// As QMParseNumber, in hundredths. The point is moved in the text, since a multiplication could change the
// last digit.
std::optional<double> parseHundredths(std::string_view);
int32_t QMAtoi(std::string_view);  // Reads the digits that the text begins with; 0 if there are none.

}  // namespace vr
