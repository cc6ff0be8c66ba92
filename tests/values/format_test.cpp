/*
 * Checks how the bytes of a field and its format become the text that a report shows. Most tests
 * are tables: a row gives a value, a format and the expected text, and a loop at the end sends the
 * rows through FLValue. The simple ones use the helper that formats without an object around the
 * value; others go through the calls for pages, samples and decorations, which also fill a box or
 * reserve room. Names of months and eras depend on the region, so the tests of dates set one where
 * it matters.
 */
#include "values/format.h"

#include <cmath>
#include <random>

#include "framework/base/calendar.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "report/fields/field_data_value.h"
#include "report/fields/field_definition.h"
#include "report/formats/value_formatting.h"
#include "report/objects/object_format.h"
#include "support/region.h"
#include "support/test_pch.h"
#include "values/data_value.h"
#include "values/format_values.h"
#include "values/long_value.h"
#include "values/moments.h"

using namespace vr;

namespace {

using NumberFormat = RDNumericFieldFormatInstance;
using DateFormat = RDDateFieldFormatInstance;
using TimeFormat = RDTimeFieldFormatInstance;

// The calendars on offer are found once: in this program they are those of Japan.
const int kCalendars = [] {
  // This initialiser runs before main, and so before the test cases, which keeps one of them from
  // finding the calendars first under another region. Without it the rows with Japanese eras would
  // fail.
  const UserRegion japan("ja_JP");
  return GetCalendarCount();
}();

// The formats hold their parts by shared pointers to const, so a row's format is copied to the
// heap and later changes to the original do not reach it.
template <class V>
std::shared_ptr<const V> shared(const V& values) {
  return std::make_shared<V>(values);
}

// FormatPlain returns an error that tests true on failure. The word "failed" stands for it, so
// that a table can expect failures beside texts.
std::string shown(FieldType type, const ValueBytes& value, const RDFieldFormatInstance& format) {
  FLValueFormat out;
  return FLValue::FormatPlain(out, type, value.data(), format) ? "failed" : out.GetKeyText();
}

}  // namespace

TEST_CASE("amounts are rounded, cut and grouped") {
  // Rounding comes first and the decimals are cut afterwards. 12.56 rounded to tenths is 12.6 and
  // shows as "12.600" with three places. Halves go away from zero, so -2.5 becomes -3, and a value
  // that rounds to zero loses its sign. A text for zero is followed by one space for each decimal
  // place. Bad settings are tolerated: 999 places are held to ten, and an unknown type of sign
  // shows none. Infinity and NaN fail.
  const struct {
    double value;
    NumberFormat format;
    std::string text;
  } cases[] = {
      {1234567.891, {}, "1,234,567.89"},
      {1234567.891, {.thousandSymbol = ".", .decimalSymbol = ","}, "1.234.567,89"},
      {123456, {.thousandSymbol = "\u00A0"}, "123\u00A0456.00"},
      {1234.5, {.thousandsSeparators = false, .decimalSymbol = "·"}, "1234·50"},
      {999.995, {}, "1,000.00"},
      {1.005, {}, "1.01"},  // just below the half as a binary fraction
      {9816004.4655,
       {.decimalPlaces = 3, .roundingType = vrRoundToThousandth},
       "9,816,004.466"},  // this one too
      {-2.5, {.decimalPlaces = 0, .roundingType = vrRoundToUnit}, "-3"},
      {-0.004, {}, "0.00"},
      {12.56, {.decimalPlaces = 0}, "12"},  // rounded to hundredths, then cut
      {1.001, {.decimalPlaces = 3, .roundingType = vrRoundToTenThousandth}, "1.001"},
      {0.573, {.decimalPlaces = 3, .roundingType = vrRoundToTenBillionth}, "0.573"},
      {10992392.416, {.decimalPlaces = 3, .roundingType = vrRoundToTenBillionth}, "10,992,392.416"},
      {12.56, {.decimalPlaces = 3, .roundingType = vrRoundToTenth}, "12.600"},
      {1500000, {.roundingType = vrRoundToMillion}, "2,000,000.00"},
      {1.0 / 3, {.decimalPlaces = 10, .roundingType = vrRoundToTenBillionth}, "0.3333333333"},
      {0.001, {.roundingType = VRRoundingType(0)}, "0"},
      {0.5, {.useLeadingZero = false}, ".50"},
      {0, {.useLeadingZero = false}, ".00"},
      {0, {.useLeadingZero = false, .decimalPlaces = 0}, "0"},
      {12345678901234568.0, {}, "12,345,678,901,234,600.00"},  // 15 digits count
      {1.23e17, {.decimalSymbol = ","}, "1.23e+017"},
      {-1.26e200, {.decimalPlaces = 3, .roundingType = vrRoundToTenth}, "-1.300e+200"},
      {0.004, {.zeroValueString = "-"}, "-  "},
      {5, {.displayReverseSign = true}, "-5.00"},
      {-5, {.negativeType = vrNotNegative}, "5.00"},
      {-5, {.negativeType = VRNegativeType(77), .decimalPlaces = 999}, "5.0000000000"},
      {INFINITY, {}, "failed"},
      {NAN, {}, "failed"},
  };
  for (auto& c : cases)
    CHECK(shown(FieldType::Number, amount(c.value), {.number = shared(c.format)}) == c.text);
}

