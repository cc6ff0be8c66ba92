/*
 * Gathers kept values with their counts, and puts them in order when a result is asked for. Add
 * and Merge find equal bytes through a hash index and append what is new. CountDistinct and
 * GetAscending then sort the entries that came since the last time into order_, which holds
 * positions in entries_, so entries must keep their places until Clear.
 */
#include "engine/totals/summary_values.h"

#include <numeric>

namespace vr {

void DSCountedValueList::Add(std::string_view kept, uint32_t count) {
  const uint32_t hash = hashOfBytes(kept);
  if (auto known = index_.find(hash, [&](uint32_t i) { return entries_[i].value.bytes() == kept; })) {
    entries_[*known].count += count;
    return;
  }
  entries_.append(arena_, {ArenaValue(arena_, kept), count, false});
  index_.add(arena_, hash, entries_.size() - 1);
}

void DSCountedValueList::Merge(const DSCountedValueList& other) {
  for (const Entry& entry : other.entries_) Add(entry.value.bytes(), entry.count);
}

void DSCountedValueList::Clear() {
  for (Entry& entry : entries_) entry.value.release(arena_);
  entries_.release(arena_);
  index_.release(arena_);
  order_.release(arena_);
  repeats_ = 0;
}

// A running total asks after every value, so each new entry is placed by a search, from the last one down.
void DSCountedValueList::sortNewEntries(const DSSummaryInfo& info) {
  auto less = [&](uint32_t a, uint32_t b) {
    return info.CompareKept(entries_[a].value.data(), entries_[b].value.data()) < 0;
  };
  const uint32_t sorted = order_.size();
  std::vector<uint32_t> added(entries_.size() - sorted);
  std::iota(added.begin(), added.end(), sorted);
  std::stable_sort(added.begin(), added.end(), less);

  order_.resize(arena_, entries_.size());
  uint32_t *older = order_.begin() + sorted, *placed = order_.end();
  // Merges in place from the back: with 2, 5 in order and 3 added, 5 moves up one and 3 goes
  // before it. Equal entries stay in order of arrival, so an older one never becomes a repeat and
  // its flag stays valid.
  for (size_t i = added.size(); i--;) {
    uint32_t* later = std::upper_bound(order_.begin(), older, added[i], less);
    placed = std::copy_backward(later, std::exchange(older, later), placed);
    *--placed = added[i];
    const bool repeats =
        (i && !less(added[i - 1], added[i])) || (older != order_.begin() && !less(older[-1], added[i]));
    entries_[added[i]].repeats = repeats;
    repeats_ += repeats;
  }
}

uint32_t DSCountedValueList::CountDistinct(const DSSummaryInfo& info) {
  // Equal numbers have equal bytes, so each entry is a distinct value without a sort.
  if (info.IsNumeric()) return entries_.size();
  sortNewEntries(info);
  return entries_.size() - repeats_;
}

std::vector<DSCountedValue> DSCountedValueList::GetAscending(const DSSummaryInfo& info) {
  sortNewEntries(info);
  // The result points to the values of the entries, so use it before the list changes.
  std::vector<DSCountedValue> values;
  values.reserve(entries_.size() - repeats_);
  for (uint32_t i : order_) {
    const Entry& entry = entries_[i];
    if (entry.repeats)
      values.back().count += entry.count;
    else
      values.push_back({entry.value.data(), entry.count});
  }
  return values;
}

}  // namespace vr
