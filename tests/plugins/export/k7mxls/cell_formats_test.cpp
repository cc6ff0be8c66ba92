/*
 * Builds the format codes of a sheet's cells from the formats of a report. Currency symbols must
 * not act as codes themselves, and a date with a time gets no code at all where its month would be
 * misread.
 */
#include "plugins/export/k7mxls/cell_formats.h"

#include "model/enums.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("A currency symbol is only a text in a cell's format, whatever it has in it") {
  // A quotation mark or backslash closes the quoted text, is escaped on its own and opens a new
  // one. Control characters become spaces, and a byte that is not UTF-8 becomes U+FFFD.
  constexpr std::pair<const char*, const char*> kSymbols[] = {{"kr;", R"("kr;")"},
                                                              {"a\"b", R"("a"\""b")"},
                                                              {"a\\", R"("a"\\"")"},
                                                              {"a\001b", R"("a b")"},
                                                              {"\377", "\"\uFFFD\""}};
  for (const auto& [symbol, literal] : kSymbols) {
    ExportNumberFormat number{};
    number.currencySymbolType.value = vrCSTFloatingSymbol;
    number.currencySymbol.value = symbol;
    CHECK(numberFormatOf(number, ExportValueType::Number).code.starts_with(std::string(literal) + "0;"));
  }
}

TEST_CASE("A month has no code where a sheet would take it for minutes") {
  ExportDateFormat date{};
  date.yearType.value = vrNoYear;
  date.leadingDayType.value = vrNoLeadingDay;
  ExportTimeFormat time{};
  time.timeBase.value = vr24Hour;
  ExportDateTimeFormat dateTime{};
  ExportFieldFormatSet set{};
  // The set only points to the formats, so what the loop changes in them later is seen.
  set.date = &date;
  set.time = &time;
  set.dateTime = &dateTime;
  // An "m" right after hours or right before seconds means minutes. Day, month and seconds would
  // give "dm" before "ss", so the code is empty. Hours in between, or the day after the month,
  // keep them apart. Order 1 puts the time first, where "hh" would precede the month.
  const struct {
    VRDateOrder date;
    int32_t order;
    VRHourType hours;
    VRSecondType seconds;
    const char* suffix;
    const char* code;
  } kCases[] = {
      {vrDayMonthYear, 0, vrNoHour, vrNumericSecond, ".", ""},
      {vrDayMonthYear, 0, vrNumericHour, vrNumericSecond, ".", R"(dm"."""hhss)"},
      {vrMonthDayYear, 1, vrNumericHour, vrNumericNoSecond, "", ""},
      {vrMonthDayYear, 0, vrNoHour, vrNumericSecond, "", R"(md""ss)"},
  };
  time.minuteType.value = vrNoMinute;
  for (const auto& c : kCases) {
    date.order.value = c.date;
    date.suffixSeparator.value = c.suffix;
    dateTime.order.value = c.order;
    time.hourType.value = c.hours;
    time.secondType.value = c.seconds;
    CHECK(momentFormatCode(set, ExportValueType::DateTime) == c.code);
  }
}
