// Spreadsheets, as their files have them.
#include <regex>

#include "client/Area.h"
#include "client/Areas.h"
#include "client/BoxObject.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/GroupNameFieldDefinitions.h"
#include "client/LineObject.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "client/VROleObject.h"
#include "library_export.h"
#include "output/export/options_api.h"
#include "platform/draw/turned_jpeg.h"
#include "report/fields/special_fields.h"
#include "report/objects/blob_object.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "sales_report.h"
#include "sheet_cells.h"
#include "support/cross_tab.h"
#include "support/handles.h"
#include "support/linked_tables.h"
#include "support/test_pch.h"
#include "support/turned_photo.h"

using namespace vr;

namespace {

// The object is an index into the objects of the details, in the order in which they were added.
// The left edge is in the same units as the width that placeValues takes.
struct ValuePlace {
  size_t object;
  int32_t left;
};

// Puts objects of the details into one line, all of the same width.
void placeValues(KeptReport& report, std::initializer_list<ValuePlace> places, int32_t width) {
  // Top and height are the same for all, which makes them one line. The objects must exist
  // already, and those that aren't listed keep their places.
  for (const auto& [object, left] : places)
    report.details().GetObjects()[object]->SetRect({left, 0, left + width, 240});
}

}  // namespace

TEST_CASE("Values are typed cells, and a text is never a formula") {
  SalesReport report;
  // Days count from 30 December 1899, so 31 January 2026 is 46053, and a time is a part of its
  // day: 08:05:09 is 29109 of 86400 seconds, or 0.33690972222. The apostrophe before =1+1 comes
  // from cellsOf and shows that the cell holds a text and no formula. Nulls have no cell with a
  // value: D3 to F3 and C4 are missing, while their neighbours keep their columns. The escapes in
  // F2 are those of the XML, which cellsOf leaves as they are.
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
        "A1 1|B1 'Smith, \"Joe\"|C1 12.5|D1 46053|E1 46053.33690972222|F1 'two\nlines|"
        "A2 2|B2 '=1+1|C2 -0.07000000000000001|D2 36495|E2 36495.99998842592|F2 '&lt;&amp;{\\|"
        "A3 3|B3 'Ωmega Łódź|C3 1234567.891|"
        "A4 4|B4 'O'Hara; tab\there|D4 46081|E4 46081|F4 'plain|");
}

TEST_CASE(
    "Booleans have a format of their own, without which some programs show 1 and 0 below an empty cell") {
  SalesReport report;
  report.show(report.details(), report.addFormula("Large", "{Sales.Amount} > 10"));
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  // The sections of a format code are for positive, negative and zero numbers in this order. A
  // stored 1 therefore shows TRUE and a stored 0 shows FALSE. The inner quotes are escaped, since
  // the code stands in an attribute.
  CHECK(countOf(partOf(file, "styles"), "\"&quot;TRUE&quot;;&quot;TRUE&quot;;&quot;FALSE&quot;\"") == 1);
  // 12.5 and 1234567.891 are above 10 and -0.07 is not, which makes three booleans. The fourth
  // amount is null, so the formula has no value there and its cell no boolean type.
  CHECK(countOf(partOf(file, "worksheets/sheet1"), " t=\"b\"") == 3);  // and a null
}

TEST_CASE("Dates, times and booleans stand at the left, as on pages and below their headings") {
  SalesReport report;
  report.show(report.details(), report.addFormula("Large", "{Sales.Amount} > 10"));
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  // The count is taken among the styles, which cells of the same look share, and so doesn't grow
  // with the records. Day, stamp and boolean make three, and the customer is the fourth.
  CHECK(countOf(partOf(file, "styles"), "horizontal=\"left\"") == 4);  // The customer has it from his indent.
}

TEST_CASE("Dates have the parts that pages show") {
  SalesReport report;
  // No sheet can count the days before March 1900.
  report.sales.execute("UPDATE Sales SET Day = '1900-01-01' WHERE Id = 1");
  // Position 3 is the day, after Id, Customer and Amount. Parts that the initializer doesn't name
  // have the defaults of the structure; the hyphens and the two-digit numbers expected below come
  // from there.
  report.formatField(3, [](RDFieldFormat& format) {
    format.date.edit() = {.windowsDefaultType = vrNotUsingWindowsDefaults,
                          .order = vrDayMonthYear,
                          .dayOfWeekType = vrShortLeadingDay};
  });
  // One exporter serves several runs here. Each run has to take the format that the day has at
  // that moment, not the one of the run before.
  LibraryExport sheet("k7mxls");
  const std::string file = sheet.run(report.document(), 7);
  // Record 1 is too early for a sheet's calendar, so it becomes a text that reads as on the page:
  // 1 January 1900 was a Monday. The style checked next belongs to the days that stay numbers.
  CHECK(countOf(cellsOf(file), "|D1 'Mon01-01-00|") == 1);
  // Each separator is a literal of its own in quotes. The empty pair behind ddd is the separator
  // between the day of the week and the date, which is empty here.
  CHECK(countOf(partOf(file, "styles"), "\"ddd&quot;&quot;dd&quot;-&quot;mm&quot;-&quot;yy\"") == 1);

  // "Dec 99", though a day would be followed by a comma.
  report.formatField(3, [](RDFieldFormat& format) {
    format.date.edit() = {.windowsDefaultType = vrNotUsingWindowsDefaults,
                          .order = vrMonthDayYear,
                          .monthType = vrShortMonth,
                          .dayType = vrNoDay,
                          .firstSeparator = " ",
                          .secondSeparator = ", "};
  });
  // Without a day, only the separator between month and year is left. The second one, with the
  // comma, goes together with the day that it would follow.
  CHECK(countOf(partOf(sheet.run(report.document(), 7), "styles"), "\"mmm&quot; &quot;yy\"") == 1);

  // "12. 1. 1999. (Wed)", as in some regions.
  RDDateFieldFormatInstance regional{.windowsDefaultType = vrNotUsingWindowsDefaults,
                                     .order = vrDayMonthYear,
                                     .yearType = vrLongYear,
                                     .firstSeparator = ". ",
                                     .secondSeparator = ". ",
                                     .dayOfWeekType = vrShortLeadingDay,
                                     .dayOfWeekPosition = vrTrailingDayOfWeek,
                                     .dayOfWeekEnclosure = DayOfWeekEnclosure::Parentheses,
                                     .dayOfWeekSeparator = " ",
                                     .suffixSeparator = "."};
  report.formatField(3, [&](RDFieldFormat& format) { format.date.edit() = regional; });
  // Read from the left, the suffix dot follows the year, then comes the space that separates the
  // day of the week, then its opening parenthesis, the name and the closing one. Each is quoted
  // separately, which explains the pairs of quotes that touch.
  CHECK(countOf(partOf(sheet.run(report.document(), 7), "styles"),
                "\"dd&quot;. &quot;mm&quot;. &quot;yyyy&quot;.&quot;&quot; "
                "&quot;&quot;(&quot;ddd&quot;)&quot;\"") == 1);

  // No sheet counts the years of an emperor.
  regional.calendarType = vrJapaneseCalendar;
  // The lambda refers to the same variable as before, so the format differs from the last one in
  // its calendar alone.
  report.formatField(3, [&](RDFieldFormat& format) { format.date.edit() = regional; });
  // D2 is 1 December 1999, a day that sheets can count. That it is a text now is therefore due to
  // the calendar and not to the limit of 1900.
  CHECK(countOf(cellsOf(sheet.run(report.document(), 7)), "|D2 '") == 1);

  // The group of a day has no time.
  RDGroupNameFieldDefinition* name = nullptr;
  must(report.fields().GetGroupNameField(GroupOwner::Report, 0, name));
  // The group is formed on the stamp, which has a time, yet the name's code ends with the year.
  // The field is looked up by the index of the group, 0, which this line then adds.
  report.show(*report.addGroup(report.field("Sales.Stamp")).GetHeaderArea().GetSections()[0], *name);
  // Without the details, the styles of their own dates can't be taken for the style of the group's
  // name.
  report.details().GetDesignOptions().edit().suppress = true;
  CHECK(countOf(partOf(sheet.run(report.document(), 7), "styles"), "\"m&quot;/&quot;d&quot;/&quot;yyyy\"") ==
        1);
}

TEST_CASE("The name of a group of times is a time") {
  SalesReport report;
  // The formula leaves only the time of each stamp, so the name of the group is a time and its
  // code has no part of a date. The name field is reached through the group's options here, not by
  // its index.
  RDGroupAreaPair& group = report.addGroup(report.addFormula("At", "Time ({Sales.Stamp})"));
  report.show(*group.GetHeaderArea().GetSections()[0], *group.GetGroupOptions().GetGroupNameField());
  report.details().GetDesignOptions().edit().suppress = true;
  CHECK(countOf(partOf(LibraryExport("k7mxls").run(report.document(), 7), "styles"),
                "\"h&quot;:&quot;mm&quot;:&quot;ss AM/PM\"") == 1);
}

TEST_CASE("Times have the parts that pages show, as texts where a sheet has no format for them") {
  // The page text is what the page must contain, and the cell text is the whole of E2, the stamp
  // 1999-12-01 23:59:59. With the hour and the minute both left out, a number still works: AM/PM
  // or the date alone can be written as a format, and the unused separator disappears. Minutes
  // alone and an hour directly before a date become texts.
  const struct {
    VRTimeBase base;
    VRHourType hours;
    VRMinuteType minutes;
    DateTimeOrder order;
    const char *separator, *page, *cell;
  } kCases[] = {
      {vr24Hour, vrNoHour, vrNumericMinute, DateTimeOrder::TimeOnly, "", "59", "'59"},  // not the month
      {vr12Hour, vrNoHour, vrNoMinute, DateTimeOrder::TimeOnly, "", "PM", "36495.99998842592"},
      {vr24Hour, vrNoHour, vrNoMinute, DateTimeOrder::DateThenTime, ", ", "12/01/99", "36495.99998842592"},
      {vr24Hour, vrNumericHour, vrNoMinute, DateTimeOrder::TimeThenDate, ":", "23:12/01/99", "'23:12/01/99"},
  };
  for (auto& c : kCases) {
    CAPTURE(std::string(c.page));
    SalesReport report;
    report.formatField(4, [&](RDFieldFormat& format) {
      format.date.edit() = {.windowsDefaultType = vrNotUsingWindowsDefaults,
                            .order = vrMonthDayYear,
                            .firstSeparator = "/",
                            .secondSeparator = "/"};
      format.time.edit() = {.timeBase = c.base,
                            .hourType = c.hours,
                            .minuteType = c.minutes,
                            .secondType = vrNumericNoSecond,
                            .pmString = "PM"};
      format.dateTime.edit() = {c.order, c.separator};
    });
    // The stamp gets more width, since the page is searched for its whole text, up to the eleven
    // characters of 23:12/01/99.
    report.details().GetObjects()[4]->SetSize({3000, 240});
    // Pieces as short as 59 or PM may occur more than once on a page, so one or more will do. The
    // cell is compared exactly, from its name to the bar behind it.
    CHECK(countOf(report.pages(), c.page) >= 1);
    CHECK(countOf(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)),
                  "|E2 " + std::string(c.cell) + "|") == 1);
  }
}

