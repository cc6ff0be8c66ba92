/*
 * Compares the values of selection conditions and makes such values from the constants of a
 * formula. BytesForField brings a constant into the form in which the field holds its data, or
 * answers null, and MakeFieldValue adds the field's type to those bytes. Comparison works on the
 * raw bytes, which is why both sides must have the same type.
 */
#include "report/selection/field_value.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "formula/values/run_value.h"
#include "framework/base/text.h"
#include "report/fields/field_definition.h"
#include "values/value_order.h"

namespace vr {
namespace {

// The type of `a` chooses how both are read, so callers must have checked that the types agree.
int compare(const FieldValue& a, const FieldValue& b) {
  return ValueOrder::Exact(a.type, QMStrCmp)(a.bytes.data(), b.bytes.data());
}

template <class T>
ValueBytes wholeValue(double amount) {
  // For int8_t, 100 passes, while 200 and 3.5 give null. The range is tested before the cast,
  // which would be undefined for an amount outside it. NaN equals nothing and so gives null too.
  const bool fits = amount == std::trunc(amount) && amount >= std::numeric_limits<T>::min() &&
                    amount <= std::numeric_limits<T>::max();
  return fits ? ValueBytes::Of(T(amount)) : ValueBytes();
}

}  // namespace

bool FieldValue::IsEqual(const FieldValue& other) const {
  return type == other.type && compare(*this, other) == 0;
}

bool FieldValue::IsLess(const FieldValue& other) const {
  return type == other.type && compare(*this, other) < 0;
}

bool FieldValue::IsWithin(const FieldValue* low, const FieldValue* high) const {
  // A bound of another type is neither less nor equal, so nothing lies within it. What counts is
  // the bound's `inclusive`, not that of this value: above an exclusive 5, 5 is outside and 6
  // inside.
  return (!low || low->IsLess(*this) || (low->inclusive && IsEqual(*low))) &&
         (!high || IsLess(*high) || (high->inclusive && IsEqual(*high)));
}

ValueBytes BytesForField(const RDFieldDefinition& field, const FLRunValue& constant) {
  // Indexed by the number of the field type, so the order must be that of the integer types in
  // FieldType, from 0 on.
  static constexpr ValueBytes (*kWholeValues[])(double) = {wholeValue<int8_t>,  wholeValue<uint8_t>,
                                                           wholeValue<int16_t>, wholeValue<uint16_t>,
                                                           wholeValue<int32_t>, wholeValue<uint32_t>};
  static constexpr std::pair<FieldType, FLRunKind> kAlike[] = {{FieldType::Boolean, FLRunKind::Boolean},
                                                               {FieldType::Date, FLRunKind::Date},
                                                               {FieldType::Time, FLRunKind::Time},
                                                               {FieldType::DateTime, FLRunKind::DateTime},
                                                               {FieldType::String, FLRunKind::String}};
  const FieldType type = field.GetValueType();
  if (IsNumericType(type) && constant.isNumeric())
    return IsIntegerType(type) ? kWholeValues[size_t(type)](constant.amount())
                               : ValueBytes::Of(constant.scaled());
  // Apart from numbers, type and kind must pair up exactly: a Date constant for a DateTime field
  // gives null, and so does a text for a number.
  if (std::ranges::find(kAlike, std::pair(type, constant.kind())) == std::end(kAlike)) return {};
  // The field's length counts the closing 0.
  if (type == FieldType::String && constant.length() >= field.GetLength()) return {};
  return ValueBytes::Copy(type, constant.data());
}

FieldValue MakeFieldValue(const RDFieldDefinition& field, ValueBytes bytes, bool inclusive) {
  return {field.GetValueType(), std::move(bytes), inclusive};
}

std::optional<FieldValue> MakeParameterReferenceValue(std::string_view text) {
  // Four characters are the shortest reference with a name, as "{?A}"; "{?}" is refused. The
  // braces stay in the value.
  if (text.size() < 4 || !(text.starts_with("{?") || text.starts_with("{&")) || !text.ends_with('}'))
    return {};
  return FieldValue{FieldType::String, ValueBytes::OfText(text), /*inclusive=*/false,
                    /*expression=*/true};
}

}  // namespace vr
