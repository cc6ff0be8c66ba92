// The records of field formats, whole and as pages show them: tables for both directions.
#include "output/export/layout/design_formats.h"
#include "output/export/layout/format_rows.h"
#include "output/export/layout/resolved_formats.h"
#include "report/formats/field_format.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// A number that is no VRNegativeType leaves a library's record as it is, and one in such a record counts as
// vrNotNegative.
struct NegativeCode {
  // Relies on vrNotNegative being the lowest type and vrBracketed the highest, with no gaps
  // between them.
  static bool isKnown(int32_t code) { return code >= vrNotNegative && code <= vrBracketed; }
  template <class T>
  static void give(T& to, VRNegativeType from) {
    if (isKnown(from)) to = T(from);
  }
  template <class V>
  static void take(V&, VRNegativeType& to, int32_t from) {
    to = isKnown(from) ? VRNegativeType(from) : vrNotNegative;
  }
};

// Libraries count from 0.00001 to a million as 1 to 12. The finer ones came later, as 13 to 17.
struct RoundingCode {
  static constexpr int32_t kFirstCoarse = vrRoundToHundredThousandth, kCoarse = 12, kLast = 17;

  template <class T>
  static void give(T& to, int32_t from) {
    // Coarse steps are shifted down, and the finer ones counted backwards. Twelve coarse steps out
    // of 17 put kFirstCoarse at 6, so 6 becomes 1 and 17 becomes 12, while 5 becomes 13 and 1
    // becomes 17. Whatever lies outside 1 to 17 is told as 0.
    to = T(from < 1 || from > kLast ? 0 : from < kFirstCoarse ? kLast + 1 - from : from + 1 - kFirstCoarse);
  }
  template <class V>
  static void take(V& values, VRRoundingType&, int32_t from) {
    // Numbers beyond the range leave the rounding alone. 0 is within it and asks for the finest
    // step, so an unknown rounding that was told as 0 does not come back as it was.
    if (from < 0 || from > kLast) return;
    // Undoes give: 13 becomes 5 again, and 1 becomes 6. It goes through the setter, not the field,
    // because a change of rounding may also correct the decimals.
    values.SetRoundingType(from == 0        ? int32_t(vrRoundToTenBillionth)
                           : from > kCoarse ? kLast + 1 - from
                                            : from - 1 + kFirstCoarse);
  }
};

struct Decimals : AsItIs {
  template <class V>
  static void take(V& values, uint16_t&, int32_t from) {
    // Clamped before the cast, which would turn -1 into 65535. The setter is used here as well, so
    // that the rounding can follow.
    values.SetDecimalPlaces(uint16_t(std::clamp<int32_t>(from, 0, V::kMostDecimals)));
  }
};

// For fields that libraries may read but not change: give is inherited, and take does nothing.
struct OnlyTold : AsItIs {
  template <class V, class To, class From>
  static void take(V&, To&, From) {}
};

struct ZeroText {  // null for the default one
  static void give(const char*& to, const std::string& from) {
    // Points into the string of the values instead of copying it, so the values must outlive the
    // record.
    to = from == kDefaultFormatName ? nullptr : from.c_str();
  }
  template <class V>
  static void take(V&, std::string& to, const char* from) {
    to = from ? std::string_view(from) : kDefaultFormatName;
  }
};

// ---- Whole formats

namespace common {
using R = ExportCommonFormat;
using V = RDCommonFieldFormatInstance;
// Each row joins a field of the record with one of the values. A third template argument, where
// there is one, converts between them in both directions.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::suppressIfDuplicated, &V::suppressIfDuplicated>(CommonAttribute::SuppressIfDuplicated),
    formatRow<&R::useSystemDefaults, &V::useSystemDefaults>(),
};
}  // namespace common

