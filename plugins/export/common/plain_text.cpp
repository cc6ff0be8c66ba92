/*
 * Writes the values of a report as plain text that does not depend on its formats. appendPlain
 * chooses by type and leaves the digits to small helpers that append to the caller's string.
 * Numbers with at most two decimals take a short path with integers, and the others go to
 * formatNumber.
 */
#include "plugins/export/common/plain_text.h"

#include <charconv>
#include <cmath>

#include "framework/base/number_text.h"

namespace vr {
namespace {

constexpr int kExactDigits = 15;  // all that a number of the report can hold
constexpr double kMostWhole = 1e15;

void appendWhole(std::string& text, int64_t value) {
  char digits[24];
  text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

// Pads but never cuts: 7 in a width of 2 gives "07", while 12345 in a width of 4 stays whole.
void appendPadded(std::string& text, int32_t value, int width) {
  char digits[12];
  const std::string_view number(digits, std::to_chars(digits, std::end(digits), value).ptr);
  text.append(size_t(std::max(width - int(number.size()), 0)), '0').append(number);
}

// Leaves out the sign of the year, which appendPlain expresses.
void appendDate(std::string& text, const ExportValue& value) {
  appendPadded(text, std::abs(value.year), 4);
  text += '-';
  appendPadded(text, value.month, 2);
  text += '-';
  appendPadded(text, value.day, 2);
}

// Takes seconds since midnight: 30645 gives "08:30:45".
void appendTime(std::string& text, const ExportValue& value) {
  appendPadded(text, value.seconds / 3600, 2);
  text += ':';
  appendPadded(text, value.seconds / 60 % 60, 2);
  text += ':';
  appendPadded(text, value.seconds % 60, 2);
}

}  // namespace

void appendNumber(std::string& text, double value) {
  // Most numbers are whole, or amounts of money.
  const double hundredths = std::nearbyint(value * 100);
  // Dividing back shows whether rounding lost anything: 0.125 becomes 12 hundredths, which are
  // 0.12, so it takes the long way. NaN does too, as it equals nothing.
  if (std::abs(hundredths) >= kMostWhole || hundredths / 100 != value) {
    text += formatNumber(value, kExactDigits, /*fixed=*/false);
    return;
  }
  const auto whole = int64_t(std::abs(hundredths));
  // The sign is written apart, because -0.5 has the whole part 0, which would lose it.
  if (hundredths < 0) text += '-';
  appendWhole(text, whole / 100);
  // 1205 hundredths give "12.05", 1250 give "12.5" and 1200 give "12".
  if (const int rest = int(whole % 100)) {
    text += '.';
    text += char('0' + rest / 10);
    if (rest % 10) text += char('0' + rest % 10);
  }
}

void appendPlain(std::string& text, const ExportValue& value, char dateTimeSeparator) {
  if (value.isNull) return;
  // In XML such a year has a sign. Databases know the letters.
  const bool isBeforeChrist = isMoment(value.type) && value.month && value.year < 0,
             hasSign = isBeforeChrist && dateTimeSeparator == 'T';
  if (hasSign) text += '-';
  switch (value.type) {
    case ExportValueType::Text:
    case ExportValueType::Memo:
      if (value.text) text.append(value.text, value.length);
      break;
    case ExportValueType::Boolean: text += value.number != 0 ? '1' : '0'; break;
    case ExportValueType::Date: appendDate(text, value); break;
    case ExportValueType::Time: appendTime(text, value); break;
    case ExportValueType::DateTime:
      // Without a date, only the time is there.
      if (value.month) {
        appendDate(text, value);
        text += dateTimeSeparator;
      }
      appendTime(text, value);
      break;
    default:
      // Types without a case of their own count as numbers unless they carry bytes.
      if (!value.bytes) appendNumber(text, value.number);
  }
  // Stands behind the time as well: the year -44 gives "0044-03-15 08:30:00 BC", but
  // "-0044-03-15T08:30:00" with the separator 'T'.
  if (isBeforeChrist && !hasSign) text += " BC";
}

std::string inOneLine(std::string_view text) {
  std::string line;
  for (size_t i = 0; i < text.size(); ++i) {
    // Drops the first half of a "\r\n" pair, so that it becomes one blank and not two.
    if (text[i] == '\r' && text.substr(i + 1).starts_with('\n')) continue;
    line += text[i] == '\r' || text[i] == '\n' ? ' ' : text[i];
  }
  return line;
}

}  // namespace vr
