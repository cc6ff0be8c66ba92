// The rows of a table in the order of some of its fields. It is made in memory, from the rows themselves.
//
// A key is held as bytes that compare as the values do. A number takes 8 bytes, which are zeros for null. A
// text is a 1, its bytes and a 0, or only a 0 for null. So the keys that begin with the same parts lie side
// by side, no whole key is the beginning of another, and texts are in the order of their code points.
#pragma once
#include "plugins/database/common/xbase/row_filter.h"

namespace vr::xbase {

class KeyOrder {
 public:
  // Orders the live rows within the ranges. Those with equal keys keep the order of the file. None of the
  // fields is a memo.
  KeyOrder(Table&, std::vector<FieldReader> fields, const RowFilter&);

  uint32_t size() const { return uint32_t(rows_.size()); }
  uint32_t rowAt(uint32_t position) const { return rows_[position]; }
  // From the last key to the first. Rows with equal keys keep the order of the file here too.
  std::vector<uint32_t> rowsDescending() const;

  struct Matches {
    uint32_t first = 0, end = 0;
  };
  // The positions of the rows whose first fields have the values of a look-up's key (driver_api.h). With
  // `partial`, a text in the last part need only be the beginning of the row's. A null part matches nothing.
  // The key has at least one part, and no more than there are fields.
  Matches find(const char* key, const DriverFlag* partNulls, size_t partCount, bool partial);

 private:
  std::string_view keyOf(size_t entry) const {
    return {keys_.data() + keyStarts_[entry], keyStarts_[entry + 1] - keyStarts_[entry]};
  }
  void sort();
  void fillSerials();
  Matches findSerial(double value) const;
  void fillBuckets();
  Matches findWhole(std::string_view key);
  Matches findBeginning(std::string_view) const;

  std::vector<FieldReader> fields_;
  std::vector<uint32_t> rows_;
  std::string keys_;  // One after the other.
  std::vector<size_t> keyStarts_{0};
  std::string sought_;

  // Most links go to one field of whole numbers that lie close together. Such keys are found by counting.
  double leastSerial_ = 0, serialStep_ = 1;
  std::vector<uint32_t> serialStarts_;  // A position for each number, and the end. Empty for other keys.

  // A hash table of the different keys, made for the first look-up of a whole key.
  struct Bucket {
    uint64_t head = 0;  // The first bytes of the key, which for most keys are all of them.
    Matches matches;    // An empty bucket has none.
  };
  std::vector<Bucket> buckets_;
};

}  // namespace vr::xbase
