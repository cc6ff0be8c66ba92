/*
 * Takes values through text and back: they are written by WriteFormulaLiteral, ToFormulaText or
 * FormatWithDefaults and read again by FromText, ParseText, FLParseAmount or FLParseDateTime. The
 * writers are given a type, a value and at times a style, but no format, so their result hangs on
 * two shared things, the region and the default formats. Defaults sets up both, and has to exist
 * before a case changes a format or asks for a text. The cases are mostly tables with a loop
 * behind them. The last one needs no Defaults, as it works on a format of its own.
 */
#include "values/literal.h"

#include "report/formats/default_formats.h"
#include "report/formats/value_formatting.h"
#include "support/region.h"
#include "support/test_pch.h"
#include "values/date_text.h"
#include "values/moments.h"
#include "values/typed_condition.h"
#include "values/typed_text.h"

using namespace vr;

namespace {

using enum FLLiteralStyle;

// The default formats of a region.
struct Defaults {
  // The order matters at both ends. As a member the region is set before the constructor's body
  // releases the shared formats, so the next GetInstance makes them under this region. The
  // destructor's body releases them before the member goes, so no format of this region is left
  // for the next case.
  UserRegion region;
  explicit Defaults(const char* name = "en_US") : region(name) { RDDefaultFieldFormats::ReleaseInstance(); }
  ~Defaults() { RDDefaultFieldFormats::ReleaseInstance(); }
  // Edits a copy of the stored default and puts it back under the same type, so a second change
  // builds on the first. It lasts until a Defaults is made or destroyed.
  static void change(FieldType type, auto how) {
    RDFieldFormat format = *RDDefaultFieldFormats::GetInstance().GetFormatForValueType(type);
    how(format);
    RDDefaultFieldFormats::GetInstance().StoreDefault(format, type);
  }
};

// Day and month have one digit and differ, and each part of the time has one digit, so a lost zero
// or a swap of day and month shows in the texts. The time is 9 * 3600 + 5 * 60 + 7 = 32707
// seconds.
const int32_t kDay = date(2001, 3, 5), kTime = clockTime(9, 5, 7);

}  // namespace

