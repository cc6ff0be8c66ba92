/*
 * Reads typed text into stored values by the default formats that literal.cpp also writes with.
 * ParseText hands over to parseByType: numbers are first cleaned by CleanNumberText and come out
 * in hundredths, while dates and times are cut up at their separators. Besides the user's own
 * format, dates may be written as in a formula, "CDate (2001, 03, 15)", or as "2001-03-15".
 * Failure is told by the ok flag, while the value then holds a substitute. FLParseAmount goes a
 * stricter way of its own.
 */
#include "values/typed_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "framework/base/decimal.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "values/default_format.h"
#include "values/format_date.h"
#include "values/literal.h"

namespace vr {
namespace {

constexpr std::string_view kDigits = "0123456789";
constexpr int kFirstTypedYear = 100;  // so that "99" is not taken for the year 99
constexpr size_t kYearDigits = 4;

std::string_view orElse(std::string_view text, std::string_view usual) {
  return text.empty() ? usual : text;
}

// Works by whole characters, as a blank may take several bytes. The answer is a view into the same
// text, and CleanNumberText depends on that to find positions.
std::string_view trimmed(std::string_view text) {
  for (size_t next = 0; !text.empty() && QMIsWhiteSpace(nextCharacter(text, next)); next = 0)
    text.remove_prefix(next);
  while (!text.empty()) {
    const size_t last = characterStart(text, text.size() - 1);
    if (!QMIsAllWhiteSpace(text.substr(last))) break;
    text = text.substr(0, last);
  }
  return text;
}

bool stripAtEitherEnd(std::string_view& text, std::string_view piece) {
  if (!dropBeginning(text, piece)) {
    // The test for an empty piece is needed because every text ends with an empty one. The
    // beginning is tried first, and one end alone is stripped.
    if (piece.empty() || !text.ends_with(piece)) return false;
    text.remove_suffix(piece.size());
  }
  text = trimmed(text);
  return true;
}

// ---- Numbers

// The symbol may stand inside the sign or outside. Answers whether there was a sign.
bool stripDecorations(std::string_view& text, std::string_view symbol, bool allowSign) {
  text = trimmed(text);
  // In "$-5" the symbol goes first and then the sign; in "-$5" the symbol is found by the second
  // try. That try is left out after a first success, so "$5$" keeps one symbol as a bad character.
  const bool hadSymbol = FLStripCurrencySymbol(text, symbol);
  const bool negative = allowSign && FLStripSign(text);
  if (!hadSymbol) FLStripCurrencySymbol(text, symbol);
  return negative;
}

// Where a special blank stands between thousands, people type the usual one.
bool skipThousandsSymbol(std::string_view& text, std::string_view symbol) {
  return dropBeginning(text, orElse(symbol, ",")) ||
         (!symbol.empty() && QMIsAllWhiteSpace(symbol) && dropBeginning(text, " "));
}

// Answers whether there were digits. The loops that call this go on while the answer is true, so
// it must be false when nothing was taken.
bool takeDigits(std::string_view& text, std::string& digits) {
  const std::string_view run = text.substr(0, text.find_first_not_of(kDigits));
  digits += run;
  return dropBeginning(text, run);
}

// Strict: with "," and "." as symbols, "1,234.50" gives 1234.5, but any character left at the end
// gives nothing. Thousands symbols are skipped wherever they stand before the decimal symbol.
std::optional<double> amountOfDigits(std::string_view text, const RDNumericFieldFormatInstance& format) {
  std::string plain;
  while (takeDigits(text, plain) || dropBeginning(text, format.thousandSymbol)) continue;
  if (dropBeginning(text, format.decimalSymbol)) takeDigits(text, plain += '.');
  return text.empty() ? QMParseNumber(plain) : std::nullopt;
}

// In some regions amounts of money have other separators than plain numbers, and ToText writes both.
std::optional<double> amountWithSymbol(std::string_view text, std::string_view symbol) {
  const bool negative = stripDecorations(text, symbol, true);
  auto amount = amountOfDigits(text, defaultAmountFormat(true));
  if (!amount) amount = amountOfDigits(text, defaultAmountFormat(false));
  // The amount is not in hundredths yet. One that would overflow when scaled is refused here.
  if (!amount || !std::isfinite(*amount * kNumberScale)) return {};
  // Subtracting from 0 keeps "-0" from becoming a negative zero.
  return negative ? 0 - *amount : *amount;
}

// In hundredths, or nothing for a text that is no number. With bad characters it is the number that the
// others make.
std::optional<double> typedNumber(std::string_view text, bool allowSign, bool currency, bool& ok) {
  int32_t firstBad = 0;
  const std::string clean = FLValue::CleanNumberText(text, allowSign, currency, &firstBad);
  const auto number = parseHundredths(std::string_view(clean).substr(clean.starts_with('+')));
  // A number can come back although ok is false: "12a" gives 1200 and not ok.
  ok = number && firstBad < 0 && std::isfinite(*number);
  return number;
}

// People who type an amount of money where it has other separators than plain numbers use either.
double typedAmount(std::string_view text, bool& ok) {
  const std::optional<double> amount = typedNumber(text, true, true, ok);
  if (ok) return *amount;
  const std::optional<double> plain = typedNumber(text, true, false, ok);
  // If neither reading is clean, the one with the separators of money is kept, or 0 if that has no
  // number.
  return (ok ? plain : amount).value_or(0);
}

template <class Whole>
ValueBytes parseWhole(std::string_view text, bool& ok) {
  using Limits = std::numeric_limits<Whole>;
  // Decimals are cut off without complaint: "12.7" becomes 12. For types without a sign, "-5"
  // gives 5 and not ok, since the minus counts as a bad character.
  const double number =
      std::trunc(typedNumber(text, Limits::is_signed, false, ok).value_or(0) / kNumberScale);
  // The range is checked while the number is still a double, because converting one that does not
  // fit is undefined. "300" for 8 bits without a sign becomes 255 and not ok.
  const double fitted = std::clamp<double>(number, Limits::min(), Limits::max());
  if (fitted != number) ok = false;
  return ValueBytes::Of(Whole(fitted));
}

ValueBytes parseBoolean(std::string_view text, bool& ok) {
  std::string trueWord, falseWord;
  FLValue::BoolToText(trueWord, falseWord);
  auto is = [&](std::string_view word) {
    return QMStrCmpI(text, word) == 0;
  };
  // The English words are accepted beside those of the user's format. A text that is neither gives
  // -1 and not ok.
  if (is("TRUE") || is(trueWord)) return ValueBytes::Of<int16_t>(true);
  if (is("FALSE") || is(falseWord)) return ValueBytes::Of<int16_t>(false);
  ok = false;
  return ValueBytes::Of<int16_t>(-1);
}

// ---- Dates and times

// What stands before the separator; the text goes on behind it.
std::optional<std::string_view> takePart(std::string_view& text, std::string_view separator) {
  // Without the separator the text stays untouched, so that a caller can try another one.
  const size_t at = text.find(separator);
  if (at == text.npos) return {};
  return trimmed(std::exchange(text, text.substr(at + separator.size())).substr(0, at));
}

// "15. 3. 2001" is typed without blanks, too.
std::string_view dateSeparator(const std::string& ofFormat, bool commas) {
  // ". " is sought as ".", a separator of nothing but blanks is taken as it is, and an empty one
  // becomes "/". The answer may point into the string passed in, which has to outlive it.
  return commas ? "," : orElse(orElse(trimmed(ofFormat), ofFormat), "/");
}

std::string_view timeSeparator(const std::string& ofFormat, bool commas) {
  return commas ? "," : orElse(ofFormat, ":");
}

bool isDigits(std::string_view text) {
  return !text.empty() && text.find_first_not_of(kDigits) == text.npos;
}

// Where the year comes first, a time may stand behind the day. It is no part of a date.
int32_t dayOfParts(std::string_view year, std::string_view month, std::string_view day) {
  if (!isDigits(year) || !isDigits(month) || !isDigits(day)) return kNoDate;
  // Years from 100 to 9999 pass. "0099" is refused like "99", as its value counts too.
  if (year.size() > kYearDigits || QMAtoi(year) < kFirstTypedYear) return kNoDate;
  return QMDateToDayNumber(QMAtoi(year), QMAtoi(month), QMAtoi(day));
}

// "2001-03-15" says the same everywhere.
int32_t dayOfSortableDate(std::string_view text) {
  // The year must be taken before the month, since each call moves the text on. Four digits are
  // demanded so that "15-03-2001" is not read from the wrong end.
  const auto year = takePart(text, "-"), month = takePart(text, "-");
  const bool isDate = year && month && year->size() == kYearDigits;
  return isDate ? dayOfParts(*year, *month, trimmed(text)) : kNoDate;
}

bool removeWord(std::string& upperCaseText, std::string_view word) {
  const std::string sought = upperText(trimmed(word));
  // An empty word is never found. Otherwise a format without a morning marker would turn every
  // time into a morning one.
  const size_t at = sought.empty() ? sought.npos : upperCaseText.find(sought);
  if (at != sought.npos) upperCaseText.erase(at, sought.size());
  return at != sought.npos;
}

// Leaves the arguments of "Date (...)" or "CDate (...)".
bool stripCall(std::string_view& text, std::string_view function) {
  // Works on a copy, so a text that is no such call stays whole. "CDate (2001, 03, 15)" leaves
  // "2001, 03, 15"; a missing ")" is tolerated.
  std::string_view rest = text;
  dropBeginning(rest, "C");
  if (!dropBeginning(rest, function) || !takePart(rest, "(")) return false;
  text = rest.substr(0, rest.find(')'));
  return true;
}

DateTime parseDateAndTime(std::string_view text) {
  constexpr FieldType kType = FieldType::DateTime;
  const bool commas = stripCall(text, "DateTime");
  const RDDateFieldFormatInstance format = FLDateFormatForEntry(*defaultFormatFor(kType).date);
  const std::string behindDate = commas ? "," : std::string(trimmed(format.suffixSeparator)) + " ";
  // This view runs ahead to find where the time begins, while text keeps the date. In "3/15/2001
  // 10:30:00" it passes both slashes, stands at "2001 10:30:00", and then goes behind the blank.
  std::string_view time = text;
  bool hasTime = takePart(time, dateSeparator(format.firstSeparator, commas)) &&
                 takePart(time, dateSeparator(format.secondSeparator, commas));
  time = trimmed(time);
  // The suffix of the format, as the last dot of "15. 3. 2001. 10:30", is expected first; a blank
  // alone will do if people leave it out.
  hasTime = hasTime && (takePart(time, behindDate) || (!commas && takePart(time, " ")));
  if (!hasTime) {  // A day alone begins at midnight.
    const int32_t day = FLValue::ParseDateText(text, commas, kType);
    return {day, day == kNoDate ? kNoTime : 0};
  }
  // Cuts off the time and the blank or comma before it. A dot behind the year stays, and
  // ParseDateText removes it.
  text.remove_suffix(time.size() + 1);
  return {FLValue::ParseDateText(text, commas, kType), FLValue::ParseTimeText(time, commas, kType)};
}

// The flag must come in as true, for the case of strings leaves it alone.
ValueBytes parseByType(FieldType type, uint32_t length, std::string_view text, bool& ok) {
  switch (type) {
    case FieldType::Int8s: return parseWhole<int8_t>(text, ok);
    case FieldType::Int8u: return parseWhole<uint8_t>(text, ok);
    case FieldType::Int16s: return parseWhole<int16_t>(text, ok);
    case FieldType::Int16u: return parseWhole<uint16_t>(text, ok);
    case FieldType::Int32s: return parseWhole<int32_t>(text, ok);
    case FieldType::Int32u: return parseWhole<uint32_t>(text, ok);
    case FieldType::Number: return ValueBytes::Of(typedNumber(text, true, false, ok).value_or(0));
    case FieldType::Currency: return ValueBytes::Of(typedAmount(text, ok));
    case FieldType::Boolean: return parseBoolean(text, ok);
    case FieldType::String:  // A length of 0 wraps round to the largest number, and so sets no limit.
      return ValueBytes::OfText(QMString::Left(text, int32_t(std::min<uint32_t>(length - 1, INT32_MAX))));
    default: return FLValue::ParseDateTimeText(type, text, &ok);
  }
}

}  // namespace

// The blank that a region puts between the amount and its symbol need not be typed.
bool FLStripCurrencySymbol(std::string_view& text, std::string_view symbol) {
  // "$" is understood in every region, but at most one symbol is removed.
  return stripAtEitherEnd(text, trimmed(symbol)) || stripAtEitherEnd(text, "$");
}

// "-5", "5-" and "(5)" are all negative. A text with both parentheses has at least two characters,
// so the subtraction below cannot wrap round.
bool FLStripSign(std::string_view& text) {
  if (stripAtEitherEnd(text, "-")) return true;
  if (!text.starts_with('(') || !text.ends_with(')')) return false;
  text = trimmed(text.substr(1, text.size() - 2));
  return true;
}

// Answers the amount itself, not hundredths. The symbol of the report gets its turn when the
// user's own has failed.
std::optional<double> FLParseAmount(std::string_view text, std::string_view symbolOfReport) {
  const auto amount = amountWithSymbol(text, defaultAmountFormat(true).currencySymbol);
  return amount || symbolOfReport.empty() ? amount : amountWithSymbol(text, symbolOfReport);
}

std::string FLValue::CleanNumberText(std::string_view typed, bool allowSign, bool currency,
                                     int32_t* firstBad) {
  const RDNumericFieldFormatInstance& format = defaultAmountFormat(currency);
  std::string_view text = trimmed(typed);
  const bool plus = allowSign && dropBeginning(text, "+");
  // After a plus no other sign is looked for, so the minus of "+-5" is a bad character.
  const bool negative = stripDecorations(text, format.currencySymbol, allowSign && !plus);
  std::string clean = plus ? "+" : negative ? "-" : "";

  int32_t bad = -1;
  // Every round takes at least one character, so the loop ends. "$1,234.5x" gives "1234.5" with
  // the first bad character at 8. A second decimal symbol is no point any more: it is skipped if
  // it also separates thousands, and is bad otherwise.
  for (bool hasPoint = false; !text.empty();) {
    if (takeDigits(text, clean)) continue;
    if (!hasPoint && dropBeginning(text, orElse(format.decimalSymbol, "."))) {
      clean += '.';
      hasPoint = true;
    } else if (!skipThousandsSymbol(text, format.thousandSymbol)) {
      // Counts the characters from the start of the typed text, leading blanks and symbol
      // included. This works because text is still a view into typed.
      if (bad < 0) bad = QMString::GetLength({typed.data(), text.data()});
      size_t next = 0;
      nextCharacter(text, next);
      text.remove_prefix(next);
    }
  }
  if (firstBad) *firstBad = bad;
  return clean;
}

int32_t FLValue::ParseDateText(std::string_view typed, bool commas, FieldType type) {
  std::string_view text = typed;
  const RDDateFieldFormatInstance format = FLDateFormatForEntry(*defaultFormatFor(type).date);
  const std::string_view behind = trimmed(format.suffixSeparator);  // the last dot of "15. 3. 2001."
  if (!commas && text.ends_with(behind)) text.remove_suffix(behind.size());
  const auto first = takePart(text, dateSeparator(format.firstSeparator, commas));
  const auto second = takePart(text, dateSeparator(format.secondSeparator, commas));
  // The sortable form is tried on the text as typed, since the pieces taken so far are gone from
  // the other one. The arguments of a call have one form, so nothing else is tried for them.
  if (!first || !second) return commas ? kNoDate : dayOfSortableDate(typed);

  std::string_view year = *first, month = *second, day = trimmed(text);
  if (!commas && format.order == vrDayMonthYear) std::swap(year, day);
  // The parts were named as if the year came first. For "3/15/2001" they are "3", "15" and "2001";
  // the tuple copies all three before any is overwritten, and the month becomes 3, the day 15.
  if (!commas && format.order == vrMonthDayYear) std::tie(month, day, year) = std::tuple(year, month, day);
  const int32_t value = dayOfParts(year, month, day);
  // With "-" as separator, "2001-03-15" gets this far even where the day comes first. There "15"
  // is refused as a year, and the sortable form is right.
  return value == kNoDate && !commas ? dayOfSortableDate(typed) : value;
}

int32_t FLValue::ParseTimeText(std::string_view typed, bool commas, FieldType type) {
  const RDTimeFieldFormatInstance format = FLTimeFormatForEntry(*defaultFormatFor(type).time);
  // Markers are compared in capitals, and for that reason the separators below are turned into
  // capitals as well.
  std::string upper = upperText(typed);
  const bool morning = removeWord(upper, format.amString);
  const bool afternoon = !morning && removeWord(upper, format.pmString);

  std::string_view rest = upper;
  const auto hours = takePart(rest, upperText(timeSeparator(format.hourMinuteSeparator, commas)));
  const auto beforeSeconds = takePart(rest, upperText(timeSeparator(format.minuteSecondSeparator, commas)));
  const std::string_view minutes = beforeSeconds.value_or(trimmed(rest));
  // Seconds may be left out: "10:30" has no second separator, so the rest is the minutes. Hours
  // without minutes are no time.
  const std::string_view seconds = beforeSeconds ? trimmed(rest) : "0";
  if (!hours || !isDigits(*hours) || !isDigits(minutes) || !isDigits(seconds)) return kNoTime;

  int64_t hour = QMAtoi(*hours);
  // 10 in the afternoon becomes 22 and 12 stays; 12 in the morning becomes 0. Hours typed by the
  // 24-hour clock pass with an afternoon marker, too.
  if (afternoon && hour < 12) hour += 12;
  if (morning && hour >= 12) hour -= 12;
  // The remainder keeps the result within one day: 24:00:00 becomes 0.
  return int32_t(((hour * 60 + QMAtoi(minutes)) * 60 + QMAtoi(seconds)) % kSecondsPerDay);
}

ValueBytes FLValue::ParseDateTimeText(FieldType type, std::string_view text, bool* ok) {
  auto answer = [&](ValueBytes value, bool understood) {
    if (ok) *ok = understood;
    return value;
  };
  text = trimmed(text);
  if (type == FieldType::Date) {
    // Inside a call, the parts are divided by commas and run from year to day, whatever the user's
    // format.
    const bool commas = stripCall(text, "Date");
    const int32_t day = ParseDateText(text, commas);
    return answer(ValueBytes::Of(day), day != kNoDate);
  }
  if (type == FieldType::Time) {
    const bool commas = stripCall(text, "Time");
    const int32_t seconds = ParseTimeText(text, commas);
    return answer(ValueBytes::Of(seconds), seconds != kNoTime);
  }
  if (type != FieldType::DateTime) return answer({}, false);
  const DateTime when = parseDateAndTime(text);
  // Both halves must be understood, though the value is handed back in any case.
  return answer(ValueBytes::Of(when), when.day != kNoDate && when.seconds != kNoTime);
}

ValueBytes FLValue::ParseText(FieldType type, uint32_t length, std::string_view text, bool* ok) {
  // Starts as true because not every type sets it. The value is answered also when the text was
  // not understood, so callers have to look at ok to tell.
  bool understood = true;
  ValueBytes value = parseByType(type, length, text, understood);
  if (ok) *ok = understood;
  return value;
}

}  // namespace vr
