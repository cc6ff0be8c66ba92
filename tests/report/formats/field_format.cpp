/*
 * Checks how field formats hold, correct, compute and store their values. A test sets plain values
 * or hangs formulas on attributes, then lets FormatReport resolve them for one row of a test
 * report or send them through records and archives. Resolving hands back separate values and
 * leaves the stored ones as they were, so formulas see the stored value as DefaultAttribute.
 * Stored forms are compared byte by byte or tag by tag, so a change in the order or width of a
 * written value shows here. Error codes are compared as numbers.
 */
#include "format_tools.h"
#include "report/formats/default_formats.h"

using namespace vr;

// The rule behind the numbers: places plus rounding never falls below 11, so a value is not
// rounded more finely than it is shown. One place moves the rounding from 9 to 10, and rounding 5
// raises the places to 6. Rounding 17 is coarse enough to leave the 2 places alone. Twelve places
// are cut to 10.
TEST_CASE("Rounding and decimal places correct each other") {
  const struct {
    int places, rounding;  // that are set, in this order; -1: not
    int shownPlaces, shownRounding;
  } cases[] = {{12, -1, 10, 9}, {1, -1, 1, 10}, {-1, 5, 6, 5}, {3, 0, 3, 8}, {-1, 17, 2, 17}};
  for (auto& c : cases) {
    RDNumericFieldFormatInstance v;
    if (c.places >= 0) v.SetDecimalPlaces(uint16_t(c.places));
    // Setting 0 makes the rounding follow the places: with 3 places it becomes 11 - 3 = 8.
    if (c.rounding >= 0) v.SetRoundingType(c.rounding);
    CHECK(v.decimalPlaces == c.shownPlaces);
    CHECK(int(v.roundingType) == c.shownRounding);
  }

  FormatReport report;
  // The initialiser bypasses the setters, so the contradictory pair is really written. Reading
  // lets the places win: 1 stays and the rounding becomes 10, where SetRoundingType(5) would have
  // raised the places to 6.
  RDNumericFieldFormat stored({.decimalPlaces = 1, .roundingType = VRRoundingType(5)}), read;
  must(report.readInto(read, report.saving(stored)));
  CHECK((read->decimalPlaces == 1 && read->roundingType == 10));
}

TEST_CASE("Formulas of a number format") {
  using enum NumericAttribute;
  // A RoundingType formula does not give the enum's number but a count of decimals, negative to
  // the left of the point. The default rounding 9 is seen as 2, so "DefaultAttribute + 2" gives 4,
  // stored as 11 - 4 = 7, and the places rise to 4 with it. A formula whose result is null leaves
  // the default in place.
  const struct {
    NumericAttribute attribute;
    std::string formula;
    RDNumericFieldFormatInstance result;  // for an amount of -15.25 and no discount
  } cases[] = {
      {DecimalPlaces, "DefaultAttribute + 1", {.decimalPlaces = 3}},
      {DecimalPlaces, "0", {.decimalPlaces = 0, .roundingType = vrRoundToUnit}},
      {DecimalPlaces, "{Orders.Discount} * 10", {}},  // null
      {RoundingType, "DefaultAttribute + 2", {.decimalPlaces = 4, .roundingType = VRRoundingType(7)}},
      {RoundingType, "-6", {.roundingType = vrRoundToMillion}},
      {NegativeType,
       "if CurrentFieldValue < 0 then vrBracketedNegatives else 0",
       {.negativeType = vrBracketed}},
      {CurrencyPositionType, "DefaultAttribute", {}},
      {CurrencyPositionType, "vrLeadingCurrencyInsideNegative", {}},
      {CurrencyPositionType,
       "vrLeadingCurrencyOutsideNegative",
       {.currencyPositionType = vrLeadingCurrencyOutsideNegative}},
      {CurrencyPositionType,
       "vrTrailingCurrencyInsideNegative",
       {.currencyPositionType = vrTrailingCurrencyInsideNegative}},
      {CurrencyPositionType,
       "vrTrailingCurrencyOutsideNegative",
       {.currencyPositionType = vrTrailingCurrencyOutsideNegative}},
  };
  FormatReport report;
  for (auto& c : cases) {
    CAPTURE(c.formula);
    RDNumericFieldFormat format;
    format.SetFormula(c.attribute, report.number(c.formula));
    CHECK(*report.resolve(format, 2) == c.result);
    // Resolving must work on a copy; the format's own values are still the defaults.
    CHECK(*format == RDNumericFieldFormatInstance());
  }
  // The nearest whole numbers outside the accepted -6 to 10, and one that is not whole. These fail
  // the evaluation, unlike a null, which is passed over.
  for (auto outside : {"11", "-7", "1.5"}) {
    RDNumericFieldFormat format;
    format.SetFormula(RoundingType, report.number(outside));
    CHECK(report.givesBadResult(format));
  }

  RDNumericFieldFormat format;
  format.SetFormula(CurrencySymbol, report.text("'US' + DefaultAttribute"));
  format.SetFormula(UseLeadingZero, report.flag("not DefaultAttribute"));
  CHECK(*report.resolve(format) ==
        RDNumericFieldFormatInstance{.useLeadingZero = false, .currencySymbol = "US$"});
  // A format owns its formulas and removes them from the report when it is destroyed. If one of
  // the formats in the loops above left its formula behind, the count would exceed the two that
  // `format` still holds.
  CHECK(report.fields().GetFormulaFieldCount() == 2);  // the others ended with their formats
}