TEST_CASE("amounts of any size have the digits that the general conversion gives") {
  // The fixed seed gives the same numbers on each run, so a failure can be repeated.
  std::mt19937_64 random(5);
  for (int i = 0; i < 20000; ++i) {
    const auto decimals = uint16_t(random() % 11);
    // Up to six digits, shifted so that the last one falls on or above the last decimal shown.
    // With three decimals and a shift of 0, 573 becomes 0.573. Rounding should therefore change
    // nothing but the noise of the binary fraction.
    const double value = double(random() % 999999 + 1) * std::pow(10, int(random() % 11) - decimals);
    // The rounding type counts down from 11 as the decimals go up, so that rounding stays at the
    // last place shown.
    const NumberFormat format{.thousandsSeparators = false,
                              .decimalPlaces = decimals,
                              .roundingType = VRRoundingType(11 - decimals)};
    // An output that the call needs. The values here are above zero, so it is not looked at.
    bool negative = false;
    REQUIRE(shown(FieldType::Number, amount(value), {.number = shared(format)}) ==
            QMString::FormatDouble(value, negative, decimals, true));
  }
}

TEST_CASE("whole numbers") {
  // The same byte 201 is 201 - 256 = -55 when signed. The other rows sit at the edges of the
  // types: INT32_MIN has no positive counterpart in 32 bits, and UINT32_MAX rounded to millions
  // gives 4,295,000,000, which no longer fits in 32 bits. Halves go away from zero here too, from
  // -1,250 to -1,300, and -4 rounded to tens is a zero without a sign.
  const struct {
    FieldType type;
    ValueBytes value;
    NumberFormat format;
    std::string text;
  } cases[] = {
      {FieldType::Int8s, ValueBytes::Of<uint8_t>(201), {}, "-55.00"},
      {FieldType::Int8u, ValueBytes::Of<uint8_t>(201), {.decimalPlaces = 0}, "201"},
      {FieldType::Int16s, ValueBytes::Of<int16_t>(-1250), {.roundingType = vrRoundToHundred}, "-1,300.00"},
      {FieldType::Int16s, ValueBytes::Of<int16_t>(-4), {.roundingType = vrRoundToTen}, "0.00"},
      {FieldType::Int16u, ValueBytes::Of<uint16_t>(7), {.displayReverseSign = true}, "7.00"},  // has no sign
      {FieldType::Int32s, ValueBytes::Of<int32_t>(INT32_MIN), {.decimalPlaces = 0}, "-2,147,483,648"},
      {FieldType::Int32s, ValueBytes::Of<int32_t>(0), {.decimalPlaces = 1, .zeroValueString = "nil"}, "nil "},
      {FieldType::Int32u, ValueBytes::Of(UINT32_MAX), {.roundingType = vrRoundToMillion}, "4,295,000,000.00"},
  };
  for (auto& c : cases) CHECK(shown(c.type, c.value, {.number = shared(c.format)}) == c.text);
}

