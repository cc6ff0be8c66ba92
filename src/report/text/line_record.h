// The lines of a paragraph. They are never stored, and tell nothing to the elements, which other records'
// lines share.
#pragma once
#include <compare>
#include <cstdint>
#include <vector>

namespace vr {

// The offset lies at the boundary or, where a word was cut, inside the segment that follows it.
struct TextPlace {
  uint32_t element = 0, boundary = 0, offset = 0;
  auto operator<=>(const TextPlace&) const = default;
};

// Stands between two lines: record k has the start of line k and the measures of line k - 1.
struct RDLineRecord {
  TextPlace start;                // behind the line break, if there is one
  uint32_t splitLength = 0;       // If the line begins or ends inside a segment: the bytes of the cut part.
  uint32_t firstTab = 0;          // in LineList::tabs
  bool startsAfterBreak = false;  // A line that starts after a break has the first-line indent.
  bool suppressed = false;        // it takes no height

  int32_t bottom = 0;       // from the top of the paragraph, without line spacing
  uint32_t shownLines = 0;  // The lines so far that are not suppressed.
  int32_t rightEdge = 0;    // from the left edge of the object, without white space at the end
  int32_t ascent = 0;
  int32_t spaceExtra = 0;  // for each gap behind its last tab, when it is justified
};

// What lines are made for.
struct LineRoom {
  int32_t width = 0, height = 0;
  bool fillAll = true;  // Makes all lines, whatever the height.
  bool operator==(const LineRoom&) const = default;
};

struct LineList {
  std::vector<RDLineRecord> records;  // one more than there are lines
  std::vector<int32_t> tabs;          // where the text goes on behind each tab, but for those that end a line
  int32_t width = 0;
  bool finished = false;  // they reach the end of the paragraph
  bool clipped = false;   // one line that holds what fits of a longer text
};

}  // namespace vr
