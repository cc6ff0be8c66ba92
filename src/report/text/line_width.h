#pragma once
#include <cstdint>
#include <string_view>

namespace vr {

class LogicalFont;

// The width of a text in one line. It may be more than the font's for the whole text, as each word is rounded
// by itself, and a box that lacks this twip loses the last letter.
int32_t widthOfLine(std::string_view text, const LogicalFont&);

}  // namespace vr
