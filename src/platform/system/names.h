// Names of keys, files and libraries ignore the case of ASCII letters, whatever the language.
#pragma once
#include <algorithm>
#include <string>
#include <string_view>

#include "platform/base/ascii.h"

namespace vr {

constexpr bool equalNames(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return lowerLetter(x) == lowerLetter(y); });
}
inline std::string lowerName(std::string_view name) {
  std::string lower(name);
  for (char& c : lower) c = lowerLetter(c);
  return lower;
}

}  // namespace vr
