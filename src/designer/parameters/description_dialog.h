// Gives a description to one of a parameter's default values.
#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "values/field_type.h"

namespace vr {

class CWnd;

struct DescribedDefault {
  size_t value = 0;  // its number among the default values
  std::string description;
};

// The texts are those that ParameterValueText gives. The user can type another of them, which then gets the
// description. Nothing: the user has cancelled, or agreed to lose the description of a value that is none of
// them.
std::optional<DescribedDefault> defineDescription(CWnd* parent, FieldType,
                                                  const std::vector<std::string>& valueTexts,
                                                  DescribedDefault);

}  // namespace vr
