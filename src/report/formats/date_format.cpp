// The attributes and stored forms of a date's format, and its formula that asks for the system's format.
#include "report/formats/default_formats.h"
#include "report/formats/field_format.h"

namespace vr {
namespace {
namespace dateTable {

using V = RDDateFieldFormatInstance;
using enum DateAttribute;

constexpr int32_t kLastCalendar = 12;

// A row ties a member to the name of its formula and to the range of the result, for example 0 to
// 4 for monthType. WindowsDefaultType stands first, and Evaluate relies on its formula coming
// before the others.
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::windowsDefaultType>(FormulaName::DateWindowsDefaultType, wholeResult(0, 2)),
    attribute<&V::order>(FormulaName::DateOrder, wholeResult(0, 2)),
    attribute<&V::yearType>(FormulaName::YearType, wholeResult(0, 2)),
    attribute<&V::monthType>(FormulaName::MonthType, wholeResult(0, 4)),
    attribute<&V::dayType>(FormulaName::DayType, wholeResult(0, 2)),
    attribute<&V::firstSeparator>(FormulaName::DateFirstSeparator, kTextResult),
    attribute<&V::secondSeparator>(FormulaName::DateSecondSeparator, kTextResult),
    attribute<&V::dayOfWeekPosition>(FormulaName::DayOfWeekPosition, wholeResult(0, 1)),
    attribute<&V::dayOfWeekType>(FormulaName::DayOfWeekType, wholeResult(0, 2), "Leading_Day_Type"),
    attribute<&V::dayOfWeekEnclosure>(FormulaName::DayOfWeekEnclosure, wholeResult(0, 4)),
    attribute<&V::dayOfWeekSeparator>(FormulaName::DayOfWeekSeparator, kTextResult, "Leading_Day_Separator"),
    attribute<&V::eraType>(FormulaName::EraType, wholeResult(0, 2)),
    attribute<&V::calendarType>(FormulaName::CalendarType, wholeResult(0, kLastCalendar)),
    attribute<&V::prefixSeparator>(FormulaName::DateZeroSeparator, kTextResult),
    attribute<&V::suffixSeparator>(FormulaName::DateThirdSeparator, kTextResult),
};

// The sequence is that of the stored record, so moving a step would misread existing data. kTable
// uses these steps twice, for `values` and for `page`, and its `stored` list names the formulas in
// the same sequence.
constexpr Step<V> kRecordSteps[] = {
    field<&V::order>(As::Compact),
    field<&V::yearType>(As::Compact),
    field<&V::monthType>(As::Compact),
    field<&V::dayType>(As::Compact),
    field<&V::dayOfWeekType>(As::Compact),
    field<&V::windowsDefaultType>(As::Compact),
    field<&V::eraType>(As::Compact),
    field<&V::calendarType>(As::Compact),
    field<&V::prefixSeparator>(As::Text),
    field<&V::firstSeparator>(As::Text),
    field<&V::secondSeparator>(As::Text),
    field<&V::suffixSeparator>(As::Text),
    field<&V::dayOfWeekSeparator>(As::Text),
    field<&V::dayOfWeekPosition>(As::Compact),
    field<&V::dayOfWeekEnclosure>(As::Compact, {.group = 1}),
};

// The archive form takes the first nine slot steps, up to dayOfWeekSeparator, and `archived` lists
// the formulas of the same nine. A new member therefore belongs behind them in kSlotSteps; put
// among them, it would push another one out of the archive.
constexpr size_t kArchivedSteps = 9;
constexpr Step<V> kSlotSteps[] = {
    field<&V::order>(As::Word),
    field<&V::yearType>(As::Word),
    field<&V::monthType>(As::Word),
    field<&V::dayType>(As::Word),
    field<&V::dayOfWeekType>(As::Word),
    field<&V::windowsDefaultType>(As::Word),
    field<&V::firstSeparator>(As::Text),
    field<&V::secondSeparator>(As::Text),
    field<&V::dayOfWeekSeparator>(As::Text),
    field<&V::dayOfWeekPosition>(As::Word),
    field<&V::eraType>(As::Word),
    field<&V::calendarType>(As::Word),
    field<&V::prefixSeparator>(As::Text),
    field<&V::suffixSeparator>(As::Text),
    field<&V::dayOfWeekEnclosure>(As::Word),
};

// The formula lists have different sequences: `stored` runs parallel to kRecordSteps and
// `archived` to the first part of kSlotSteps, so they must change together with those.
constexpr FormatTable<V> kTable{
    .attributes = kAttributes,
    .values = {242, kRecordVersion, 2, kRecordSteps},
    .definitionTag = 243,
    .definitionLengthSize = 4,
    .stored = {{Order, YearType, MonthType, DayType, DayOfWeekType, WindowsDefaultType, EraType, CalendarType,
                PrefixSeparator, FirstSeparator, SecondSeparator, SuffixSeparator, DayOfWeekSeparator,
                DayOfWeekPosition, DateAttribute::DayOfWeekEnclosure},
               1},
    .archive = {0, kArchiveVersion, 0, std::span(kSlotSteps).first(kArchivedSteps), kArchiveVersion},
    .archived = {{Order, YearType, MonthType, DayType, DayOfWeekType, WindowsDefaultType, FirstSeparator,
                  SecondSeparator, DayOfWeekSeparator}},
    .slot = kSlotSteps,
    .copied = {{WindowsDefaultType, Order, YearType, MonthType, DayType, FirstSeparator, SecondSeparator,
                DayOfWeekType, DayOfWeekPosition, DayOfWeekSeparator, EraType, CalendarType, PrefixSeparator,
                SuffixSeparator, DateAttribute::DayOfWeekEnclosure}},
    .page = {22, kPageRecordVersion, 2, kRecordSteps},
};

}  // namespace dateTable
}  // namespace

