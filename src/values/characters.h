// Where a text may be broken into lines. Nothing else in this folder looks at characters for that.
#pragma once
#include <cstddef>
#include <string_view>

namespace vr {

bool IsTextSpace(char32_t);     // blank, tab, no-break space, ideographic space
bool BreaksAnywhere(char32_t);  // East Asian wide characters
// The bytes of the line break that begins there; 0 if none does.
size_t LineBreakLength(std::string_view, size_t at);

size_t LimitTextLength(std::string_view, size_t mostCharacters);  // the bytes to keep

}  // namespace vr
