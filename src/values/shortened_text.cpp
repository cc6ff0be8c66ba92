/*
 * Decides what stands in for content that does not fit, and whether a text has anything to show.
 * Each function works on its arguments alone; measuring is left to the caller's test.
 */
#include "values/shortened_text.h"

#include <algorithm>

#include "platform/base/text.h"
#include "platform/draw/line_breaks.h"

namespace vr {

bool HasLetters(std::string_view text) {
  for (size_t at = 0; at < text.size();) {
    const size_t lineBreak = lineBreakLength(text.substr(at));
    // For a line break, at moves by its length; otherwise nextCharacter has already moved it and
    // the length added is 0.
    if (!lineBreak && !isTextSpace(nextCharacter(text, at))) return true;
    at += lineBreak;
  }
  return false;
}

std::string ShortenText(std::string_view text, const FitTest& fits) {
  const auto withMark = [](std::string_view part) {
    // Blanks before the mark are dropped. With nothing but blanks, npos + 1 wraps to 0 and the
    // mark stands alone.
    return std::string(part.substr(0, part.find_last_not_of(' ') + 1)) + kEllipsis;
  };
  return withMark(
      text.substr(0, fittingBeginning(text, [&](std::string_view part) { return fits(withMark(part)); })));
}

std::string HashesFor(int64_t room, int64_t widthOfOne) {
  constexpr int64_t kMost = 4000;
  // A width of 0 counts as 1, which avoids dividing by zero, and negative room gives no signs.
  return std::string(size_t(std::clamp<int64_t>(room / std::max<int64_t>(widthOfOne, 1), 0, kMost)), '#');
}

}  // namespace vr