TEST_CASE("Negative amounts have their sign where pages have it") {
  // The symbol type comes last because it has a default: four cases use the floating symbol, and
  // only the fifth names the fixed one. The amount is -0.07 in each, the only negative one of the
  // table.
  const struct {
    VRCurrencyPositionType position;
    VRNegativeType sign;
    const char *page, *code;
    VRCurrencySymbolType symbol = vrCSTFloatingSymbol;
  } kCases[] = {
      {vrLeadingCurrencyOutsideNegative, vrBracketed, "($0.07)", "(\"$\"#,##0.00)"},
      {vrLeadingCurrencyInsideNegative, vrLeadingMinus, "$-0.07", "\"$\"-#,##0.00"},
      {vrTrailingCurrencyOutsideNegative, vrTrailingMinus, "0.07$-", "#,##0.00\"$\"-"},
      {vrTrailingCurrencyInsideNegative, vrTrailingMinus, "0.07-$", "#,##0.00-\"$\""},
      {vrTrailingCurrencyInsideNegative, vrLeadingMinus, "-0.07", "-#,##0.00\"$\"", vrCSTFixedSymbol},
  };
  for (auto& c : kCases) {
    CAPTURE(std::string(c.page));
    SalesReport report;
    report.formatField(2, [&](RDFieldFormat& format) {
      format.number.edit().currencySymbolType = c.symbol;
      format.number.edit().currencyPositionType = c.position;
      format.number.edit().negativeType = c.sign;
    });
    std::string pages = report.pages();
    // Without spaces, the comparison doesn't depend on how far apart the page sets symbol, sign
    // and digits. The fixed symbol of the last case isn't part of the text sought there, only the
    // sign and the digits.
    std::erase(pages, ' ');
    CHECK(countOf(pages, c.page) == 1);
    std::string styles = partOf(LibraryExport("k7mxls").run(report.document(), 7), "styles");
    // With plain quotes the codes can be written in the table above as a sheet's user would see
    // them. The search starts from the beginning each time and ends, as the replacement contains
    // nothing that it looks for.
    for (size_t at; (at = styles.find("&quot;")) != styles.npos;) styles.replace(at, 6, "\"");
    // The semicolons on both sides pin the code to the middle section, the one for negative
    // numbers. A match in the first or last section wouldn't count.
    CHECK(countOf(styles, ';' + std::string(c.code) + ';') == 1);
  }
}

TEST_CASE("What is rounded to zero has no sign, as on pages") {
  SalesReport report;
  // -0.07 rounded to a unit is 0, which the page shows without brackets, although negative numbers
  // have them in this format.
  report.formatField(2, [](RDFieldFormat& format) {
    format.number.edit().negativeType = vrBracketed;
    format.number.edit().decimalPlaces = 0;
    format.number.edit().roundingType = vrRoundToUnit;
  });
  CHECK(countOf(report.pages(), "(0)") == 0);
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  // The cell keeps the exact amount; only its format hides the sign. There is no bar behind -0.07
  // in the search, because the number is written with more digits.
  CHECK(countOf(cellsOf(file), "|C2 -0.07") == 1);
  // Two styles come out of one field. The usual one has brackets in its second section. The one in
  // the next check has none there, so that a negative value like -0.07, which rounds to zero,
  // appears as a bare 0.
  CHECK(countOf(partOf(file, "styles"), "\"#,##0;(#,##0);#,##0\"") == 1);
  CHECK(countOf(partOf(file, "styles"), "\"#,##0;#,##0\"") == 1);
}

TEST_CASE("A number that pages round to fewer places than they show is rounded in a sheet too") {
  // With three places shown, rounding to thousandths is something a format can do, so the cells
  // keep their full values. Rounding to tenths or tens is not, so the cells hold rounded numbers:
  // 12.5, -0.25 and 1234567.891 become 10, 0 and 1234570. The total stays a function in all three
  // cases because the sum of the cells is the rounded total: 12.5 - 0.3 + 1234567.9 is 1234580.1,
  // as is 1234580.141 in tenths.
  const struct {
    VRRoundingType rounding;
    const char *shown, *cells, *total;
  } kCases[] = {
      {vrRoundToThousandth, "1,234,567.891", "12.5 -0.25 1234567.891", "=SUBTOTAL(9,C1:C4) 1234580.141"},
      {vrRoundToTenth, "1,234,567.900", "12.5 -0.3 1234567.9", "=SUBTOTAL(9,C1:C4) 1234580.1"},
      {vrRoundToTen, "1,234,570.000", "10 0 1234570", "=SUBTOTAL(9,C1:C4) 1234580"},
  };
  for (auto& c : kCases) {
    CAPTURE(std::string(c.shown));
    SalesReport report;
    // -0.25 lies exactly between two tenths, and the expected -0.3 shows that it is rounded away
    // from zero.
    report.sales.execute("UPDATE Sales SET Amount = -0.25 WHERE Id = 2");
    RDSection& footer = *report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0];
    report.show(footer, report.summary(report.field("Sales.Amount")));
    // The total has a format of its own, so the same change is made to it separately below. If
    // only the details were rounded, total and cells would follow different rules.
    const auto round = [&](RDFieldFormat& format) {
      format.number.edit().SetDecimalPlaces(3);
      format.number.edit().SetRoundingType(c.rounding);
    };
    report.formatField(2, round);
    auto& total = static_cast<RDFieldObject&>(*footer.GetObjects()[0]);
    RDFieldFormat format = *total.GetFieldFormat();
    round(format);
    must(total.SetFieldFormat(format));
    const std::string cells = cellsOf(LibraryExport("k7mxls").run(report.document(), 7));
    std::string amounts;
    // The bar before the name and the space behind it keep the search from finding C1 within the
    // range of the function. The number then reaches to the next bar.
    for (const std::string cell : {"|C1 ", "|C2 ", "|C3 "}) {
      const size_t at = cells.find(cell) + cell.size();
      amounts += (amounts.empty() ? "" : " ") + cells.substr(at, cells.find('|', at) - at);
    }
    CHECK(amounts == c.cells);
    // The range goes to C4, although the fourth amount is null and has no value there; a sum
    // passes over an empty cell.
    CHECK(countOf(cells, "|A5 " + std::string(c.total) + "|") == 1);
    CHECK(countOf(report.pages(), c.shown) == 1);
  }
}

TEST_CASE("What is left out when it is zero stays when it is only rounded to zero") {
  SalesReport report;
  // Rounded to hundreds, 12.5 and -0.07 become 0 without being zero, so the option that leaves out
  // zeros must not touch them. The same change is used for the details and for the total.
  const auto leaveOutZeros = [](RDFieldFormat& format) {
    format.common.edit().useSystemDefaults = false;
    format.number.edit().SetRoundingType(vrRoundToHundred);
    format.number.edit().suppressIfZero = true;
  };
  report.formatField(2, leaveOutZeros);
  RDSection& footer = *report.addGroup(report.field("Sales.Region")).GetFooterArea().GetSections()[0];
  report.show(footer, report.summary(report.field("Sales.Amount"), 1));
  auto& total = static_cast<RDFieldObject&>(*footer.GetObjects()[0]);
  RDFieldFormat format = *total.GetFieldFormat();
  leaveOutZeros(format);
  must(total.SetFieldFormat(format));
  // Three zeros are on the page: the first two amounts, and the total of North, 12.43, which is
  // rounded to 0 as well. The null amount shows nothing.
  CHECK(countOf(report.pages(), " 0.00 ") == 3);
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  CHECK(countOf(cellsOf(file), "|C1 0|") == 1);
  CHECK(countOf(cellsOf(file), "=SUBTOTAL(9,C1:C2) 0|") == 1);
  // A code of two sections uses the first for zero too. The stored 0 is therefore visible, which
  // an empty third section would prevent.
  CHECK(countOf(partOf(file, "styles"), "formatCode=\"#,##0.00;#,##0.00\"") == 1);
  const std::string sheet = partOf(file, "worksheets/sheet1");
  const auto styleOf = [&](const std::string& cell) {
    const size_t at = sheet.find("r=\"" + cell + "\" s=");
    // The offset skips the r, the equals sign, both quotes and the cell's name. The six characters
    // from there hold the style attribute with a number of one digit, or the first two digits of a
    // longer one.
    return at == sheet.npos ? "none" : sheet.substr(at + cell.size() + 4, 6);
  };
  // A3 is the total of North, below the two records of its group. It needs the same style as C1,
  // since both were rounded to zero.
  CHECK(styleOf("A3") == styleOf("C1"));
}

TEST_CASE("The text for zero has its currency beside it, as on pages") {
  SalesReport report;
  report.sales.execute("UPDATE Sales SET Amount = 0 WHERE Id = 1");
  report.formatField(2, [](RDFieldFormat& format) {
    format.number.edit().currencySymbolType = vrCSTFloatingSymbol;
    format.number.edit().zeroValueString = "nil";
  });
  CHECK(countOf(report.pages(), "$nil") == 1);
  // The search starts with a semicolon and ends with the quote that closes the attribute, so this
  // is the last section, the one for zero. Symbol and text are two literals next to each other.
  CHECK(countOf(partOf(LibraryExport("k7mxls").run(report.document(), 7), "styles"),
                ";&quot;$&quot;&quot;nil&quot;\"") == 1);
}

TEST_CASE("A number that is rounded to zero shows the text for zero where pages do") {
  SalesReport report;
  // -0.004 is shown with two places and so becomes 0.00 on the page. -0.07 still has a digit to
  // show at two places, which is why only one nil is expected.
  report.sales.execute("UPDATE Sales SET Amount = -0.004 WHERE Id = 1");
  report.formatField(2, [](RDFieldFormat& format) { format.number.edit().zeroValueString = "nil"; });
  CHECK(countOf(report.pages(), "nil") == 1);
  // A sheet chooses the section by the value in the cell, whatever that is rounded to. With the
  // text in all three sections, the cell shows nil for a negative, a positive and a zero value
  // alike.
  CHECK(countOf(partOf(LibraryExport("k7mxls").run(report.document(), 7), "styles"),
                "\"&quot;nil&quot;;&quot;nil&quot;;&quot;nil&quot;\"") == 1);
}

TEST_CASE("Whole numbers have their 0 where pages do, and the text for zero only in place of a real one") {
  KeptReport report(KeptReport::Bare{});
  // The rows come from memory, so that the column is a true 32-bit integer, four bytes wide: a
  // real 0, and -3, which becomes 0 only when it is rounded to hundreds.
  const MemoryRows rows = makeRows({{"T", "Pieces", FieldType::Int32s, 4}},
                                   {{ValueBytes::Of(int32_t(0))}, {ValueBytes::Of(int32_t(-3))}});
  report.database().setColumns(rows);
  report.database().setRows(rows);
  report.show("T.Pieces");
  auto& field = static_cast<RDFieldObject&>(*report.details().GetObjects()[0]);
  RDFieldFormat format = *field.GetFieldFormat();
  format.common.edit().useSystemDefaults = false;
  // Leading zeros are turned off, yet the expected texts have them: 0.0 and not .0. This is the
  // special case of whole numbers that the test is about.
  format.number.edit().useLeadingZero = false;
  format.number.edit().SetDecimalPlaces(1);
  format.number.edit().SetRoundingType(vrRoundToHundred);
  // The lambda refers to the format outside, so changes made between two calls are part of the
  // next one. It sets the format before it looks at the page and the sheet.
  const auto check = [&](const char* onPages, const char* code) {
    must(field.SetFieldFormat(format));
    CHECK(report.pages() == onPages);
    CHECK(countOf(partOf(LibraryExport("k7mxls").run(report.document(), 7), "styles"), code) == 1);
  };
  check("0.0 0.0", "\"#,##0.0;-#,##0.0;#,##0.0\"");
  format.number.edit().zeroValueString = "nil";
  // The real 0 now shows nil, while -3 keeps 0.0, because it isn't zero itself. Its style has two
  // sections without a minus sign, so the rounded number shows none.
  check("nil 0.0", "\"#,##0.0;#,##0.0\"");
}

