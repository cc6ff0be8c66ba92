// Which letters a line end may not part: East Asian lines do not begin with "。", "」" or a small kana, nor
// end with "「". TextSegments has them in one segment, which is a word if a letter of a word is among them.
#pragma once
#include <cstddef>
#include <string_view>

namespace vr {

// Answers true for two such neighbours, of which one is wide.
bool staysTogether(char32_t before, char32_t next);
// The same for two pieces that meet, as where the font changes; within a word it is true too. What has no
// text, as an object among letters, counts as a word.
bool staysTogether(std::string_view before, std::string_view next);

// A word that no line has room for is cut behind a hyphen or slash, if one is among the bytes that fit.
// Answers how many bytes stay.
size_t cutBehindHyphen(std::string_view word, size_t fitting);

}  // namespace vr
