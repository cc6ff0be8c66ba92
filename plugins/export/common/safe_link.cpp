/*
 * Lets a link through only if it begins, after any leading blanks, with one of three schemes in
 * either letter case.
 */
#include "plugins/export/common/safe_link.h"

#include <algorithm>

#include "platform/base/ascii.h"
#include "platform/base/percent.h"

namespace vr {

std::string_view safeLink(std::string_view link) {
  constexpr std::string_view kSchemes[] = {"http:", "https:", "mailto:"};
  // For nothing but blanks the search gives npos; min turns it into the whole length, since
  // remove_prefix must not go past the end.
  link.remove_prefix(std::min(link.find_first_not_of(" \t\r\n"), link.size()));
  const bool isSafe = std::ranges::any_of(kSchemes, [&](std::string_view scheme) {
    return std::ranges::equal(link.substr(0, scheme.size()), scheme, {}, lowerLetter);
  });
  return isSafe ? link : std::string_view();
}

std::string encodedLink(std::string_view link) {
  constexpr std::string_view kSpecial = "\"\\{}";
  std::string address;
  for (const char c : safeLink(link)) {
    if (c > ' ' && c <= '~' && kSpecial.find(c) == kSpecial.npos)
      address += c;
    else
      address += percentEncoded({&c, 1});
  }
  return address;
}

}  // namespace vr
