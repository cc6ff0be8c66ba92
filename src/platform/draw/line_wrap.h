// Where a line ends and the next one begins, for all who break texts segment by segment. `text` leads through
// the places of a paragraph:
//
//   goesOn(place)           whether more text stands there, before the next break
//   kindAt(place)           the kind of the segment there
//   behind(place)           where the text goes on behind that segment
//   lastSegment(from, to)   where the last segment between the two begins; none if no text lies between them
//   holdsTogether(a, b)     whether the segments there, which follow each other, go onto the same line
#pragma once
#include <optional>

#include "platform/draw/line_breaks.h"

namespace vr {

inline constexpr int32_t kDefaultTabWidth = 360;  // twips
// The place to which a tab leads behind the last stop that is set.
constexpr int64_t nextDefaultTab(int64_t twips) {
  return twips - twips % kDefaultTabWidth + kDefaultTabWidth;
}

// Answers where the word begins that goes on at the place. It is the place itself if the word began with the
// line.
template <class Text, class Place>
Place startOfWord(const Text& text, Place lineStart, Place at) {
  Place word = at;
  while (const std::optional<Place> before = text.lastSegment(lineStart, word)) {
    if (!text.holdsTogether(*before, word)) return word;
    word = *before;
  }
  return at;
}

// Where the next line begins if this one has room up to `at`. Spaces stay behind, and a tab goes with its
// text. So does the beginning of a word, if it may go on there in another font.
template <class Text, class Place>
Place startOfNextLine(const Text& text, Place lineStart, Place at, bool wordGoesOn) {
  if (!text.goesOn(at)) return at;
  if (wordGoesOn) at = startOfWord(text, lineStart, at);
  const std::optional<Place> last = text.lastSegment(lineStart, at);
  if (!last) return at;
  if (text.kindAt(*last) == SegmentKind::Tab) return text.lastSegment(lineStart, *last) ? *last : at;
  while (text.goesOn(at) && text.kindAt(at) == SegmentKind::Space) at = text.behind(at);
  return at;
}

template <class Text, class Place>
Place withoutTrailingSpace(const Text& text, Place lineStart, Place end) {
  while (const std::optional<Place> last = text.lastSegment(lineStart, end)) {
    const SegmentKind kind = text.kindAt(*last);
    if (kind != SegmentKind::Space && kind != SegmentKind::Tab) break;
    end = *last;
  }
  return end;
}

}  // namespace vr