namespace number {
using R = ExportNumberFormat;
using V = RDNumericFieldFormatInstance;
using enum NumericAttribute;
// Rounding and decimals correct each other, and the decimals have the last word.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::suppressIfZero, &V::suppressIfZero>(SuppressIfZero),
    formatRow<&R::negativeType, &V::negativeType, NegativeCode>(NegativeType),
    formatRow<&R::thousandsSeparators, &V::thousandsSeparators>(ThousandsSeparators),
    formatRow<&R::leadingZero, &V::useLeadingZero>(UseLeadingZero),
    formatRow<&R::roundingType, &V::roundingType, RoundingCode>(RoundingType),
    formatRow<&R::decimalPlaces, &V::decimalPlaces, Decimals>(DecimalPlaces),
    formatRow<&R::currencySymbolType, &V::currencySymbolType>(CurrencySymbolType),
    formatRow<&R::oneSymbolPerPage, &V::useOneSymbolPerPage>(UseOneSymbolPerPage),
    formatRow<&R::currencyPosition, &V::currencyPositionType>(CurrencyPositionType),
    formatRow<&R::thousandSymbol, &V::thousandSymbol>(ThousandSymbol),
    formatRow<&R::decimalSymbol, &V::decimalSymbol>(DecimalSymbol),
    formatRow<&R::currencySymbol, &V::currencySymbol>(CurrencySymbol),
    formatRow<&R::allowFieldClipping, &V::allowFieldClipping>(AllowFieldClipping),
    formatRow<&R::displayReverseSign, &V::displayReverseSign>(DisplayReverseSign),
    formatRow<&R::zeroValue, &V::zeroValueString, ZeroText>(),
};
}  // namespace number

namespace boolean {
using R = ExportBooleanFormat;
using V = RDBooleanFieldFormatInstance;
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::outputType, &V::outputType>(BooleanAttribute::OutputType)};
}  // namespace boolean

namespace date {
using R = ExportDateFormat;
using V = RDDateFieldFormatInstance;
using enum DateAttribute;
// The record says leadingDay where the values say dayOfWeek. The last five rows are only told, so
// what a library writes there is dropped when ApplyRecord takes the record back.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::windowsDefaultType, &V::windowsDefaultType>(WindowsDefaultType),
    formatRow<&R::order, &V::order>(Order),
    formatRow<&R::yearType, &V::yearType>(YearType),
    formatRow<&R::monthType, &V::monthType>(MonthType),
    formatRow<&R::dayType, &V::dayType>(DayType),
    formatRow<&R::leadingDayType, &V::dayOfWeekType>(DayOfWeekType),
    formatRow<&R::firstSeparator, &V::firstSeparator>(FirstSeparator),
    formatRow<&R::secondSeparator, &V::secondSeparator>(SecondSeparator),
    formatRow<&R::leadingDaySeparator, &V::dayOfWeekSeparator>(DayOfWeekSeparator),
    formatRow<&R::leadingDayPosition, &V::dayOfWeekPosition, OnlyTold>(DayOfWeekPosition),
    formatRow<&R::leadingDayEnclosure, &V::dayOfWeekEnclosure, OnlyTold>(DayOfWeekEnclosure),
    formatRow<&R::calendarType, &V::calendarType, OnlyTold>(CalendarType),
    formatRow<&R::prefixSeparator, &V::prefixSeparator, OnlyTold>(PrefixSeparator),
    formatRow<&R::suffixSeparator, &V::suffixSeparator, OnlyTold>(SuffixSeparator),
};
}  // namespace date

namespace timeOfDay {
using R = ExportTimeFormat;
using V = RDTimeFieldFormatInstance;
using enum TimeAttribute;
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::timeBase, &V::timeBase>(TimeBase),
    formatRow<&R::amPmType, &V::amPmType>(AmPmType),
    formatRow<&R::hourType, &V::hourType>(HourType),
    formatRow<&R::minuteType, &V::minuteType>(MinuteType),
    formatRow<&R::secondType, &V::secondType>(SecondType),
    formatRow<&R::amText, &V::amString>(AmString),
    formatRow<&R::pmText, &V::pmString>(PmString),
    formatRow<&R::hourMinuteSeparator, &V::hourMinuteSeparator>(HourMinuteSeparator),
    formatRow<&R::minuteSecondSeparator, &V::minuteSecondSeparator>(MinuteSecondSeparator),
};
}  // namespace timeOfDay

namespace dateTime {
using R = ExportDateTimeFormat;
using V = RDDateTimeFieldFormatInstance;
// Holds just what joins the two halves. The formats of the date and of the time have records of
// their own, which visitAllPartsOf adds.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::order, &V::order>(DateTimeAttribute::Order),
    formatRow<&R::separator, &V::separator>(DateTimeAttribute::Separator),
};
}  // namespace dateTime

