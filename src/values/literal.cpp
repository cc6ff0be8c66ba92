/*
 * Turns a stored value into text, for a formula or for people, and gives the words and pictures by
 * which booleans, dates and times are typed. Null and strings are settled in WriteFormulaLiteral;
 * after that the style decides between forPeople and forFormulas. Both get the digits of an amount
 * from exactAmount, and for entry digitsForEntry then puts in the sign and separators of the
 * default format. The pictures are built from the same "for entry" formats as the texts for entry,
 * so that a picture fits the text it describes.
 */
#include "values/literal.h"

#include <charconv>
#include <cmath>

#include "framework/app/message.h"
#include "framework/base/decimal.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "platform/base/text.h"
#include "text_ids.h"
#include "values/default_format.h"
#include "values/format.h"
#include "values/format_date.h"
#include "values/format_number.h"
#include "values/value_order.h"

namespace vr {
namespace {

// ---- Amounts

bool areEqualInFormulas(double scaled, double other) {
  // The exact comparison is made on what amountInFormulas answers, so two different doubles that
  // it maps to the same amount count as equal.
  return amountInFormulas(scaled) == amountInFormulas(other);
}

// Empty for a number that is too small or too large to be written out.
std::string writtenOut(double number) {
  char text[40];
  // Without a precision, to_chars writes the fewest digits that read back as the same double. 1e50
  // takes 51 characters in fixed notation, more than the buffer has, and so gives an empty text.
  const auto written = std::to_chars(text, std::end(text), number, std::chars_format::fixed);
  return written.ec == std::errc() ? std::string(text, written.ptr) : std::string();
}

// The digits of a magnitude that needs more than formats write. Not every one is a hundred times a double;
// then its own digits are taken, with the point two places to the left.
std::string allDigits(double scaled) {
  const double nearest = movePoint(scaled, -2);
  // Moving the point may round, so the doubles right below and above the quotient are tried too.
  // The first that leads back to the scaled amount is written.
  for (const double number : {nearest, std::nextafter(nearest, 0), std::nextafter(nearest, HUGE_VAL)})
    if (areEqualInFormulas(toHundredths(number), scaled)) return writtenOut(number);
  std::string digits = writtenOut(scaled);
  if (digits.empty()) return digits;
  // Without a point, its place is the end of the digits, and erasing there does nothing. Zeros in
  // front make sure that at least three digits precede the old point: "5" becomes "005" and then
  // "0.05", while "1234.5" becomes "12.345".
  size_t point = std::min(digits.find('.'), digits.size());
  digits.erase(point, 1);
  for (; point < 3; ++point) digits.insert(0, 1, '0');
  return digits.insert(point - 2, 1, '.');
}

// With the decimals of the default format, and with more where the amount has them: a selection must find it.
std::string exactAmount(double scaled, const RDNumericFieldFormatInstance& format) {
  bool negative = false;
  std::string text = QMString::FormatDouble(scaled, negative, format.kMostDecimals, false);
  // The text is read back to see whether kMostDecimals were enough. If not, all digits are taken;
  // where even those cannot be written out, the rounded text stays.
  if (!areEqualInFormulas(movePointInText(text, 2).value_or(0), std::fabs(scaled)))
    if (const std::string all = allDigits(std::fabs(scaled)); !all.empty()) return negative ? "-" + all : all;
  const size_t point = text.find('.');
  if (point == text.npos) return text;
  // Zeros are dropped down to the decimals of the format: with two, "12.50000" becomes "12.50" but
  // "12.34500" becomes "12.345". With none, the point may go as well, and the length stops the
  // loop before the zeros of "100".
  const size_t shortest = format.decimalPlaces ? point + 1 + format.decimalPlaces : point;
  while (text.size() > shortest && (text.back() == '0' || text.back() == '.')) text.pop_back();
  return negative ? "-" + text : text;
}

// ---- For formulas

std::string threeNumbers(const std::string& first, int second, int third) {
  // The first number comes as text because its padding differs: a year is written without a
  // filler, an hour with the one its caller chose.
  return first + ", " + FLDatePart(second, '0') + ", " + FLDatePart(third, '0');
}

// A missing day becomes three zeros, so that the call around them still has all of its arguments.
// timeArguments does the same for a missing time.
std::string dateArguments(int32_t day) {
  if (day == kNoDate) return "0, 0, 0";
  const CalendarDate date = QMDayNumberToDate(day);
  return threeNumbers(FLDatePart(date.year), date.month, date.day);
}

std::string timeArguments(int32_t seconds, char hourFiller) {
  if (seconds == kNoTime) return "0, 0, 0";
  const TimeOfDay time = FLTimeOfDay(seconds);
  return threeNumbers(FLDatePart(time.hour, hourFiller), time.minute, time.second);
}

std::string forFormulas(FieldType type, const void* data, FLLiteralStyle style) {
  auto call = [&](const char* function, const std::string& arguments) {
    // The plain names belong to the generated style; both editor styles get the "C" in front, as
    // in "CDate (2001, 03, 15)".
    return std::string(style == FLLiteralStyle::Generated ? "" : "C") + function + " (" + arguments + ")";
  };
  switch (type) {
    case FieldType::Int8s: return std::to_string(valueAs<int8_t>(data));
    case FieldType::Int8u: return std::to_string(valueAs<uint8_t>(data));
    case FieldType::Int16s: return std::to_string(valueAs<int16_t>(data));
    case FieldType::Int16u: return std::to_string(valueAs<uint16_t>(data));
    case FieldType::Int32s: return std::to_string(valueAs<int32_t>(data));
    case FieldType::Int32u: return std::to_string(valueAs<uint32_t>(data));
    // Amounts are stored in hundredths: 1250 stands for 12.50.
    case FieldType::Number: return exactAmount(valueAs<double>(data), defaultAmountFormat(false));
    case FieldType::Currency: {
      const std::string amount = exactAmount(valueAs<double>(data), defaultAmountFormat(true));
      return style == FLLiteralStyle::BasicEditor ? call("Cur", amount) : "$" + amount;
    }
    // The value has 16 bits, and whatever is not zero counts as true.
    case FieldType::Boolean: return valueAs<uint16_t>(data) ? "True" : "False";
    case FieldType::Date: return call("Date", dateArguments(valueAs<int32_t>(data)));
    case FieldType::Time: return call("Time", timeArguments(valueAs<int32_t>(data), 0));
    case FieldType::DateTime: {
      const auto when = valueAs<DateTime>(data);
      return call("DateTime", dateArguments(when.day) + ", " + timeArguments(when.seconds, '0'));
    }
    default: return {};
  }
}

// ---- For people

// A number like "-1234.5", with a sign also where the format has none, and a point that is no other
// separator.
std::string digitsForEntry(std::string_view number, RDNumericFieldFormatInstance format) {
  // The format is a copy, so it can be changed here. Without a sign, a negative amount typed in
  // again would turn positive.
  if (format.negativeType == vrNotNegative) format.negativeType = vrLeadingMinus;
  if (format.decimalSymbol.empty()) format.decimalSymbol = ".";
  // This has to follow the line above, since the "." put in there may be the very symbol of the
  // thousands. With both alike, "1.234.5" could not be read back.
  if (format.thousandSymbol == format.decimalSymbol) format.thousandsSeparators = false;
  // The minus is cut off and passed on as a flag, because the format decides where the sign goes.
  const bool negative = dropBeginning(number, "-");
  FLValueFormat shown;
  FLFormatDigits(shown, number, negative, format);
  return shown.GetKeyText();
}

// An amount that may be typed in again shows all of its digits.
std::string amountForEntry(double scaled, const RDNumericFieldFormatInstance& format) {
  // Infinity and NaN have no digits to type, so they give an empty text.
  if (!std::isfinite(scaled)) return {};
  return digitsForEntry(exactAmount(scaled, format), format);
}

// A whole number as it may be typed in. It is read by the format of numbers, whose separators may differ from
// those of whole numbers.
std::string wholeForEntry(FieldType type, const void* data) {
  RDNumericFieldFormatInstance format = defaultAmountFormat(false);
  // The type's own format decides whether thousands are separated; the symbols stay those of plain
  // numbers. Without this line, a whole number would follow the setting for numbers here too.
  format.thousandsSeparators = defaultFormatFor(type).number->thousandsSeparators;
  return digitsForEntry(forFormulas(type, data, FLLiteralStyle::Generated), std::move(format));
}

std::string shownDate(int32_t day, const RDDateFieldFormatInstance& format, FLLiteralStyle style) {
  if (day == kNoDate) return "0/0/0";
  std::string text;
  // A true answer from FLAppendDate counts as failure, and then nothing of the text is used.
  return FLAppendDate(text, day, style == FLLiteralStyle::Entry ? FLDateFormatForEntry(format) : format)
             ? ""
             : text;
}

// A time that may be typed in again shows its seconds even where the format has none.
std::string shownTime(int32_t seconds, RDTimeFieldFormatInstance format, FLLiteralStyle style) {
  if (style == FLLiteralStyle::Entry) {
    format = FLTimeFormatForEntry(std::move(format));
    // 3661 seconds leave a remainder of 1, so the seconds are shown; 3660 leave none, and the
    // format stays as it is. Callers settle kNoTime before they come here.
    if (format.secondType == vrNumericNoSecond && seconds % 60) format.secondType = vrNumericSecond;
  }
  std::string text;
  FLAppendTime(text, seconds, format);
  return text;
}

std::string shownDateTime(DateTime when, FLLiteralStyle style) {
  const RDFieldFormatInstance& format = defaultFormatFor(FieldType::DateTime);
  const std::string day = shownDate(when.day, *format.date, style) + " ";
  // A date-time without a time is shown as midnight, with fixed colons instead of the separators
  // of the format.
  if (when.seconds == kNoTime)
    return day + (format.time->timeBase == vr12Hour ? "12:00:00 " + format.time->amString : "0:00:00");
  return day + shownTime(when.seconds, *format.time, style);
}

// Dates and date-times take their own way in both styles. Times, amounts and whole numbers do so
// for entry alone; everything else, a missing time included, is left to FormatWithDefaults, and no
// answer from it becomes an empty text.
std::string forPeople(FieldType type, const void* data, FLLiteralStyle style) {
  if (type == FieldType::Date) return shownDate(valueAs<int32_t>(data), *defaultFormatFor(type).date, style);
  if (type == FieldType::DateTime) return shownDateTime(valueAs<DateTime>(data), style);
  if (type == FieldType::Time && style == FLLiteralStyle::Entry && valueAs<int32_t>(data) != kNoTime)
    return shownTime(valueAs<int32_t>(data), *defaultFormatFor(type).time, style);
  if (style == FLLiteralStyle::Entry && (type == FieldType::Number || type == FieldType::Currency))
    return amountForEntry(valueAs<double>(data), defaultAmountFormat(type == FieldType::Currency));
  if (style == FLLiteralStyle::Entry && IsIntegerType(type)) return wholeForEntry(type, data);
  return FLValue::FormatWithDefaults(type, data).value_or("");
}

// ---- Pictures

// In the order of their translations in the resources. A word with a leading zero is followed by that
// without.
// clang-format off
constexpr const char* kPictureWords[] = {"yyyy", "MM", "M", "dd", "d", "yyyy'/'MM'/'dd", "YYYY/MM/DD",
                                         "hh", "h", "HH", "H", "mm", "m", "ss", "s", "tt"};
// These are indexes into kPictureWords. The words without a leading zero have no name here and are
// reached by adding one: kMonth is 1 for "MM", and 2 is "M". A word added to the table shifts the
// numbers behind it.
enum PictureWord { kYear, kMonth, kDay = 3, kQuotedDate = 5, kPlainDate,
                   kHourOf12, kHourOf24 = 9, kMinute = 11, kSecond = 13, kHalfOfDay = 15 };
// clang-format on

struct PictureWriter {
  bool quoted, localized;