TEST_CASE("Columns have room for their numbers and dates, and rows for texts of several lines") {
  SalesReport report;
  const auto& objects = report.details().GetObjects();
  // Each object is 400 wide, far too narrow for the longer values. Room in the columns must
  // therefore come from the contents and not from the layout of the page.
  for (int32_t i = 0; i < objects.GetSize(); ++i) objects[i]->SetRect({i * 400, 0, i * 400 + 400, 240});
  // Only the note may grow. Its first value has two lines, which is what gives the first row its
  // greater height.
  RDReportObjectFormat growing = *objects[5]->GetObjectFormat();
  growing.edit().canGrow = true;
  must(objects[5]->SetObjectFormat(growing));
  // Gives the number in an attribute of the first such element, and 0 if the tag doesn't have that
  // attribute. The attribute is passed with its equals sign and opening quote, and the conversion
  // stops at the closing quote.
  const auto valueOf = [](const std::string& xml, const std::string& element, const char* attribute) {
    const size_t begin = xml.find(element);
    const std::string tag = xml.substr(begin, xml.find('>', begin) - begin);
    const size_t at = tag.find(attribute);
    return at == tag.npos ? 0 : std::stod(tag.substr(at + std::string(attribute).size()));
  };
  LibraryExport sheet("k7mxls");
  std::string xml = partOf(sheet.run(report.document(), 7), "worksheets/sheet1");
  // Columns count from 1 here, so 3 to 5 are amount, day and stamp. The bounds follow the length
  // of the longest value: 1,234,567.89 has 12 characters, so its column must be wider than 8.4 and
  // narrower than 18.
  for (const auto& [column, shown] :
       {std::pair{"3", "1,234,567.89"}, {"4", "12/1/1999"}, {"5", "12/1/1999  11:59:59PM"}}) {
    CAPTURE(std::string(shown));
    const double width = valueOf(xml, std::string("<col min=\"") + column, "width=\"");
    CHECK(width >
          0.7 * double(std::string(shown).size()));  // Digits are narrower than a column's characters.
    CHECK(width < 1.5 * double(std::string(shown).size()));
  }
  CHECK(valueOf(xml, "<col min=\"5", "width=\"") > 24);  // "11:59:59 nachm.", as a German program shows it
  CHECK(valueOf(xml, "<row r=\"1\"", "ht=\"") > 20);
  // The note of the third record is null, so its row has no height of its own and valueOf gives 0.
  CHECK(valueOf(xml, "<row r=\"3\"", "ht=\"") == 0);

  // What stands at the left keeps clear of the number before it, which takes room too.
  const auto widthOfDay = [&](VRAlignment alignment) {
    // The alignment is set at each call and the sheet is written anew, so it doesn't matter in
    // which order the two calls of the comparison run.
    RDReportObjectFormat format = *objects[3]->GetObjectFormat();
    format.edit().horAlignment = alignment;
    must(objects[3]->SetObjectFormat(format));
    return valueOf(partOf(sheet.run(report.document(), 7), "worksheets/sheet1"), "<col min=\"4", "width=\"");
  };
  CHECK(widthOfDay(vrLeftAlign) > widthOfDay(vrRightAlign) + 1);

  // A constant width replaces the measured one: column 5 stays below 5, although its longest value
  // has 21 characters.
  ExportSheetOptions narrow{.useConstantColumnWidth = 1, .constantColumnWidth = 4};
  xml = partOf(sheet.run(report.document(), 8, &narrow), "worksheets/sheet1");
  CHECK(valueOf(xml, "<col min=\"5", "width=\"") < 5);
}

TEST_CASE("Headings and names that are longer than their cells are wide show all words, in further lines") {
  SalesReport report;
  // There is no condition, so all records get this region. The cross-tab then has a single group
  // whose name is much longer than its cell.
  report.sales.execute("UPDATE Sales SET Region = 'Scandinavia, Iceland and Greenland'");
  const auto& objects = report.details().GetObjects();
  for (int32_t i = 0; i < objects.GetSize(); ++i) objects[i]->SetRect({i * 600, 0, i * 600 + 600, 240});
  const auto sections = handleOf<client::Report>(report.document()).Sections();
  for (const auto& [text, alignment] : {std::pair{"Consultations", vrRightAlign},
                                        {"Orders of last year", vrLeftAlign},
                                        {"End", vrLeftAlign}}) {
    // The number of objects already in the header gives the place of the next one: 0, 600 and
    // 1200. Each heading thus stands exactly above one of the first three fields.
    auto heading = sections["PH"].AddTextObject(text, sections["PH"].ReportObjects().Count() * 600, 0);
    heading.setWidth(600);
    heading.setHorAlignment(alignment);
  }
  addCrossTab(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
              {{"Sales.Region"}, {}, {{"Sales.Amount"}}});
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  const std::string xml = partOf(file, "worksheets/sheet1"), styles = partOf(file, "styles");
  // The last style number before the text is that of its cell. It counts the cell formats from 0,
  // so the loop goes one step further than the number: style 2 needs three finds. The piece up to
  // the next format is then searched for the wrapping. A beginning of the text is enough to find
  // it, as with Scandinavia below.
  const auto isWrapped = [&](const std::string& text) {
    const std::string cell = xml.substr(0, xml.find("<t>" + text));
    const int style = std::stoi(cell.substr(cell.rfind("s=\"") + 3));
    size_t at = styles.find("<cellXfs");
    for (int i = 0; i <= style; ++i) at = styles.find("<xf ", at + 1);
    return styles.substr(at, styles.find("<xf ", at + 1) - at).find("wrapText") != std::string::npos;
  };
  CHECK(!isWrapped("Consultations"));  // The column is wider for it.
  CHECK(isWrapped("Orders of last year"));
  CHECK(!isWrapped("End"));
  CHECK(isWrapped("Scandinavia"));
}

TEST_CASE("A column has room for the longest time, also where an earlier one of that day was shorter") {
  SalesReport report;
  const auto& objects = report.details().GetObjects();
  for (int32_t i = 0; i < objects.GetSize(); ++i) objects[i]->SetRect({i * 400, 0, i * 400 + 400, 240});
  const auto columns = [&](const std::string& firstTime) {
    // Record 1 is the first in the sheet and shares its day with all the others. If a day's width
    // were taken from its first stamp alone, 01:59:59 would give a narrower column than 22:59:59.
    report.sales.execute("UPDATE Sales SET Stamp = '2026-01-31 " + firstTime + "' WHERE Id = 1");
    const std::string xml = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
    // The whole block of column widths is compared, so no expected width has to be written down.
    return xml.substr(xml.find("<cols>"), xml.find("</cols>") - xml.find("<cols>"));
  };
  report.sales.execute("UPDATE Sales SET Stamp = '2026-01-31 22:59:59' WHERE Id <> 1");
  CHECK(columns("01:59:59") == columns("22:59:59"));
}

TEST_CASE("A column has room for the currency symbols of all its cells, also where pages have only one") {
  const auto columns = [&](bool onePerPage) {
    SalesReport report;
    report.formatField(2, [&](RDFieldFormat& format) {
      format.number.edit().currencySymbolType = vrCSTFloatingSymbol;
      format.number.edit().currencySymbol = "USD ";
      // With this option a page prints the symbol once, but in a sheet each cell brings its own
      // through its format. A width measured from the page's texts would lack the four characters
      // of the symbol in the other rows.
      format.number.edit().useOneSymbolPerPage = onePerPage;
    });
    const std::string xml = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
    return xml.substr(xml.find("<cols>"), xml.find("</cols>") - xml.find("<cols>"));
  };
  CHECK(columns(true) == columns(false));
}

TEST_CASE("A title takes the free columns that it covers on pages, where one would break or cut it") {
  // The title is 4500 wide over columns of 1500, so it covers A to C. Centred and right-aligned
  // texts need a merged cell to stand where the page has them, and a text with a line break would
  // otherwise be confined to its first column. A single line at the left runs on over empty cells
  // without help.
  const struct {
    const char* text;
    VRAlignment alignment;
    const char* merged;
  } kCases[] = {
      {"Sales", vrHorCenterAlign, "A1:C1"},
      {"Sales", vrRightAlign, "A1:C1"},
      {"Sales of all regions\nin January", vrLeftAlign, "A1:C1"},
      {"Sales of all regions", vrLeftAlign, ""},  // reaches over them by itself
  };
  for (const bool hasNeighbour : {false, true})
    for (const auto& c : kCases) {
      CAPTURE(std::string(c.text));
      SalesReport report;
      const auto& objects = report.details().GetObjects();
      for (int32_t i = 0; i < objects.GetSize(); ++i)
        objects[i]->SetRect({i * 1500, 0, i * 1500 + 1500, 240});
      const auto header = handleOf<client::Report>(report.document()).Sections()["RH"];
      auto title = header.AddTextObject(c.text, 0, 0);
      title.setWidth(4500);
      title.setHorAlignment(c.alignment);
      // The neighbour begins at 3000, where column C does. This leaves A and B free for the title,
      // so the merged range must end one column earlier.
      if (hasNeighbour) header.AddTextObject("2026", 3000, 0);
      const std::string xml = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
      // Looking at the first character tells an empty text from a range. Where nothing is to be
      // merged, a neighbour changes nothing.
      const std::string merged = hasNeighbour && *c.merged ? "A1:B1" : c.merged;
      // With an empty range the search matches any merged cell at all, and the count must be 0.
      // Otherwise the range has to occur once.
      CHECK(countOf(xml, "<mergeCell ref=\"" + merged) == !merged.empty());
      // The neighbour must keep its own cell and must not vanish under the merged one.
      CHECK(countOf(xml, "<t>2026</t>") == hasNeighbour);
    }
}

TEST_CASE("A heading keeps to the column of its values, also where another object begins beside it") {
  SalesReport report;
  const auto& objects = report.details().GetObjects();
  for (int32_t i = 0; i < objects.GetSize(); ++i) objects[i]->SetRect({i * 1500, 0, i * 1500 + 1500, 240});
  // The last of the six fields begins at 7500 and ends at 9000. The text in the footer begins at
  // 8200, within that column, and could divide it in two; the heading would then have to be merged
  // over both halves.
  const int32_t last = (objects.GetSize() - 1) * 1500;
  const auto sections = handleOf<client::Report>(report.document()).Sections();
  auto heading = sections["RH"].AddTextObject("Note", last, 0);
  heading.setWidth(1500);
  heading.setHorAlignment(vrRightAlign);
  sections["RF"].AddTextObject("End", last + 700, 0);
  const std::string xml = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
  CHECK(countOf(xml, "<mergeCell ") == 0);
}

TEST_CASE("A text below the other values of its record takes the columns that it covers on pages") {
  for (const bool isBelow : {true, false}) {
    CAPTURE(isBelow);
    SalesReport report;
    const auto& objects = report.details().GetObjects();
    const int32_t last = objects.GetSize() - 1;
    for (int32_t i = 0; i < last; ++i) objects[i]->SetRect({i * 1500, 0, i * 1500 + 1500, 240});
    // The last field is the note, 4500 wide in both cases. Below the others it starts at 0 and
    // covers three columns of 1500. Beside them it starts at 7500, behind the last of them, and
    // has a column for itself.
    const int32_t left = isBelow ? 0 : last * 1500, top = isBelow ? 300 : 0;
    objects[last]->SetRect({left, top, left + 4500, top + 240});
    RDReportObjectFormat format = *objects[last]->GetObjectFormat();
    format.edit().canGrow = true;
    must(objects[last]->SetObjectFormat(format));
    const std::string xml = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
    // Row 1 has the values of the first record and row 2 its note, hence A2 to C2.
    CHECK(countOf(xml, "<mergeCell ref=\"A2:C2\"") == isBelow);
    CHECK(countOf(xml, "<mergeCell ") == (isBelow ? 3 : 0));  // One record has no such text.
  }
}

