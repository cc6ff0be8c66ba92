// The attributes and stored forms of the parts of a field format; the date's stand in date_format.cpp.
// Archives and the slot form keep enumerations in four bytes.
#include "report/formats/default_formats.h"

namespace vr {
namespace {

// Steps for a record, an archive or the slot form: they differ in how they store an enumeration.
enum Form { Record, Archive };
// The slot form has no value of its own in Form, because table() gives it the steps of the
// archive.
constexpr As enumeration(Form form) {
  return form == Record ? As::Compact : As::Long;
}

// Fills in what the parts have in common. The tag of the definition is one above that of the
// values, so 248 for numbers gives 249. Page content starts with the steps of the record, which
// some parts replace afterwards. The table keeps spans and not copies, so the arrays passed in
// must live as long as it does.
template <class V>
constexpr FormatTable<V> table(uint16_t valuesTag, uint16_t pageTag, std::span<const Attribute<V>> attributes,
                               FormulaOrder formulas, std::span<const Step<V>> record,
                               std::span<const Step<V>> archive) {
  return {.attributes = attributes,
          .values = {valuesTag, kRecordVersion, 1, record},
          .definitionTag = uint16_t(valuesTag + 1),
          .definitionLengthSize = 2,
          .stored = formulas,
          .archive = {0, kArchiveVersion, 0, archive, kArchiveVersion},
          .archived = formulas,
          .slot = archive,
          .page = {pageTag, kPageRecordVersion, 2, record}};
}

// Formulas that came later are not in archives at all.
constexpr FormulaOrder withoutLater(FormulaOrder order) {
  // Later formulas stand at the end of the list, so a smaller count cuts them off. Of the fourteen
  // for numbers, one is later: thirteen remain, DisplayReverseSign is gone, and `later` becomes 0.
  // The order is passed by value, so the caller's list stays whole.
  order.count -= std::exchange(order.later, 0);
  return order;
}

namespace common {
using V = RDCommonFieldFormatInstance;
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::suppressIfDuplicated>(FormulaName::SuppressIfDuplicate, kFlagResult)};
// There is no enumeration among these, so one list serves both records and archives.
constexpr Step<V> kSteps[] = {field<&V::suppressIfDuplicated>(As::Short),
                              field<&V::useSystemDefaults>(As::Short)};
// Pages do not get suppressIfDuplicated, and the other flag takes a byte here instead of a short.
constexpr Step<V> kPageSteps[] = {field<&V::useSystemDefaults>(As::Byte)};
constexpr auto kTable = [] {
  auto t = table<V>(240, 18, kAttributes, {{CommonAttribute::SuppressIfDuplicated}}, kSteps, kSteps);
  t.page.steps = kPageSteps;
  return t;
}();
}  // namespace common

namespace boolean {
using V = RDBooleanFieldFormatInstance;
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::outputType>(FormulaName::BooleanOutputType, wholeResult(0, 4))};
// The template gives two lists from one text, which differ only in the width of the enumeration,
// so the order of the fields cannot drift apart between records and archives.
template <Form F>
constexpr Step<V> kSteps[] = {field<&V::outputType>(enumeration(F))};
constexpr auto kTable =
    table<V>(238, 25, kAttributes, {{BooleanAttribute::OutputType}}, kSteps<Record>, kSteps<Archive>);
}  // namespace boolean

namespace dateTime {
using V = RDDateTimeFieldFormatInstance;
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::order>(FormulaName::DateTimeOrder, wholeResult(0, 3)),
    attribute<&V::separator>(FormulaName::DateTimeSeparator, kTextResult),
};
template <Form F>
constexpr Step<V> kSteps[] = {field<&V::order>(enumeration(F)), field<&V::separator>(As::Text)};
constexpr auto kTable =
    table<V>(244, 24, kAttributes, {{DateTimeAttribute::Order, DateTimeAttribute::Separator}}, kSteps<Record>,
             kSteps<Archive>);
}  // namespace dateTime

