// Where a data source gets its records from: a query, its own earlier saved records, or the saved data of an
// older report.
#pragma once
#include <cstdint>

#include "framework/base/error.h"

namespace vr {

class DSRecordStore;

class RecordFeed {
 public:
  virtual ~RecordFeed() = default;

  // Fills the record's bytes, but for its number. After the last record `got` is false.
  virtual ErrorCode Next(DSRecordStore&, bool& got) = 0;
  // Fills the memos of the record that Next has given. Only records that are selected need them.
  virtual ErrorCode ReadMemos(DSRecordStore&) = 0;
  virtual uint32_t GetExpectedCount() const { return 0; }  // 0 when it does not know
  // Whether the records are those of an earlier reading, with the formulas that were evaluated then.
  virtual bool HasFormulas() const { return false; }
};

}  // namespace vr