TEST_CASE("Headings that stand upright on pages do so in their cells") {
  SalesReport report;
  // Sheets give the angle from 0 to 90 for texts that run upwards, and from 91 to 180 for those
  // that run downwards, where 180 is a quarter turn. 270 degrees of the report therefore become
  // 180.
  for (const auto& [object, degrees] : {std::pair{0, 90}, {1, 270}}) {
    RDReportObject& shown = *report.details().GetObjects()[object];
    RDReportObjectFormat format = *shown.GetObjectFormat();
    format.edit().rotation = uint16_t(degrees);
    must(shown.SetObjectFormat(format));
  }
  const std::string styles = partOf(LibraryExport("k7mxls").run(report.document(), 7), "styles");
  CHECK(countOf(styles, "textRotation=\"90\"") == 1);   // upwards
  CHECK(countOf(styles, "textRotation=\"180\"") == 1);  // downwards
}

TEST_CASE(
    "Totals and headings stand in the column of their values, also where the report has fewer columns") {
  KeptReport report(1);
  const client::Report shown = handleOf<client::Report>(report.document());
  // The subreport has no table, so nothing but its own headings tells where its columns are. The
  // report around it has two columns, too few for the five places used here.
  const client::Report inner = shown.Sections()["RF"].AddSubreportObject("Inner", 0, 0).OpenSubreport();
  for (const char* section : {"RH", "RF"}) inner.Sections()[section].setSuppress(false);
  for (const auto& [text, left] : {std::pair{"Day", 0}, {"Price", 1500}, {"Tax", 3000}, {"Sum", 4500}})
    inner.Sections()["RH"].AddTextObject(text, left, 0);
  // The total begins at 4500 like the heading Sum, so it belongs in column D. The next text begins
  // at 6000, where no heading is, and gets a column of its own, E.
  inner.Sections()["RF"].AddTextObject("Total", 4500, 0);
  inner.Sections()["RF"].AddTextObject("in euros", 6000, 0);
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
        "A1 's|B1 2|A2 'Day|B2 'Price|C2 'Tax|D2 'Sum|D3 'Total|E3 'in euros|");
}

TEST_CASE("Headings keep to their values behind two fields that share one place") {
  KeptReport report(3);
  report.show("O.Note");
  // Object 0 is the city and object 2 the note, both at 0, and the amount begins at 1500. Two
  // values can't share a cell, so the first two take A and B and the amount moves to C. Only the
  // third record has a note, n3 in B4, but the heading must stand in C in any case.
  placeValues(report, {{0, 0}, {2, 0}, {1, 1500}}, 1400);
  handleOf<client::Report>(report.document()).Sections()["RH"].AddTextObject("Amount", 1500, 0);
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
        "C1 'Amount|A2 's|C2 2|A3 'r|C3 3|A4 'q|B4 'n3|C4 4|");
}

TEST_CASE("A narrow heading and a wide total that end with their values stand in the values' column") {
  // The total begins at the left edge of the city or in the middle of it. Only its end, at 4000,
  // connects it with the amounts, which reach from 1500 to 4000; the heading ends there too.
  for (const int32_t leftOfTotal : {0, 700}) {
    CAPTURE(leftOfTotal);
    KeptReport report(3);
    report.show("O.Id");
    auto& objects = report.details().GetObjects();
    for (const auto& [object, left, right] : {std::tuple{0, 0, 1400}, {1, 1500, 4000}, {2, 4100, 5000}})
      objects[object]->SetRect({left, 0, right, 240});
    const client::Sections sections = handleOf<client::Report>(report.document()).Sections();
    sections["RH"].AddTextObject("Amount", 3400, 0).setWidth(600);
    sections["RF"].AddSummaryFieldObject("{O.Amount}", vrSTSum, leftOfTotal, 0).setWidth(4000 - leftOfTotal);
    // The range starts at B1, the heading, because a sum passes over texts. 2 + 3 + 4 is 9.
    CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
          "B1 'Amount|A2 's|B2 2|C2 1|A3 'r|B3 3|C3 2|A4 'q|B4 4|C4 3|B5 =SUBTOTAL(9,B1:B4) 9|");
  }
}

TEST_CASE("Where details are hidden, headings and totals stand in the columns of the groups' values") {
  KeptReport report(3);
  report.details().GetDesignOptions().edit().suppress = true;
  const client::Report shown = handleOf<client::Report>(report.document());
  shown.AddGroup(0, shown.Database().Tables()[1].Fields().GetItemByName("City"), vrGCAnyValue,
                 vrAscendingOrder);
  const client::Sections sections = shown.Sections();
  sections["RH"].AddTextObject("City", 0, 0).setWidth(1400);
  // Each width is what is left up to 3000, so the first totals all end there, and the second ones,
  // moved by 1500, at 4500. The headings end at the same places: 2200 + 800 and 3700 + 800. Their
  // left edges all differ, and with the details hidden there are no values of records to go by.
  for (const auto& [section, left] : {std::pair{"GF1", 2000}, {"RF", 1800}}) {
    sections[section].AddSummaryFieldObject("{O.Amount}", vrSTSum, left, 0).setWidth(3000 - left);
    sections[section].AddSummaryFieldObject("{O.Id}", vrSTSum, left + 1500, 0).setWidth(3000 - left);
  }
  // Only one group was added, so index 1 means the first: the client's collections don't count
  // from 0.
  sections["GF1"].AddFieldObject(shown.GroupNameFields()[1], 0, 0).setWidth(1400);
  for (const auto& [text, left] : {std::pair{"Amount", 2200}, {"Id", 3700}}) {
    const client::TextObject heading = sections["RH"].AddTextObject(text, left, 0);
    heading.setWidth(800);
    heading.setHorAlignment(vrRightAlign);
  }
  for (const int32_t tabular : {0, 1}) {
    CAPTURE(tabular);
    // Without worksheet functions the totals are plain numbers, which lets one expected text serve
    // both the tabular and the usual form.
    ExportSheetOptions options{.tabular = tabular, .worksheetFunctions = 0};
    CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options)) ==
          "A1 'City|B1 'Amount|C1 'Id|A2 'q|B2 4|C2 3|A3 'r|B3 3|C3 2|A4 's|B4 2|C4 1|B5 9|C5 6|");
  }
}

TEST_CASE("Headings stand above their values, also below a title or beside the headings of groups") {
  // The other text is 3000 wide and lies across both columns, either above the headings or on
  // their line from 400 on. In all three cases it must give way and take column C, while City and
  // Amount stay above their values.
  const struct { int32_t tabular, otherLeft, otherTop; } kCases[] = {{1, 0, 0}, {0, 400, 300}, {1, 400, 300}};
  for (const auto& c : kCases) {
    CAPTURE(c.tabular);
    CAPTURE(c.otherLeft);
    KeptReport report(1);
    placeValues(report, {{0, 0}, {1, 1500}}, 1400);
    const client::Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
    header.AddTextObject("Other", c.otherLeft, c.otherTop).setWidth(3000);
    for (const auto& [text, left] : {std::pair{"City", 0}, {"Amount", 1500}})
      header.AddTextObject(text, left, 300).setWidth(1000);
    ExportSheetOptions options{.tabular = c.tabular};
    const std::string cells = cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options));
    // The cells are sought one by one, as the place of Other among them isn't what matters here.
    for (const char* cell : {"A1 'City|", "B1 'Amount|", "C1 'Other|", "A2 's|", "B2 2|"})
      CHECK(countOf(cells, cell) == 1);
  }
}

TEST_CASE("In tabular form, totals stand below their values also above several notes") {
  KeptReport report(1);
  placeValues(report, {{0, 0}, {1, 1500}}, 1400);
  const client::Section footer = handleOf<client::Report>(report.document()).Sections()["RF"];
  footer.AddTextObject("Total", 0, 0).setWidth(1400);
  footer.AddSummaryFieldObject("{O.Amount}", vrSTSum, 1500, 0).setWidth(1400);
  // Both notes begin at 0 and reach beyond the two columns. In tabular form the whole footer
  // becomes one row, so they share it with the total and have to go behind it, to C and D. If they
  // took A and B, the total would no longer stand below its amounts.
  for (const auto& [text, top] : {std::pair{"Thank you", 300}, {"Goodbye", 600}})
    footer.AddTextObject(text, 0, top).setWidth(5000);
  ExportSheetOptions options{.tabular = 1, .worksheetFunctions = 0};
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options)) ==
        "A1 's|B1 2|A2 'Total|B2 2|C2 'Thank you|D2 'Goodbye|");
}

TEST_CASE("What stands to the left of all records has a column before them") {
  KeptReport report(2);
  // The records begin at 1500, while Country stands at 0. The column for it comes before the first
  // value, so the cities start in B, and A2 and A3 stay empty.
  placeValues(report, {{0, 1500}, {1, 3000}}, 1400);
  const client::Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
  for (const auto& [text, left] : {std::pair{"Country", 0}, {"City", 1500}, {"Amount", 3000}})
    header.AddTextObject(text, left, 0).setWidth(1000);
  for (const int32_t tabular : {0, 1}) {
    ExportSheetOptions options{.tabular = tabular};
    CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options)) ==
          "A1 'Country|B1 'City|C1 'Amount|B2 's|C2 2|B3 'r|C3 3|");
  }
}

TEST_CASE("Names before a total stay there, and the total below its values") {
  KeptReport report(1);
  placeValues(report, {{0, 1500}, {1, 3000}}, 1400);
  const client::Report shown = handleOf<client::Report>(report.document());
  shown.AddGroup(0, shown.Database().Tables()[1].Fields().GetItemByName("City"), vrGCAnyValue,
                 vrAscendingOrder);
  const client::Section header = shown.Sections()["RH"], footer = shown.Sections()["GF1"];
  for (const auto& [text, left] : {std::pair{"Country", 0}, {"Kind", 700}, {"City", 1500}, {"Amount", 3000}})
    header.AddTextObject(text, left, 0).setWidth(600);
  // Between 1500 and 3000 the records have one column, the city, but the footer has two texts
  // there. The name of the group takes that column, C, and the words before it move left into B,
  // below Kind. The total can then stay in D, below the amounts.
  footer.AddTextObject("Sum of", 1500, 0).setWidth(700);
  footer.AddFieldObject(shown.GroupNameFields()[1], 2300, 0).setWidth(600);
  footer.AddSummaryFieldObject("{O.Amount}", vrSTSum, 3000, 0).setWidth(1400);
  for (const int32_t tabular : {0, 1}) {
    ExportSheetOptions options{.tabular = tabular, .worksheetFunctions = 0};
    CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options)) ==
          "A1 'Country|B1 'Kind|C1 'City|D1 'Amount|C2 's|D2 2|B3 'Sum of|C3 's|D3 2|");
  }
}

TEST_CASE("Records begin at the left also below the head of an order, which has more columns") {
  // The first value begins at the left edge or at 2000, exactly where Date: stands. Neither must
  // move it from column A, nor leave a gap before the amount, which goes to B although it begins
  // at 4000 like the sum in E.
  for (const int32_t indent : {0, 2000}) {
    CAPTURE(indent);
    KeptReport report(1);
    placeValues(report, {{0, indent}, {1, 4000}}, 1200);
    const client::Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
    for (const auto& [text, left] : {std::pair{"Order:", 0}, {"17", 1000}, {"Date:", 2000}, {"May 1", 3000}})
      header.AddTextObject(text, left, 0).setWidth(900);
    header.AddSummaryFieldObject("{O.Amount}", vrSTSum, 4000, 0).setWidth(1200);
    CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
          "A1 'Order:|B1 '17|C1 'Date:|D1 'May 1|E1 2|A2 's|B2 2|");
  }
}

TEST_CASE("Names and values keep their order where the records have fewer columns") {
  KeptReport report(1);
  // The records have two columns and the footer four objects. Count: begins at 2200, as the amount
  // does, but the sum from 700 to 1700 already has B. Putting Count: there would break the order
  // of names and values, so the second pair goes on in C and D.
  placeValues(report, {{0, 0}, {1, 2200}}, 1200);
  const client::Section footer = handleOf<client::Report>(report.document()).Sections()["RF"];
  footer.AddTextObject("Sum:", 0, 0).setWidth(600);
  footer.AddSummaryFieldObject("{O.Amount}", vrSTSum, 700, 0).setWidth(1000);
  footer.AddTextObject("Count:", 2200, 0).setWidth(600);
  footer.AddSummaryFieldObject("{O.Id}", vrSTCount, 2900, 0).setWidth(600);
  for (const int32_t tabular : {0, 1}) {
    ExportSheetOptions options{.tabular = tabular, .worksheetFunctions = 0};
    CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options)) ==
          "A1 's|B1 2|A2 'Sum:|B2 2|C2 'Count:|D2 1|");
  }
}

