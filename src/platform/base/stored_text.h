// Texts where code page 1252 is expected, and all others should survive too: a text that does not fit that
// code page is in UTF-8, behind a byte order mark.
#pragma once
#include <string>
#include <string_view>

namespace vr {

// The stored form has no terminator. Every text comes back as it was.
std::string toStoredText(std::string_view text);
std::string fromStoredText(std::string_view bytes);

}  // namespace vr
