/*
 * Keeps the subtotals of one level as small fixed records, with their ranges, hierarchy, names and
 * packed summaries in arrays beside them. `Add` and `AddName` fill these in the order of the
 * subtotals, so one index serves for all. The subtotal still being totalled isn't stored; the
 * getters that ask `GetOpen` show it as the one after the last. `Find` goes from a sorted index to
 * a subtotal, `GetReadingPosition` from there to the record's place in reading order, and
 * `FindByReadingPosition` goes the other way. The last search position, summaries and discard
 * verdict are remembered, since neighbouring records ask for the same ones.
 */
#include "engine/totals/spill/spilled_level.h"

#include "engine/totals/spill/spilled_totaller.h"
#include "engine/totals/spill/summary_packing.h"
#include "engine/totals/subtotaller.h"
#include "platform/base/text.h"

namespace vr {
namespace {

// One comparison checks both ends, because the subtraction is unsigned: for start 10 and count 5,
// index 9 wraps to 4294967295 and fails.
bool holds(RecordRange range, uint32_t index) {
  return index - range.start < range.count;
}

}  // namespace

// ---- Adding

ErrorCode SpilledLevel::Add(const DSSubtotalHandle& subtotal) {
  const DSSummaryArray* results;
  if (auto e = subtotal.GetSummaries(results)) return e;
  // Stays so if the results are unfinished or there are none; no packed bytes are then looked for.
  uint32_t packedAt = kNoOffset;
  if (results->IsFinished() && results->GetSize()) {
    packedAt = summaries.GetLength();
    packed_.clear();
    packSummaries(*results, packed_);
    if (auto e = summaries.Append(packed_)) return e;
  }

  RecordRange range = subtotal.GetRange(0);
  SpilledSubtotal record{range.start, subtotal.GetFirstSortedIndex(), subtotal.GetRecordCount(), packedAt};
  const uint32_t rangeCount = subtotal.GetRangeCount();
  const bool isOthers = subtotal.GetMergeKind() != MergeKind::None;
  // A plain record has room for one range. A position so high that it reaches the bits of the flags needs an
  // entry among the ranges too.
  if (isOthers || rangeCount > 1 || range.count != record.recordCount ||
      range.start & SpilledSubtotal::kFlags) {
    // The two fields now hold the first and last index among the ranges, and the offset of the
    // summaries moves into the ranges. With 4 ranges stored, a subtotal of 3 gets first 4 and last
    // 6, from which `GetRangeCount` has 6 - 4 + 1 = 3.
    record.position = ranges.size() | SpilledSubtotal::kHasRanges | (isOthers ? SpilledSubtotal::kOthers : 0);
    record.summaries = ranges.size() + rangeCount - 1;
    for (uint32_t i = 0, sortedIndex = record.firstSortedIndex; i < rangeCount; ++i) {
      range = subtotal.GetRange(i);
      if (auto e = ranges.Append({range.start, sortedIndex, range.count, packedAt})) return e;
      sortedIndex += range.count;
    }
    // The index of a range shares its field with the flags, so it must stay below them.
    if (ranges.size() >= SpilledSubtotal::kHasRanges) return QMSetError(error::notSupported);
  }
  // Level 0 has no group info, so the cast is valid only from level 1 on. The child count is split
  // into halves of 16 bits: 70000 becomes 4464 and 1.
  if (info.GetLevel() && static_cast<const DSGroupSubtotalInfo&>(info).IsHierarchical()) {
    const uint32_t children = subtotal.GetHierarchyChildCount();
    if (auto e =
            hierarchy.Append({subtotal.GetHierarchyDepth(), {uint16_t(children), uint16_t(children >> 16)}}))
      return e;
  }
  noteOrder(record);
  // Noted before the append, while the size still is the new subtotal's index.
  if (subtotal.IsNamedByFirstRecord()) spelledByRecord_.push_back(subtotals.size());
  return subtotals.Append(record);
}

ErrorCode SpilledLevel::AddName(std::string_view name) {
  const uint32_t offset = nameTexts.GetLength();
  // An empty name takes an entry too, or later names would belong to the wrong subtotals.
  if (name.empty()) return names.Append({0, 0});
  if (auto e = nameTexts.Append(std::string(name) + '\0')) return e;
  return names.Append({offset, nameTexts.GetLength() - offset});
}

void SpilledLevel::noteOrder(const SpilledSubtotal& record) {
  // Once a single subtotal differs, this stays false for the whole level. A record with ranges has
  // flags in its position and so normally ends it as well.
  inReadingOrder_ = inReadingOrder_ && record.position == record.firstSortedIndex;
}

void SpilledLevel::Trim() {
  subtotals.Trim();
  ranges.Trim();
  hierarchy.Trim();
  summaries.Trim();
}

// Nothing in a file tells which summaries it has. Some files have more than the report needs.
ErrorCode SpilledLevel::OnLoaded() {
  // Loaded subtotals didn't pass through `Add`, so their order is worked out here.
  for (uint32_t i = 0; i < subtotals.size(); ++i) noteOrder(subtotals[i]);
  if (!subtotals.size() || !info.GetSummaries().size()) return 0;
  std::string_view packed;
  // Only the first subtotal is checked, and it stands for the level.
  if (auto e = readPacked(0, packed)) return e;
  return !packed.data() || arePackedFor(info.GetSummaries(), packed) ? ErrorCode()
                                                                     : QMSetError(error::summariesNotRead);
}

void SpilledLevel::FreeBuffers() {
  summaries.FreeBuffer();
  nameTexts.FreeBuffer();
  // No subtotal has this index, so the next request reads again. Summaries already handed out live
  // on with their holders.
  lastRead_ = ~0u;
  lastSummaries_ = nullptr;
}

void SpilledLevel::ForgetFieldPlaces() {
  // `ReadKey` makes them anew, and with them asks the data source for the places again.
  keyFields_.reset();
}

// ---- Subtotals by their index

const DSSubtotaller* SpilledLevel::GetOpen(uint32_t index) const {
  // The open subtotal has the index that it will get when it is stored.
  return index == subtotals.size() ? owner_.GetOpenSubtotal(info.GetLevel()) : nullptr;
}

uint32_t SpilledLevel::GetCount() const {
  return subtotals.size() + (GetOpen(subtotals.size()) != nullptr);
}

RecordRange SpilledLevel::GetPlace(uint32_t index) const {
  if (const DSSubtotaller* open = GetOpen(index))
    return {open->GetFirstSortedIndex(), open->GetRecordCount()};
  return {subtotals[index].firstSortedIndex, subtotals[index].recordCount};
}

MergeKind SpilledLevel::GetMergeKind(uint32_t index) const {
  if (const DSSubtotaller* open = GetOpen(index)) return open->GetMergeKind();
  return subtotals[index].position & SpilledSubtotal::kOthers ? MergeKind::Others : MergeKind::None;
}

uint32_t SpilledLevel::GetRangeCount(uint32_t index) const {
  if (GetOpen(index) || !(subtotals[index].position & SpilledSubtotal::kHasRanges)) return 1;
  return subtotals[index].summaries - (subtotals[index].position & ~SpilledSubtotal::kFlags) + 1;
}

RecordRange SpilledLevel::GetRange(uint32_t index, uint32_t range) const {
  if (range >= GetRangeCount(index)) return {};
  if (const DSSubtotaller* open = GetOpen(index)) return open->GetRanges()[0];
  const SpilledSubtotal& record = subtotals[index];
  if (!(record.position & SpilledSubtotal::kHasRanges)) return {record.position, record.recordCount};
  const SpilledRange& found = ranges[(record.position & ~SpilledSubtotal::kFlags) + range];
  return {found.start, found.count};
}

std::optional<uint32_t> SpilledLevel::GetReadingPosition(uint32_t index, uint32_t sortedIndex) const {
  const RecordRange first = GetRange(index, 0);
  // An index before the subtotal wraps to a huge number and is refused by the checks below.
  const uint32_t place = sortedIndex - GetPlace(index).start;
  if (place < first.count) return first.start + place;
  const uint32_t rangeCount = GetRangeCount(index);
  if (rangeCount == 1) return {};
  const uint32_t start = subtotals[index].position & ~SpilledSubtotal::kFlags;
  // Finds the last range that starts at or before the index. With ranges of 3 records from 500 and
  // 2 from 700, and a first sorted index of 100, index 104 lies 1 into the second range: position
  // 701.
  const uint32_t next = firstFailing(start + 1, start + rangeCount,
                                     [&](uint32_t i) { return ranges[i].firstSortedIndex <= sortedIndex; });
  const SpilledRange& range = ranges[next - 1];
  const uint32_t offset = sortedIndex - range.firstSortedIndex;
  return offset < range.count ? std::optional(range.start + offset) : std::nullopt;
}

SpilledHierarchy SpilledLevel::GetHierarchy(uint32_t index) const {
  return index < hierarchy.size() ? hierarchy[index] : SpilledHierarchy{};
}

ErrorCode SpilledLevel::GetName(uint32_t index, std::string& name) {
  name.clear();
  if (index >= names.size() || !names[index].length) return 0;
  std::string_view text;
  if (auto e = nameTexts.Read(names[index].offset, names[index].length, text)) return e;
  text = text.substr(0, text.find('\0'));
  name = isValidText(text) ? std::string(text) : fromCodePage(text);  // Older files have byte text.
  return 0;
}

ErrorCode SpilledLevel::ReadKey(uint32_t index, std::shared_ptr<const OwnedGroupKey>& key) {
  if (!keyFields_) keyFields_.emplace(static_cast<const DSGroupSubtotalInfo&>(info), &owner_.GetDataSource());
  // All records of a group share its key, so the first one is enough.
  return owner_.ReadGroupKey(info.GetLevel(), *keyFields_, GetRange(index, 0).start, key);
}

ErrorCode SpilledLevel::IsDiscarded(uint32_t index, bool& discarded) {
  discarded = false;
  auto* group = info.GetLevel() ? static_cast<const DSGroupSubtotalInfo*>(&info) : nullptr;
  if (!group || !group->HasDiscardedGroup() || GetMergeKind(index) != MergeKind::None) return 0;
  // The verdict costs reading a record, so the last one is kept. Merged groups never get here and
  // count as not discarded.
  if (index != lastJudged_) {
    std::shared_ptr<const OwnedGroupKey> key;
    if (auto e = ReadKey(index, key)) return e;
    lastDiscarded_ = group->IsDiscarded(key->Get().first.data());
    lastJudged_ = index;
  }
  discarded = lastDiscarded_;
  return 0;
}

ErrorCode SpilledLevel::readPacked(uint32_t index, std::string_view& packed) {
  const uint32_t start = summariesOf(*this, index);
  // `packed` stays untouched here, and callers tell from its null data that nothing is stored.
  if (start == kNoOffset) return 0;
  const uint32_t end = index + 1 < subtotals.size() ? summariesOf(*this, index + 1) : summaries.GetLength();
  return summaries.Read(start, end - start, packed);
}

ErrorCode SpilledLevel::GetSummaries(uint32_t index, std::shared_ptr<const OwnedSummaries>& found) {
  if (index != lastRead_) {
    // A new object for each read, so that summaries handed out earlier don't change under their
    // holders.
    auto read = std::make_shared<OwnedSummaries>(info.GetSummaries());
    std::string_view packed;
    ErrorCode failure = readPacked(index, packed);
    if (!failure && packed.data()) failure = unpackSummaries(packed, read->array, read->arena);
    if (failure) return QMSetError(error::summariesNotRead, failure);
    lastSummaries_ = std::move(read);
    lastRead_ = index;
  }
  found = lastSummaries_;
  return 0;
}

// ---- Finding

std::optional<uint32_t> SpilledLevel::Find(uint32_t sortedIndex) const {
  const uint32_t count = GetCount();
  auto isIn = [&](uint32_t index) {
    return index < count && holds(GetPlace(index), sortedIndex);
  };
  if (isIn(searchPosition_)) return searchPosition_;
  if (isIn(searchPosition_ + 1)) return ++searchPosition_;  // records are mostly read one after the other
  // Needs places in ascending order. The last subtotal that starts at or before the index is the
  // only candidate, and it may still end too early.
  const uint32_t next =
      firstFailing(0, count, [&](uint32_t index) { return GetPlace(index).start <= sortedIndex; });
  if (!next || !isIn(next - 1)) return {};
  return searchPosition_ = next - 1;
}

SpilledLevel::Siblings SpilledLevel::GetWithin(RecordRange place) const {
  // The end is looked up first, so that the remembered position is left at the first sibling,
  // where reading is likely to begin. Siblings 4 to 7 give first 4 and count 4.
  const std::optional<uint32_t> last = Find(place.start + place.count - 1), first = Find(place.start);
  return first && last ? Siblings{*first, *last - *first + 1} : Siblings{};
}

std::optional<uint32_t> SpilledLevel::FindByReadingPosition(uint32_t position, Siblings among) const {
  // Reading position and sorted index are the same here, so the quick search serves. Otherwise the
  // ranges of the siblings are tried one by one.
  if (inReadingOrder_) {
    const std::optional<uint32_t> found = Find(position);
    return found && among.contains(*found) ? found : std::nullopt;
  }
  for (uint32_t index = among.first; index < among.first + among.count; ++index)
    for (uint32_t range = 0; range < GetRangeCount(index); ++range)
      if (holds(GetRange(index, range), position)) return index;
  return {};
}

}  // namespace vr