template <>
const FormatTable<RDDateFieldFormatInstance>& formatTable() {
  return dateTable::kTable;
}

ErrorCode RDDateFieldFormat::Evaluate(const FormulaContext& context,
                                      std::shared_ptr<const RDDateFieldFormatInstance>& result) const {
  // The general way serves when there is no reader or when no formula chooses the system's format.
  // Past this test formulas_ has at least one element, which the call of front() below needs.
  if (!context.reader || !HasFormula(DateAttribute::WindowsDefaultType))
    return RDFormat::Evaluate(context, result);
  // Cleared first, so that a failing formula doesn't leave the format of an earlier call behind.
  result = nullptr;
  // The formulas change a copy; the format's own values stay as they are for the next evaluation.
  auto resolved = std::make_shared<RDDateFieldFormatInstance>(*values());
  // Formulas lie in the order of their attributes, so the first is that of WindowsDefaultType. When it fails,
  // the date is still shown as the others say.
  if (!applyFormula(formulas_.front(), context, *resolved) &&
      resolved->windowsDefaultType != vrNotUsingWindowsDefaults) {
    const RDDefaultFieldFormats& system = RDDefaultFieldFormats::GetInstance();
    const bool isLong = resolved->windowsDefaultType == vrUsingWindowsLongDate;
    // The system's values are handed out as they are, and the remaining formulas are not
    // evaluated. If the first formula gives the long date, one for Order has no effect.
    result = (isLong ? system.GetSystemLongDateFormat() : system.GetSystemFormat()).date.values();
    return 0;
  }
  // The first formula has had its turn, whether it failed or chose no system format. From here on
  // an error ends the evaluation, and `result` stays null.
  for (const AttributeFormula& one : std::span(formulas_).subspan(1))
    if (auto e = applyFormula(one, context, *resolved)) return e;
  result = std::move(resolved);
  return 0;
}

}  // namespace vr
