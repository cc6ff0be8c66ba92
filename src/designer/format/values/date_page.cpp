/*
 * Ties the attributes of a date format to the controls of a dialog page through tables of rows.
 * Init adds the tables to the sample's format, DoDataExchange fills the two lists whose texts
 * depend on the user's region or on the font, and OnRowChanged loads the system's format when the
 * date type or the system default asks for it. The calendars and the narrow brackets go through
 * converters, because their row numbers differ from the stored values.
 */
#include "designer/format/values/date_page.h"

#include "dialogs/date-time-format.h"
#include "framework/app/message.h"
#include "framework/base/calendar.h"
#include "framework/draw/logical_font.h"
#include "platform/base/enum_size.h"
#include "platform/draw/font.h"
#include "platform/window/controls.h"
#include "report/formats/default_formats.h"
#include "text_ids.h"

namespace vr {

namespace date_page {
using namespace format_rows;
using enum DateAttribute;
using V = RDDateFieldFormatInstance;
using Enclosure = vr::DayOfWeekEnclosure;

using enum datePage::Id;
// Shared by the era and the day of the week: three texts, 21299 to 21301.
constexpr ChoiceTexts kLengths{21299, 3};

// ---- The calendars of the user's region. Another one that the date has stands above them, in row 0.

bool isForeign(VRDateCalendarType calendar) {
  // A value outside the known calendars is not foreign, so it gets no row of its own and no name
  // is looked up for it.
  return calendar >= vrGregorianCalendar && calendar <= vrGregorianTransliteratedFrenchCalendar &&
         !IsCalendarInstalled(uint32_t(calendar));
}
RowValue calendarRow(const V& v) {
  for (int i = 0; i < GetCalendarCount(); ++i)
    if (GetCalendarId(i) == uint32_t(v.calendarType)) return i;
  // Not among the installed ones: either the extra row 0, or -1 for a value that has no row at
  // all.
  return isForeign(v.calendarType) ? 0 : -1;
}
// Never gets the row of such a calendar: choosing what the date has already changes nothing.
void setCalendarRow(V& v, const RowValue& row) {
  // A foreign calendar in row 0 pushes the installed ones down by one, so row 2 then means
  // GetCalendarId(1). Without one nothing is subtracted, and row 2 means GetCalendarId(2).
  v.calendarType = VRDateCalendarType(GetCalendarId(std::get<int32_t>(row) - isForeign(v.calendarType)));
}
void fillCalendars(CComboBox& list, VRDateCalendarType shown) {
  // Refilled each time, because row 0 comes and goes with the calendar shown. The rows must stay
  // in the order that calendarRow and setCalendarRow count in.
  list.ResetContent();
  if (isForeign(shown)) {
    const std::string name = resourceText(textId::calendars + uint32_t(shown - vrGregorianCalendar));
    // If the message can't be made, the bare name takes its place, so row 0 exists in either case
    // and the shift by one holds.
    list.AddString(QMFormatMessage(textId::calendarNotAvailable, name).value_or(name));
  }
  for (int i = 0; i < GetCalendarCount(); ++i) list.AddString(GetCalendarName(i));
}

// ---- The brackets around the day of the week. Only Japanese fonts have wide ones.

constexpr Enclosure kNarrowEnclosures[] = {Enclosure::None, Enclosure::Parentheses, Enclosure::Brackets};

RowValue narrowEnclosureRow(const V& v) {  // The wide ones print as narrow ones.
  // Indexed by the stored value: 1 and 2 share row 1, 3 and 4 share row 2. The assert stops the
  // build when the number of enclosures changes without this table; a stored value past the end
  // gives -1.
  constexpr int32_t kRows[] = {0, 1, 1, 2, 2};
  static_assert(std::size(kRows) == enumSize<Enclosure>());
  return size_t(v.dayOfWeekEnclosure) < std::size(kRows) ? kRows[size_t(v.dayOfWeekEnclosure)] : -1;
}
void setNarrowEnclosureRow(V& v, const RowValue& row) {
  // The row must be 0 to 2, as nothing checks it here. A wide kind stays stored until a row is
  // chosen, which then writes the narrow one.
  v.dayOfWeekEnclosure = kNarrowEnclosures[std::get<int32_t>(row)];
}

constexpr FormatRow<V> kEnclosures[] = {choice<&V::dayOfWeekEnclosure>(kEnclosure, {21536, 5})
                                            .formula(kDayOfWeekEnclosureFormula, DayOfWeekEnclosure, 29)
                                            .leavesSystemDefault()};
// Same control, attribute and formula as above, but with converters for three rows instead of
// five. Init adds one of the two tables, which is why neither is part of kRows.
constexpr FormatRow<V> kNarrowEnclosureRow[] = {
    kEnclosures[0].through(narrowEnclosureRow, setNarrowEnclosureRow)};

// Behind each list stand the id and the number of its texts, behind each attribute the kind of its formula's
// result (FormulaButtons::Add).
constexpr FormatRow<V> kRows[] = {
    choice<&V::windowsDefaultType>(kDateType, {21296, 3})
        .formula(kWindowsDefaultTypeFormula, WindowsDefaultType, 11),
    choice<&V::calendarType>(kCalendar, {})
        .through(calendarRow, setCalendarRow)
        .formula(kCalendarTypeFormula, CalendarType, 26)
        .leavesSystemDefault(),
    choice<&V::monthType>(kMonthType, {21302, 5})
        .formula(kMonthTypeFormula, MonthType, 8)
        .leavesSystemDefault(),
    choice<&V::dayType>(kDayType, {21307, 3}).formula(kDayTypeFormula, DayType, 9).leavesSystemDefault(),
    choice<&V::yearType>(kYearType, {21310, 3}).formula(kYearTypeFormula, YearType, 7).leavesSystemDefault(),
    choice<&V::eraType>(kEraType, kLengths).formula(kEraTypeFormula, EraType, 25).leavesSystemDefault(),
    radio<&V::order>({kYearMonthDay, kDayMonthYear, kMonthDayYear})
        .formula(kOrderFormula, Order, 6)
        .leavesSystemDefault(),
    choice<&V::dayOfWeekType>(kDayOfWeekType, kLengths)
        .formula(kDayOfWeekTypeFormula, DayOfWeekType, 10)
        .leavesSystemDefault(),
    text<&V::dayOfWeekSeparator>(kDayOfWeekSeparator)
        .formula(kDayOfWeekSeparatorFormula, DayOfWeekSeparator, kTextAttribute)
        .leavesSystemDefault(),
    choice<&V::dayOfWeekPosition>(kDayOfWeekPosition, {21313, 2})
        .formula(kDayOfWeekPositionFormula, DayOfWeekPosition, 27)
        .leavesSystemDefault(),
    text<&V::prefixSeparator>(kPrefixSeparator)
        .formula(kPrefixSeparatorFormula, PrefixSeparator, kTextAttribute)
        .leavesSystemDefault(),
    text<&V::firstSeparator>(kFirstSeparator)
        .formula(kFirstSeparatorFormula, FirstSeparator, kTextAttribute)
        .leavesSystemDefault(),
    text<&V::secondSeparator>(kSecondSeparator)
        .formula(kSecondSeparatorFormula, SecondSeparator, kTextAttribute)
        .leavesSystemDefault(),
    text<&V::suffixSeparator>(kSuffixSeparator)
        .formula(kSuffixSeparatorFormula, SuffixSeparator, kTextAttribute)
        .leavesSystemDefault(),
};
}  // namespace date_page

void VDateFormatPage::Init(FormatSample& sample, const FormulaOwner& owner) {
  using namespace date_page;
  VFormatPage::Init(sample, owner);
  const LogicalFont* font = sample.fontColour.GetFont();
  // Decided once and read again by DoDataExchange, so that the row's converters and the texts in
  // the list agree. Without a font the narrow brackets are offered.
  hasWideBrackets_ = font && font->GetCharSet() == SHIFTJIS_CHARSET;
  AddRows(sample.field->common, kSystemDefaultRow);
  AddRows(sample.field->date, kRows);
  AddRows(sample.field->date, hasWideBrackets_ ? kEnclosures : kNarrowEnclosureRow);
}

void VDateFormatPage::DoDataExchange(CDataExchange& exchange) {
  using namespace date_page;
  // The lists are filled before the base class's exchange, so that the rows are there for it to
  // select.
  if (!exchange.save) {
    fillCalendars(control<CComboBox>(kCalendar), sample().field->date->calendarType);
    auto& brackets = control<CComboBox>(kEnclosure);
    // These three texts don't depend on the date, so unlike the calendars they are added only
    // while the list is empty.
    if (!hasWideBrackets_ && !brackets.GetCount())
      for (const auto kind : kNarrowEnclosures)
        brackets.AddString(resourceText(textId::enclosures + uint32_t(kind)));
  }
  VFormatPage::DoDataExchange(exchange);
}

void VDateFormatPage::LeaveSystemDefault() {
  VFormatPage::LeaveSystemDefault();
  // The date type marks the system's format too, beside useSystemDefaults, so it has to be cleared
  // along with it.
  sample().field->date.edit().windowsDefaultType = vrNotUsingWindowsDefaults;
}

// The type of the date says which of the system's two formats is the default.
void VDateFormatPage::OnRowChanged(uint16_t control) {
  RDFieldFormat& format = *sample().field;
  if (control == date_page::kDateType)
    format.common.edit().useSystemDefaults = format.date->windowsDefaultType != vrNotUsingWindowsDefaults;
  else if (control != date_page::kUseSystemDefault)
    return;
  // Reached from the date type and from the system default alone. When the default has just been
  // turned off, nothing is applied and the date keeps the values it had.
  if (format.common->useSystemDefaults)
    RDDefaultFieldFormats::GetInstance().ApplySystemDefaults(format, sample().valueType);
}

}  // namespace vr
