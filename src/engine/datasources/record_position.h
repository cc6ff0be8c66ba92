// Where a record reader stands: enough to open another one at the same place.
#pragma once
#include <array>
#include <cstdint>

namespace vr {

struct RecordMarks {
  uint32_t number = ~0u;  // all bits set: there is no record
  uint16_t startsGroup = 0, startLevel = 0, endsGroup = 0, endLevel = 0;
  bool operator==(const RecordMarks&) const = default;
};

// Also: PFPageLayoutState.
struct RecordPosition {
  std::array<RecordMarks, 3> records;  // previous, current, next
  uint32_t recordCounter = 0, groupCounter = 0;
  bool operator==(const RecordPosition&) const = default;
};

}  // namespace vr
