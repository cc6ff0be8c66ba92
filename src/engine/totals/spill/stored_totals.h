// The subtotals of one report outside of its tree, and the form in which its saved data keep them.
#pragma once
#include "engine/totals/spill/record_array.h"
#include "engine/totals/spill/spill_bytes.h"

namespace vr {

inline constexpr uint32_t kNoOffset = ~0u;

// The structures below lie in saved data as they are.
struct SpilledSubtotal {
  static constexpr uint32_t kHasRanges = 1u << 30, kOthers = 1u << 31, kFlags = kHasRanges | kOthers;
  uint32_t position;  // the first reading position, or the index of the first range; with the flags
  uint32_t firstSortedIndex, recordCount;
  uint32_t summaries;  // where they begin, or the index of the last range
};
struct SpilledRange {  // of reading positions
  uint32_t start, firstSortedIndex, count;
  uint32_t summaries;  // those of the subtotal
};
struct SpilledHierarchy {
  uint16_t depth, childCount[2];  // the lower half comes first
};
struct SpilledName {
  uint32_t offset, length;  // The length includes a 0. Without one, the name is that of the first record.
};

// The subtotals of one level, in the order of the report.
struct StoredLevel {
  explicit StoredLevel(SpillFile& file) : summaries(file), nameTexts(file) {}

  SpillRecordArray<SpilledSubtotal> subtotals;
  SpillRecordArray<SpilledRange> ranges;         // in the order of their subtotals
  SpillRecordArray<SpilledHierarchy> hierarchy;  // one for each subtotal, or none
  SpillRecordArray<SpilledName> names;           // one for each group of the first level, or none
  SpillBytes summaries, nameTexts;               // the summaries in the order of their subtotals
};
using StoredLevels = std::vector<StoredLevel*>;  // from the report inwards

// Where the summaries of a subtotal begin; kNoOffset if it has none.
uint32_t summariesOf(const StoredLevel&, uint32_t subtotal);

struct SpilledGrid {         // lies in saved data as it is
  uint16_t level, crossTab;  // the cross-tab's place in the report's list
  uint32_t firstSortedIndex, offset, recordCount;
};

// The grids of cross-tabs: see stored_grid.h.
struct StoredGrids {
  explicit StoredGrids(SpillFile& file) : bytes(file) {}

  std::vector<SpillRecordArray<SpilledGrid>> levels;  // as StoredLevels; each in the order of the report
  SpillBytes bytes;
  uint16_t version = 0;  // of their bytes
};

// Writes at the file's position.
ErrorCode writeStoredTotals(QMFileBase&, const StoredLevels&, StoredGrids&, uint32_t& length);
// Reads into new levels, of which there must be as many as were written. Whatever it accepts can be searched:
// each level has all records of the report, and each group lies within one of the level around it.
ErrorCode readStoredTotals(QMFileBase&, uint64_t start, uint32_t length, const StoredLevels&, StoredGrids&);

}  // namespace vr
