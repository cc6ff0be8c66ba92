// The ready-made styles of dates and times: how their texts are read (style_text.h), and a sample of each.
#include "designer/format/values/format_styles.h"
#include "designer/format/values/style_text.h"
#include "framework/app/message.h"
#include "text_ids.h"
#include "values/format_date.h"

namespace vr {
namespace date_time_styles {

// The numbers are those that the key TY carries, 0 for DateTime to 3 for SystemDefault, so the
// order here is bound to the style texts.
enum class Kind { DateTime, Date, Time, SystemDefault };
struct Style {
  // Stays so for a text without the key TY, which then counts as a style of the system.
  Kind kind = Kind::SystemDefault;
  RDDateTimeFieldFormatInstance dateTime;
  RDDateFieldFormatInstance date;
  RDTimeFieldFormatInstance time;
};
using Both = RDDateTimeFieldFormatInstance;
using Date = RDDateFieldFormatInstance;
using Time = RDTimeFieldFormatInstance;

// Each entry ties a two-letter key to the field that it fills. TY is written out as a function,
// because it sets the kind of the style itself and not an attribute of one of its three formats.
constexpr StyleKey<Style> kKeys[] = {
    {"TY", "0123",
     [](Style& style, int32_t kind) {
       style.kind = Kind(kind);
     }},
    digitKey<&Style::date, &Date::windowsDefaultType>("DF", "210"),
    digitKey<&Style::dateTime, &Both::order>("OR", "0123"),
    textKey<&Style::dateTime, &Both::separator>("SE"),
    digitKey<&Style::date, &Date::calendarType>("DC", "12345678"),
    digitKey<&Style::date, &Date::monthType>("DM", "40123"),
    digitKey<&Style::date, &Date::dayType>("DD", "201"),
    digitKey<&Style::date, &Date::yearType>("DY", "2-0-1"),
    digitKey<&Style::date, &Date::eraType>("DE", "201"),
    digitKey<&Style::date, &Date::order>("DO", "012"),
    digitKey<&Style::date, &Date::dayOfWeekType>("WD", "201"),
    textKey<&Style::date, &Date::dayOfWeekSeparator>("WS"),
    digitKey<&Style::date, &Date::dayOfWeekEnclosure>("WE", "01234"),
    digitKey<&Style::date, &Date::dayOfWeekPosition>("WP", "01"),
    textKey<&Style::date, &Date::prefixSeparator>("SP"),
    textKey<&Style::date, &Date::firstSeparator>("SF"),
    textKey<&Style::date, &Date::secondSeparator>("SS"),
    textKey<&Style::date, &Date::suffixSeparator>("SX"),
    digitKey<&Style::time, &Time::timeBase>("TI", "01"),
    digitKey<&Style::time, &Time::hourType>("TH", "210"),
    digitKey<&Style::time, &Time::minuteType>("TM", "210"),
    digitKey<&Style::time, &Time::secondType>("TS", "210"),
    textKey<&Style::time, &Time::amString>("AM"),
    textKey<&Style::time, &Time::pmString>("PM"),
    digitKey<&Style::time, &Time::amPmType>("TP", "01"),
    textKey<&Style::time, &Time::hourMinuteSeparator>("HS"),
    textKey<&Style::time, &Time::minuteSecondSeparator>("MS"),
};

// ---- What a style looks like: Monday, March 1, 1999, six seconds after 14:01.

enum : uint32_t { kHour24 = 21337, kHour12, kShortHour12, kShortMinute, kMinute, kShortSecond, kSecond };
constexpr uint32_t kWeekday = 21380;

// The last type of each part is "none".
std::string word(uint32_t first, int32_t type, int32_t none) {
  // The type is an offset from the first text: with kWeekday, type 1 reads text 21381. The type
  // for "none" has no text here, so it must be caught before the lookup.
  return type == none ? std::string() : resourceText(first + uint32_t(type));
}

std::string weekday(const Date& date) {
  const std::string name = word(kWeekday, date.dayOfWeekType, vrNoLeadingDay);
  // An empty name returns at once, so that no empty pair of brackets is left standing.
  if (name.empty() || date.dayOfWeekEnclosure == DayOfWeekEnclosure::None) return name;
  // A pair of brackets, each of which takes half of the bytes.
  const std::string around = resourceText(textId::enclosures + uint32_t(date.dayOfWeekEnclosure));
  // For "()" half is 1; for a pair of two-byte brackets, 4 bytes in all, it is 2. This works only
  // while both brackets of a pair take equally many bytes.
  const size_t half = around.size() / 2;
  return around.substr(0, half) + name + around.substr(around.size() - half);
}

std::string dateText(const Date& date) {
  const std::string year = word(textId::yearFormats, date.yearType, vrNoYear),
                    month = word(textId::monthFormats, date.monthType, vrNoMonth),
                    day = word(textId::dayFormats, date.dayType, vrNoDay);
  std::string text = date.prefixSeparator;
  FLAppendJoined(text, FLInDateOrder(date.order, year, month, day), date.firstSeparator,
                 date.secondSeparator);
  text += date.suffixSeparator;
  // The day of the week stands outside the prefix and the suffix, which enclose the date alone.
  // Its separator is written even if weekday gives no text.
  return date.dayOfWeekPosition == vrLeadingDayOfWeek ? weekday(date) + date.dayOfWeekSeparator + text
                                                      : text + date.dayOfWeekSeparator + weekday(date);
}

std::string timeText(const Time& time) {
  const bool has24Hours = time.timeBase == vr24Hour;
  // Indexed by the type of the part, so the text with a leading zero comes first. The 24-hour
  // clock has one text for both types, because 14 has two digits either way; the 12-hour clock
  // tells 02 from 2.
  const uint32_t hours[] = {has24Hours ? kHour24 : kHour12, has24Hours ? kHour24 : kShortHour12},
                 minutes[] = {kMinute, kShortMinute}, seconds[] = {kSecond, kShortSecond};
  // Type 0 has a leading zero, 1 has none, and 2 leaves the part out.
  const auto part = [](const uint32_t(&words)[2], int32_t type) {
    // The test also keeps type 2 from reading past the two entries.
    return type < 2 ? resourceText(words[type]) : std::string();
  };
  std::string text;
  FLAppendJoined(text,
                 {part(hours, time.hourType), part(minutes, time.minuteType), part(seconds, time.secondType)},
                 time.hourMinuteSeparator, time.minuteSecondSeparator);
  if (has24Hours) return text;
  // The sample time is in the afternoon, so pmString is the only one needed. In front it gets a
  // space; behind, it follows the digits directly, and a gap has to be part of the string.
  return time.amPmType == vrAmPmAfter ? text + time.pmString : time.pmString + " " + text;
}

std::string textOf(const Style& style) {
  // The order picks the parts, not Style::kind: a style of kind Date shows a date alone only if
  // its order is DateOnly.
  switch (style.dateTime.order) {
    case DateTimeOrder::DateThenTime:
      return dateText(style.date) + style.dateTime.separator + timeText(style.time);
    case DateTimeOrder::TimeThenDate:
      return timeText(style.time) + style.dateTime.separator + dateText(style.date);
    case DateTimeOrder::DateOnly: return dateText(style.date);
    case DateTimeOrder::TimeOnly: return timeText(style.time);
  }
  // An order that is none of the four values ends here, with an empty text.
  return {};
}

// The system has two formats for dates, but one for times.
void addSystemStyle(std::vector<ValueStyle>& list, FieldType type, VRDateWindowsDefaultType date) {
  const bool isLong = date == vrUsingWindowsLongDate;
  // A time has no long and short form, so of the two system styles only the long one is kept;
  // otherwise the list would name the same time format twice.
  if (type == FieldType::Time && !isLong) return;
  const uint32_t name = type == FieldType::Time ? textId::defaultTimeFormat
                        : isLong                ? textId::defaultLongFormat
                                                : textId::defaultShortFormat;
  // Asked for as DateTime whatever the list is for, since only the parts for the type of the
  // values count in a style.
  list.push_back({resourceText(name), SystemFormat(FieldType::DateTime, date)});
}

bool isOffered(Kind kind, FieldType type) {
  // A DateTime field takes every kind, also those that show only a date or only a time. A Date
  // field takes Kind::Date alone, and a Time field Kind::Time.
  return type == FieldType::DateTime || kind == (type == FieldType::Date ? Kind::Date : Kind::Time);
}

}  // namespace date_time_styles

std::vector<ValueStyle> VDateTimeStyleTable(FieldType type) {
  using namespace date_time_styles;
  std::vector<ValueStyle> list;
  for (const std::string& text : styleTexts(textId::dateStyleCount, textId::dateStyles)) {
    Style style;
    // Set before the text is read, so that a key DF in it can still replace this.
    style.date.windowsDefaultType = vrNotUsingWindowsDefaults;
    readStyle(text, kKeys, style);
    if (style.kind == Kind::SystemDefault) {
      addSystemStyle(list, type, style.date.windowsDefaultType);
    } else if (isOffered(style.kind, type)) {
      ValueStyle& one = list.emplace_back();
      // Must come before the moves below, which take the separators and other strings out of the
      // style.
      one.text = textOf(style);
      one.format.common.edit().useSystemDefaults = false;
      one.format.date.SetValues(std::move(style.date));
      one.format.time.SetValues(std::move(style.time));
      one.format.dateTime.SetValues(std::move(style.dateTime));
    }
  }
  return list;
}

}  // namespace vr