namespace timeOfDay {
using V = RDTimeFieldFormatInstance;
using enum TimeAttribute;
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::timeBase>(FormulaName::TimeBase, wholeResult(0, 1)),
    attribute<&V::amPmType>(FormulaName::AmPmType, wholeResult(0, 1)),
    attribute<&V::hourType>(FormulaName::HourType, wholeResult(0, 2)),
    attribute<&V::minuteType>(FormulaName::MinuteType, wholeResult(0, 2)),
    attribute<&V::secondType>(FormulaName::SecondType, wholeResult(0, 2)),
    attribute<&V::hourMinuteSeparator>(FormulaName::HourMinuteSeparator, kTextResult),
    attribute<&V::minuteSecondSeparator>(FormulaName::MinuteSecondSeparator, kTextResult),
    attribute<&V::amString>(FormulaName::AmString, kTextResult),
    attribute<&V::pmString>(FormulaName::PmString, kTextResult),
};
// The texts for AM and PM are stored before the two separators, whereas the formulas in the table
// below have them after. The two orders are independent, and each belongs to a stored form.
template <Form F>
constexpr Step<V> kSteps[] = {
    field<&V::timeBase>(enumeration(F)),
    field<&V::amPmType>(enumeration(F)),
    field<&V::hourType>(enumeration(F)),
    field<&V::minuteType>(enumeration(F)),
    field<&V::secondType>(enumeration(F)),
    field<&V::amString>(As::Text),
    field<&V::pmString>(As::Text),
    field<&V::hourMinuteSeparator>(As::Text),
    field<&V::minuteSecondSeparator>(As::Text),
};
constexpr auto kTable = table<V>(246, 23, kAttributes,
                                 {{TimeBase, AmPmType, HourType, MinuteType, SecondType, HourMinuteSeparator,
                                   MinuteSecondSeparator, AmString, PmString}},
                                 kSteps<Record>, kSteps<Archive>);
}  // namespace timeOfDay

namespace numeric {
using V = RDNumericFieldFormatInstance;
using enum NumericAttribute;

// Numbers come from formulas as double, even whole ones. std::get throws if the value holds
// another type, so this is only for attributes whose result is declared with wholeResult.
int32_t whole(const AttributeValue& value) {
  return int32_t(std::get<double>(value));
}
// Formulas count the rounding in decimals, and have the two places of a currency symbol the other way round.
constexpr int32_t kOtherSideOfSign = 1;
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::suppressIfZero>(FormulaName::SuppressIfZero, kFlagResult),
    attribute<&V::negativeType>(FormulaName::NegativeType, wholeResult(0, 3)),
    attribute<&V::displayReverseSign>(FormulaName::UseReverseSign, kFlagResult),
    attribute<&V::thousandsSeparators>(FormulaName::UseThousandsSeparators, kFlagResult),
    attribute<&V::useLeadingZero>(FormulaName::UseLeadingZero, kFlagResult),
    {FormulaName::RoundingType, wholeResult(-6, 10),
     [](const V& v) -> AttributeValue { return double(vrRoundToUnit - v.roundingType); },
     [](V& v, AttributeValue&& decimals) {
       // The unit falls as the decimals rise: 2 decimals give vrRoundToUnit - 2, and -3, which
       // means thousands, gives vrRoundToUnit + 3. The getter does the same subtraction, which
       // undoes itself. The setter is used because it also corrects the decimal places.
       v.SetRoundingType(vrRoundToUnit - whole(decimals));
     }},
    {FormulaName::DecimalPlaces, wholeResult(0, V::kMostDecimals),
     [](const V& v) -> AttributeValue { return double(v.decimalPlaces); },
     [](V& v, AttributeValue&& places) {
       // The range of the result starts at 0, so the cast to an unsigned type cannot turn a
       // negative number into a huge one. The setter also corrects the rounding.
       v.SetDecimalPlaces(uint16_t(whole(places)));
     }},
    {FormulaName::CurrencySymbolType, wholeResult(0, 2),
     [](const V& v) -> AttributeValue { return double(v.currencySymbolType); },
     [](V& v, AttributeValue&& type) {
       // More than an assignment: a number without a currency symbol gets one at the same time, so
       // that there is something to show.
       ShowCurrencySymbol(v, VRCurrencySymbolType(whole(type)));
     }},
    attribute<&V::useOneSymbolPerPage>(FormulaName::OneCurrencySymbolPerPage, kFlagResult),
    {FormulaName::CurrencyPositionType, wholeResult(0, 3),
     [](const V& v) -> AttributeValue { return double(v.currencyPositionType ^ kOtherSideOfSign); },
     [](V& v, AttributeValue&& at) {
       // Flipping the lowest bit swaps 0 with 1 and 2 with 3, so the result stays within 0 to 3.
       // Doing it twice gives the old value back, which is why the getter uses the same
       // expression.
       v.currencyPositionType = VRCurrencyPositionType(whole(at) ^ kOtherSideOfSign);
     }},
    attribute<&V::thousandSymbol>(FormulaName::ThousandSymbol, kTextResult),
    attribute<&V::decimalSymbol>(FormulaName::DecimalSymbol, kTextResult),
    attribute<&V::currencySymbol>(FormulaName::CurrencySymbol, kTextResult),
    attribute<&V::allowFieldClipping>(FormulaName::AllowFieldClipping, kFlagResult),
};