namespace string {
using R = ExportStringFormat;
using V = RDStringFieldFormatInstance;
using enum StringAttribute;
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::wordWrap, &V::wordWrap>(WordWrap),
    formatRow<&R::firstLineIndent, &V::firstLineIndent>(FirstLineIndent),
    formatRow<&R::leftIndent, &V::leftIndent>(LeftIndent),
    formatRow<&R::rightIndent, &V::rightIndent>(RightIndent),
    formatRow<&R::mostLines, &V::maxNumberOfLines>(MaxNumberOfLines),
    formatRow<&R::textFormat, &V::textFormat>(TextFormat),
};
}  // namespace string

// A part of a field format: its table, its place in the set of records, and in a format.
#define VR_PART(rows, slot, part)                                       \
  rows::kRows, &ExportFieldFormatSet::slot, [](auto& format) -> auto& { \
    return format.part;                                                 \
  }

// Calls `visit` with the part that formats values of the type. Pictures have none; theirs is that of texts.
template <class Visit>
void visitPartOf(FieldType type, Visit visit) {
  // Exactly one part is visited for any type. Currencies and plain numbers share the table and the
  // place in the set of records, yet use different parts of the format, so a set can tell only one
  // of them at a time.
  switch (type) {
    case FieldType::Currency: return visit(VR_PART(number, number, currency));
    case FieldType::Boolean: return visit(VR_PART(boolean, boolean, boolean));
    case FieldType::Date: return visit(VR_PART(date, date, date));
    case FieldType::Time: return visit(VR_PART(timeOfDay, time, time));
    case FieldType::DateTime: return visit(VR_PART(dateTime, dateTime, dateTime));
    default:
      if (IsNumericType(type)) return visit(VR_PART(number, number, number));
      return visit(VR_PART(string, string, string));
  }
}

// Used to tell a format, whereas taking one back goes through visitPartOf alone. A String gives
// two calls, for common and string; a DateTime gives four, for common, dateTime, date and time.
template <class Visit>
void visitAllPartsOf(FieldType type, Visit visit) {
  visit(VR_PART(common, common, common));
  visitPartOf(type, visit);
  if (type == FieldType::DateTime) {
    visit(VR_PART(date, date, date));
    visit(VR_PART(timeOfDay, time, time));
  }
}
#undef VR_PART

// ---- As pages show values

namespace pageNumber {
using R = ExportPageNumberFormat;
using V = RDNumericFieldFormatInstance;
// Rounding comes before decimals here too, for the same reason as in the whole format. There are
// no rows for clipping, the reversed sign or the text for zero, so a page record leaves those as
// they are. The currency position is told as two flags, which the setter takes as a pair.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::suppressIfZero, &V::suppressIfZero>(),
    formatRow<&R::negativeType, &V::negativeType, NegativeCode>(),
    formatRow<&R::thousandsSeparators, &V::thousandsSeparators>(),
    formatRow<&R::leadingZero, &V::useLeadingZero>(),
    formatRow<&R::roundingType, &V::roundingType, RoundingCode>(),
    formatRow<&R::decimalPlaces, &V::decimalPlaces, Decimals>(),
    formatRow<&R::currencySymbolType, &V::currencySymbolType>(),
    formatRow<&R::oneSymbolPerPage, &V::useOneSymbolPerPage>(),
    {.give =
         [](R& record, const V& values) {
           record.currencyLeads = values.IsCurrencyLeading();
           record.currencyInsideNegative = values.IsCurrencyInsideNegative();
         },
     .take =
         [](const R& record, V& values) {
           values.SetCurrencyPosition(record.currencyLeads != 0, record.currencyInsideNegative != 0);
         }},
    formatRow<&R::thousandSymbol, &V::thousandSymbol>(),
    formatRow<&R::decimalSymbol, &V::decimalSymbol>(),
    formatRow<&R::currencySymbol, &V::currencySymbol>(),
};
}  // namespace pageNumber