TEST_CASE_FIXTURE(Defaults, "values are written as literals") {
  // Rows that differ in style alone show what the style does: -1234 is grouped for Display and
  // plain for Generated, and 1.2345 is shortened to 1.23 for Display while Entry keeps its digits.
  // Generated fills up to two decimals but keeps further ones that the value has. A missing number
  // and a blob give an empty text, and the long string is cut to 254 characters.
  const struct {
    FieldType type;
    ValueBytes value;
    FLLiteralStyle style;
    std::string text;
  } cases[] = {
      {FieldType::Int16s, ValueBytes::Of<int16_t>(-1234), Display, "-1,234"},
      {FieldType::Int16s, ValueBytes::Of<int16_t>(-1234), Generated, "-1234"},
      {FieldType::Number, amount(1234.5), Generated, "1234.50"},
      {FieldType::Number, amount(-0.12345), Generated, "-0.12345"},
      {FieldType::Number, amount(-200 / 7.0), Generated, "-28.571428571428573"},
      {FieldType::Number, amount(-20000 / 7.0), Entry, "-2,857.1428571428573"},
      {FieldType::Number, amount(280353.22571428574), Entry, "280,353.22571428574"},
      {FieldType::Number, amount(0.99999999999999), Entry, "0.99999999999999"},
      {FieldType::Number, amount(1234567890123456), Entry, "1,234,567,890,123,456"},
      {FieldType::Number, amount(123456789012345.5), Entry, "123,456,789,012,345.5"},
      {FieldType::Number, amount(-0.00000000001), Entry, "-0.00000000001"},
      {FieldType::Number, amount(2e18), Generated, "2000000000000000000.00"},
      {FieldType::Number, amount(7 / 11.0), Generated, "0.6363636363636363"},  // no double times a hundred
      {FieldType::Number, amount(1.2345), Entry, "1.2345"},
      {FieldType::Number, amount(1.2345), Display, "1.23"},
      {FieldType::Currency, amount(-1234.5), Entry, "($1,234.50)"},
      {FieldType::Currency, amount(1234.5), VantrelEditor, "$1234.50"},
      {FieldType::Currency, amount(-1234.5), Generated, "$-1234.50"},
      {FieldType::Currency, amount(1234.5), BasicEditor, "CCur (1234.50)"},
      {FieldType::Boolean, ValueBytes::Of<uint16_t>(1), Generated, "True"},
      {FieldType::Date, ValueBytes::Of(kDay), Entry, "3/5/2001"},
      {FieldType::Date, ValueBytes::Of(kDay), Generated, "Date (2001, 03, 05)"},
      {FieldType::Date, ValueBytes::Of(kNoDate), Display, "0/0/0"},
      {FieldType::Date, ValueBytes::Of(kNoDate), BasicEditor, "CDate (0, 0, 0)"},
      {FieldType::Time, ValueBytes::Of(kTime), Display, " 9:05:07AM"},
      {FieldType::Time, ValueBytes::Of(kTime), VantrelEditor, "CTime (9, 05, 07)"},
      {FieldType::Time, ValueBytes::Of(kNoTime), Generated, "Time (0, 0, 0)"},
      {FieldType::DateTime, moment(kDay, kTime), Generated, "DateTime (2001, 03, 05, 09, 05, 07)"},
      {FieldType::DateTime, moment(kDay, kNoTime), VantrelEditor, "CDateTime (2001, 03, 05, 0, 0, 0)"},
      {FieldType::DateTime, moment(kNoDate, kNoTime), Entry, "0/0/0 12:00:00 AM"},
      {FieldType::String, ValueBytes::OfText("say \"x\""), Generated, "say \"x\""},
      {FieldType::String, ValueBytes::OfText("ä" + std::string(300, 'b')), Display,
       "ä" + std::string(253, 'b')},
      {FieldType::Number, {}, Generated, ""},
      {FieldType::Blob, ValueBytes::OfText("x"), Display, ""},
  };
  // The value goes in as a bare pointer, so the type has to match the bytes behind it.
  for (auto& c : cases) CHECK(FLValue::WriteFormulaLiteral(c.type, c.value.data(), c.style) == c.text);
}

// Display obeys a format without seconds, but Entry puts them back. Otherwise 9:05:07 would come
// back as 9:05:00 after it was shown and read again.
TEST_CASE_FIXTURE(Defaults, "times for entry keep their seconds") {
  // Formats are stored by type, so the time part of a DateTime needs the change as well as Time
  // itself.
  for (const FieldType type : {FieldType::Time, FieldType::DateTime})
    change(type, [](RDFieldFormat& f) { f.time.edit().secondType = vrNumericNoSecond; });
  const ValueBytes when = moment(kDay, kTime);
  CHECK(FLValue::WriteFormulaLiteral(FieldType::Time, &kTime, Display) == " 9:05AM");
  CHECK(FLValue::WriteFormulaLiteral(FieldType::Time, &kTime, Entry) == " 9:05:07AM");
  CHECK(FLValue::WriteFormulaLiteral(FieldType::DateTime, when.data(), Entry) == "3/5/2001  9:05:07AM");
}

TEST_CASE_FIXTURE(Defaults, "dates for entry have no names and no other calendar") {
  change(FieldType::Date, [](RDFieldFormat& f) { f.date.edit().ApplyWindowsPicture("ddd, d-MMM-yy"); });
  CHECK(FLValue::WriteFormulaLiteral(FieldType::Date, &kDay, Display) == "Mon, 5-Mar-01");
  // Entry keeps the order and the hyphens of the picture, but drops the weekday, writes the month
  // as 03 and gives the year four digits, so no names and no century have to be guessed on
  // reading.
  CHECK(FLValue::ToFormulaText(FieldType::Date, &kDay, true) == "5-03-2001");
  CHECK(FLValue::DateToText({.quoted = true}) == "d'-'MM'-'yyyy");

  // This change starts from the stored format, so it comes on top of the picture above. The year
  // is still written as 2001 and not counted by an era, and it now stands first.
  change(FieldType::Date, [](RDFieldFormat& f) { f.date.edit().calendarType = vrJapaneseCalendar; });
  CHECK(FLValue::ToFormulaText(FieldType::Date, &kDay, true) == "2001/3/05");
  CHECK(FLValue::DateToText({.quoted = true, .localized = true}) == "yyyy'/'MM'/'dd");
  CHECK(FLValue::DateToText({}) == "YYYY/MM/DD");
}