// Archives end with allowFieldClipping, the thirteenth step. A step put in before it would push it
// out of the archive unless this count grows too.
constexpr size_t kArchivedSteps = 13;
// The comparison in `.group` yields 1 for records and 0 for the other list. The slot form
// therefore has the last three fields as a fixed part.
template <Form F>
constexpr Step<V> kSteps[] = {
    field<&V::suppressIfZero>(As::Short),
    field<&V::negativeType>(enumeration(F)),
    field<&V::thousandsSeparators>(As::Short),
    field<&V::useLeadingZero>(As::Short),
    field<&V::decimalPlaces>(As::Word),
    field<&V::roundingType>(enumeration(F)),
    field<&V::currencySymbolType>(enumeration(F)),
    field<&V::useOneSymbolPerPage>(As::Short),
    field<&V::currencyPositionType>(enumeration(F)),
    field<&V::thousandSymbol>(As::Text),
    field<&V::decimalSymbol>(As::Text),
    field<&V::currencySymbol>(As::Text),
    field<&V::allowFieldClipping>(As::Short),
    // Older records end here, so the rest is optional in records (group 1).
    field<&V::accountingFormat>(As::Short, {.group = F == Record}),
    field<&V::displayReverseSign>(As::Short, {.group = F == Record}),
    field<&V::zeroValueString>(As::Text, {.group = F == Record}),
};

ErrorCode writePageFlags(FieldSink& sink, V& v) {
  // Shifts bind tighter than |, so each flag gets its own bit. Suppressed zeros, a leading zero
  // and clipping together give 1 + 4 + 16 = 21. The flags must be 0 or 1, as a larger value would
  // spill into the bits of its neighbours.
  return sink.Records()->WriteByte(uint8_t(
      v.suppressIfZero | v.thousandsSeparators << 1 | v.useLeadingZero << 2 | v.useOneSymbolPerPage << 3 |
      v.allowFieldClipping << 4 | v.accountingFormat << 5 | v.displayReverseSign << 6));
}
// The seven flags go ahead in a single byte. The decimal places are compact here, while records
// give them a word.
constexpr Step<V> kPageSteps[] = {
    call<writePageFlags>(),
    field<&V::negativeType>(As::Compact),
    field<&V::decimalPlaces>(As::Compact),
    field<&V::roundingType>(As::Compact),
    field<&V::currencySymbolType>(As::Compact),
    field<&V::currencyPositionType>(As::Compact),
    field<&V::thousandSymbol>(As::Text),
    field<&V::decimalSymbol>(As::Text),
    field<&V::currencySymbol>(As::Text),
    field<&V::zeroValueString>(As::Text),
};

// Each setter corrects the other value. Called last, that of the decimal places wins.
void bringRoundingIntoLine(V& v) {
  // Kept aside because the next call may change the places. If 2 were stored and the rounding does
  // not fit them, the last call puts the 2 back and adapts the rounding instead.
  const uint16_t places = v.decimalPlaces;
  v.SetRoundingType(v.roundingType);
  v.SetDecimalPlaces(places);
}

// This is the stored order and not that of the attributes: DisplayReverseSign is third there and
// last here. The 1 says how many formulas at the end are later ones.
constexpr FormulaOrder kFormulas{
    {SuppressIfZero, NegativeType, ThousandsSeparators, UseLeadingZero, DecimalPlaces, RoundingType,
     CurrencySymbolType, UseOneSymbolPerPage, CurrencyPositionType, ThousandSymbol, DecimalSymbol,
     CurrencySymbol, AllowFieldClipping, DisplayReverseSign},
    1};