TEST_CASE("a text for zero must fit, or is drawn as \"#\", in whole numbers as in others") {
  const auto format = shared(NumberFormat{.allowFieldClipping = false, .zeroValueString = "none"});
  // Whole numbers and others must give the same result here, so one format is used for both types.
  for (const auto& [type, zero] :
       {std::pair{FieldType::Int32s, ValueBytes::Of<int32_t>(0)}, {FieldType::Number, amount(0)}}) {
    FLValueFormat v;
    CHECK_FALSE(FLValue::FormatPlain(v, type, zero.data(), {.number = format}));
    // The text is left as it is, with two spaces for the two default decimals. The formatter does
    // not put in the "#" itself but passes on that clipping is not allowed.
    CHECK(v.Text == "none  ");
    CHECK_FALSE(v.AllowFieldClipping);
  }
}

TEST_CASE("signs and symbols go to their decorations") {
  constexpr auto kFixed = vrCSTFixedSymbol, kFloating = vrCSTFloatingSymbol;
  constexpr auto kLeadingIn = vrLeadingCurrencyInsideNegative, kLeadingOut = vrLeadingCurrencyOutsideNegative;
  constexpr auto kTrailingIn = vrTrailingCurrencyInsideNegative,
                 kTrailingOut = vrTrailingCurrencyOutsideNegative;
  // A number has five parts, and "reserved" is the room that a negative number with its symbol
  // would take. So 5 in brackets shows "$" but reserves "($" and ")", which keeps it in line with
  // -5. With default alignment the opening bracket joins the text, with left alignment the closing
  // one does, and centred numbers keep both outside. The last row is not the first on its page:
  // its symbol is hidden, but its room is kept.
  const struct {
    double value;
    VRNegativeType sign;
    VRCurrencySymbolType symbol;
    VRCurrencyPositionType position;
    VRAlignment alignment;
    bool firstOnPage;
    std::string shown, reserved;  // fixed|floating|text|floating|fixed
  } cases[] = {
      {-5, vrBracketed, kFloating, kLeadingOut, vrHorCenterAlign, true, "|($|5|)|", "|($|5|)|"},
      {5, vrBracketed, kFloating, kLeadingOut, vrHorCenterAlign, true, "|$|5||", "|($|5|)|"},
      {-5, vrBracketed, kFloating, kLeadingIn, vrHorCenterAlign, true, "|$(|5|)|", "|$(|5|)|"},
      {-5, vrBracketed, kFloating, kTrailingIn, vrHorCenterAlign, true, "|(|5|)$|", "|(|5|)$|"},
      {-5, vrBracketed, kFloating, kTrailingOut, vrHorCenterAlign, true, "|(|5|$)|", "|(|5|$)|"},
      {-5, vrLeadingMinus, kFixed, kLeadingOut, vrHorCenterAlign, true, "-$||5||", "-$||5||"},
      {5, vrLeadingMinus, kFixed, kLeadingOut, vrHorCenterAlign, true, "$||5||", "-$||5||"},
      {-5, vrTrailingMinus, kFixed, kTrailingIn, vrHorCenterAlign, true, "||5|-|$", "||5|-|$"},
      {-5, vrTrailingMinus, kFixed, kTrailingOut, vrHorCenterAlign, true, "||5||$-", "||5||$-"},
      {-5, vrBracketed, kFixed, kLeadingIn, vrDefaultAlign, true, "$||(5|)|", "$||(5|)|"},
      {5, vrBracketed, kFixed, kLeadingIn, vrRightAlign, true, "$||5||", "$|(|5|)|"},
      {-5, vrBracketed, vrCSTNoSymbol, kLeadingIn, vrLeftAlign, true, "|(|5)||", "|(|5)||"},
      {5, vrNotNegative, kFixed, kLeadingIn, vrRightAlign, false, "||5||", "$||5||"},
  };
  FLValueFormat v;
  for (auto& c : cases) {
    // One symbol per page is set for the whole table, so the box's showSymbol decides whether the
    // symbol appears.
    const NumberFormat format{.negativeType = c.sign,
                              .decimalPlaces = 0,
                              .currencySymbolType = c.symbol,
                              .useOneSymbolPerPage = true,
                              .currencyPositionType = c.position};
    FLValueBox box{.alignment = c.alignment, .showSymbol = c.firstOnPage};
    // The same output serves all rows, so it is emptied first. Otherwise the signs of one row
    // could show up in the next.
    v.Reset();
    REQUIRE_FALSE(FLValue::FormatValue(v, FieldType::Currency, amount(c.value).data(),
                                       {.currency = shared(format)}, box));
    // The parts are joined with bars, since a sign in the wrong part would not be noticed in the
    // plain text.
    CHECK(v.LeadingFixed + "|" + v.Leading + "|" + v.Text + "|" + v.Trailing + "|" + v.TrailingFixed ==
          c.shown);
    CHECK(v.ReserveLeadingFixed + "|" + v.ReserveLeading + "|" + v.Text + "|" + v.ReserveTrailing + "|" +
              v.ReserveTrailingFixed ==
          c.reserved);
  }
}

