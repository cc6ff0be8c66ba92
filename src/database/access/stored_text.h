// The bytes of texts in a stored database definition, and in the key of a field.
#pragma once
#include <cstdint>

#include "platform/base/stored_text.h"

namespace vr {

// The same for the value of a parameter. Only a text changes, and only up to its first zero.
enum class SQLDataType : int16_t;
std::string toStoredValue(SQLDataType, std::string_view value);
std::string fromStoredValue(SQLDataType, std::string_view bytes);

}  // namespace vr
