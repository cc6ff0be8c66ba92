// The bytes of a text in a stored database definition, and in the key of a field: code page 1252, or for a
// text that does not fit that code page a byte order mark and UTF-8.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace vr {

// The stored form has no terminator. Every text comes back as it was.
std::string toStoredText(std::string_view text);
std::string fromStoredText(std::string_view bytes);

// The same for the value of a parameter. Only a text changes, and only up to its first zero.
enum class SQLDataType : int16_t;
std::string toStoredValue(SQLDataType, std::string_view value);
std::string fromStoredValue(SQLDataType, std::string_view bytes);

}  // namespace vr
