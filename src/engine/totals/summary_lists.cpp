// The summaries that keep lists of values.
#include "engine/totals/summary_values.h"

namespace vr {
namespace {

// Only the summary that made a list changes it.
class DSSharedListSummary : public DSSummary {
 public:
  explicit DSSharedListSummary(DSTotallerArena& arena) : own_(arena) {}

  void AddValue(const DSSummaryInfo& info, const void* value, const void*, DSTotallerArena&) override {
    // A summary that shares a list adds nothing itself: a value fed to both it and the owner would
    // otherwise count twice.
    if (ownsList()) own_.Add(KeptValue(info, value).bytes, 1);
  }
  void Merge(const DSSummary& other, const DSSummaryInfo&, DSTotallerArena&) override {
    if (ownsList()) own_.Merge(listOf(other));
  }
  void Reset(DSTotallerArena&) override { own_.Clear(); }
  // Takes the list that the other one uses, which may itself be shared, so that a chain of shares
  // leads straight to the owner. Reset does not undo this.
  void ShareListOf(const DSSummary& other) override { list_ = &listOf(other); }

 protected:
  // Not const, since asking for a result sorts the list. The order is kept for later calls, so
  // summaries that share a list must compare values alike.
  DSCountedValueList& list() const { return *list_; }

 private:
  static DSCountedValueList& listOf(const DSSummary& summary) {
    return static_cast<const DSSharedListSummary&>(summary).list();
  }
  bool ownsList() const { return list_ == &own_; }

  DSCountedValueList own_;
  DSCountedValueList* list_ = &own_;
};

class DSDistinctCountSummary final : public DSSharedListSummary {
 public:
  using DSSharedListSummary::DSSharedListSummary;
  SummarySlot GetResult(const DSSummaryInfo& info) const override {
    return SummarySlot::OfCount(list().CountDistinct(info));
  }
};

// Takes among n values the one of rank (n + 1) * P / 100; between two ranks, the middle of their values.
class DSPercentileSummary final : public DSSharedListSummary {
 public:
  using DSSharedListSummary::DSSharedListSummary;
  SummarySlot GetResult(const DSSummaryInfo& info) const override {
    const std::vector<DSCountedValue> values = list().GetAscending(info);
    if (values.empty()) return {};
    uint64_t total = 0;
    for (const DSCountedValue& value : values) total += value.count;
    const uint64_t percent = info.GetOperation() == vrSTDMedian ? 50 : info.GetParameter();
    // Ranks are reckoned times 100, so that no fraction is lost, and the clamp holds them between
    // 1 and the total. For the median of 4 values, 5 * 50 = 250 gives rank 2 and a remainder.
    const uint64_t rankTimes100 = std::clamp<uint64_t>((total + 1) * percent, 100, total * 100);
    const uint64_t rank = rankTimes100 / 100;

    auto at = values.begin();
    uint64_t reached = at->count;
    while (reached < rank) reached += (++at)->count;
    // The kept bytes are read as a double, which holds only for a numeric field.
    const auto value = valueAs<double>(at->value);
    // If the entry reaches past the rank, the next rank has the same value and no middle is
    // needed: the median of 10, 20, 20, 40 is 20, that of 10, 20, 30, 40 is 25. At the upper clamp
    // the remainder is 0, so the last entry never looks beyond itself.
    const bool between = rankTimes100 % 100 && reached == rank;  // Then there is a next value.
    return SummarySlot::OfNumber(between ? (value + valueAs<double>(at[1].value)) * 0.5 : value);
  }
};

// Among values that are equally frequent, the smaller comes first.
class DSNthMostFrequentSummary final : public DSSharedListSummary {
 public:
  using DSSharedListSummary::DSSharedListSummary;
  SummarySlot GetResult(const DSSummaryInfo& info) const override {
    const std::vector<DSCountedValue> values = list().GetAscending(info);
    const size_t n = info.GetOperation() == vrSTDMode ? 1 : info.GetParameter();
    // The nth is counted in distinct values, so a long list may still have too few; the result is
    // then missing, as it is for n = 0.
    if (!n || values.size() < n) return {};
    // Only the nth place has to be right, so the rest stays unsorted. With a twice, b three times
    // and c twice, the 1st is b and the 2nd a.
    std::vector<const DSCountedValue*> ranked;
    for (const DSCountedValue& value : values) ranked.push_back(&value);
    // The pointers lead into an ascending list, so the lower one has the smaller value.
    std::nth_element(ranked.begin(), ranked.begin() + ptrdiff_t(n - 1), ranked.end(),
                     [](auto* a, auto* b) { return a->count != b->count ? a->count > b->count : a < b; });
    return resultOf(info, ranked[n - 1]->value);
  }
};

// Keeps only the values that can still be the nth, the most extreme first.
class DSNthLargestSmallestSummary final : public DSSummary {
 public:
  void AddValue(const DSSummaryInfo& info, const void* value, const void*, DSTotallerArena& arena) override {
    add(info, KeptValue(info, value).bytes, 1, arena);
  }
  void Merge(const DSSummary& other, const DSSummaryInfo& info, DSTotallerArena& arena) override {
    // What the other has dropped had n values before it there, so it cannot be the nth here
    // either.
    for (const Entry& entry : static_cast<const DSNthLargestSmallestSummary&>(other).entries_)
      add(info, entry.value.bytes(), entry.count, arena);
  }
  SummarySlot GetResult(const DSSummaryInfo& info) const override {
    return isFull(info) ? resultOf(info, entries_.back().value.data()) : SummarySlot{};
  }
  void Reset(DSTotallerArena& arena) override {
    while (!entries_.empty()) dropLast(arena);
  }

