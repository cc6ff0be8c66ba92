// One value of a selection condition: what a field is compared with, or a bound of its range.
#pragma once
#include <optional>

#include "values/value_bytes.h"

namespace vr {

class FLRunValue;
class RDFieldDefinition;

struct FieldValue {
  FieldType type = FieldType::String;
  ValueBytes bytes;
  bool inclusive = true;    // the value itself belongs to the range that it bounds
  bool expression = false;  // formula text that is written without quotes: a parameter, a period

  // Only values of one type compare. Texts compare with their letter case.
  bool IsEqual(const FieldValue& other) const;
  bool IsLess(const FieldValue& other) const;
  bool IsWithin(const FieldValue* low, const FieldValue* high) const;  // a missing bound sets no limit
};

ValueBytes BytesForField(const RDFieldDefinition&, const FLRunValue&);  // Null when the field cannot hold it.
FieldValue MakeFieldValue(const RDFieldDefinition&, ValueBytes, bool inclusive);
std::optional<FieldValue> MakeParameterReferenceValue(std::string_view text);  // "{?Name}" or "{&Name}"

}  // namespace vr