TEST_CASE("Headings that choose the columns have one each, also where a title ends with one of them") {
  KeptReport report(1);
  report.show("O.Id");
  placeValues(report, {{0, 0}, {1, 1000}, {2, 3200}}, 900);
  const client::Section header = handleOf<client::Report>(report.document()).Sections()["PH"];
  // The title ends at 3000, and so does the heading Amount, 1000 + 2000. Going by the right edge
  // would put the title in B; it belongs to A, where it begins. Below it, each of the three
  // headings has a column of its own.
  header.AddTextObject("Title", 0, 0).setWidth(3000);
  for (const auto& [text, left, width] :
       {std::tuple{"City", 0, 800}, {"Amount", 1000, 2000}, {"Id", 3200, 900}})
    header.AddTextObject(text, left, 400).setWidth(width);
  ExportSheetOptions options{.areaType = 2};
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options)) ==
        "A1 'Title|A2 'City|B2 'Amount|C2 'Id|A3 's|B3 2|C3 1|");
}

TEST_CASE("Values stand below the headings that choose the columns, also where one of these is taller") {
  KeptReport report(1);
  placeValues(report, {{0, 0}, {1, 1500}}, 1400);
  const client::Section header = handleOf<client::Report>(report.document()).Sections()["PH"];
  // Both headings end at 480, but the taller one begins at 0 and the other at 240. In the single
  // row of the tabular form, the one that begins higher comes first, so Amount in euros has A and
  // City has B. The values follow their headings, which puts 2 before s.
  header.AddTextObject("City", 0, 240).setHeight(240);
  header.AddTextObject("Amount in euros", 1500, 0).setHeight(480);
  ExportSheetOptions options{.tabular = 1, .areaType = 2};
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &options)) ==
        "A1 'Amount in euros|B1 'City|A2 2|B2 's|");
}

TEST_CASE("Labels that end together share a column") {
  KeptReport report(1);
  auto& objects = report.details().GetObjects();
  objects[0]->SetRect({1300, 0, 2300, 240});
  objects[1]->SetRect({1300, 300, 2300, 540});
  const client::Section details = handleOf<client::Report>(report.document()).Sections()["D"];
  for (const auto& [text, left, top] : {std::tuple{"City:", 700, 0}, {"Amount:", 300, 300}}) {
    const client::TextObject label = details.AddTextObject(text, left, top);
    // The width reaches from the label's left edge to 1200, so 700 and 300 lead to the same end.
    // The shared edge is at the right, and a column for each left edge would set the two labels
    // apart.
    label.setWidth(1200 - left);
    label.setHorAlignment(vrRightAlign);
  }
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) == "A1 'City:|B1 's|A2 'Amount:|B2 2|");
}

TEST_CASE("A subreport's headings and totals that have more room than its values stand with them") {
  SalesReport report;
  const auto& objects = report.details().GetObjects();
  // The fields around the subreport are much wider than those within it, 2900 against 900, so
  // their columns can't serve as a measure for its headings.
  for (int32_t i = 0; i < objects.GetSize(); ++i) objects[i]->SetRect({i * 3000, 0, i * 3000 + 2900, 240});
  const client::Report inner = handleOf<client::Report>(report.document())
                                   .Sections()["RF"]
                                   .AddSubreportObject("Inner", 0, 0)
                                   .OpenSubreport();
  // The subreport has a database of its own, so the table is added here again, from the same
  // server.
  inner.Database().Tables().Add("Sales", {}, {}, {}, kSqlDriver, report.sales.server());
  for (const char* section : {"RH", "D", "RF"}) inner.Sections()[section].setSuppress(false);
  for (const auto& [field, left] : {std::pair{"{Sales.Id}", 0}, {"{Sales.Amount}", 1000}})
    inner.Sections()["D"].AddFieldObject(field, left, 0).setWidth(900);
  // The heading reaches from 300 to 1900 and the total below from 200 to 1900. Both begin above
  // the Id but end where the amount does, 1000 + 900, and so belong in B.
  const client::TextObject heading = inner.Sections()["RH"].AddTextObject("All amounts", 300, 0);
  heading.setWidth(1600);
  heading.setHorAlignment(vrRightAlign);
  inner.Sections()["RF"].AddSummaryFieldObject("{Sales.Amount}", vrSTSum, 200, 0).setWidth(1700);
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7), cells = cellsOf(file);
  // The four records around it have the rows 1 to 4. The heading follows in row 5, the records of
  // the subreport in 6 to 9 and the total in 10. Its range includes the heading, which a sum
  // ignores.
  CHECK(countOf(cells, "|B5 'All amounts|A6 1|B6 12.5|") == 1);
  CHECK(countOf(cells, "|B10 =SUBTOTAL(9,B5:B9) ") == 1);
  CHECK(countOf(partOf(file, "worksheets/sheet1"), "<mergeCell ") == 0);
}

TEST_CASE("The number that names a group stands before its records, wherever its field ends") {
  KeptReport report(3);
  auto& objects = report.details().GetObjects();
  for (const auto& [object, left, right] : {std::tuple{0, 0, 1400}, {1, 1500, 2400}})
    objects[object]->SetRect({left, 0, right, 240});
  const client::Report shown = handleOf<client::Report>(report.document());
  shown.AddGroup(0, shown.Database().Tables()[1].Fields().GetItemByName("Id"), vrGCAnyValue,
                 vrAscendingOrder);
  // The field ends at 2400, as the amount does with 1500 + 900. A total with that edge would go to
  // B, but the name of a group has to open its records and stays in A.
  shown.Sections()["GH1"].AddFieldObject(shown.GroupNameFields()[1], 0, 0).setWidth(2400);
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
        "A1 1|A2 's|B2 2|A3 2|A4 'r|B4 3|A5 3|A6 'q|B6 4|");
}

TEST_CASE(
    "Each line of a section has a row, also within a frame and beside a line, a picture or a tall text") {
  using client::Section;
  const TestFolder folder;
  const std::string logo = folder / "logo.png";
  writeFile(logo, writePng(Bitmap(64, 64)));
  // The expected cells differ in their first column only. All texts begin at 2000, behind what is
  // drawn at 0.
  const struct {
    std::string name;
    std::function<void(const Section&)> draw;
    const char* cells;
  } kDrawings[] = {
      {"frame", [](const Section& in) { in.AddBoxObject(0, 0, 5000, 900); }, "B1 'Name|B2 'Street|B3 'Town|"},
      {"line", [](const Section& in) { in.AddLineObject(0, 0, 0, 900); }, "B1 'Name|B2 'Street|B3 'Town|"},
      {"picture", [&](const Section& in) { in.AddPictureObject(logo, 0, 0).setHeight(900); },
       "C1 'Name|C2 'Street|C3 'Town|"},  // It covers the second column too.
      {"tall text", [](const Section& in) { in.AddTextObject("Note", 0, 0).setHeight(900); },
       "A1 'Note|B1 'Name|B2 'Street|B3 'Town|"},
  };
  for (const auto& [name, draw, cells] : kDrawings) {
    CAPTURE(name);
    KeptReport report(0);
    const Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
    draw(header);
    // The lines begin at 20, 320 and 620 and are 240 high, so the last one ends at 860, within the
    // 900 of the drawing. An object as tall as all three lines must not join them into one row.
    int32_t top = 20;
    for (const char* text : {"Name", "Street", "Town"}) {
      header.AddTextObject(text, 2000, top).setHeight(240);
      top += 300;
    }
    CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) == cells);
  }
}

TEST_CASE("White headings on a dark box have its colour behind them") {
  for (const bool isShown : {true, false}) {
    CAPTURE(isShown);
    KeptReport report(0);
    const client::Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
    const client::BoxObject band = header.AddBoxObject(0, 0, 5000, 300);
    // The highest of the three bytes is blue, so 0x800000 is a dark blue. The sheet writes the
    // opaque byte first and then red, green and blue, which gives FF000080.
    band.setFillColor(0x800000);
    band.setSuppress(!isShown);
    header.AddTextObject("Name", 0, 20).setTextColor(0xFFFFFF);
    header.AddTextObject("below the box", 0, 400);
    const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
    // The count is compared with a boolean, so it has to be 1 with the box and 0 when that is
    // suppressed. It is not 2, because the second text begins at 400, below the box, which ends at
    // 300.
    CHECK(countOf(partOf(file, "styles"), "<fgColor rgb=\"FF000080\"/>") == isShown);
    // The two texts have different styles in both cases, since the first is white even without the
    // box.
    CHECK(countOf(partOf(file, "worksheets/sheet1"), "<c r=\"A1\" s=\"1\"") == 1);
    CHECK(countOf(partOf(file, "worksheets/sheet1"), "<c r=\"A2\" s=\"2\"") == 1);
  }
}

TEST_CASE("Lines beside a subreport stay together, and it follows them") {
  KeptReport report(1);
  const client::Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
  const client::SubreportObject items = header.AddSubreportObject("Items", 2000, 0);
  // The subreport reaches from 0 to 600. Name and Street end at 260 and 560, beside it, and Below
  // begins at 620. The lines beside it come first, without a gap, then the subreport's own row,
  // and what stands below comes last.
  items.setHeight(600);
  items.OpenSubreport().Sections()["RH"].AddTextObject("Item", 0, 0);
  int32_t top = 20;
  for (const char* text : {"Name", "Street", "Below"}) {
    header.AddTextObject(text, 0, top).setHeight(240);
    top += 300;
  }
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7))
            .starts_with("A1 'Name|A2 'Street|B3 'Item|A4 'Below|"));
}

TEST_CASE("An empty text behind headings is their ground, and takes no column from them") {
  KeptReport report(1);
  const client::Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
  const client::TextObject band = header.AddTextObject("", 0, 0);
  // The band has the left edge of the headings, and it lies behind both of them. As it has no
  // text, it must not take column A, or the headings would move to B.
  band.setWidth(5000);
  band.setHeight(600);
  band.setBackColor(0x800000);
  for (const auto& [text, top] : {std::pair{"Name", 20}, {"Town", 300}})
    header.AddTextObject(text, 0, top).setTextColor(0xFFFFFF);
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  CHECK(cellsOf(file).starts_with("A1 'Name|A2 'Town|A3 "));
  // Both headings have the same looks and the same ground, so the fill is listed once.
  CHECK(countOf(partOf(file, "styles"), "<fgColor rgb=\"FF000080\"/>") == 1);
}

TEST_CASE("A ground whose colour changes with its record colours the cells that stand on it") {
  KeptReport report(3);
  RDReportObject& band =
      report.details().AddObject(RDTextObject::CreateWithText(&report.details(), "", nullptr));
  band.SetRect({0, 0, 9000, 240});
  RDAdornmentType border = *band.GetAdornment();
  // 8388608 is 0x800000, the dark blue, and 65535 is 0x00FFFF. The second record has the first
  // colour, and records 1 and 3 have the other.
  border.SetFormula(BorderAttribute::BackColour,
                    report.conditional(kNumberAttribute, "If {O.Id} = 2 Then 8388608 Else 65535"));
  must(band.SetAdornment(border));
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  CHECK(countOf(partOf(file, "styles"), "<fgColor rgb=\"FF000080\"/>") > 0);
  const std::string cells = partOf(file, "worksheets/sheet1");
  const auto styleOf = [&](const std::string& cell) {
    // What comes back is everything between the quote behind the cell's name and the end of the
    // tag, the style number included.
    const size_t at = cells.find("r=\"" + cell + "\" ");
    return cells.substr(at + cell.size() + 4, cells.find('>', at) - at - cell.size() - 4);
  };
  CHECK(styleOf("A1") == styleOf("A3"));
  // The style of the second row must differ, while rows 1 and 3 must agree. A colour taken once
  // for all records would fail here.
  CHECK(styleOf("A1") != styleOf("A2"));
}

