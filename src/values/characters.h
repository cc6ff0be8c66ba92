#pragma once
#include <cstddef>
#include <string_view>

namespace vr {

// Answers how many bytes of a text to keep, if it may have no more than so many characters.
size_t LimitTextLength(std::string_view, size_t mostCharacters);

}  // namespace vr