// The symbol is emptied explicitly, because a plain format already holds "$". The system's symbol
// stands in only where a symbol is to be shown and the format has none: "US$" is kept, and
// vrNoCurrencySymbol gives an empty text.
TEST_CASE("A formula that shows the currency symbol of a number shows the system's where it has none") {
  const RDNumericFieldFormatInstance& currency = *RDDefaultFieldFormats::GetInstance().GetSystemFormat().currency;
  const struct {
    std::string symbol, formula, shown;
  } cases[] = {
      {"", "vrFixedCurrencySymbol", currency.currencySymbol},
      {"", "vrNoCurrencySymbol", ""},
      {"US$", "vrFloatingCurrencySymbol", "US$"},
  };
  FormatReport report;
  for (auto& c : cases) {
    RDNumericFieldFormat format({.currencySymbol = c.symbol});
    format.SetFormula(NumericAttribute::CurrencySymbolType, report.number(c.formula));
    CHECK(report.resolve(format)->currencySymbol == c.shown);
  }
}

// Values are shared until something has to differ. The comparisons without a leading star are
// between the references handed out, not between contents that were dereferenced first.
TEST_CASE("A field format resolves what the value's type needs, and shares the rest") {
  FormatReport report;
  RDFieldFormat format;
  format.string.SetFormula(StringAttribute::LeftIndent, report.number(""));
  for (FieldType type : {FieldType::Int8s, FieldType::Currency, FieldType::Boolean, FieldType::PersistentMemo,
                         FieldType::DateTime})
    CHECK(report.resolve(format, 0, type) == format.values());
  // A type that has no format to resolve is an error, not an unchanged result; tryResolve also
  // checks that no values come back with it.
  ErrorCode failure;
  report.tryResolve(format, 0, failure, FieldType::Blob);
  CHECK(failure == 14596);

  // Both formulas are set at once to show that the type picks which of them run: DateTime takes
  // the time's and leaves the string part shared, String takes the line limit, and Number runs
  // neither and gets the format's own values.
  format.time.SetFormula(TimeAttribute::TimeBase, report.number("1"));
  format.string.SetFormula(StringAttribute::MaxNumberOfLines, report.number("3"));
  const auto stamp = report.resolve(format, 0, FieldType::DateTime);
  CHECK(stamp->time->timeBase == vr24Hour);
  CHECK((stamp->date == format.date.values() && stamp->string == format.string.values()));
  CHECK(report.resolve(format, 0, FieldType::String)->string->maxNumberOfLines == 3);
  CHECK(report.resolve(format, 0, FieldType::Number) == format.values());

  // Values handed out earlier must not change under their holder: edit() gives the format new
  // ones, so `before` still shows 2 places after the format has 5.
  const auto before = format.values();
  format.number.edit().decimalPlaces = 5;
  CHECK((before->number->decimalPlaces == 2 && format.values()->number->decimalPlaces == 5));
}

