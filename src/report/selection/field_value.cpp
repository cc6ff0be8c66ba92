#include "report/selection/field_value.h"

#include "framework/base/text.h"
#include "report/fields/field_definition.h"
#include "values/value_order.h"

namespace vr {
namespace {

int compare(const FieldValue& a, const FieldValue& b) {
  return ValueOrder::Exact(a.type, QMStrCmp)(a.bytes.data(), b.bytes.data());
}

}  // namespace

bool FieldValue::IsEqual(const FieldValue& other) const {
  return type == other.type && compare(*this, other) == 0;
}

bool FieldValue::IsLess(const FieldValue& other) const {
  return type == other.type && compare(*this, other) < 0;
}

bool FieldValue::IsWithin(const FieldValue* low, const FieldValue* high) const {
  return (!low || low->IsLess(*this) || (low->inclusive && IsEqual(*low))) &&
         (!high || IsLess(*high) || (high->inclusive && IsEqual(*high)));
}

FieldValue MakeFieldValue(const RDFieldDefinition& field, ValueBytes bytes, bool inclusive) {
  return {field.GetValueType(), std::move(bytes), inclusive};
}

std::optional<FieldValue> MakeParameterReferenceValue(std::string_view text) {
  if (text.size() < 4 || !(text.starts_with("{?") || text.starts_with("{&")) || !text.ends_with('}'))
    return {};
  return FieldValue{FieldType::String, ValueBytes::OfText(text), false, true};
}

}  // namespace vr
