// The ready-made styles that the Format Editor offers for a field's value. A style is a whole format, of
// which only the parts for the type of the values count. It has no formulas.
#pragma once
#include <string>
#include <vector>

#include "report/formats/field_format.h"

namespace vr {

struct ValueStyle {
  std::string text;  // a value in this style, or what the style is called
  RDFieldFormat format;
};

std::vector<ValueStyle> NumberStyleList(FieldType);      // of numbers and currencies
std::vector<ValueStyle> VDateTimeStyleTable(FieldType);  // of dates, times and both together

// The part of a field's format by which a number of this type is shown.
inline RDNumericFieldFormat& amountOf(RDFieldFormat& format, FieldType type) {
  return type == FieldType::Currency ? format.currency : format.number;
}
inline const RDNumericFieldFormat& amountOf(const RDFieldFormat& format, FieldType type) {
  return type == FieldType::Currency ? format.currency : format.number;
}

// The format of a new field of this type that follows the system's regional settings.
RDFieldFormat SystemFormat(FieldType, VRDateWindowsDefaultType = vrUsingWindowsShortDate);

// How a number is shown, with its sign and currency symbol.
std::string SampleNumber(int64_t value, const RDNumericFieldFormatInstance&);

// What a style and a field's format share, for values of one type.
struct StyledParts {
  FieldType type;

  bool HasFormulas(const RDFieldFormat&) const;
  bool AreSame(const RDFieldFormat& style, const RDFieldFormat&) const;  // whatever their formulas do
  // Copies the formulas too. What has none in `from` has none afterwards.
  void Copy(const RDFieldFormat& from, RDFieldFormat& to) const;
  void CopyValues(const RDFieldFormat& from, RDFieldFormat& to) const;  // Formulas stay.
};

}  // namespace vr
