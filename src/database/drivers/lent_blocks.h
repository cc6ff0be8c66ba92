// The blocks that the engine lends a driver for one call, in the layouts that the driver knows.
#pragma once
#include <deque>

#include "database/drivers/description_api.h"

namespace vr {

// Each block lives as long as this object does, which a deque allows, since it never moves what it holds. A
// description that is null gives a null block.
class LentBlocks {
 public:
  explicit LentBlocks(FieldLayout fieldLayout, IndexLayout indexLayout = IndexLayout::Current)
      : fieldLayout_(fieldLayout), indexLayout_(indexLayout) {}

  DataFileInfo* lend(const TableDescription* table) {
    return table ? &tables_.emplace_back(*table, fieldLayout_) : nullptr;
  }
  const IndexInfo* lend(const TableIndexes* indexes) {
    return indexes ? &indexes_.emplace_back(*indexes, indexLayout_) : nullptr;
  }
  const RangeRecord* lend(const RangeDescription& range) { return &ranges_.emplace_back(range); }
  const OldRangeRecord* lendOld(const RangeDescription& range) {
    return &oldRanges_.emplace_back(oldRangeOf(*lend(range)));
  }

 private:
  const FieldLayout fieldLayout_;
  const IndexLayout indexLayout_;
  std::deque<TableBlock> tables_;
  std::deque<IndexBlock> indexes_;
  std::deque<RangeBlock> ranges_;
  std::deque<OldRangeRecord> oldRanges_;
};

}  // namespace vr
