// The rows of a table in the order of some of its fields. It is made in memory, from the rows themselves.
//
// A key is held as bytes that compare as the values do. Each part is a 0 for null, or a 1 and then the value:
// a number in 8 bytes, or a text and a 0. So the keys that begin with the same parts lie side by side, and
// texts are in the order of their code points.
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

  struct Matches {
    uint32_t first = 0, end = 0;
  };
  // The positions of the rows whose first fields have the values of a look-up's key (driver_api.h). With
  // `partial`, a text in the last part need only be the beginning of the row's. A null part matches nothing.
  // The key has no more parts than there are fields.
  Matches find(const char* key, const DriverFlag* partNulls, size_t partCount, bool partial);

 private:
  std::string_view keyOf(size_t entry) const {
    return {keys_.data() + keyStarts_[entry], keyStarts_[entry + 1] - keyStarts_[entry]};
  }
  void sort();

  std::vector<FieldReader> fields_;
  std::vector<uint32_t> rows_;
  std::vector<uint64_t> heads_;  // The first bytes of each key, by which most of a search is done.
  std::string keys_;             // One after the other.
  std::vector<size_t> keyStarts_{0};
  std::string sought_;
};

}  // namespace vr::xbase