constexpr auto kTable = [] {
  auto t = table<V>(248, 19, kAttributes, kFormulas, kSteps<Record>, kSteps<Archive>);
  // The slot form keeps all sixteen steps, and the archive gets a view of the first thirteen.
  t.archive.steps = t.slot.first(kArchivedSteps);
  t.archived = withoutLater(kFormulas);
  t.page.steps = kPageSteps;
  // The steps name the members and not their setters, so values that are read need this to make
  // rounding and decimal places agree.
  t.settle = bringRoundingIntoLine;
  return t;
}();
}  // namespace numeric

namespace text {
using V = RDStringFieldFormatInstance;
using enum StringAttribute;
// The spacing of lines and characters has no entry here, although it is stored below, so no
// formula can set it.
constexpr Attribute<V> kAttributes[] = {
    attribute<&V::wordWrap>(FormulaName::WordWrap, wholeResult(0, 1)),
    attribute<&V::firstLineIndent>(FormulaName::FirstLineIndent, kLongResult),
    attribute<&V::leftIndent>(FormulaName::LeftIndent, kLongResult),
    attribute<&V::rightIndent>(FormulaName::RightIndent, kLongResult),
    attribute<&V::maxNumberOfLines>(FormulaName::MaxLines, kWordResult),
    attribute<&V::textFormat>(FormulaName::TextInterpretation, wholeResult(0, 2)),
};

constexpr size_t kArchivedSteps = 5;
// In records textFormat forms the first optional group and the three spacing fields the second, so
// a record may end before either. The fields of a group belong together.
template <Form F>
constexpr Step<V> kSteps[] = {
    field<&V::wordWrap>(enumeration(F)),
    field<&V::firstLineIndent>(As::Long),
    field<&V::leftIndent>(As::Long),
    field<&V::rightIndent>(As::Long),
    field<&V::maxNumberOfLines>(As::Word),
    field<&V::textFormat>(enumeration(F), {.group = F == Record ? 1 : 0}),
    field<&V::lineSpacingType>(enumeration(F), {.group = F == Record ? 2 : 0}),
    field<&V::lineSpacing>(As::Long, {.group = F == Record ? 2 : 0}),
    field<&V::characterSpacing>(As::Long, {.group = F == Record ? 2 : 0}),
};
// The leading 0 does not depend on the format. The first line's indent comes last here, while
// records have it before the other two.
constexpr Step<V> kPageSteps[] = {
    constant<0>(As::CompactLong),
    field<&V::leftIndent>(As::CompactLong),
    field<&V::rightIndent>(As::CompactLong),
    field<&V::firstLineIndent>(As::Long),
};

constexpr FormulaOrder kFormulas{
    {WordWrap, FirstLineIndent, LeftIndent, RightIndent, MaxNumberOfLines, TextFormat}, 1};
constexpr auto kTable = [] {
  auto t = table<V>(250, 21, kAttributes, kFormulas, kSteps<Record>, kSteps<Archive>);
  // Cuts the archive after maxNumberOfLines. TextFormat is the one later formula, so the archived
  // formulas shrink from six to five as well.
  t.archive.steps = t.slot.first(kArchivedSteps);
  t.archived = withoutLater(kFormulas);
  t.page.steps = kPageSteps;
  return t;
}();
}  // namespace text

}  // namespace

// clang-format off
template <> const FormatTable<common::V>& formatTable() { return common::kTable; }
// The function has no parameters, so the return type tells which specialization is meant. The
// tables are constants with static storage, so the references stay valid for the whole run.
template <> const FormatTable<boolean::V>& formatTable() { return boolean::kTable; }
template <> const FormatTable<dateTime::V>& formatTable() { return dateTime::kTable; }
template <> const FormatTable<timeOfDay::V>& formatTable() { return timeOfDay::kTable; }
template <> const FormatTable<numeric::V>& formatTable() { return numeric::kTable; }
template <> const FormatTable<text::V>& formatTable() { return text::kTable; }
// clang-format on

}  // namespace vr