namespace pageBoolean {
using R = ExportPageBooleanFormat;
constexpr ExportFormatRow<R, RDBooleanFieldFormatInstance> kRows[] = {
    formatRow<&R::outputType, &RDBooleanFieldFormatInstance::outputType>()};
}  // namespace pageBoolean

namespace pageDate {
using R = ExportPageDateFormat;
using V = RDDateFieldFormatInstance;
// Serves dates, times and date-times alike, so even for a time it is the date part of the format
// that is told and taken.
constexpr ExportFormatRow<R, V> kRows[] = {
    formatRow<&R::order, &V::order>(),
    formatRow<&R::dayType, &V::dayType>(),
    formatRow<&R::monthType, &V::monthType>(),
    formatRow<&R::yearType, &V::yearType>(),
    formatRow<&R::firstSeparator, &V::firstSeparator>(),
    formatRow<&R::secondSeparator, &V::secondSeparator>(),
};
}  // namespace pageDate

namespace pageString {  // A library that says "can grow" gets its text wrapped.
using R = ExportPageStringFormat;
// Gives nothing, because whether an object can grow is no part of its string format:
// DescribePageFormat asks the object and fills it in.
constexpr ExportFormatRow<R, RDStringFieldFormatInstance> kRows[] = {
    {.give = [](R&, const RDStringFieldFormatInstance&) {},
     .take =
         [](const R& record, RDStringFieldFormatInstance& values) {
           values.wordWrap = record.canGrow != 0;
         }}};
}  // namespace pageString

// Rests on the order of FieldType: everything after DateTime is out, and Blob is ruled out by
// name.
bool isShownAsText(FieldType type) {
  return type <= FieldType::DateTime && type != FieldType::Blob;
}

// Like visitPartOf, but the visitor gets only the table and the part, as a page record stands
// alone and has no place in a set. Each branch calls the visitor once, and DescribePageFormat
// relies on that to have a record at the end.
template <class Visit>
void visitPagePartOf(FieldType type, Visit visit) {
  const auto part = [&](auto& rows, auto get) {
    visit(rows, get);
  };
  switch (type) {
    case FieldType::Currency:
      return part(
          pageNumber::kRows, [](auto& f) -> auto& { return f.currency; });
    case FieldType::Boolean:
      return part(
          pageBoolean::kRows, [](auto& f) -> auto& { return f.boolean; });
    case FieldType::Date:
    case FieldType::Time:
    case FieldType::DateTime:
      return part(
          pageDate::kRows, [](auto& f) -> auto& { return f.date; });
    default:
      if (IsNumericType(type))
        return part(
            pageNumber::kRows, [](auto& f) -> auto& { return f.number; });
      return part(
          pageString::kRows, [](auto& f) -> auto& { return f.string; });
  }
}

// ---- Records that libraries hand back

// A copy in which all that the library's version does not have is 0.
template <class R>
R completed(const ExportRecord& record) {
  // The library's record may be shorter or longer than R, so the smaller size is copied: of a
  // record of 20 bytes for an R of 32, the last 12 bytes stay as in a new R. The record must
  // really be of the kind R, since nothing here can check it.
  R whole{};
  std::memcpy(static_cast<void*>(&whole), &record, std::min<size_t>(record.size, sizeof whole));
  return whole;
}

template <class R, class V, size_t N>
void changeValues(const ExportFormatRow<R, V> (&rows)[N], const ExportRecord& record,
                  std::shared_ptr<const V>& part) {
  // The values are shared and const, so others may hold the same ones. The change is made on a
  // copy, and only this format's pointer moves to it. The part must not be null.
  auto changed = std::make_shared<V>(*part);
  takeValues(rows, completed<R>(record), *changed);
  part = std::move(changed);
}

// Passes what lies above vrDefaultAlign up to vrRightAlign; the default and all beyond the right
// one are told as 0.
uint16_t exportAlignment(int32_t alignment) {
  return alignment > vrDefaultAlign && alignment <= vrRightAlign ? uint16_t(alignment) : uint16_t(0);
}

}  // namespace

