// Formats from the pictures of the regional settings: "dddd, MMMM d, yyyy" and "h:mm:ss tt".
#include <charconv>

#include "framework/base/calendar.h"
#include "platform/base/text.h"
#include "platform/system/locale.h"
#include "platform/system/picture_parts.h"
#include "values/format_values.h"

namespace vr {
namespace {

// One piece of a date picture. For a run of letters, the count tells the form, as 4 for "MMMM";
// for a literal, the count is 0 and the text holds its characters.
struct Element {
  enum Kind { Literal, Day, Month, Year, DayOfWeek, Era } kind;
  size_t letters = 0;
  std::string text;
  // Day of the week and era do not count, since the format keeps them apart from the three parts
  // that have an order.
  bool isDatePart() const { return kind == Day || kind == Month || kind == Year; }
};
using Elements = std::vector<Element>;

// "dddd, MMMM d, yyyy" becomes a day of the week, ", ", a month of 4 letters, " ", a day of 1, ",
// " and a year of 4. Kinds and letters are matched by position, so both lists must keep the same
// order.
Elements splitDatePicture(std::string_view picture) {
  constexpr std::string_view kLetters = "dMyg";
  constexpr Element::Kind kKinds[] = {Element::Day, Element::Month, Element::Year, Element::Era};
  Elements elements;
  while (!picture.empty()) {
    const size_t letter = kLetters.find(picture[0]);
    if (letter == kLetters.npos) {
      elements.push_back({Element::Literal, 0, takeLiteral(picture, kLetters)});
      continue;
    }
    Element element{kKinds[letter], takeRun(picture)};
    if (element.kind == Element::Day && element.letters > 2) element.kind = Element::DayOfWeek;
    // The blank between era and year goes with the era. Left behind, it would be taken for a
    // separator of the date once takeEra has removed the era.
    if (element.kind == Element::Era && picture.starts_with(" y")) picture.remove_prefix(1);
    elements.push_back(element);
  }
  return elements;
}

// The index may lie outside: for the first element, at - 1 wraps round to the largest number and
// is answered with false.
bool isLiteral(const Elements& elements, size_t i) {
  return i < elements.size() && elements[i].kind == Element::Literal;
}

// Cuts the brackets out of the literals on both sides, so that what remains can serve as a
// separator: " (" and ")" become " " and "". The answer is the place in kPairs plus one, so the
// enum must have the same order.
DayOfWeekEnclosure takeEnclosure(std::string& before, std::string& after) {
  constexpr std::string_view kPairs[][2] = {{"(", ")"}, {"（", "）"}, {"[", "]"}, {"［", "］"}};
  for (size_t i = 0; i < std::size(kPairs); ++i) {
    auto [open, close] = kPairs[i];
    if (!before.ends_with(open) || !after.starts_with(close)) continue;
    before.resize(before.size() - open.size());
    after.erase(0, close.size());
    return DayOfWeekEnclosure(i + 1);
  }
  return DayOfWeekEnclosure::None;
}

void takeDayOfWeek(Elements& elements, RDDateFieldFormatInstance& format) {
  const auto found = std::ranges::find(elements, Element::DayOfWeek, &Element::kind);
  if (found == elements.end()) return;
  const size_t at = found - elements.begin();
  // The day of the week trails as soon as a day, month or year stands before it.
  const bool trails = std::any_of(elements.begin(), found, std::mem_fn(&Element::isDatePart));
  format.dayOfWeekType = found->letters == 3 ? vrShortLeadingDay : vrLongLeadingDay;
  format.dayOfWeekPosition = trails ? vrTrailingDayOfWeek : vrLeadingDayOfWeek;
  // The brackets have to go first, because the literals beside the day of the week become its
  // separator below.
  if (isLiteral(elements, at - 1) && isLiteral(elements, at + 1))
    format.dayOfWeekEnclosure = takeEnclosure(elements[at - 1].text, elements[at + 1].text);

  if (!trails) {
    const bool separated = isLiteral(elements, at + 1);
    if (separated) format.dayOfWeekSeparator = elements[at + 1].text;
    // Everything up to the day of the week goes, with the literal behind it if there is one.
    // "dddd, MMMM d, yyyy" leaves "MMMM d, yyyy" and the separator ", ".
    elements.erase(elements.begin(), found + 1 + separated);
    return;
  }
  elements.erase(found, elements.end());
  // Some element is left here, as a trailing day of the week has a date part before it.
  if (elements.back().kind != Element::Literal) return;
  // An East Asian character right behind the day is its unit, and belongs to the date.
  constexpr char32_t kFirstEastAsian = 0x2E80;
  std::string& last = elements.back().text;
  size_t unit = 0;
  // nextCharacter moves unit behind the first character. In "日 " that character stays with the
  // date and the blank becomes the separator; with ", " unit returns to 0 and all of it is the
  // separator.
  if (last.empty() || nextCharacter(last, unit) < kFirstEastAsian) unit = 0;
  format.dayOfWeekSeparator = last.substr(unit);
  last.resize(unit);
}

void takeEra(Elements& elements, RDDateFieldFormatInstance& format) {
  const auto found = std::ranges::find(elements, Element::Era, &Element::kind);
  if (found == elements.end()) return;
  format.eraType = found->letters > 2 ? vrLongEra : vrShortEra;
  // An era left in the list would stop the loop in ApplyWindowsPicture, which gets past literals
  // and date parts alone.
  elements.erase(found);
}

// No order has the day between the year and the month, as in "2001. gada 5. marts". Such a date begins with
// its day.
void putYearLast(Elements& elements) {
  const auto year = std::ranges::find(elements, Element::Year, &Element::kind),
             day = std::ranges::find(elements, Element::Day, &Element::kind),
             month = std::ranges::find(elements, Element::Month, &Element::kind);
  // A missing year or day stands at end(), behind all elements, and so fails these comparisons
  // too. What follows can rely on year, day and month in this order.
  if (month == elements.end() || year > day || day > month) return;
  // Takes day to month with the literal between them, then a blank and the year. Literals outside
  // that stretch are dropped.
  Elements ordered(day, month + 1);
  ordered.push_back({Element::Literal, 0, " "});
  ordered.push_back(*year);
  elements = std::move(ordered);
}

void setDatePart(const Element& part, RDDateFieldFormatInstance& format) {
  if (part.kind == Element::Day) format.dayType = part.letters == 1 ? vrNumericDay : vrLeadingZeroDay;
  // One letter gives the value 0, "MMM" gives 2, and longer runs stop at vrLongMonth.
  if (part.kind == Element::Month)
    format.monthType = VRMonthType(std::min<size_t>(part.letters - 1, vrLongMonth));
  // In a calendar of eras two letters already make a long year; elsewhere it takes more than two.
  if (part.kind == Element::Year)
    format.yearType = part.letters > (IsEraCalendar(format.calendarType) ? 1 : 2) ? vrLongYear : vrShortYear;
}

}  // namespace

bool RDDateFieldFormatInstance::ApplyWindowsPicture(std::string_view picture) {
  const std::string setting = GetLocaleInfo(userLocale(), LOCALE_ICALENDARTYPE).value_or("");
  uint32_t calendar = 0;
  // A setting that is no number ends here, before the format has been touched. From here on all
  // fields start anew except windowsDefaultType, and parts that the picture lacks stay switched
  // off.
  if (std::from_chars(setting.data(), setting.data() + setting.size(), calendar).ec != std::errc())
    return false;
  *this = {
      .windowsDefaultType = windowsDefaultType,
      .yearType = vrNoYear,
      .monthType = vrNoMonth,
      .dayType = vrNoDay,
      .firstSeparator = {},
      .secondSeparator = {},
      .calendarType = IsCalendarInstalled(calendar) ? VRDateCalendarType(calendar) : vrGregorianCalendar};
  Elements elements = splitDatePicture(picture);
  // These three steps bring the elements into the form that the loop below expects: three date
  // parts at most in a known order, with literals around them.
  takeDayOfWeek(elements, *this);
  takeEra(elements, *this);
  putYearLast(elements);

  size_t at = 0;
  // Each round takes a literal, if there is one, and then a date part. "MMMM d, yyyy" gives no
  // prefix and the month, " " and the day, ", " and the year, and no suffix.
  for (std::string* separator : {&prefixSeparator, &firstSeparator, &secondSeparator, &suffixSeparator}) {
    if (isLiteral(elements, at)) *separator = elements[at++].text;
    if (separator == &suffixSeparator || at == elements.size() || !elements[at].isDatePart()) continue;
    const Element& part = elements[at++];
    // The first part alone settles the order; putYearLast has already turned year, day, month
    // round.
    if (separator == &prefixSeparator)
      order = part.kind == Element::Day     ? vrDayMonthYear
              : part.kind == Element::Month ? vrMonthDayYear
                                            : vrYearMonthDay;
    setDatePart(part, *this);
  }
  return true;
}

bool RDTimeFieldFormatInstance::ParseTimePicture(std::string_view picture) {
  constexpr std::string_view kLetters = "hHmst";
  // Seconds are off unless the picture has them. After a false answer, fields that were already
  // read keep their new values.
  secondType = vrNumericNoSecond;
  if (picture.empty() || kLetters.find(picture[0]) == kLetters.npos) return false;
  const bool markerLeads = picture[0] == 't';
  if (markerLeads) {
    amPmType = vrAmPmBefore;
    takeRun(picture, 2);
  }

  while (!picture.empty()) {
    const char letter = picture[0];
    // The run is taken off before the switch, so each round shortens the picture and the loop
    // ends.
    const bool padded = takeRun(picture, 2) == 2;
    switch (letter) {
      case 'h':
      case 'H':
        timeBase = letter == 'h' ? vr12Hour : vr24Hour;
        hourType = padded ? vrNumericHour : vrNumericHourNoLeadingZero;
        hourMinuteSeparator = takeLiteral(picture, kLetters);
        break;
      case 'm':
        minuteType = padded ? vrNumericMinute : vrNumericMinuteNoLeadingZero;
        minuteSecondSeparator = takeLiteral(picture, kLetters);
        break;
      case 's': secondType = padded ? vrNumericSecond : vrNumericSecondNoLeadingZero; break;
      // Skips the blank behind a leading marker or between the seconds and a trailing one.
      case ' ': break;
      case 't':
        // One marker is allowed, and a trailing one must end the picture.
        if (markerLeads) return false;
        amPmType = vrAmPmAfter;
        return picture.empty();
      default: return false;
    }
  }
  return true;
}

}  // namespace vr