// Each row spoils a default format so that its own text could not be read back to the same value,
// and expects Entry to depart from that format just far enough.
TEST_CASE_FIXTURE(Defaults, "whatever the default formats leave out, what is shown for entry is read back") {
  using Change = void (*)(RDFieldFormat&);
  // "MMMM yyyy" lacks the day and "d. MMM" the year, so the date falls back to 3/5/2001. Without
  // AM and PM, nine in the evening needs 21:00:09. A format that hides or turns the sign still
  // gives -500.00. With "." between thousands, 1234.5 would have two kinds of point, so the
  // grouping goes.
  const struct {
    FieldType type;
    // A plain function pointer is enough, because the lambdas in the rows capture nothing; their
    // auto parameter becomes RDFieldFormat on conversion.
    Change change;
    ValueBytes value;
    const char* text;
  } cases[] = {
      {FieldType::Date, [](auto& f) { f.date.edit().ApplyWindowsPicture("MMMM yyyy"); }, ValueBytes::Of(kDay),
       "3/5/2001"},
      {FieldType::Date, [](auto& f) { f.date.edit().ApplyWindowsPicture("MMMM d, yyyy"); },
       ValueBytes::Of(kDay), "3/5/2001"},
      {FieldType::DateTime, [](auto& f) { f.date.edit().ApplyWindowsPicture("d. MMM"); }, moment(kDay, kTime),
       "3/5/2001  9:05:07AM"},
      {FieldType::Time, [](auto& f) { f.time.edit().amString = f.time.edit().pmString = ""; },
       ValueBytes::Of(clockTime(21, 0, 9)), "21:00:09"},
      {FieldType::Time, [](auto& f) { f.time.edit().minuteType = vrNoMinute; },
       ValueBytes::Of(clockTime(21, 30, 0)), " 9:30:00PM"},
      {FieldType::Number, [](auto& f) { f.number.edit().negativeType = vrNotNegative; }, amount(-500),
       "-500.00"},
      {FieldType::Number, [](auto& f) { f.number.edit().displayReverseSign = true; }, amount(-500),
       "-500.00"},
      {FieldType::Number, [](auto& f) { f.number.edit().thousandSymbol = "."; }, amount(1234.5), "1234.50"},
      {FieldType::Int32s, [](auto& f) { f.number.edit().negativeType = vrNotNegative; },
       ValueBytes::Of<int32_t>(-1234), "-1,234"},
  };
  for (auto& c : cases) {
    // A fresh Defaults inside the loop releases the formats, so the change of one row does not
    // reach the next.
    const Defaults defaults;
    change(c.type, c.change);
    const std::string text = FLValue::ToFormulaText(c.type, c.value.data(), true);
    CHECK(text == c.text);
    // Starts as false, so FromText has to report success itself for the check to pass.
    bool ok = false;
    CHECK_MESSAGE((FLValue::FromText(c.type, text, &ok) == c.value && ok), text);
  }
}

TEST_CASE("pictures for entry follow the region") {
  // The American time has an hour without a leading zero and a mark for the half of the day; the
  // German one has two digits for the hour and no mark.
  const struct {
    const char* region;
    std::string date, quotedTime, time;
  } cases[] = {{"en_US", "M/D/YYYY", "h':'mm':'ss tt", "H:MM:SS TT"},
               {"de_DE", "DD.MM.YYYY", "HH':'mm':'ss", "HH:MM:SS"}};
  for (auto& c : cases) {
    // The region changes from row to row, so the case makes its own Defaults here and has no
    // fixture.
    Defaults defaults(c.region);
    CHECK(FLValue::DateToText({.localized = true}) == c.date);
    CHECK(FLValue::TimeToText({.quoted = true, .localized = true}, false) == c.quotedTime);
    CHECK(FLValue::TimeToText({}, true) == c.time);
  }
}

