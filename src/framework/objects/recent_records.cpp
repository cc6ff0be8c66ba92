/*
 * Keeps recent records in a ring, and finds one whose bytes begin the given text.
 */
#include "framework/objects/recent_records.h"

namespace vr {

const RecentRecords::Entry* RecentRecords::Find(const Reading& reading, std::string_view stored) {
  // Tries each entry once, beginning behind the last hit. The pointer it answers holds only until
  // the next Add.
  for (size_t left = entries_.size(); left--;) {
    if (expected_ >= entries_.size()) expected_ = 0;
    const Entry& entry = entries_[expected_++];
    if (entry.reading == reading && stored.starts_with(entry.bytes)) return &entry;
  }
  return nullptr;
}

void RecentRecords::Add(const Reading& reading, std::string_view records, std::shared_ptr<const void> made) {
  // Empty records would match whatever is stored.
  if (records.empty() || records.size() > kLongest) return;
  if (entries_.size() < kMost) entries_.emplace_back();
  entries_[next_] = {reading, std::string(records), std::move(made)};
  next_ = (next_ + 1) % kMost;
}

}  // namespace vr