TEST_CASE("booleans") {
  // The type is an int so that a row can hold 5, which is no valid output and must fail. The value
  // 256 has a low byte of zero and still counts as true, so the whole 16-bit word has to be
  // tested.
  const struct {
    int type;
    uint16_t value;
    std::string text;
  } cases[] = {{vrTrueOrFalse, 0, "False"},
               {vrTOrF, 256, "T"},
               {vrYesOrNo, 1, "Yes"},
               {vrOneOrZero, 0, "0"},
               {5, 0, "failed"}};
  for (auto& c : cases) {
    const RDBooleanFieldFormatInstance format{VRBooleanOutputType(c.type)};
    CHECK(shown(FieldType::Boolean, ValueBytes::Of(c.value), {.boolean = shared(format)}) == c.text);
  }
}

TEST_CASE("dates") {
  // The day is Sunday, 4 March 2001. Leaving out a part also leaves out a separator: without the
  // month the first one remains, without the year the second. An unknown order or calendar, or one
  // not on offer, falls back to the default, but an unknown type of month fails. In the Japanese
  // calendar 2001 is Heisei 13, as 2001 - 1988 = 13.
  const struct {
    DateFormat format;
    std::string text;
  } cases[] = {
      {{}, "01-03-04"},
      {{.order = vrDayMonthYear, .yearType = vrLongYear, .monthType = vrShortMonth, .dayType = vrNumericDay},
       "4-Mar-2001"},
      {{.order = vrMonthDayYear, .monthType = vrLongMonth, .firstSeparator = " ", .secondSeparator = ", "},
       "March 04, 01"},
      {{.monthType = vrNoMonth, .firstSeparator = "a", .secondSeparator = "b"}, "01a04"},
      {{.yearType = vrNoYear, .monthType = vrNumericMonth, .firstSeparator = "a", .secondSeparator = "b"},
       "3b04"},
      {{.dayOfWeekType = vrLongLeadingDay,
        .dayOfWeekSeparator = ", ",
        .prefixSeparator = "<",
        .suffixSeparator = ">"},
       "Sunday, <01-03-04>"},
      {{.dayOfWeekType = vrShortLeadingDay,
        .dayOfWeekPosition = vrTrailingDayOfWeek,
        .dayOfWeekEnclosure = DayOfWeekEnclosure::WideBrackets,
        .dayOfWeekSeparator = " "},
       "01-03-04 [Sun]"},  // full-width only in a Japanese font
      {{.yearType = vrLongYear, .eraType = vrLongEra, .calendarType = vrJapaneseCalendar}, "平成 13-03-04"},
      {{.eraType = vrShortEra, .calendarType = vrJapaneseCalendar}, "平 13-03-04"},
      {{.monthType = vrLongMonth, .calendarType = vrHebrewCalendar}, "01-March-04"},  // not on offer
      {{.order = VRDateOrder(9), .calendarType = VRDateCalendarType(-3)}, "01-03-04"},
      {{.monthType = VRMonthType(5)}, "failed"},
  };
  const auto day = ValueBytes::Of(date(2001, 3, 4));
  for (auto& c : cases) CHECK(shown(FieldType::Date, day, {.date = shared(c.format)}) == c.text);
  // No date is an empty text, not a failure.
  CHECK(shown(FieldType::Date, ValueBytes::Of(kNoDate), {}) == "");
  const DateFormat japanese{.dayOfWeekType = vrLongLeadingDay, .calendarType = vrJapaneseCalendar};
  // 1 March 1500 was a Sunday by the Julian calendar; counted back by Gregorian rules it would be
  // a Thursday. The year 09 is that of the era which began in 1492, as 1500 - 1492 + 1 = 9.
  const auto beforeReform = ValueBytes::Of(date(1500, 3, 1));  // of the calendar, in 1582
  CHECK(shown(FieldType::Date, beforeReform, {.date = shared(japanese)}) == "日曜日09-03-01");

  // From here to the end of the test the names of months are German, except where the format asks
  // for the English calendar.
  UserRegion german("de_DE");
  DateFormat named{.monthType = vrLongMonth};
  CHECK(shown(FieldType::Date, day, {.date = shared(named)}) == "01-März-04");
  named.calendarType = vrGregorianEnglishCalendar;
  CHECK(shown(FieldType::Date, day, {.date = shared(named)}) == "01-March-04");
}

