// Levels: 0 is the report, 1 to n its groups from the outermost, n + 1 the details.
#pragma once
#include <cstdint>
#include <vector>

namespace vr {

// One database query, whose records are grouped down to the last level. `first` is always 0; files have a
// place for it.
struct LevelRange {
  uint16_t first = 0, last = 0;
  bool operator==(const LevelRange&) const = default;
};
using LevelRanges = std::vector<LevelRange>;  // by their last level; the last one ends at the details

}  // namespace vr