const ExportFieldFormatSet* DescribeFieldFormat(RecordArena& arena, const RDFieldFormat& format,
                                                FieldType type) {
  auto& set = arena.Make<ExportFieldFormatSet>();
  // Only the places that belong to the type are filled, and the others stay as in a new set. For a
  // String these are common and string.
  visitAllPartsOf(type, [&](auto& rows, auto slot, auto part) {
    set.*slot = &describeFormat(arena, rows, part(format));
  });
  return &set;
}

const ExportPageValueFormat* DescribePageFormat(RecordArena& arena, const RDReportObject& object) {
  if (object.IsTextObject()) {
    auto& record = arena.Make<ExportPageStringFormat>();
    record.alignment = uint16_t(static_cast<const RDTextObject&>(object).GetHorAlignment());
    record.canGrow = object.MayGrow();
    return &record;
  }
  const RDFieldDefinition* field = object.GetFieldDefinition();
  const RDFieldFormat* format = object.GetFieldFormat();
  // Null tells that there is no value format for pages: the object has no field or no format, or
  // its type is not shown as text.
  if (!field || !format || !isShownAsText(field->GetValueType())) return nullptr;
  ExportPageValueFormat* made = nullptr;
  visitPagePartOf(field->GetValueType(), [&](auto& rows, auto part) {
    auto& record = describeFormat(arena, rows, part(*format));
    // The visitor is compiled for each kind of page record, and only that of strings has canGrow;
    // for the others this line falls away.
    if constexpr (requires { record.canGrow; }) record.canGrow = object.MayGrow();
    made = &record;
  });
  made->alignment = exportAlignment((*object.GetObjectFormat())->horAlignment);
  return made;
}

// Points the set at records within the same object, which is why the class cannot be copied. The
// sizes are set by hand because these records do not come from RecordArena::Make.
ResolvedFieldFormat::ResolvedFieldFormat() {
  const auto add = [](auto& slot, auto& record) {
    record.size = sizeof record;
    slot = &record;
  };
  set_.size = sizeof set_;
  add(set_.common, common_);
  add(set_.number, number_);
  add(set_.boolean, boolean_);
  add(set_.date, date_);
  add(set_.time, time_);
  add(set_.dateTime, dateTime_);
  add(set_.string, string_);
  number_.negativeType.value = vrLeadingMinus;  // stays where a format has an unknown type: see NegativeCode
}

const ExportFieldFormatSet& ResolvedFieldFormat::Fill(std::shared_ptr<const RDFieldFormatInstance> values,
                                                      FieldType type) {
  visitAllPartsOf(type, [&]<class R, class V, size_t N>(const ExportFormatRow<R, V>(&rows)[N],
                                                        const R* ExportFieldFormatSet::*slot, auto part) {
    giveValues(rows, const_cast<R&>(*(set_.*slot)), *part(*values));  // one of our own records
  });
  // Kept because the texts just filled in point into these values. The next call replaces them, so
  // the answer must not be used beyond it.
  values_ = std::move(values);
  return set_;
}

void ApplyRecord(const ExportPageValueFormat& record, FieldType type, RDFieldFormatInstance& format) {
  if (!isShownAsText(type)) return;
  // Takes only what the tables have rows for. The alignment, which DescribePageFormat fills in by
  // hand, is not taken back.
  visitPagePartOf(type, [&](auto& rows, auto part) { changeValues(rows, record, part(format)); });
}

void ApplyRecord(const ExportFieldValueFormat& record, FieldType type, bool embedded,
                 RDFieldFormatInstance& format) {
  if (!isShownAsText(type)) return;
  visitPartOf(type, [&](auto& rows, auto, auto part) {
    auto& values = part(format);
    // Holds on to the old values, which changeValues leaves untouched when it puts a changed copy
    // in their place.
    const auto before = values;
    changeValues(rows, record, values);
    if constexpr (requires { values->zeroValueString; }) {
      if (embedded) return;
      // Outside a text the reversed sign and the text for zero go back to what they were: if the
      // library sends a reversed sign of 1 and the values had 0, 0 stays. The changed values are
      // const by now, so this takes a second copy.
      auto kept = std::make_shared<RDNumericFieldFormatInstance>(*values);
      kept->displayReverseSign = before->displayReverseSign;
      kept->zeroValueString = before->zeroValueString;
      values = std::move(kept);
    }
  });
}

}  // namespace vr