TEST_CASE("A white title on a dark ground takes that along over the next cells") {
  // Two ways to the same look: a box behind the title, or a background of the title itself. Both
  // must have the same effect on the cells.
  const std::function<void(const client::Section&, const client::TextObject&)> kGrounds[] = {
      [](const client::Section& header, const client::TextObject&) {
        header.AddBoxObject(0, 0, 5000, 300).setFillColor(0x800000);
      },
      [](const client::Section&, const client::TextObject& title) { title.setBackColor(0x800000); },
  };
  for (const auto& darken : kGrounds) {
    KeptReport report(1);
    const client::Section header = handleOf<client::Report>(report.document()).Sections()["RH"];
    header.AddTextObject("No.", 0, 400).setWidth(400);
    // The first column is 400 wide and the title 4000, so its white text runs on into B. There it
    // would be white on white if B1 had no cell with the dark ground.
    header.AddTextObject("Customer", 500, 400).setWidth(4000);
    const client::TextObject title = header.AddTextObject("Invoiced items by customer", 0, 20);
    title.setWidth(4000);
    title.setTextColor(0xFFFFFF);
    darken(header, title);
    // The XML is searched directly, because cellsOf leaves out B1, a cell that has a style but no
    // value.
    const std::string cells = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
    CHECK(countOf(cells, "<c r=\"A1\"") == 1);
    CHECK(countOf(cells, "<c r=\"B1\"") == 1);
  }
}

TEST_CASE("A sheet is printed on the report's paper") {
  // Spreadsheets know paper by numbers: A3 is 8 and A5 is 11. One case is upright and the other is
  // not, so that the orientation is checked both ways.
  const struct {
    VRPaperSize paper;
    VRPaperOrientation orientation;
    const char* setup;
  } kCases[] = {{vrPaperA3, vrPortrait, "paperSize=\"8\""}, {vrPaperA5, vrLandscape, "paperSize=\"11\""}};
  for (auto& c : kCases) {
    SalesReport report;
    const auto client = handleOf<client::Report>(report.document());
    client.SelectPrinter("PDF", "PDF", "");
    client.setPaperSize(c.paper);
    client.setPaperOrientation(c.orientation);
    const std::string xml = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
    CHECK(countOf(xml, c.setup) == 1);
    CHECK(countOf(xml, "orientation=\"landscape\"") == (c.orientation == vrLandscape));
  }
}

TEST_CASE("Sums are worksheet functions where these give the same") {
  KeptReport report(6);
  report.addGroup(report.field("O.Country"));
  report.showTotal(1);
  report.showTotal(0);
  LibraryExport sheet("k7mxls");
  // SUBTOTAL with 9 is a sum. Each group's range covers its own records, such as B5 to B6 for 2 +
  // 7. The last one covers all rows above it; the totals of the groups stand in column A, so 27
  // counts each amount once.
  CHECK(cellsOf(sheet.run(report.document(), 7)) ==
        "A1 's|B1 6|A2 =SUBTOTAL(9,B1:B1) 6|A3 'q|B3 4|A4 =SUBTOTAL(9,B3:B3) 4|A5 's|B5 2|A6 'r|B6 7|"
        "A7 =SUBTOTAL(9,B5:B6) 9|A8 'p|B8 5|A9 =SUBTOTAL(9,B8:B8) 5|A10 'r|B10 3|A11 =SUBTOTAL(9,B10:B10) 3|"
        "A12 =SUBTOTAL(9,B1:B11) 27|");
  ExportSheetOptions plain{.worksheetFunctions = 0};
  CHECK(cellsOf(sheet.run(report.document(), 8, &plain)) ==
        "A1 's|B1 6|A2 6|A3 'q|B3 4|A4 4|A5 's|B5 2|A6 'r|B6 7|A7 9|A8 'p|B8 5|A9 5|A10 'r|B10 3|A11 3|A12 "
        "27|");
  // The row with the names of the fields comes first, so each record moves down by one.
  ExportSheetOptions headed{.columnHeadings = 1};
  CHECK(cellsOf(sheet.run(report.document(), 8, &headed)).starts_with("A1 'City|B1 'Amount|A2 's|B2 6|"));
}

TEST_CASE("A worksheet function doesn't count what stands beside it") {
  SalesReport report;
  report.sales.execute("UPDATE Sales SET Customer = '' WHERE Id = 1");  // counts, but not in a sheet
  RDSection& footer = *report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0];
  // The count of the Ids can be a function. The regions aren't in the sheet, and their number
  // stands below the customers, so a function there would count the wrong values. The third would
  // count three customers, since the empty one has no text in its cell, while the report counts
  // four.
  for (const auto& [field, operation] : {std::pair("Sales.Id", vrSTCount),
                                         {"Sales.Region", vrSTDistinctCount},  // below the customers
                                         {"Sales.Customer", vrSTCount}})
    report.show(footer, report.summary(report.field(field), 0, operation));
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7))
            .ends_with("|A5 =SUBTOTAL(3,A1:A4) 4|B5 2|C5 4|"));
  ExportSheetOptions headed{.columnHeadings = 1};
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 8, &headed))
            .ends_with("|A6 =SUBTOTAL(3,A2:A5) 4|B6 2|C6 4|"));
}

TEST_CASE("A large total is no worksheet function where its cells are rounded") {
  SalesReport report;
  report.sales.execute("UPDATE Sales SET Amount = 593827155.46 WHERE Id = 3");
  // Only the details are rounded to units; the total keeps its two places.
  report.formatField(2, [](RDFieldFormat& format) { format.number.edit().SetRoundingType(vrRoundToUnit); });
  report.show(*report.definition().GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0],
              report.summary(report.field("Sales.Amount")));
  // The total is 12.5 - 0.07 + 593827155.46, which is 593827167.89. The rounded cells add up to
  // 593827168. The difference of 0.11 is tiny beside the number but would be seen, so the total is
  // written as a plain value.
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)).ends_with("|A5 593827167.89|"));
}

TEST_CASE("A section that is left out when it is blank takes no row") {
  KeptReport report(4);
  // The second section of the details holds nothing but the note. Of the four orders only the
  // third has one, so it is the only one with a second row, A4, and the next record follows in row
  // 5.
  RDSection& notes = report.definition().InsertSection(report.details().CreateSection(1));
  report.show(notes, report.field("O.Note"));
  notes.GetDesignOptions().edit().suppressIfBlank = true;
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
        "A1 's|B1 2|A2 'r|B2 3|A3 'q|B3 4|A4 'n3|A5 'p|B5 5|");
}

TEST_CASE("Without records the headings of groups still show, as on the page") {
  KeptReport report(4);
  // There are four orders, and none has a higher Id, so the report runs without records.
  report.select("{O.Id} > 4");
  RDSection& header = *report.addGroup(report.field("O.Country")).GetHeaderArea().GetSections()[0];
  const auto& look = static_cast<RDFieldObject&>(*report.details().GetObjects()[0]);
  // The text takes its font from a field that is already there.
  RDReportObject& heading =
      header.AddObject(RDTextObject::CreateWithText(&header, "Cities", look.GetFontColour()->GetFont()));
  heading.SetRect({0, 0, 1000, 240});
  header.SetHeight(240);
  CHECK(report.pages() == "Cities");
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) == "A1 'Cities|");
  ExportDataOptions plain;
  // In the same situation separated values have nothing at all, not even the heading.
  CHECK(LibraryExport("k7msepv").run(report.document(), 0, &plain).empty());
}

TEST_CASE("Without records, details show the values that need none, as on the page") {
  KeptReport report(4);
  report.select("{O.Id} > 4");
  // The formula needs no field. It stands behind city and amount, which have no value without a
  // record, and so it keeps the third column, C1.
  report.show(report.details(), report.addFormula("None", "'Empty'"));
  CHECK(report.pages() == "Empty");
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) == "C1 'Empty|");
  ExportXmlOptions options;
  CHECK(countOf(LibraryExport("k7mxml").run(report.document(), 0, &options), ">Empty<") == 1);
}

TEST_CASE("Without records, a formula that fails in a hidden section doesn't matter, as on the page") {
  KeptReport report(4);
  report.select("{O.Id} > 4");
  RDSection& hidden = report.definition().InsertSection(report.details().CreateSection(1));
  // The text begins with x and can't become a number, so this formula fails whenever it is
  // evaluated. In a hidden section that must not stop the export.
  report.show(hidden, report.addFormula("Bad", "ToNumber ('x' + ToText (RecordNumber))"));
  hidden.GetDesignOptions().edit().suppress = true;
  report.show(report.details(), report.addFormula("None", "'Empty'"));
  CHECK(report.pages() == "Empty");
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) == "C1 'Empty|");
}

TEST_CASE("A report that is not to be printed without records leaves its sheet empty then") {
  KeptReport report(4);
  RDSection& header = *report.definition().GetSection(AreaKind::Report);
  report.show(header, report.addFormula("Title", "'Orders'"));
  report.definition().SetSuppressPrintingIfNoRecords(true);
  LibraryExport sheet("k7mxls");
  // The first run, with records, shows that the title does reach the sheet. Only then does the
  // empty sheet of the second run say something about the option.
  CHECK(cellsOf(sheet.run(report.document(), 7)).starts_with("A1 'Orders|"));
  report.select("{O.Id} > 4");
  CHECK(cellsOf(sheet.run(report.document(), 7)).empty());
}

TEST_CASE("A text keeps clear of the number before it, unless either stands elsewhere in its record") {
  KeptReport report(4);
  report.show("O.City");
  const auto align = [&](int object, const char* formula) {
    RDReportObject& shown = *report.details().GetObjects()[object];
    RDReportObjectFormat format = *shown.GetObjectFormat();
    format.SetFormula(ObjectAttribute::HorAlignment, report.conditional(kNumberAttribute, formula));
    must(shown.SetObjectFormat(format));
  };
  // The amount is at the left in the fourth record and has its usual alignment in the others. For
  // the text, Id - 1 gives 0, 1 and 2 in the first three records: the usual alignment, left and
  // centred.
  align(1, "If {O.Id} = 4 Then 1 Else 0");
  align(2, "If {O.Id} = 4 Then 1 Else {O.Id} - 1");
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7);
  const std::string cells = partOf(file, "worksheets/sheet1"), styles = partOf(file, "styles");
  // In rows 1 and 2 a text at the left follows a number at the right, so it gets an indent. In row
  // 3 it is centred, and in row 4 the number itself stands at the left; neither needs one.
  const char* const alignments[] = {"horizontal=\"left\" vertical=\"top\" indent=\"1\"",
                                    "horizontal=\"left\" vertical=\"top\" indent=\"1\"",
                                    "horizontal=\"center\" vertical=\"top\"",
                                    "horizontal=\"left\" vertical=\"top\""};
  for (int row = 1; const std::string alignment : alignments) {
    CAPTURE(row);
    const std::string begin = "r=\"C" + std::to_string(row++) + "\" s=\"";
    size_t at = styles.find("<cellXfs");
    // The number of the style counts from 0, so the loop also runs for 0 and finds one format more
    // than the number says.
    for (int style = std::stoi(cells.substr(cells.find(begin) + begin.size())); style >= 0; --style)
      at = styles.find("<xf ", at + 1);
    // The whole element is compared up to the end of the format, so an indent too many would be
    // noticed as well as a missing one.
    CHECK(styles.substr(at, styles.find("</xf>", at) - at).ends_with("<alignment " + alignment + "/>"));
  }
}