TEST_CASE("a month has another name beside a day in some languages") {
  // Polish puts the month in the genitive after a day, "marca", and in the nominative when it
  // stands without one, "marzec". The form must follow from the day's being shown, not from the
  // month's own setting.
  const UserRegion poland("pl_PL");
  const auto day = ValueBytes::Of(date(2001, 3, 4));
  DateFormat format{.order = vrDayMonthYear,
                    .yearType = vrLongYear,
                    .monthType = vrLongMonth,
                    .dayType = vrNumericDay,
                    .firstSeparator = " ",
                    .secondSeparator = " "};
  CHECK(shown(FieldType::Date, day, {.date = shared(format)}) == "4 marca 2001");
  // The separator after the day goes with it, so the text does not start with a space.
  format.dayType = vrNoDay;
  CHECK(shown(FieldType::Date, day, {.date = shared(format)}) == "marzec 2001");
}

TEST_CASE("times") {
  // Hours 0 and 12 both show as 12 on a 12-hour clock, and an hour without its leading zero is
  // padded with a space. Seconds outside a day wrap round: -2 is 86,400 - 2, shown as 23:59:58,
  // and one second past the day is 00:00:01. When the minutes are left out, the separator after
  // the hour stands before the seconds. No time gives an empty text.
  const struct {
    int32_t seconds;
    TimeFormat format;
    std::string text;
  } cases[] = {
      {clockTime(0, 5, 9), {}, "12:05:09 AM"},
      {clockTime(12, 0, 0), {}, "12:00:00 PM"},
      {clockTime(14, 5, 9), {.hourType = vrNumericHourNoLeadingZero}, " 2:05:09 PM"},
      {clockTime(14, 5, 9), {.amPmType = vrAmPmBefore, .secondType = vrNumericNoSecond}, " PM02:05"},
      {clockTime(14, 5, 9),
       {.timeBase = vr24Hour, .minuteType = vrNoMinute, .hourMinuteSeparator = "h"},
       "14h09"},
      {-2, {.timeBase = vr24Hour}, "23:59:58"},
      {kSecondsPerDay + 1, {.timeBase = vr24Hour}, "00:00:01"},
      {kNoTime, {}, ""},
  };
  for (auto& c : cases)
    CHECK(shown(FieldType::Time, ValueBytes::Of(c.seconds), {.time = shared(c.format)}) == c.text);
}

TEST_CASE("date-times") {
  const int32_t day = date(2001, 3, 4), time = clockTime(9, 0, 0);
  // The separator appears just where both parts do. If the value lacks its date or its time, the
  // other part stands alone whatever the order, and with neither the text is empty.
  const struct {
    ValueBytes value;
    DateTimeOrder order;
    std::string text;
  } cases[] = {
      {moment(day, time), DateTimeOrder::DateThenTime, "01-03-04 / 09:00:00 AM"},
      {moment(day, time), DateTimeOrder::TimeThenDate, "09:00:00 AM / 01-03-04"},
      {moment(day, time), DateTimeOrder::DateOnly, "01-03-04"},
      {moment(day, time), DateTimeOrder::TimeOnly, "09:00:00 AM"},
      {moment(day, kNoTime), DateTimeOrder::TimeThenDate, "01-03-04"},
      {moment(kNoDate, time), DateTimeOrder::DateThenTime, "09:00:00 AM"},
      {moment(kNoDate, kNoTime), DateTimeOrder::DateThenTime, ""},
  };
  for (auto& c : cases)
    CHECK(shown(FieldType::DateTime, c.value,
                {.dateTime = shared(RDDateTimeFieldFormatInstance{c.order, " / "})}) == c.text);
}

