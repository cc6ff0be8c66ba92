// The values that some summaries keep, where sums do not suffice.
#pragma once
#include <cmath>

#include "engine/totals/bytes_index.h"
#include "engine/totals/summary_info.h"

namespace vr {

// A value as it is kept: that of a numeric field as a double. Equal numbers have the same bytes, also 0 and
// -0, and so have all that are not a number.
class KeptValue {
 public:
  KeptValue(const DSSummaryInfo& info, const void* value) {
    if (info.IsNumeric()) {
      number_ = info.ToNumber(value);
      number_ = std::isnan(number_) ? NAN : number_ + 0.0;
      bytes = bytesOfValue(FieldType::Number, &number_);
    } else {
      bytes = bytesOfValue(info.GetValueType(), value);
    }
  }
  KeptValue(const KeptValue&) = delete;
  std::string_view bytes;

 private:
  double number_;
};

// A kept value as a result.
inline SummarySlot resultOf(const DSSummaryInfo& info, const void* kept) {
  return kept && info.IsNumeric() ? SummarySlot::OfNumber(valueAs<double>(kept)) : SummarySlot::OfBytes(kept);
}

struct DSCountedValue {
  const void* value;
  uint32_t count;
};

// Values, and how often each occurred. They are gathered by their bytes, and sorted only when somebody asks.
// Different bytes may then turn out to be one value, as "a" and "A" do: the first to arrive stands for it.
class DSCountedValueList {
 public:
  explicit DSCountedValueList(DSTotallerArena& arena) : arena_(arena) {}
  void Add(std::string_view kept, uint32_t count);
  void Merge(const DSCountedValueList&);
  void Clear();

  uint32_t CountDistinct(const DSSummaryInfo&);
  std::vector<DSCountedValue> GetAscending(const DSSummaryInfo&);

 private:
  struct Entry {
    ArenaValue value;
    uint32_t count;
    bool repeats;  // it is the same value as the one before it in the order
  };
  void sortNewEntries(const DSSummaryInfo&);

  DSTotallerArena& arena_;
  ArenaArray<Entry> entries_;
  BytesIndex index_;
  ArenaArray<uint32_t> order_;  // Orders the entries that were there when it was last asked.
  uint32_t repeats_ = 0;
};

// The summaries of summary_lists.cpp, for the table of kinds.
DSSummary* createDistinctCount(DSTotallerArena&, const DSSummaryInfo&);
DSSummary* createPercentile(DSTotallerArena&, const DSSummaryInfo&);
DSSummary* createNthLargestSmallest(DSTotallerArena&, const DSSummaryInfo&);
DSSummary* createNthMostFrequent(DSTotallerArena&, const DSSummaryInfo&);

}  // namespace vr
