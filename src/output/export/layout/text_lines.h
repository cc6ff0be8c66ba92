// Cuts a section into lines of equal height, for libraries that write rows and know no places.
#pragma once
#include <cstdint>
#include <vector>

namespace vr {

struct LineItem {
  int32_t top, height;
  int64_t bottom() const { return int64_t(top) + height; }
  bool overlaps(const LineItem& other) const { return top < other.bottom() && other.top < bottom(); }
};

// Answers the items of each of so many lines, by their indices. Each line is `pitch` high. Items that overlap
// share a line. Places count from the top of the section, in twips.
std::vector<std::vector<size_t>> CutIntoLines(const std::vector<LineItem>&, int32_t pitch, uint32_t lines);

}  // namespace vr
