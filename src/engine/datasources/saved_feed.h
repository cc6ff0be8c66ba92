// The records of an earlier reading, in the order in which they were read then.
#pragma once
#include "engine/datasources/record_feed.h"
#include "report/saved/record_filter.h"
#include "report/saved/saved_records.h"

namespace vr {

// Visits the places of saved records as they were read: a page's records may have been sorted since.
class ReadingOrder {
 public:
  explicit ReadingOrder(SRSavedRecords& set) : set_(set) {}
  struct Place {
    PageSlot at;
    uint32_t number = 0;  // The record's number in the order of the sorted pages.
  };
  // After the last record there is no place.
  ErrorCode Next(std::optional<Place>&);

 private:
  SRSavedRecords& set_;
  SlotOrder slots_;
  uint32_t next_ = 0, count_ = 0;  // on the current page
  uint32_t firstNumber_ = 0;
  uint16_t pages_ = 0;  // that were begun
};

class SavedFeed final : public RecordFeed {
 public:
  // The filter tells which are included; null: all. It must outlive the feed.
  SavedFeed(Ref<SRSavedRecords> set, const DSRecordFilter* filter, bool withFormulas)
      : set_(std::move(set)), order_(*set_), filter_(filter), withFormulas_(withFormulas) {}

  ErrorCode Next(DSRecordStore&, bool& got) override;
  bool IsIncluded() const override { return isIncluded_; }
  ErrorCode ReadMemos(DSRecordStore&) override;
  uint32_t GetPosition() const override { return position_; }

 private:
  Ref<SRSavedRecords> set_;
  ReadingOrder order_;
  const DSRecordFilter* const filter_;
  const bool withFormulas_;
  bool isIncluded_ = true;
  uint32_t position_ = 0;  // the count of records that were passed
  uint32_t sequence_ = 0;  // The last record's sequence number, by which its memos are found.
};

}  // namespace vr
