// What has no room on a page: a text ends in "…", and "####" stands in place of a number.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/draw/scripts.h"

namespace vr {

inline constexpr char kEllipsis[] = "…";

bool HasLetters(std::string_view);  // anything but blanks and line breaks
// Answers the longest beginning that passes the test together with the "…" behind it.
std::string ShortenText(std::string_view, const FitTest&);
// As many "#" as find room whole. There may be none.
std::string HashesFor(int64_t room, int64_t widthOfOne);
// So many twips may lack to a number that has just the room of its text: its digits, signs and symbols are
// measured one by one.
inline constexpr int64_t kRoundingOfPieces = 4;

}  // namespace vr