// Blanks at the ends, grouping commas and one currency symbol go without complaint. A minus behind
// the number or a pair of brackets becomes a minus in front. What does not belong is dropped and
// the rest is kept, so "1e5" gives "15".
TEST_CASE_FIXTURE(Defaults, "typed numbers are cleaned") {
  const struct {
    const char* typed;
    bool allowSign;
    std::string clean;
    // The place of the first refused character in the typed text, counted from 0, or -1 if there
    // is none. In "1.2.3" it is 3, the second point; in "(5" it is 0, the bracket that is not
    // closed.
    int32_t firstBad;
  } cases[] = {
      {" 1,234.50 ", true, "1234.50", -1},
      {"", true, "", -1},
      {"+$5", true, "+5", -1},
      {"$-5", true, "-5", -1},
      {"5-$", true, "-5", -1},
      {"($5)", true, "-5", -1},
      {"(5)$", true, "-5", -1},
      {"-5", false, "5", 0},
      {"-5-", true, "-5", 2},
      {"(5", true, "5", 0},
      {"$5$", true, "5", 2},
      {"1.2.3", true, "1.23", 3},
      {"1e5", true, "15", 1},
      {"12²x", true, "12", 2},
  };
  for (auto& c : cases) {
    // 99 is neither -1 nor a place in these short texts, so a call that left it alone would fail
    // the check.
    int32_t firstBad = 99;
    CHECK(FLValue::CleanNumberText(c.typed, c.allowSign, true, &firstBad) == c.clean);
    CHECK_MESSAGE(firstBad == c.firstBad, std::string(c.typed));
  }
}

TEST_CASE_FIXTURE(Defaults, "typed texts become values") {
  // The words shown are now yes and no, yet "true" must still be understood.
  change(FieldType::Boolean, [](RDFieldFormat& f) { f.boolean.edit().outputType = vrYesOrNo; });
  // A failed text still has a value that callers get: 256 stops at 255 for one byte, an empty or
  // too large number gives 0, an unknown word for a Boolean gives -1, and a bad date gives
  // kNoDate. An hour of 25 is no failure but wraps to 1. A date typed for a DateTime means
  // midnight, which is 0 seconds and not kNoTime. The row for $1.15 names 115.0 itself, since 1.15
  // * 100 in doubles falls just short of it.
  const struct {
    FieldType type;
    std::string typed;
    ValueBytes value;
    bool ok;
  } cases[] = {
      {FieldType::Int8s, "-128", ValueBytes::Of<int8_t>(-128), true},
      {FieldType::Int8u, "256", ValueBytes::Of<uint8_t>(255), false},
      {FieldType::Int16s, "+1,200.9", ValueBytes::Of<int16_t>(1200), true},
      {FieldType::Int32u, "4294967295", ValueBytes::Of(UINT32_MAX), true},
      {FieldType::Int32s, "1e5", ValueBytes::Of<int32_t>(15), false},
      {FieldType::Number, "(12.50)", amount(-12.5), true},
      {FieldType::Currency, "$12.50-", amount(-12.5), true},
      {FieldType::Currency, "$1.15", ValueBytes::Of(115.0), true},  // exactly
      {FieldType::Number, " ", amount(0), false},
      {FieldType::Number, std::string(400, '9'), amount(0), false},
      {FieldType::Boolean, "true", ValueBytes::Of<int16_t>(1), true},
      {FieldType::Boolean, "no", ValueBytes::Of<int16_t>(0), true},
      {FieldType::Boolean, "perhaps", ValueBytes::Of<int16_t>(-1), false},
      {FieldType::Date, " 3/5/2001 ", ValueBytes::Of(kDay), true},
      {FieldType::Date, "CDate (2001, 03, 05)", ValueBytes::Of(kDay), true},
      {FieldType::Date, "2001-03-05", ValueBytes::Of(kDay), true},
      {FieldType::Date, "1/2/99", ValueBytes::Of(kNoDate), false},
      {FieldType::Date, "1/2/02001", ValueBytes::Of(kNoDate), false},
      {FieldType::Date, "2/30/2001", ValueBytes::Of(kNoDate), false},
      {FieldType::Date, "3/2001", ValueBytes::Of(kNoDate), false},
      {FieldType::Time, "1:05 pm", ValueBytes::Of(clockTime(13, 5, 0)), true},
      {FieldType::Time, "12:00:01AM", ValueBytes::Of(1), true},
      {FieldType::Time, "25:00", ValueBytes::Of(clockTime(1, 0, 0)), true},
      {FieldType::Time, "Time (9, 05, 07)", ValueBytes::Of(kTime), true},
      {FieldType::Time, "noon", ValueBytes::Of(kNoTime), false},
      {FieldType::DateTime, "DateTime (2001, 3, 5, 9, 5, 7)", moment(kDay, kTime), true},
      {FieldType::DateTime, "3/5/2001", moment(kDay, 0), true},
      {FieldType::DateTime, "3/2001", moment(kNoDate, kNoTime), false},
      {FieldType::String, " as it is ", ValueBytes::OfText(" as it is "), true},
      {FieldType::Blob, "x", {}, false},
  };
  for (auto& c : cases) {
    // Begins as the opposite of what is expected, so FromText must set it in both directions.
    bool ok = !c.ok;
    CHECK_MESSAGE(FLValue::FromText(c.type, c.typed, &ok) == c.value, c.typed);
    CHECK_MESSAGE(ok == c.ok, c.typed);
  }
  // The cut falls between characters, so the ö, which takes two bytes in UTF-8, stays whole.
  CHECK(FLValue::ParseText(FieldType::String, 4, "Größe") == ValueBytes::OfText("Grö"));
}