TEST_CASE("In tabular form, a text keeps clear of the number before it from another line or section") {
  for (const bool isInSection : {false, true}) {
    CAPTURE(isInSection);
    KeptReport report(1);
    const auto areas = handleOf<client::Report>(report.document()).Areas();
    // The second city stands at 300, below the first line: either in a new section, or further
    // down in the one that is there.
    const client::Section section = isInSection ? areas["D"].Sections().Add() : areas["D"].Sections()[1];
    section.setHeight(600);
    section.AddFieldObject("{O.City}", 0, 300);
    const auto indented = [&](int32_t tabular) {
      ExportSheetOptions options{.tabular = tabular};
      return countOf(partOf(LibraryExport("k7mxls").run(report.document(), 8, &options), "styles"),
                     "indent=\"1\"");
    };
    // In tabular form the record is a single row, so the city comes directly behind the amount and
    // needs an indent. Otherwise it has a row of its own and no number before it.
    CHECK(indented(true) == 1);
    CHECK(indented(false) == 0);
  }
}

TEST_CASE("Each cell has the looks that conditions give to its record") {
  KeptReport report(4);
  RDReportObject& city = *report.details().GetObjects()[0];
  RDReportObjectFormat growing = *city.GetObjectFormat();
  // Each of the three columns has another kind of condition, and all of them apply to the second
  // record only: growing for the city, the font style for the amount and, further down, that of a
  // field within a text.
  growing.SetFormula(ObjectAttribute::CanGrow, report.conditional(kFlagAttribute, "{O.Id} = 2"));
  must(city.SetObjectFormat(growing));
  auto& amount = static_cast<RDFieldObject&>(*report.details().GetObjects()[1]);
  RDFontColour look = *amount.GetFontColour();
  look.SetFormula(FontAttribute::Style, report.conditional(kNumberAttribute, "If {O.Id} = 2 Then 1 Else 0"));
  must(amount.SetFontColour(look));
  auto& text = static_cast<RDTextObject&>(
      report.details().AddObject(RDTextObject::CreateWithText(&report.details(), "", look.GetFont())));
  text.SetRect({5000, 0, 6000, 240});
  // The condition belongs to the field within the text; the text object itself has only the plain
  // font. The element goes straight into the paragraph, so the text's index of fields is rebuilt
  // afterwards.
  text.GetParagraphs()[0]->AddElement(
      makeRef<RDFieldElement>(report.field("O.City"), look.GetFont())->Duplicate(&look));
  text.RebuildFieldIndex();
  const std::string cells = partOf(LibraryExport("k7mxls").run(report.document(), 7), "worksheets/sheet1");
  const auto styleOf = [&](const std::string& cell) {
    const std::string begin = "r=\"" + cell + "\" s=\"";
    const size_t at = cells.find(begin) + begin.size();
    return cells.substr(at, cells.find('"', at) - at);
  };
  for (const std::string column : {"A", "B", "C"}) {
    CHECK(styleOf(column + "2") != styleOf(column + "1"));
    // Row 3 has to look like row 1 again. A condition that stayed in force after its record would
    // show here.
    CHECK(styleOf(column + "3") == styleOf(column + "1"));
  }
}

// The object's colour counts the four records, and the report footer shows the count, on pages and in sheets.
static void checkColourCounts(KeptReport& report, RDReportObject& object) {
  RDAdornmentType border = *object.GetAdornment();
  // The result is the same colour every time; what matters is that n grows by one at each
  // evaluation. Evaluated twice for each of the four records, it would reach 8.
  border.SetFormula(BorderAttribute::BackColour,
                    report.conditional(kNumberAttribute, "WhilePrintingRecords; NumberVar n := n + 1; 255"));
  must(object.SetAdornment(border));
  report.show(*report.definition().GetSection(AreaKind::Report, 0, 0, false),
              report.addFormula("N", "WhilePrintingRecords; NumberVar n; 'n=' & ToText (n, 0)"));
  CHECK(countOf(report.pages(), "n=4") == 1);
  // Each output has to start with n at 0. If the sheet went on from the page's count, it would
  // show n=8.
  CHECK(countOf(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)), "n=4") == 1);
}

TEST_CASE("Conditions that count go on once for each record, as on pages") {
  const auto everySecond = [](KeptReport& report) {
    // n is even for the second and fourth record, and these are suppressed. One evaluation too
    // many would shift or destroy this rhythm, which makes it visible in the cells.
    return report.conditional(kFlagAttribute, "WhilePrintingRecords; NumberVar n := n + 1; n mod 2 = 0");
  };
  KeptReport fields(4);
  RDReportObject& city = *fields.details().GetObjects()[0];
  RDReportObjectFormat format = *city.GetObjectFormat();
  format.SetFormula(ObjectAttribute::Suppress, everySecond(fields));
  must(city.SetObjectFormat(format));
  // Only the city is suppressed, so records 2 and 4 keep their rows with the amount in B.
  CHECK(cellsOf(LibraryExport("k7mxls").run(fields.document(), 7)) == "A1 's|B1 2|B2 3|A3 'q|B3 4|B4 5|");

  KeptReport sections(4);
  RDSectionOptions& options = sections.details().GetDesignOptions();
  options.SetFormula(SectionOption::Suppress, everySecond(sections));
  options.SetFormula(SectionOption::BackColor, sections.conditional(kNumberAttribute, "255"));
  // Here the condition belongs to the whole section, so the suppressed records have no row and q
  // follows in row 2. The colour beside it is a second condition of the same section and must not
  // make the first one count again.
  CHECK(cellsOf(LibraryExport("k7mxls").run(sections.document(), 7)) == "A1 's|B1 2|A2 'q|B2 4|");

  // An empty header begins to count anew.
  for (const auto& [option, end] : {std::pair{SectionOption::Suppress, "False"},
                                    {SectionOption::BackColor, "255"},
                                    {SectionOption::ResetPageNumberAfter, "False"}}) {
    KeptReport groups(8);
    groups.addGroup(groups.field("O.City"));
    RDSection& header = *groups.definition().GetAreaPairForLevel(1)->GetHeaderArea().GetSections()[0];
    const int32_t attribute = option == SectionOption::BackColor ? kNumberAttribute : kFlagAttribute;
    // The header shows nothing, but its condition sets n back to 0. If empty sections were skipped
    // together with their conditions, the numbers would run on: p 1, p 2, q 3.
    header.GetDesignOptions().SetFormula(
        option, groups.conditional(attribute, "WhilePrintingRecords; NumberVar n := 0; " + std::string(end)));
    // The amount makes room, so that the counter is the second value and stands in B.
    must(groups.details().DeleteObject(*groups.details().GetObjects()[1]));
    groups.show(groups.details(), groups.addFormula("N", "WhilePrintingRecords; NumberVar n := n + 1"));
    CHECK(groups.pages() == "p 1.00 p 2.00 q 1.00 q 2.00 r 1.00 r 2.00 s 1.00 s 2.00");
    CHECK(cellsOf(LibraryExport("k7mxls").run(groups.document(), 7)) ==
          "A1 'p|B1 1|A2 'p|B2 2|A3 'q|B3 1|A4 'q|B4 2|A5 'r|B5 1|A6 'r|B6 2|A7 's|B7 1|A8 's|B8 2|");
    ExportXmlOptions options;
    // There are eight records and eight areas. The empty headers have run their conditions, but
    // they aren't written.
    CHECK(countOf(LibraryExport("k7mxml").run(groups.document(), 0, &options), "<FormattedArea>") == 8);
  }

  // Colours count once, also in a file that has none, and in a section that is left out if blank.
  for (const bool mayBeBlank : {false, true}) {
    KeptReport colours(4);
    // To know whether a section is blank, its contents must be looked at before it is written. The
    // colour must not be counted a second time for that.
    colours.details().GetDesignOptions().edit().suppressIfBlank = mayBeBlank;
    checkColourCounts(colours, *colours.details().GetObjects()[0]);
    ExportXmlOptions options;
    CHECK(countOf(LibraryExport("k7mxml").run(colours.document(), 0, &options), "n=4") > 0);
  }

  // What stands before a colour that counts reads what earlier records have counted.
  KeptReport readers(4);
  RDReportObject& reader = *readers.details().GetObjects()[0];
  RDReportObjectFormat hiding = *reader.GetObjectFormat();
  // The city is hidden once n is above 2, and n is raised by the colour of the amount behind it.
  // In the third record the city still reads 2 and shows; in the fourth it reads 3 and is gone. If
  // the colour were evaluated first, q would be missing already.
  hiding.SetFormula(ObjectAttribute::Suppress,
                    readers.conditional(kFlagAttribute, "WhilePrintingRecords; NumberVar n; n > 2"));
  must(reader.SetObjectFormat(hiding));
  auto& counter = static_cast<RDFieldObject&>(*readers.details().GetObjects()[1]);
  RDFontColour colour = *counter.GetFontColour();
  colour.SetFormula(FontAttribute::Colour,
                    readers.conditional(kNumberAttribute, "WhilePrintingRecords; NumberVar n := n + 1; 255"));
  must(counter.SetFontColour(colour));
  CHECK(readers.pages() == "s 2.00 r 3.00 q 4.00 5.00");
  CHECK(cellsOf(LibraryExport("k7mxls").run(readers.document(), 7)) ==
        "A1 's|B1 2|A2 'r|B2 3|A3 'q|B3 4|B4 5|");

  // So do pictures, which are formatted for the file.
  KeptReport pictures(4);
  const std::string logo = pictures.folder / "logo.png";
  writeFile(logo, writePng(Bitmap(64, 64)));
  handleOf<client::Section>(*pictures.details().GetProxy()).AddPictureObject(logo, 5000, 0);
  // The picture is the third object, behind city and amount.
  checkColourCounts(pictures, *pictures.details().GetObjects()[2]);
  ExportXmlOptions xml;
  CHECK(countOf(LibraryExport("k7mxml").run(pictures.document(), 0, &xml), "n=4") == 1);

  // Details count that are hidden until somebody opens their group.
  KeptReport hidden(8);
  hidden.addGroup(hidden.field("O.City"));
  hidden.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
  // The details aren't in the output, but their condition still has to run for every record. Each
  // city has two orders and nothing sets n back, so the footers read 2, 4, 6 and 8.
  hidden.details().GetDesignOptions().SetFormula(
      SectionOption::Suppress,
      hidden.conditional(kFlagAttribute, "WhilePrintingRecords; NumberVar n := n + 1; False"));
  hidden.show(*hidden.definition().GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0],
              hidden.addFormula("N", "WhilePrintingRecords; NumberVar n"));
  CHECK(hidden.pages() == "2.00 4.00 6.00 8.00");
  CHECK(cellsOf(LibraryExport("k7mxls").run(hidden.document(), 7)) == "A1 2|A2 4|A3 6|A4 8|");
}

