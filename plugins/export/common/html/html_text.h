// Values, names and links are outside input: all of them go into a document through these.
#pragma once
#include <string>
#include <string_view>

namespace vr {

// For texts and for attributes between double quotes. Characters that HTML forbids are left out.
std::string htmlText(std::string_view);
// A file's name as a relative link to it.
std::string linkToFile(std::string_view name);

}  // namespace vr