// Assignment clones the formulas, so a new text in the source does not reach the copy, which still
// gives 2, vrYesOrNo. It also drops what the target had: the formula on `common` is gone.
TEST_CASE("A copy has formulas of its own") {
  FormatReport report;
  RDFieldFormat format, assigned;
  format.boolean.SetFormula(BooleanAttribute::OutputType, report.number("2"));
  assigned.common.SetFormula(CommonAttribute::SuppressIfDuplicated, report.flag("true"));
  assigned = format;
  format.boolean.GetFormula(BooleanAttribute::OutputType)->SetFormulaText("3");
  CHECK(report.resolve(assigned.boolean)->outputType == vrYesOrNo);
  CHECK(!assigned.common.HasFormulas());
}

TEST_CASE("A date may switch to the system's") {
  FormatReport report;
  RDDateFieldFormat format({.windowsDefaultType = vrNotUsingWindowsDefaults});
  // This separator shows whether the format's own date is in use. Rows 0 and 1 switch to the
  // system's long and short date, which replace the whole date, separator included; row 2 stays
  // with the format's own.
  format.SetFormula(DateAttribute::FirstSeparator, report.text("'|'"));
  format.SetFormula(DateAttribute::WindowsDefaultType, report.number("{Orders.Id} - 1"));
  const RDDefaultFieldFormats& system = RDDefaultFieldFormats::GetInstance();
  CHECK(*report.resolve(format, 0) == *system.GetSystemLongDateFormat().date);
  CHECK(*report.resolve(format, 1) == *system.GetSystemFormat().date);
  CHECK(report.resolve(format, 2)->firstSeparator == "|");
  format.SetFormula(DateAttribute::WindowsDefaultType, report.number("7"));  // its failure is passed over
  CHECK(report.resolve(format)->firstSeparator == "|");
  // The unusable 7 is still set on WindowsDefaultType, and the check above showed that it does no
  // harm, so the bad result here comes from MonthType alone.
  format.SetFormula(DateAttribute::MonthType, report.number("5"));
  CHECK(report.givesBadResult(format));
}

// Read "2130 || |, || 100|, |2" as order 2, year 1, month 3, day 0; no prefix, " " and ", "
// between the parts, no suffix; day of the week of type 1, leading, not enclosed, followed by ",
// "; era 2. A part that the picture lacks shows as 2: the day in "gg y.M", the day of the week in
// "yy-MM-dd". Quoted text becomes part of the separator around it, as in " de ".
TEST_CASE("Date pictures") {
  // Order, year, month, day; the four separators; the day of the week with place, enclosure, separator; era.
  const std::pair<std::string, std::string> cases[] = {
      {"dddd, MMMM d, yyyy", "2130 || |, || 100|, |2"},
      {"yy-MM-dd", "0011 ||-|-|| 200||2"},
      {"(ddd) d/M/yy", "1000 ||/|/|| 001| |2"},
      {"d 'de' MMM \"y\" yyyy.", "1120 || de | y |.| 200||2"},
      {"yyyy年M月d日 [ddd]", "0100 ||年|月|日| 013| |2"},
      {"dddd, yyyy. 'gada' d. MMMM", "1130 ||. | || 100|, |2"},  // no order has the day in the middle
      {"gg y.M", "0002 ||.||| 200||0"},
  };
  for (auto& [picture, expected] : cases) {
    RDDateFieldFormatInstance v;
    REQUIRE(v.ApplyWindowsPicture(picture));
    // Goes through int so that enums print as numbers. The values run together without separators,
    // which stays readable only while each has one digit.
    auto digit = [](auto value) {
      return std::to_string(int(value));
    };
    CHECK(digit(v.order) + digit(v.yearType) + digit(v.monthType) + digit(v.dayType) + " |" +
              v.prefixSeparator + "|" + v.firstSeparator + "|" + v.secondSeparator + "|" + v.suffixSeparator +
              "| " + digit(v.dayOfWeekType) + digit(v.dayOfWeekPosition) + digit(v.dayOfWeekEnclosure) + "|" +
              v.dayOfWeekSeparator + "|" + digit(v.eraType) ==
          expected);
  }
}