TEST_CASE("what is shown for entry is read back, in any region") {
  const std::pair<FieldType, ValueBytes> values[] = {
      {FieldType::Int32s, ValueBytes::Of<int32_t>(-1234567)},
      {FieldType::Number, amount(-1234.5)},
      {FieldType::Number, amount(7 / 11.0)},
      {FieldType::Currency, amount(-1234)},
      {FieldType::Date, ValueBytes::Of(kDay)},
      {FieldType::Time, ValueBytes::Of(clockTime(21, 0, 9))},
      {FieldType::DateTime, moment(kDay, kTime)},
  };
  // The regions differ in decimal and grouping signs, in the order of a date and in its calendar,
  // so a writer and a reader that disagree on one of these fail here.
  for (const char* region : {"en_US", "de_DE", "fr_FR", "sv_SE", "pt_BR", "ja_JP", "th_TH", "fr_CH"}) {
    Defaults defaults(region);
    for (auto& [type, value] : values) {
      const std::string text = FLValue::ToFormulaText(type, value.data(), true);
      bool ok = false;
      CHECK_MESSAGE((FLValue::FromText(type, text, &ok) == value && ok), text);
      // The text alone must also tell whether it is a date, a time or both.
      if (IsMomentType(type)) CHECK_MESSAGE(TypeOfConditionText(type, text) == type, text);
    }
    // The second path: FormatWithDefaults writes by the plain default format and FLParseAmount
    // reads. Its result is the amount itself, without the factor that amount() puts into the
    // stored bytes.
    for (FieldType type : {FieldType::Number, FieldType::Currency})  // as formulas write and read them
      CHECK(FLParseAmount(*FLValue::FormatWithDefaults(type, amount(-1234).data())) == -1234);
  }
}

