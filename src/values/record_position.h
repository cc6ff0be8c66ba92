// Where a record reader stands: enough to open another one at the same place.
#pragma once
#include <algorithm>
#include <array>
#include <cstdint>

namespace vr {

// One group of the tree: for each level, the outermost first, its number within its parent. Also called
// FieldIdList.
struct GroupPath {
  static constexpr uint16_t kMostLevels = 25;
  uint16_t count = 0;
  std::array<uint32_t, kMostLevels> entry{};

  GroupPath first(uint16_t levels) const { return {std::min(levels, count), entry}; }
  // Makes the path end at that level, counted from 1, as far as there is room.
  void enter(uint16_t level, uint32_t number) {
    count = std::min(level, kMostLevels);
    if (level <= kMostLevels) entry[level - 1] = number;
  }
  bool operator==(const GroupPath& other) const {
    return count == other.count && std::equal(entry.begin(), entry.begin() + count, other.entry.begin());
  }
};

enum class RecordSlot { Previous, Current, Next };

struct RecordMarks {
  static constexpr uint32_t kNoRecord = ~0u;
  uint32_t number = kNoRecord;
  uint16_t startsGroup = 0, startLevel = 0, endsGroup = 0, endLevel = 0;
  bool operator==(const RecordMarks&) const = default;
};

// Also called PFPageLayoutState.
struct RecordPosition {
  std::array<RecordMarks, 3> records;  // previous, current, next
  uint32_t recordCounter = 0, groupCounter = 0;

  RecordMarks& operator[](RecordSlot slot) { return records[size_t(slot)]; }
  const RecordMarks& operator[](RecordSlot slot) const { return records[size_t(slot)]; }
  bool operator==(const RecordPosition&) const = default;
};

}  // namespace vr