TEST_CASE("Hidden details may have conditions, also where a server forms the groups") {
  const auto hideForDrillDown = [](RDSection& details) {
    details.GetArea()->GetOptions().edit().hideForDrillDown = true;
  };
  const auto suppressArea = [](RDSection& details) {
    details.GetArea()->GetOptions().edit().suppress = true;
  };
  const auto suppress = [](RDSection& details) {
    details.GetDesignOptions().edit().suppress = true;
  };
  // The plus sign turns each lambda into a plain function pointer. All three then have one type
  // for the list, and they can be compared below.
  for (void (*hide)(RDSection&) : {+hideForDrillDown, +suppressArea, +suppress})
    for (const bool serverGroups : {false, true}) {
      CAPTURE(serverGroups);
      SalesReport report;
      report.definition().SetPerformGroupingOnServer(serverGroups);
      report.definition().GetDatabaseDefinition().options().useIndexForSpeed = true;
      report.addGroup(report.field("Sales.Region"));
      hide(report.details());
      RDSectionOptions& options = report.details().GetDesignOptions();
      options.edit().suppressIfBlank = true;
      // The last way sets the very option that this condition would decide, so it goes without the
      // condition.
      if (hide != +suppress)
        options.SetFormula(SectionOption::Suppress,
                           report.conditional(kFlagAttribute, "{Sales.Customer} = 'nobody'"));
      // The conditions use Customer and Id, while the output shows nothing but the regions.
      // Whether the server forms the groups or not, and whichever way the details are hidden, the
      // three exports must give the same two regions.
      options.SetFormula(
          SectionOption::BackColor,
          report.conditional(kNumberAttribute, "WhilePrintingRecords; NumberVar n := n + {Sales.Id}; 255"));
      report.show(*report.definition().GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0],
                  report.field("Sales.Region"));
      CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) == "A1 'North|A2 'South|");
      ExportDataOptions separated;
      CHECK(LibraryExport("k7msepv").run(report.document(), 0, &separated) == "North\r\nSouth\r\n");
      ExportXmlOptions xml;
      CHECK(countOf(LibraryExport("k7mxml").run(report.document(), 0, &xml), "North") == 1);
    }
}

TEST_CASE("Conditions that decide nothing about a table don't stop it when they fail") {
  for (const bool isHidden : {false, true}) {
    CAPTURE(isHidden);
    KeptReport report(2);
    report.addGroup(report.field("O.City"));
    report.details().GetArea()->GetOptions().edit().hideForDrillDown = isHidden;
    // For the first order the divisor is 0, so the condition fails there. It decides about details
    // that are hidden anyway, or about a new page, which separated values don't have. The row of
    // that order, s, must still come out.
    report.details().GetDesignOptions().SetFormula(
        isHidden ? SectionOption::Suppress : SectionOption::NewPageAfter,
        report.conditional(kFlagAttribute, "1 / ({O.Id} - 1) > 5"));
    if (isHidden)
      report.show(*report.definition().GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0],
                  report.field("O.City"));
    ExportDataOptions options;
    CHECK(LibraryExport("k7msepv").run(report.document(), 0, &options) ==
          (isHidden ? "r\r\ns\r\n" : "r,3\r\ns,2\r\n"));
  }
}

TEST_CASE("A sheet leaves out what repeats where pages do") {
  KeptReport report(8);
  RDSection& details = report.details();
  must(details.DeleteObject(*details.GetObjects()[1]));
  report.addGroup(report.field("O.City"));
  RDSection& header = *report.definition().GetAreaPairForLevel(1)->GetHeaderArea().GetSections()[0];
  const auto showOnce = [&](RDSection& section, const char* formula) {
    report.show(section, report.addFormula(formula, formula));
    // The field that was just shown is the last object of its section.
    auto& shown = static_cast<RDFieldObject&>(*section.GetObjects()[section.GetObjects().GetSize() - 1]);
    RDFieldFormat format = *shown.GetFieldFormat();
    format.common.edit().suppressIfDuplicated = true;
    must(shown.SetFieldFormat(format));
  };
  // The amounts become 0 in all records but the one whose amount is null. That one interrupts the
  // repetition, so the next 0, the first of group r, is shown again.
  showOnce(details, "{O.Amount} * 0");  // The seventh order has none.
  // The third order has SAME, yet the text isn't shown a second time: the comparison takes no
  // notice of capitals.
  showOnce(details, "if {O.Id} = 3 then 'SAME' else 'same'");
  showOnce(header, "if {O.Id} in [1, 6] then 'odd' else 'even'");  // The group before ends with an odd one.
  auto& label = static_cast<RDTextObject&>(
      details.AddObject(RDTextObject::CreateWithText(&details, "label", details.GetObjects()[0]->GetFont())));
  label.SetRect({2400, 0, 3180, 240});
  label.SetSuppressIfDuplicated(true);
  CHECK(report.pages() == "even p 0.00 same label p q q r 0.00 r s s");
  // Rows 1, 4, 7 and 10 belong to the headers of the groups. Only the first shows its word; the
  // others repeat it and are empty but keep their rows, which is why q starts in A5 and not in A4.
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)) ==
        "A1 'even|A2 'p|B2 0|C2 'same|D2 'label|A3 'p|A5 'q|A6 'q|A8 'r|B8 0|A9 'r|A11 's|A12 's|");
}

TEST_CASE("Cells have the links of their values, but none that does harm") {
  SalesReport report;
  const auto link = [&](uint32_t position, auto change) {
    RDReportObject& object = *report.details().GetObjects()[position];
    RDReportObjectFormat format(*object.GetObjectFormat());
    change(format);
    must(object.SetObjectFormat(format));
  };
  link(0, [](RDReportObjectFormat& format) { format.edit().hyperlink = "https://a.b/c?d=1&e"; });
  link(1, [](RDReportObjectFormat& format) { format.edit().hyperlink = "file:///etc/passwd"; });
  link(2, [&](RDReportObjectFormat& format) {
    // The address is made for each record and contains a letter beyond ASCII and a control
    // character, to see how both are written.
    format.SetFormula(
        ObjectAttribute::Hyperlink,
        report.conditional(kTextAttribute, "\"mailto:\" & ToText({Sales.Id}, 0) & \"@ä.b\" & Chr(1)"));
  });
  // The same report without links is the measure: links must not change what the cells contain.
  // The temporary report lives to the end of this statement, longer than the export needs it.
  const std::string plain = cellsOf(LibraryExport("k7mxls").run(SalesReport().document(), 7));
  const std::string file = LibraryExport("k7mxls").run(report.document(), 7),
                    saved = report.folder / "linked.xlsx";
  CHECK(cellsOf(file) == plain);
  writeFile(saved, file);
  // The sheet says which cells have links, and a separate part of the file says where these lead.
  // With one behind the other, all cells come before all targets.
  const std::string text = partOf(file, "worksheets/sheet1") +
                           outputOf({"unzip", "-p", saved, "xl/worksheets/_rels/sheet1.xml.rels"});
  std::string links;
  const std::regex linked("(<hyperlink ref|Target)=\"([^\"]*)\"");
  // The second group of the pattern is the value in quotes, whichever of the two attributes was
  // found.
  for (std::sregex_iterator at(text.begin(), text.end(), linked), end; at != end; ++at)
    links += (*at)[2].str() + ' ';
  // Column B is missing, as its file address is left out. C4 is missing too, since the amount
  // there is null. In the targets the ä is written as its two UTF-8 bytes, %C3%A4, the control
  // character as %01, and the ampersand is escaped for XML.
  CHECK(links ==
        "A1 C1 A2 C2 A3 C3 A4 https://a.b/c?d=1&amp;e mailto:1@%C3%A4.b%01 https://a.b/c?d=1&amp;e "
        "mailto:2@%C3%A4.b%01 https://a.b/c?d=1&amp;e mailto:3@%C3%A4.b%01 https://a.b/c?d=1&amp;e ");
}

TEST_CASE("Of a picture whose sides are cut, a sheet shows what the page shows") {
  constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;
  Bitmap halves(64, 32);
  // The left half is red and the right half blue, so a single pixel tells which part of the
  // picture was kept.
  for (int y = 0; y < halves.height(); ++y)
    for (int x = 0; x < halves.width(); ++x) halves.row(y)[x] = x < 32 ? kRed : kBlue;
  const std::string png = writePng(halves);

  TestReport report;
  report.database().column("Orders.Photo").rows.assign(3, ValueBytes(png.data(), png.size()));
  auto& photo = static_cast<RDBlobFieldObject&>(report.details().AddObject(
      std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo"))));
  photo.SetNaturalSize({960, 480});
  // Cutting 480 from the right of a width of 960 leaves the red half, a square of 480.
  photo.ComputeCropScale({.crop = {0, 0, 480, 0}});
  REQUIRE(photo.GetSize() == Size{480, 480});

  const TestFolder folder;
  writeFile(folder / "photos.xlsx", LibraryExport("k7mxls").run(report.document(), 7));
  const auto shown = readPicture(outputOf({"unzip", "-p", folder / "photos.xlsx", "xl/media/image1.png"}));
  REQUIRE(shown);
  CHECK(shown->width() == shown->height());
  // Three quarters of the way across, the whole picture would be blue. Red there means that the
  // right half is gone and the rest wasn't merely squeezed.
  CHECK(shown->row(shown->height() / 2)[shown->width() * 3 / 4] == kRed);
}

TEST_CASE("A photo from a camera that was not held upright is upright in a sheet") {
  // The pixels lie in a picture of 64 by 32, together with a mark that says how to turn them. Seen
  // upright it is 32 wide and 64 high.
  const std::string jpeg = turnedPhoto(writeJpeg(Bitmap(64, 32)), 6);
  TestReport report;
  report.database().column("Orders.Photo").rows.assign(3, ValueBytes(jpeg.data(), jpeg.size()));
  report.details()
      .AddObject(std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo")))
      .SetRect({0, 0, 480, 960});
  const TestFolder folder;
  writeFile(folder / "photos.xlsx", LibraryExport("k7mxls").run(report.document(), 7));
  const std::string file = outputOf({"unzip", "-p", folder / "photos.xlsx", "xl/media/image1.*"});
  // The file in the sheet must have its pixels turned and carry no such mark. With both, a program
  // that obeys the mark would turn the picture twice.
  CHECK(orientationOfJpeg(file) == kNotTurned);  // Not every program would turn it.
  const auto shown = readPicture(file);
  REQUIRE(shown);
  CHECK(shown->width() == 32);
  CHECK(shown->height() == 64);
}

TEST_CASE("A value that is no picture has none in sheets and XML, as on pages") {
  const std::string png = writePng(Bitmap(8, 8));
  TestReport report;
  std::vector<ValueBytes>& photos = report.database().column("Orders.Photo").rows;
  photos.clear();
  // The first value is the beginning of a document and the last only the signature of a picture
  // without any content. The one between them is a real picture, so both outputs must have exactly
  // one.
  for (const std::string& file : {std::string("%PDF-1.4"), png, std::string("GIF89a")})
    photos.emplace_back(file.data(), file.size());
  report.details().AddObject(
      std::make_unique<RDBlobFieldObject>(&report.details(), &report.field("Orders.Photo")));
  const TestFolder folder;
  writeFile(folder / "photos.xlsx", LibraryExport("k7mxls").run(report.document(), 7));
  CHECK(countOf(partOf(readFile(folder / "photos.xlsx"), "drawings/drawing1"), "<xdr:pic>") == 1);
  ExportXmlOptions options;
  CHECK(countOf(LibraryExport("k7mxml").run(report.document(), 0, &options), "base64,") == 1);
}

TEST_CASE("Sheets and XML have the page header also where it begins only behind a title page") {
  KeptReport report(2);
  RDSection& header = *report.definition().GetSection(AreaKind::Page, 0, 0, true);
  report.show(header, report.addFormula("Head", "'Head'"));
  // The header is suppressed on page 1 only. A sheet has no pages, so the header must be there
  // once, even though its condition would hide it on the first page.
  header.GetDesignOptions().SetFormula(SectionOption::Suppress,
                                       report.conditional(kFlagAttribute, "PageNumber = 1"));
  report.show(report.details(), report.addFormula("Page", "ToText (PageNumber, 0)"));
  CHECK(cellsOf(LibraryExport("k7mxls").run(report.document(), 7)).starts_with("A1 'Head|A2 's|"));
  ExportXmlOptions options;
  const std::string xml = LibraryExport("k7mxml").run(report.document(), 0, &options);
  CHECK(countOf(xml, ">Head<") == 1);
  // Finding the header must not move the records to a later page: both still read page 1. Their
  // amounts are 2 and 3, so they can't be mistaken for it.
  CHECK(countOf(xml, ">1<") == 2);  // The records stand on the first page.
}
