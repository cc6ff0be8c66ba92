// Reads the ready-made styles of numbers, dates and times. They stand among the texts, as keys of two letters
// with a value behind each:
//
//   DE02 TT1 TS","      a number of two digits, one digit, a text
//
// An item that makes no sense changes nothing, and reading goes on one character after its key.
#pragma once
#include <algorithm>
#include <charconv>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vr {

template <class Style>
struct StyleKey {
  std::string_view name;
  std::string_view digits;  // What each digit from 0 on stands for; "-": it is none. Empty: a number of two.
  void (*setNumber)(Style&, int32_t) = nullptr;
  void (*setText)(Style&, std::string_view) = nullptr;
};

template <class Style, class Part>
Style styleOf(Part Style::*);

// Keys for a member of a part of the style: digitKey<&Style::date, &Date::order>("OR", "012").
template <auto Part, auto Member>
constexpr auto digitKey(std::string_view name, std::string_view digits) {
  using Style = decltype(styleOf(Part));
  return StyleKey<Style>{name, digits, [](Style& style, int32_t number) {
                           auto& member = (style.*Part).*Member;
                           member = std::remove_reference_t<decltype(member)>(number);
                         }};
}
template <auto Part, auto Member>
constexpr auto textKey(std::string_view name) {
  using Style = decltype(styleOf(Part));
  return StyleKey<Style>{name, {}, nullptr, [](Style& style, std::string_view text) {
                           (style.*Part).*Member = text;
                         }};
}

// Answers how many bytes behind the key were its value, or npos at the end of all that can be read.
template <class Style>
size_t readStyleValue(const StyleKey<Style>& key, std::string_view text, Style& style) {
  if (key.setText) {
    const size_t start = text.find('"');
    const size_t end = start == text.npos ? start : text.find('"', start + 1);
    if (end == text.npos) return text.npos;
    key.setText(style, text.substr(start + 1, end - start - 1));
    return end + 1;
  }
  const size_t length = key.digits.empty() ? 2 : 1;
  if (text.size() < length) return text.npos;
  int32_t number = 0;
  const char* const end = text.data() + length;
  if (std::from_chars(text.data(), end, number).ptr != end || number < 0) return length;
  if (key.digits.empty())
    key.setNumber(style, number);
  else if (size_t(number) < key.digits.size() && key.digits[size_t(number)] != '-')
    key.setNumber(style, key.digits[size_t(number)] - '0');
  return length;
}

template <class Style, size_t count>
void readStyle(std::string_view text, const StyleKey<Style> (&keys)[count], Style& style) {
  constexpr size_t kKeyLength = 2;
  while (true) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.size() <= kKeyLength) return;
    const auto key = std::ranges::find(keys, text.substr(0, kKeyLength), &StyleKey<Style>::name);
    text.remove_prefix(kKeyLength);
    const size_t length = key == std::end(keys) ? 1 : readStyleValue(*key, text, style);
    if (length == text.npos) return;
    text.remove_prefix(length);
  }
}

// The texts of all styles of a run: `count` is the id of a text with their number.
std::vector<std::string> styleTexts(uint32_t count, uint32_t first);

}  // namespace vr
