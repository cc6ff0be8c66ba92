#pragma once
#include <cstddef>
#include <string_view>

namespace vr {

size_t LimitTextLength(std::string_view, size_t mostCharacters);  // the bytes to keep

}  // namespace vr
