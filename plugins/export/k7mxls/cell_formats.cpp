#include "plugins/export/k7mxls/cell_formats.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "model/enums.h"
#include "platform/base/enum_size.h"
#include "platform/base/text.h"
#include "plugins/export/common/plain_text.h"

namespace vr {
namespace {

constexpr int32_t kMostDecimals = 10;

// The text in quotes, so that none of it has a meaning in a format code. Quotes and backslashes within it
// stand outside of them, behind a backslash.
std::string literal(const char* text) {
  if (!text || !*text) return {};
  std::string quoted = "\"";
  const std::string_view all = text;
  for (size_t at = 0; at < all.size();) {
    const char32_t c = nextCharacter(all, at);
    if (c == '"' || c == '\\')
      quoted += {'"', '\\', char(c), '"'};
    else
      appendCharacter(quoted, c < ' ' ? U' ' : characterForXml(c));
  }
  return quoted + '"';
}

// The parts of a date or time that are shown, and what stands between them. Each separator follows its part:
// without the day, "March 5, 2024" is "March 2024".
std::string joined(const std::array<std::string, 3>& parts, const char* first, const char* second) {
  std::string code = parts[0];
  if (!code.empty() && !(parts[1] + parts[2]).empty()) code += literal(first);
  code += parts[1];
  if (!parts[1].empty() && !parts[2].empty()) code += literal(second);
  return code + parts[2];
}

// The code of a kind, which counts as in VRYearType and its like. The last kind, "not shown", has none.
std::string picked(std::initializer_list<const char*> codes, int32_t kind) {
  return kind >= 0 && size_t(kind) < codes.size() ? codes.begin()[kind] : "";
}

std::string weekdayCode(const ExportDateFormat& date) {
  constexpr std::pair<const char*, const char*> kEnclosures[] = {
      {"", ""}, {"(", ")"}, {"(", ")"}, {"[", "]"}, {"[", "]"}};
  const std::string weekday = picked({"ddd", "dddd"}, date.leadingDayType.value);
  if (weekday.empty()) return "";
  const auto& [opening, closing] =
      kEnclosures[std::clamp<int32_t>(date.leadingDayEnclosure.value, 0, std::size(kEnclosures) - 1)];
  // Without anything between them, "ddd" and "d" would be the whole name of the day.
  std::string separator = literal(date.leadingDaySeparator.value);
  if (separator.empty()) separator = "\"\"";
  const std::string enclosed = literal(opening) + weekday + literal(closing);
  return date.leadingDayPosition.value == vrTrailingDayOfWeek ? separator + enclosed : enclosed + separator;
}

// Such as the Japanese one, whose years a sheet cannot count.
bool hasOwnYears(const ExportDateFormat& date) {
  return date.calendarType.value >= vrJapaneseCalendar && date.calendarType.value <= vrHebrewCalendar;
}

std::string dateCode(const ExportDateFormat& date) {
  const std::string year = picked({"yy", "yyyy"}, date.yearType.value);
  const std::string month = picked({"m", "mm", "mmm", "mmmm"}, date.monthType.value);
  const std::string day = picked({"d", "dd"}, date.dayType.value);
  const std::array<std::string, 3> orders[] = {{year, month, day}, {day, month, year}, {month, day, year}};
  static_assert(std::size(orders) == enumSize<VRDateOrder>());
  const std::string plain = literal(date.prefixSeparator.value) +
                            joined(orders[std::clamp(date.order.value, 0, 2)], date.firstSeparator.value,
                                   date.secondSeparator.value) +
                            literal(date.suffixSeparator.value);
  const bool weekdayTrails = date.leadingDayPosition.value == vrTrailingDayOfWeek;
  return weekdayTrails ? plain + weekdayCode(date) : weekdayCode(date) + plain;
}

// A spreadsheet has texts of its own for the halves of the day. It takes minutes alone for a month, so they
// have no code.
std::optional<std::string> timeCode(const ExportTimeFormat& time) {
  const std::string hours = picked({"hh", "h"}, time.hourType.value);
  const std::string minutes = picked({"mm", "m"}, time.minuteType.value);
  const std::string seconds = picked({"ss", "s"}, time.secondType.value);
  if (!minutes.empty() && hours.empty() && seconds.empty()) return {};
  const std::string code =
      joined({hours, minutes, seconds}, time.hourMinuteSeparator.value, time.minuteSecondSeparator.value);
  if (time.timeBase.value != vr12Hour) return code;
  if (code.empty()) return "AM/PM";
  return time.amPmType.value == vrAmPmBefore ? "AM/PM " + code : code + " AM/PM";
}

// The rounding counts from 0.00001 to a million as 1 to 12, and goes on with a millionth; 0 is none of its
// own.
std::optional<int> roundingOf(const ExportNumberFormat& number, int decimals) {
  constexpr int32_t kMillion = 12;
  const int32_t type = number.roundingType.value;
  const int rounded = type > kMillion ? type - 7 : 6 - type;
  return type > 0 && rounded < decimals ? std::optional(rounded) : std::nullopt;
}

// What is left of a code without its literals.
std::string lettersOf(std::string_view code) {
  std::string letters;
  for (size_t at = 0; at < code.size(); ++at) {
    if (code[at] == '\\')
      ++at;
    else if (code[at] == '"')
      at = std::min(code.find('"', at + 1), code.size());
    else
      letters += code[at];
  }
  return letters;
}

struct Signs {
  const char *before, *behind;
};
constexpr Signs kSigns[] = {{"", ""}, {"-", ""}, {"", "-"}, {"(", ")"}};  // by VRNegativeType
static_assert(std::size(kSigns) == enumSize<VRNegativeType>());

}  // namespace

CellFormat numberFormatOf(const ExportNumberFormat& number, ExportValueType type) {
  // Pages show a whole number with all its digits, and the text for zero only in place of a real 0.
  const bool isWhole = type < ExportValueType::Number;
  const bool hasLeadingZero = number.leadingZero.value || !number.decimalPlaces.value || isWhole;
  std::string digits = number.thousandsSeparators.value ? "#,##" : "";
  digits += hasLeadingZero ? '0' : '#';
  const int32_t decimals = std::clamp(number.decimalPlaces.value, 0, kMostDecimals);
  if (decimals) digits += '.' + std::string(size_t(decimals), '0');

  // A fixed symbol stands at the cell's edge: "* " fills the cell with blanks up to the digits. Behind them
  // it needs none, since they are at the right edge anyway.
  const bool hasSymbol = number.currencySymbolType.value != vrCSTNoSymbol && number.currencySymbol.value;
  const char* const plainSymbol = hasSymbol ? number.currencySymbol.value : "";
  const std::string symbol = literal(plainSymbol);
  const bool leads = number.currencyPosition.value <= vrLeadingCurrencyOutsideNegative;
  // The sign stands between the symbol and the digits.
  const bool isInside = number.currencyPosition.value == vrLeadingCurrencyInsideNegative ||
                        number.currencyPosition.value == vrTrailingCurrencyInsideNegative;
  const bool isFixed = !symbol.empty() && number.currencySymbolType.value == vrCSTFixedSymbol;
  const std::string before = leads ? symbol + (isFixed ? "* " : "") : "", behind = leads ? "" : symbol;

  const Signs& sign = kSigns[std::clamp<int32_t>(number.negativeType.value, vrNotNegative, vrBracketed)];
  const std::string positive = before + digits + behind;
  const std::string negative =
      isInside ? before + sign.before + digits + sign.behind + behind : sign.before + positive + sign.behind;
  const bool isReversed = number.displayReverseSign.value != 0;
  std::string code = isReversed ? negative + ';' + positive : positive + ';' + negative;
  const bool hasText = number.zeroValue && *number.zeroValue;
  const std::string zero = hasText ? before + literal(number.zeroValue) + behind : positive;
  code += ';' + (number.suppressIfZero.value ? "" : zero);
  // Given once more for negative numbers, it gets no sign from them: some programs would show "-0".
  const std::string forZeros =
      hasText && !isWhole ? zero + ';' + zero + ';' + zero : positive + ';' + positive;
  return {code, 0.5 * std::pow(10, -decimals), forZeros, roundingOf(number, decimals), plainSymbol};
}

std::string momentFormatCode(const ExportFieldFormatSet& set, ExportValueType type) {
  enum Order { DateThenTime, TimeThenDate, DateOnly, TimeOnly };
  if (type == ExportValueType::Date) return set.date && !hasOwnYears(*set.date) ? dateCode(*set.date) : "";
  if (type == ExportValueType::Time) return set.time ? timeCode(*set.time).value_or("") : "";
  if (type != ExportValueType::DateTime || !set.date || !set.time || !set.dateTime) return "";
  const int32_t order = set.dateTime->order.value;
  if (order != TimeOnly && hasOwnYears(*set.date)) return "";
  const std::string date = dateCode(*set.date);
  if (order == DateOnly) return date;
  const std::optional<std::string> time = timeCode(*set.time);
  if (!time || order == TimeOnly || date.empty()) return time.value_or("");
  if (time->empty()) return date;
  // Behind hours or before seconds, a month would be minutes.
  const std::string letters[] = {lettersOf(date), lettersOf(*time)};
  if (order == TimeThenDate ? letters[1].ends_with('h') && letters[0].starts_with('m')
                            : letters[0].ends_with('m') && letters[1].starts_with('s'))
    return "";
  // Without anything between them, "mm" and "mmmm" would be one.
  std::string separator = literal(set.dateTime->separator.value);
  if (separator.empty()) separator = "\"\"";
  return order == TimeThenDate ? *time + separator + date : date + separator + *time;
}

}  // namespace vr
