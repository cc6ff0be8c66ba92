// Numbers as texts, and appending to a string as to a stream. Nothing here follows a locale.
#pragma once
#include <concepts>

#include "mxlib/text/string.h"

namespace vr {

struct SStringConv {
  static SString ToString(std::integral auto number) { return std::to_string(number); }
  static SString ToString(double);       // with six digits at most, as "%g" writes it
  static SString ToString(const void*);  // in hexadecimal digits behind "0x"
};

inline SString& operator<<(SString& string, const SString& text) {
  return string += text;
}
inline SString& operator<<(SString& string, const char* text) {
  return string += text;
}
inline SString& operator<<(SString& string, SStringChar c) {
  return string += c;
}
inline SString& operator<<(SString& string, char nativeChar) {
  return string += std::string(nativeChar ? 1 : 0, nativeChar);
}
inline SString& operator<<(SString& string, const void* pointer) {
  return string += SStringConv::ToString(pointer);
}
template <class Number>
requires std::is_arithmetic_v<Number> SString& operator<<(SString& string, Number number) {
  return string += SStringConv::ToString(number);
}

}  // namespace vr