 private:
  struct Entry {
    ArenaValue value;
    uint32_t count;
  };

  // Equal values count singly towards n. The test of total_ matters when the parameter is 0: an
  // empty list would otherwise pass as full, and have no last entry.
  bool isFull(const DSSummaryInfo& info) const { return total_ && total_ >= info.GetParameter(); }

  // Inserts in order, then drops what has fallen behind. For the 3rd largest, 9, 7, 7 are enough.
  // A first 8 gives 9, 8, 7, 7, and the 7s stay, as 2 values alone would be too few. A second 8
  // puts 3 values before the 7s, which go, and the result is 8.
  void add(const DSSummaryInfo& info, std::string_view kept, uint32_t count, DSTotallerArena& arena) {
    auto order = [&](const Entry& entry) {
      const int ascending = info.CompareKept(entry.value.data(), kept.data());
      return info.GetOperation() == vrSTDNthLargest ? -ascending : ascending;
    };
    // A value behind the last entry cannot become the nth. One that equals it goes on, and raises
    // its count.
    if (isFull(info) && order(entries_.back()) < 0) return;
    Entry* at = std::partition_point(entries_.begin(), entries_.end(), [&](auto& e) { return order(e) < 0; });
    if (at != entries_.end() && order(*at) == 0)
      at->count += count;
    else
      entries_.insert(arena, size_t(at - entries_.begin()), {ArenaValue(arena, kept), count});
    total_ += count;
    while (entries_.size() > 1 && total_ - entries_.back().count >= info.GetParameter()) dropLast(arena);
  }

  void dropLast(DSTotallerArena& arena) {
    // Both the count and the value are taken before the cut, after which back() would be another
    // entry.
    total_ -= entries_.back().count;
    entries_.back().value.release(arena);
    entries_.truncate(entries_.size() - 1);
  }

  ArenaArray<Entry> entries_;
  uint32_t total_ = 0;
};

}  // namespace

DSSummary* createDistinctCount(DSTotallerArena& arena, const DSSummaryInfo&) {
  return arena.Make<DSDistinctCountSummary>(arena);
}
DSSummary* createPercentile(DSTotallerArena& arena, const DSSummaryInfo&) {
  return arena.Make<DSPercentileSummary>(arena);
}
DSSummary* createNthLargestSmallest(DSTotallerArena& arena, const DSSummaryInfo&) {
  return arena.Make<DSNthLargestSmallestSummary>();
}
DSSummary* createNthMostFrequent(DSTotallerArena& arena, const DSSummaryInfo&) {
  return arena.Make<DSNthMostFrequentSummary>(arena);
}

}  // namespace vr