// Only what differs from the default is listed. A picture without seconds must also clear the
// separator before them, or a stray ":" would remain. Quoted text joins the separator, here " h ".
TEST_CASE("Time pictures") {
  const std::pair<std::string, RDTimeFieldFormatInstance> cases[] = {
      {"h:mm:ss tt", {.hourType = vrNumericHourNoLeadingZero}},
      {"HH.mm",
       {.timeBase = vr24Hour,
        .secondType = vrNumericNoSecond,
        .minuteSecondSeparator = "",
        .hourMinuteSeparator = "."}},
      {"tt hh' h 'm:s",
       {.amPmType = vrAmPmBefore,
        .minuteType = vrNumericMinuteNoLeadingZero,
        .secondType = vrNumericSecondNoLeadingZero,
        .hourMinuteSeparator = " h "}},
  };
  for (auto& [picture, expected] : cases) {
    CAPTURE(picture);
    RDTimeFieldFormatInstance v;
    CHECK(v.ParseTimePicture(picture));
    CHECK(v == expected);
  }
  // Refused: an empty picture, unknown letters alone or at the end, a second tt, and a tt between
  // hour and minute, for which the format has no place.
  for (auto picture : {"", "x", "tt h:mm tt", "h:mm:ss x", "h tt m"})
    CHECK(!RDTimeFieldFormatInstance().ParseTimePicture(picture));
}

TEST_CASE("The records of a field format") {
  FormatReport report;
  RDFieldFormat format;
  format.currency.edit().zeroValueString = "-";
  // 249 comes twice because number and currency are both numeric formats and share one kind of
  // record.
  CHECK(report.records(report.saving(format)) == "234 241 249 249 239 243 247 245 251 235");
  // Two records deep lie the plain values. A string is a four-byte length that counts its closing
  // zero, then its characters: "-" is 00 00 00 02 2D 00.
  CHECK(report.records(report.saving(format.currency), 2) ==
        "00 00 01 00 01 00 01 00 02 09 00 00 00 00 00 00 00 02 2C 00 00 00 00 02 2E 00 00 00 00 02 24 00 "
        "00 01 00 00 00 00 00 00 00 02 2D 00");
  CHECK(report.records(report.saving(format.string), 2) ==
        "01 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 01 00 00 00 00 00 00");
  auto page = [&](bool all) {
    return report.records([&](QMTSLVStream& s) { return format.values()->WritePageContent(s, all); });
  };
  CHECK(page(true) == "16 18 19 19 25 22 23 24 21 17");
  CHECK(page(false) == "16 21 17");
}

