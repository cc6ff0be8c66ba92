// One character of an SString or an SWideString: a code point. 0 is the end of a text.
#pragma once
#include <string>
#include <type_traits>

#include "platform/base/text.h"

namespace vr {

// Unit is the native character of the string: char for UTF-8, char16_t for UTF-16.
template <class Unit>
class SBasicChar {
 public:
  static constexpr bool kIsWide = std::is_same_v<Unit, char16_t>;

  constexpr SBasicChar(char32_t value = 0) : value_(value) {}
  constexpr char32_t value() const { return value_; }
  constexpr bool operator==(const SBasicChar&) const = default;

  // The native characters that stand for it; none for the end of a text.
  std::basic_string<Unit> nativeChars() const {
    std::string utf8;
    if (value_) appendCharacter(utf8, value_);
    if constexpr (kIsWide)
      return toUtf16(utf8);
    else
      return utf8;
  }
  // Whether the character takes several native ones.
  bool isDBChar() const { return nativeChars().size() > 1; }

  constexpr bool isDigit() const { return value_ >= '0' && value_ <= '9'; }
  // Only wide texts know blanks and white space beyond ASCII.
  constexpr bool isBlank() const {
    return value_ == ' ' || value_ == '\t' || (kIsWide && value_ == kIdeographicSpace);
  }
  constexpr bool isSpace() const {
    return isBlank() || (value_ >= '\n' && value_ <= '\r') ||
           (kIsWide && kWideSpaces.find(value_) != kWideSpaces.npos);
  }

 private:
  static constexpr char32_t kIdeographicSpace = 0x3000;
  // White space beyond ASCII, without the blanks at which no line may break.
  static constexpr std::u32string_view kWideSpaces =
      U"\x85\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2008\u2009\u200A\u2028\u2029\u205F";
  char32_t value_;
};

using SStringChar = SBasicChar<char>;
using SWideStringChar = SBasicChar<char16_t>;

}  // namespace vr