TEST_CASE("samples") {
  // A sample depends on the type and length, not on data. Numbers get more fives as they get
  // wider, and unsigned types show a minus too. A string of length 4 gives three letters, one less
  // than its length, and a long one stops at 40. A memo gives 254 letters although its length is
  // 4.
  const struct {
    FieldType type;
    uint32_t length;
    std::string text;
  } cases[] = {
      {FieldType::Int8u, 1, "-55.00"},
      {FieldType::Int16u, 2, "-5,555.00"},
      {FieldType::Int32s, 4, "-5,555,555.00"},
      {FieldType::Currency, 8, "-55,555.56"},
      {FieldType::Boolean, 2, "True"},
      {FieldType::DateTime, 8, "99-03-01  01:23:45 AM"},
      {FieldType::String, 0, ""},
      {FieldType::String, 4, "XXX"},
      {FieldType::String, 255, std::string(40, 'X')},
      {FieldType::TransientMemo, 4, std::string(254, 'X')},
      {FieldType::Blob, 4, "XXXX"},
  };
  for (auto& c : cases) {
    FLValueFormat out;
    FLValueBox box;
    // The empty format means that the defaults apply, hence the two decimals and the short date.
    REQUIRE_FALSE(FLValue::FormatSample(out, c.type, c.length, {}, box));
    CHECK(out.GetKeyText() == c.text);
  }
}

TEST_CASE("a failure names its cause") {
  FLValueFormat out;
  // Memos, blobs and pictures have no plain text, although FormatSample gives two of them a
  // sample. The -1 stands for a type outside the enumeration.
  for (FieldType type : {FieldType::TransientMemo, FieldType::Blob, FieldType::Picture, FieldType(-1)})
    CHECK(FLValue::FormatPlain(out, type, "text", {}) == error::fieldValueNotFormatted);
  CHECK(FLValue::FormatPlain(out, FieldType::Number, amount(NAN).data(), {}) ==
        error::fieldValueNotFormatted);
  // The returned code is the general one, and the reason hangs below it as its cause. The current
  // error belongs to the latest failure, so this check has to follow the call for NaN directly.
  CHECK(QMGetCurrentError()->cause().code() == error::numberNotFormatted);
}

TEST_CASE("on a page the object and the field decide whether there is a value") {
  // A minimal field that claims to be the total page count, stored as four unsigned bytes. That
  // claim is what gives UINT32_MAX its meaning in the last row below: it is not a count, and
  // nothing is shown.
  struct Field : RDFieldDefinition {
    Field() { SetTypeAndLength(FieldType::Int32u, 4); }
    bool IsTotalPageCount() const override { return true; }
  } pages;
  const struct {
    std::optional<uint32_t> value;
    bool visible;
    std::string text;
  } cases[] = {{12, true, "12.00"}, {12, false, ""}, {std::nullopt, true, ""}, {UINT32_MAX, true, ""}};
  for (auto& c : cases) {
    // A null pointer means that there is no value. Otherwise the pointer leads into the table of
    // cases, which outlives this object.
    const DSFieldDataValue value(&pages, c.value ? &*c.value : nullptr);
    const RDReportObjectFormatInstance object{
        .shown = c.visible, .horAlignment = vrHorCenterAlign, .rotation = 90};
    FLValueFormat out;
    FLValueBox box;
    // A hidden object or a missing value is a success with an empty text, so it is HasValue that
    // tells the difference, not the returned error.
    REQUIRE_FALSE(FLValue::FormatForPage(out, pages, FieldType::Int32u, &value, object, {}, box));
    CHECK(out.GetKeyText() == c.text);
    CHECK(out.HasValue == !c.text.empty());
    // The alignment and rotation of the object are compared only where there is a value to place.
    // The inner brackets are needed because the macro cannot take apart an expression with &&.
    if (out.HasValue) CHECK((out.Alignment == vrHorCenterAlign && out.Rotation == 90 && !out.CanGrow));
  }
  const uint32_t count = 1200;
  const DSFieldDataValue value(&pages, &count);
  // The defaults used here show a count without decimals, unlike the empty format above, which
  // gave "12.00". A null value gives an empty text.
  CHECK(FLValue::FormatWithDefaults(&value) == "1,200");
  CHECK(FLValue::FormatWithDefaults(nullptr) == "");
}

