#pragma once
#include <string>

namespace vr {

// The cells of a sheet: "A1 1|B1 'text|C3 =SUM(A1:A2) 3|". Texts begin with an apostrophe.
std::string cellsOf(const std::string& file, const std::string& sheet = "sheet1");

}  // namespace vr
