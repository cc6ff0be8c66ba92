/*
 * Builds the system's formats and sample numbers for the style lists, and compares or copies the
 * parts of a format that count for one type of value. For numbers that is the part chosen by
 * amountOf, otherwise the date, the time and their order. Copy replaces the formulas of the
 * target, CopyValues leaves them.
 */
#include "designer/format/values/format_styles.h"

#include "report/formats/default_formats.h"
#include "values/format.h"

namespace vr {
namespace {

// Takes `other` by value: what must not count is overwritten in that copy with the style's own
// value, so that one comparison of the whole does the rest.
bool areSameAmounts(const RDNumericFieldFormatInstance& style, RDNumericFieldFormatInstance other,
                    FieldType type, bool isSystemDefault) {
  other.accountingFormat = style.accountingFormat;  // It prints nothing by itself.
  const bool isCurrency = type == FieldType::Currency;
  if (isSystemDefault) other.allowFieldClipping = style.allowFieldClipping;  // the region says nothing of it
  if (!isCurrency || isSystemDefault) other.useOneSymbolPerPage = style.useOneSymbolPerPage;
  if (!isCurrency) {  // No symbol is shown: see NumberStyleList.
    other.currencySymbol = style.currencySymbol;
    other.currencyPositionType = style.currencyPositionType;
  }
  return style == other;
}

}  // namespace

RDFieldFormat SystemFormat(FieldType type, VRDateWindowsDefaultType date) {
  RDFieldFormat format;
  // Has to be set before the defaults are applied, as it says which of the two date formats is
  // meant.
  format.date.edit().windowsDefaultType = date;
  for (auto part : {&RDFieldFormat::number, &RDFieldFormat::currency})
    (format.*part).edit().allowFieldClipping = false;
  RDDefaultFieldFormats::GetInstance().ApplySystemDefaults(format, type);
  return format;
}

std::string SampleNumber(int64_t value, const RDNumericFieldFormatInstance& format) {
  FLValueFormat shown;
  // A result other than zero counts as a failure and gives an empty text.
  return shown.FormatNumber(value, /*isSigned=*/true, format) ? std::string() : shown.GetKeyText();
}

bool StyledParts::HasFormulas(const RDFieldFormat& format) const {
  if (IsNumericType(type)) return amountOf(format, type).HasFormulas();
  return format.date.HasFormulas() || format.time.HasFormulas() || format.dateTime.HasFormulas();
}

bool StyledParts::AreSame(const RDFieldFormat& style, const RDFieldFormat& other) const {
  const bool isSystemDefault = style.common->useSystemDefaults;
  if (isSystemDefault != other.common->useSystemDefaults) return false;
  if (IsNumericType(type))
    return areSameAmounts(*amountOf(style, type), *amountOf(other, type), type, isSystemDefault);
  // Each line passes at once for a type that lacks the part: a Date ignores the time, and only
  // DateTime compares all three.
  return (type == FieldType::Time || *style.date == *other.date) &&
         (type == FieldType::Date || *style.time == *other.time) &&
         (type != FieldType::DateTime || *style.dateTime == *other.dateTime);
}

void StyledParts::Copy(const RDFieldFormat& from, RDFieldFormat& to) const {
  to.common.edit().useSystemDefaults = from.common->useSystemDefaults;
  if (IsNumericType(type)) {
    amountOf(to, type) = amountOf(from, type);
  } else {
    // All three go over even for a plain date, although AreSame looks only at the parts for the
    // type.
    to.date = from.date;
    to.time = from.time;
    to.dateTime = from.dateTime;
  }
}

void StyledParts::CopyValues(const RDFieldFormat& from, RDFieldFormat& to) const {
  to.common.edit().useSystemDefaults = from.common->useSystemDefaults;
  if (IsNumericType(type)) {
    amountOf(to, type).SetValues(*amountOf(from, type));
  } else {
    to.date.SetValues(*from.date);
    to.time.SetValues(*from.time);
    to.dateTime.SetValues(*from.dateTime);
  }
}

}  // namespace vr
