// A letter and its marks may be one character or several: "é" is also "e" and an accent. People see no
// difference, and CompareString makes none, but some databases compare bytes.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace vr {

// The text with all such letters in one character each, and in several. A form that equals the text is left
// out.
std::vector<std::string> otherFormsOf(std::string_view text);

}  // namespace vr
