/*
 * Walks saved records page by page in the order of their first reading and hands each out with its
 * filter verdict. ReadMemos works on the record that Next gave last, as it goes by that record's
 * sequence number.
 */
#include "engine/datasources/saved_feed.h"

#include "report/saved/record_store.h"

namespace vr {

ErrorCode ReadingOrder::Next(std::optional<Place>& place) {
  place.reset();
  // A loop, because pages without records are passed over.
  while (next_ == count_) {
    if (pages_ == set_.GetPageCount()) return 0;
    if (auto e = set_.GetReadingOrder(pages_, slots_)) return e;
    firstNumber_ += count_;
    count_ = set_.GetPageRecordCount(pages_++);
    next_ = 0;
  }
  // Without a list, the page's records still lie as they were read.
  const uint16_t slot = slots_.empty() ? uint16_t(next_) : slots_[next_];
  // With pages of 100 and 50 records, slot 7 of the second gets page 1 and number 107.
  place = {{uint16_t(pages_ - 1), slot}, firstNumber_ + slot};
  ++next_;
  return 0;
}

ErrorCode SavedFeed::Next(DSRecordStore& record, bool& got) {
  std::optional<ReadingOrder::Place> place;
  if (auto e = order_.Next(place)) return e;
  got = place.has_value();
  if (!got) return 0;
  isIncluded_ = !filter_ || filter_->IsIncluded(place->at);
  const int parts = SRSavedRecords::Record | (withFormulas_ ? SRSavedRecords::Formulas : 0);
  if (auto e = set_->ReadRecordAt(place->at, record, parts)) return e;
  ++position_;
  sequence_ = record.GetSequenceNumber();
  return 0;
}

ErrorCode SavedFeed::ReadMemos(DSRecordStore& record) {
  return set_->ReadMemoValues(record, sequence_);
}

}  // namespace vr