TEST_CASE("What an older record lacks takes its default, whatever the format held") {
  FormatReport report;
  RDNumericFieldFormat number(
      {.accountingFormat = true, .suppressIfZero = true, .displayReverseSign = true, .zeroValueString = "-"});
  number.SetFormula(NumericAttribute::DisplayReverseSign, report.flag("true"));
  // The ten bytes cut off are the six of "-" and the four of the accounting and reverse-sign
  // flags. Those three take their defaults instead of keeping what `number` held, while
  // suppressIfZero, stored earlier, survives. The thirteen empty references also remove the
  // formula.
  must(report.readInto(number, report.shortened(report.saving(number), 248, 10, 13)));
  CHECK((*number == RDNumericFieldFormatInstance{.suppressIfZero = true} && !number.HasFormulas()));

  RDStringFieldFormat text({.leftIndent = 9, .characterSpacing = 4, .textFormat = vrHTMLText});
  // Nine bytes less loses the character spacing but keeps the text format; the tenth byte takes
  // that too, and the references drop from six to five with it. With twelve gone the reading fails
  // instead of filling in defaults.
  must(report.readInto(text, report.shortened(report.saving(text), 250, 9, 6)));
  CHECK(*text == RDStringFieldFormatInstance{.leftIndent = 9, .textFormat = vrHTMLText});
  must(report.readInto(text, report.shortened(report.saving(text), 250, 10, 5)));
  CHECK(*text == RDStringFieldFormatInstance{.leftIndent = 9});
  CHECK(report.readInto(text, report.shortened(report.saving(text), 250, 12, 5)) != 0);

  RDDateFieldFormat date(
      {.dayOfWeekPosition = vrTrailingDayOfWeek, .dayOfWeekEnclosure = DayOfWeekEnclosure::Brackets});
  // The enclosure is the last byte of a date's values, so cutting one byte resets it alone.
  must(report.readInto(date, report.shortened(report.saving(date), 242, 1, 14)));
  CHECK(*date == RDDateFieldFormatInstance{.dayOfWeekPosition = vrTrailingDayOfWeek});
  CHECK(report.readInto(date, report.saving(text)) == 14565);
}

// The formula is set here without a name. Reading gives it one made from its attribute, so the
// check must look at the format that was read.
TEST_CASE("Reading names the formulas that have no name") {
  FormatReport report;
  RDTimeFieldFormat format, read;
  format.SetFormula(TimeAttribute::PmString, report.text("'p'"));
  must(report.readInto(read, report.saving(format)));
  CHECK(read.GetFormula(TimeAttribute::PmString)->GetName() == "PM_String");
}

TEST_CASE("Field formats in archives") {
  FormatReport report;
  RDNumericFieldFormat number;
  // Archives store numbers with the low byte first and strings with a one-byte length. The
  // rounding is stored as 05 beside one decimal place, so it is read as 10, the same correction as
  // for records. The byte 80 is the euro sign in Windows code page 1252.
  must(report.readOlder(number,
                        "00 05 00 05 01 00 03 00 00 00 00 00 01 00 01 00 05 00 00 00 02 00 00 00 00 00 "
                        "03 00 00 00 01 2E 01 2C 01 80 00 00 00 05",
                        13));
  CHECK(*number == RDNumericFieldFormatInstance{false, true, vrBracketed, false, false, true, 1,
                                                VRRoundingType(10), vrCSTFloatingSymbol, false,
                                                vrTrailingCurrencyOutsideNegative, ".", ",", "€", false});
  RDDateFieldFormat date;
  must(report.readOlder(date, "00 05 00 05 01 00 01 00 01 00 01 00 02 00 02 00 01 2E 01 2F 00 00 05", 9));
  CHECK(*date == RDDateFieldFormatInstance{vrNotUsingWindowsDefaults, vrDayMonthYear, vrLongYear,
                                           vrLeadingZeroMonth, vrLeadingZeroDay, ".", "/"});
  // The third byte tells the forms apart: 00 was read above, 01 is refused for a date.
  CHECK(report.readOlder(date, "00 05 01 05", 30) == 14598);
  RDFieldFormat format;
  report.archived([&](QMArchive& archive) {
    // The expected failure is checked in here, and success is returned, because archived() would
    // otherwise end the test on it.
    CHECK(format.SerializeEx(archive) == 14596);
    return ErrorCode{};
  });
}