TEST_CASE("formulas read dates and times as a region writes them") {
  // Day, month, hour, minute and second are different numbers, so parts that are mixed up cannot
  // pass.
  const DateTime when{kDay, clockTime(10, 11, 12)};
  for (const char* region : {"en_US", "de_DE", "ja_JP", "da_DK", "fr_CA", "es_CO", "bg_BG", "th_TH"}) {
    Defaults defaults(region);
    // Writes the value and reads it back under the current region. REQUIRE ends the case before an
    // empty result is opened, and INFO puts the region and the text into the report.
    auto read = [&](FieldType type, const void* value, FLDateTextMode mode) {
      const std::string text = FLValue::FormatWithDefaults(type, value).value();
      INFO(region << ": " << text);
      const auto read = FLParseDateTime(text, mode, LOCALE_USER_DEFAULT);
      REQUIRE(read);
      return *read;
    };
    // With one part in the text, only that part is compared; the full comparison is left to
    // DateAndTime.
    CHECK(read(FieldType::Date, &when.day, FLDateTextMode::DateOnly).day == when.day);
    CHECK(read(FieldType::Time, &when.seconds, FLDateTextMode::TimeOnly).seconds == when.seconds);
    CHECK(read(FieldType::DateTime, &when, FLDateTextMode::DateAndTime) == when);
  }
  // Written months: Spanish with and without "de", a Polish month in the form it takes after a
  // day, and one in Devanagari letters.
  for (auto [region, text] : {std::pair("es_ES", "8 de junio de 2017"),
                              {"es_ES", "8 junio 2017"},
                              {"pl_PL", "8 czerwca 2017"},
                              {"hi_IN", "8 जून 2017"}}) {
    Defaults defaults(region);
    const auto read = FLParseDateTime(text, FLDateTextMode::DateOnly, LOCALE_USER_DEFAULT);
    CHECK_MESSAGE((read && read->day == date(2017, 6, 8)), text);
  }
  // Thai dates count years from 543 before the common era, so 2560 means 2560 - 543 = 2017. A year
  // of 2017 is taken as it stands, and so is 9999, which does not become 9456.
  for (const auto& [text, year] :
       {std::pair("31/12/2560", 2017), {"31/12/2017", 2017}, {"31/12/9999", 9999}}) {
    Defaults thailand("th_TH");  // where years far ahead stand for "no end"
    const auto read = FLParseDateTime(text, FLDateTextMode::DateOnly, LOCALE_USER_DEFAULT);
    CHECK_MESSAGE((read && read->day == date(year, 12, 31)), text);
  }
  Defaults spain("es_ES");
  // Leaving out "de" is fine, but a stray "d" in its place makes the whole text unreadable.
  CHECK_FALSE(FLParseDateTime("8 d junio de 2017", FLDateTextMode::DateOnly, LOCALE_USER_DEFAULT));
}

TEST_CASE("a group's value is an end of its period, and its format hides what is finer") {
  // All rows start from Monday 5 March 2001, 9:05:07. Condition 1 goes back to Sunday the 4th;
  // condition 4 with useEnd goes forward to 31 March and hides the day; condition 2 on a time ends
  // at 9:59:59 and hides the seconds.
  const struct {
    FieldType type;
    int32_t condition;
    bool useEnd;
    ValueBytes value;
    std::string hidden;
  } cases[] = {
      {FieldType::Date, 1, false, ValueBytes::Of(date(2001, 3, 4)), ""},
      {FieldType::Date, 4, true, ValueBytes::Of(date(2001, 3, 31)), "day "},
      {FieldType::Date, 7, false, ValueBytes::Of(date(2001, 1, 1)), "day month "},
      {FieldType::Time, 0, true, ValueBytes::Of(kTime), ""},
      {FieldType::Time, 2, true, ValueBytes::Of(clockTime(9, 59, 59)), "second "},
      {FieldType::DateTime, 5, false, moment(date(2001, 1, 1), kNoTime), "day time "},
      {FieldType::DateTime, 11, false, moment(kDay, 0), "second "},
  };
  const DateTime when{kDay, kTime};
  for (auto& c : cases) {
    // Made anew for each row, because GroupValueForCondition writes the hidden parts into it.
    RDFieldFormat format;
    // A time is read from the seconds alone. A date can be read from the start of the DateTime,
    // where its day stands.
    const void* data = c.type == FieldType::Time ? &when.seconds : static_cast<const void*>(&when);
    CHECK(FLValue::GroupValueForCondition(data, c.type, c.condition, c.useEnd, &format) == c.value);
    // Names the hidden parts in a fixed order, so the comparison also fails if one of these parts
    // is hidden without being expected.
    CHECK(std::string(format.date->dayType == vrNoDay ? "day " : "") +
              (format.date->monthType == vrNoMonth ? "month " : "") +
              (format.time->secondType == vrNumericNoSecond ? "second " : "") +
              (format.dateTime->order == DateTimeOrder::DateOnly ? "time " : "") ==
          c.hidden);
  }
}
