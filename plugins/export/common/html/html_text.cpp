/*
 * Escapes text for HTML character by character, and makes relative links out of file names.
 */
#include "plugins/export/common/html/html_text.h"

#include <algorithm>

#include "platform/base/percent.h"
#include "platform/base/text.h"

namespace vr {
namespace {

bool isAllowed(char32_t c) {
  if (c == '\t' || c == '\n') return true;
  const bool isControl = c < 0x20 || (c >= 0x7F && c <= 0x9F);
  // The mask finds the last two code points of every plane, such as 0x1FFFE and 0x1FFFF.
  const bool isNoCharacter = (c >= 0xFDD0 && c <= 0xFDEF) || (c & 0xFFFE) == 0xFFFE;
  return !isControl && !isNoCharacter;
}

}  // namespace

std::string htmlText(std::string_view text) {
  std::string safe;
  safe.reserve(text.size() + text.size() / 8);
  for (size_t at = 0; at < text.size();) {
    const char32_t c = nextCharacter(text, at);
    if (c == '&')
      safe += "&amp;";
    else if (c == '<')
      safe += "&lt;";
    else if (c == '>')
      safe += "&gt;";
    else if (c == '"')
      safe += "&quot;";
    else if (isAllowed(c))
      appendCharacter(safe, c);
  }
  return safe;
}

std::string linkToFile(std::string_view name) {
  // After "./" a name like "a:b" cannot be read as a link with the scheme "a".
  return "./" + percentEncoded(name);
}

}  // namespace vr