  std::string word(int index) const {
    return localized ? resourceText(textId::pictureWords + uint32_t(index)) : kPictureWords[index];
  }
  // Hours, minutes and seconds number their types alike.
  std::string timeWord(PictureWord pair, int32_t type) const {
    // The type itself is the offset within the pair. Any other type, such as that of seconds that
    // are not shown, gives no word.
    return type == vrNumericHour || type == vrNumericHourNoLeadingZero ? word(int(pair) + type) : "";
  }
  std::string joined(const FLThreeParts& parts, const std::string& first, const std::string& second) const {
    // An empty separator gets no quotes, or a pair of them would stand in the picture with nothing
    // inside.
    auto separator = [&](const std::string& text) {
      return quoted && !text.empty() ? "'" + text + "'" : text;
    };
    std::string picture;
    FLAppendJoined(picture, parts, separator(first), separator(second));
    return picture;
  }
  // For people, "M/d/yyyy" becomes "M/D/YYYY". A quoted picture keeps its case, which tells months
  // (M) from minutes (m).
  std::string finished(const std::string& picture) const { return quoted ? picture : upperText(picture); }
};

}  // namespace

std::string FLValue::WriteFormulaLiteral(FieldType type, const void* data, FLLiteralStyle style) {
  if (!data) return {};
  if (IsStringOrMemoType(type)) return QMString::Left(valueText(data), kFLMaxTextLength);
  // This comparison relies on the order of FLLiteralStyle: the styles for people come first and
  // end with Display.
  return style <= FLLiteralStyle::Display ? forPeople(type, data, style) : forFormulas(type, data, style);
}

// parseBoolean accepts these same two words. Where the format yields none, the English ones stand
// in.
void FLValue::BoolToText(std::string& trueText, std::string& falseText) {
  const RDBooleanFieldFormatInstance& format = *defaultFormatFor(FieldType::Boolean).boolean;
  trueText = FLBooleanWord(true, format).value_or("TRUE");
  falseText = FLBooleanWord(false, format).value_or("FALSE");
}

std::string FLValue::DateToText(FLPictureStyle style) {
  const RDDateFieldFormatInstance& byDefault = *defaultFormatFor(FieldType::Date).date;
  const PictureWriter writer{style.quoted, style.localized};
  // Other calendars get one fixed picture, whatever the separators of the format. The plain one is
  // already in capitals, so it need not pass through finished.
  if (byDefault.calendarType != vrGregorianCalendar)
    return writer.word(style.quoted ? kQuotedDate : kPlainDate);
  const RDDateFieldFormatInstance format = FLDateFormatForEntry(byDefault);
  const std::string year = writer.word(kYear);
  // The comparison counts as 0 or 1: a numeric month moves on from "MM" to "M", and a numeric day
  // from "dd" to "d".
  const std::string month = writer.word(kMonth + (format.monthType == vrNumericMonth));
  const std::string day = writer.word(kDay + (format.dayType == vrNumericDay));
  return writer.finished(writer.joined(FLInDateOrder(format.order, year, month, day), format.firstSeparator,
                                       format.secondSeparator));
}

std::string FLValue::TimeToText(FLPictureStyle style, bool ofDateTime) {
  const RDTimeFieldFormatInstance format =
      FLTimeFormatForEntry(*defaultFormatFor(ofDateTime ? FieldType::DateTime : FieldType::Time).time);
  const PictureWriter writer{style.quoted, style.localized};
  const bool twelveHours = format.timeBase == vr12Hour;
  const std::string picture = writer.joined(
      {writer.timeWord(twelveHours ? kHourOf12 : kHourOf24, format.hourType),
       writer.timeWord(kMinute, format.minuteType), writer.timeWord(kSecond, format.secondType)},
      format.hourMinuteSeparator, format.minuteSecondSeparator);
  // The marker is added after the parts are joined, so the blank beside it stays outside the
  // quotes, as in "h':'mm':'ss tt".
  if (!twelveHours) return writer.finished(picture);
  const std::string half = writer.word(kHalfOfDay);
  return writer.finished(format.amPmType == vrAmPmBefore ? half + " " + picture : picture + " " + half);
}

}  // namespace vr
