// What a typed text must be: a value of its type, within limits, in the shape of a mask.
#pragma once
#include <limits>

#include "designer/parameters/values/edit_mask.h"
#include "report/fields/parameter_field.h"

namespace vr {

// Works without a window; the controls for typed values derive from it.
class ValueTextValidator {
 public:
  // A text whose lengths are both limited to 0 may have any. While the limits are on, it must not be empty.
  ParameterLimits limits{.maximum = std::numeric_limits<double>::max()};

  virtual ~ValueTextValidator() = default;
  void SetValueType(FieldType type) { type_ = type; }  // Booleans and binary types are not checked.
  virtual void SetEditMask(std::string_view);  // counts only for strings; "Password" and "*" hide them
  const std::string& GetEditMask() const { return mask_.text(); }  // empty for a password
  bool IsPassword() const { return isPassword_; }

  std::optional<ValueFault> ValidateText(std::string_view) const;  // nothing: the text is valid

 protected:
  const EditMask& mask() const { return mask_; }

 private:
  std::optional<ValueFault> checkString(std::string_view) const;

  FieldType type_ = FieldType::String;
  EditMask mask_;
  bool isPassword_ = false;
};

// The length that a string's limit means, whatever a file has there.
int64_t LengthLimit(double);
// Limits for dates and times that are not set become the first and the last that can be picked.
ParameterLimits WithAllDateLimits(ParameterLimits);

}  // namespace vr