TEST_CASE("a format for whole numbers that follows the system hides no decimals") {
  const NumberFormat kWhole{.decimalPlaces = 0, .roundingType = vrRoundToUnit};
  // When the format follows the system, 2.5 shows as "2.50", not as a rounded "3", while 119 stays
  // "119". A value that is zero at two decimals, such as -0.004, stays "0". The exception does not
  // reach formats that round to more than units, so 2,512.5 becomes "3,000", nor does it reach
  // currency.
  const struct {
    FieldType type;
    double value;
    bool followsSystem;
    NumberFormat format;
    std::string text;
  } cases[] = {
      {FieldType::Number, 119, true, kWhole, "119"},
      {FieldType::Number, 2.5, true, kWhole, "2.50"},
      {FieldType::Number, -0.004, true, kWhole, "0"},
      {FieldType::Number, 2.5, false, kWhole, "3"},
      {FieldType::Number, 2512.5, true, {.decimalPlaces = 0, .roundingType = vrRoundToThousand}, "3,000"},
      {FieldType::Currency, 2.5, true, kWhole, "3"},
  };
  for (auto& c : cases) {
    // Number and currency get the same format, so a difference between their rows comes from the
    // type alone.
    const RDFieldFormatInstance format{
        .common = shared(RDCommonFieldFormatInstance{.useSystemDefaults = c.followsSystem}),
        .number = shared(c.format),
        .currency = shared(c.format)};
    FLValueFormat out;
    FLValueBox box;
    REQUIRE_FALSE(FLValue::FormatShownValue(out, c.type, amount(c.value).data(), format, box));
    CHECK(out.GetKeyText() == c.text);
  }
}

TEST_CASE("an object has room for more than its sample") {
  // A bar follows each text, so the number of texts is checked as well: none gives "", while one
  // empty text would give "|".
  const auto texts = [](FieldType type, const RDFieldFormatInstance& format) {
    std::string all;
    for (const std::string& text : FLValue::TextsOfLongValues(type, format, {})) all += text + '|';
    return all;
  };
  RDFieldFormatInstance format;
  CHECK(texts(FieldType::Boolean, format) == "False|");
  RDBooleanFieldFormatInstance letters;
  letters.outputType = vrYesOrNo;
  format.boolean = shared(letters);
  // The text is the one for false, even where the one for true is longer: "No", not "Yes".
  CHECK(texts(FieldType::Boolean, format) == "No|");
  CHECK(texts(FieldType::String, format) == "");
  CHECK(texts(FieldType::Number, format) == "-88,888,888.88|");
  format.currency = shared(NumberFormat{
      .negativeType = vrBracketed, .decimalPlaces = 0, .currencySymbolType = vrCSTFloatingSymbol});
  // Brackets and the symbol are part of the text, since they take room in the object too.
  CHECK(texts(FieldType::Currency, format) == "$(88,888,888)|");
  format.number = shared(NumberFormat{.decimalPlaces = 0});
  CHECK(texts(FieldType::Int32s, format) == "-88,888,888|");
  // An unsigned type needs no room for a minus, and 16 bits hold five digits at most.
  CHECK(texts(FieldType::Int16u, format) == "58,888|");
  CHECK(texts(FieldType::Date, format) == "99-12-22|");
  // Both halves of the day are given, because either "AM" or "PM" may be the wider one in a font.
  CHECK(texts(FieldType::Time, format) == "10:58:58 AM|10:58:58 PM|");
}

TEST_CASE("the shown text is searched by characters") {
  FLValueFormat value;
  value.LeadingFixed = "€";
  // Positions count characters, not bytes, and include the leading symbol: "€" is 0 though it
  // takes three bytes in UTF-8, and "Öl" starts at 7. A space in the sought text matches a
  // no-break space, a tab or a line break, so "öl und eis da" is found at 11 across several of
  // them.
  value.Text = "1\u00A0234 Öl, öl\r\nund\tEis \n\nda";
  const struct {
    const char* sought;
    int32_t from;
    bool caseSensitive;
    int32_t found;
  } cases[] = {{"€1 2", 0, true, 0},
               {"öl", 0, false, 7},
               {"öl", 0, true, 11},
               {"öl", 8, false, 11},
               {"öl und eis da", 0, false, 11},
               {"und", 0, false, 15},
               {"da", 0, false, 25},
               {"öl", 99, false, -1}};
  for (auto& c : cases) {
    // The position goes in as the place to start and comes out as the place of the match. A start
    // beyond the end, such as 99, finds nothing.
    int32_t position = c.from;
    CHECK((value.FindText(c.sought, position, {.caseSensitive = c.caseSensitive}) ? position : -1) ==
          c.found);
  }
}
