// Where a data source gets its records from: a query, or its own earlier saved records.
#pragma once
#include <cstdint>

#include "framework/base/error.h"

namespace vr {

class DSRecordStore;

class RecordFeed {
 public:
  virtual ~RecordFeed() = default;

  // Fills the record's bytes, but not its number. The caller has given them their length. After the last
  // record `got` is false.
  virtual ErrorCode Next(DSRecordStore&, bool& got) = 0;
  // Whether it has been selected already. One that was left out then only sets the variables of its formulas.
  virtual bool IsIncluded() const { return true; }
  // Fills the memos of the record that Next has given.
  virtual ErrorCode ReadMemos(DSRecordStore&) = 0;
  // Nobody wants more records now, but perhaps later.
  virtual ErrorCode KeepForLater() { return 0; }
  // How many records it has passed, with those that it did not give.
  virtual uint32_t GetPosition() const = 0;
};

}  // namespace vr
