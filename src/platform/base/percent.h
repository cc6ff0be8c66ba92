// Percent signs and two digits for all bytes but letters, digits, "-" and ".": in links and in the names of
// formats.
#pragma once
#include <string>
#include <string_view>

namespace vr {

std::string percentEncoded(std::string_view);
std::string percentDecoded(std::string_view);  // a percent sign without two digits stays

}  // namespace vr
