// Text in memory is UTF-8; a character is a code point. Old byte text is converted where it is read and
// written.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace vr {

// Reads the character at position and moves past it; damaged bytes give U+FFFD, one at a time.
char32_t nextCharacter(std::string_view text, size_t& position);
void appendCharacter(std::string& to, char32_t c);
size_t characterCount(std::string_view);
size_t characterStart(std::string_view, size_t position);  // the start of the character that position lies in
bool isValidText(std::string_view);
std::string repairText(std::string_view);  // damaged bytes become U+FFFD

// Takes off what the text begins with. Answers false if it begins otherwise, or the beginning is empty.
inline bool dropBeginning(std::string_view& text, std::string_view beginning) {
  if (beginning.empty() || !text.starts_with(beginning)) return false;
  text.remove_prefix(beginning.size());
  return true;
}

std::u16string toUtf16(std::string_view);
std::string fromUtf16(std::u16string_view);

// Code pages as they stand in stored files; 0 and unknown ones count as 1252. Characters that a code page
// lacks become "?".
std::string fromCodePage(std::string_view bytes, uint32_t codePage = 1252);
std::string toCodePage(std::string_view text, uint32_t codePage = 1252);

inline constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
bool isUtf16File(std::string_view bytes);  // by its mark
// The file is in UTF-16 with its mark, in UTF-8 with or without one, or in code page 1252.
std::string textOfFile(std::string_view bytes);

}  // namespace vr
