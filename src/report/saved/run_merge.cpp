/*
 * Merges pages that are each in order into one sequence through a tree of losers. Peek tells the
 * page and slot of the lowest record left, and Pop moves that run's cursor on and marks its head
 * unread. The next Peek then reads that one head and replays only its path to the root, not the
 * whole tree. Pop uses the winner that Peek left, so it must follow a successful Peek. The cursors
 * belong to the caller and are moved in place, which lets a later merge go on from them.
 */
#include "report/saved/run_merge.h"

#include <algorithm>

#include "framework/objects/record_form.h"
#include "report/saved/saved_records.h"

namespace vr {
namespace {

ErrorCode transferCursor(FieldSink sink, DSPageCursor& cursor) {
  bool ordered = !cursor.order.empty();
  if (auto e = sink.Begin(94, 0x800, 4)) return e;
  if (auto e = TransferValue(sink, cursor.page, As::Word)) return e;
  if (auto e = TransferValue(sink, cursor.firstNumber, As::DWord)) return e;
  for (int16_t* number : {&cursor.position, &cursor.count, &cursor.includedCount})
    if (auto e = TransferValue(sink, *number, As::Short)) return e;
  if (auto e = TransferValue(sink, ordered, As::Short)) return e;
  if (cursor.count < 0) return damagedSavedData();
  // The count must have been checked by now: a negative one would turn into a huge size.
  if (!sink.IsStoring()) cursor.order.resize(ordered ? size_t(cursor.count) : 0);
  for (uint16_t& slot : cursor.order)
    if (auto e = TransferValue(sink, slot, As::Word)) return e;
  if (ordered && !isPermutation(cursor.order, size_t(cursor.count))) return damagedSavedData();
  return sink.End();
}

}  // namespace

void DSPageCursor::Next(const DSRecordFilter* filter) {
  // The place is tested before At uses it as an index. With count 5, position 2 and only place 4
  // included, it stops at 4; with none included, at 5.
  do ++position;
  while (filter && position < count && !filter->IsIncluded(At(position)));
}

uint32_t DSPageCursor::CountGiven(const DSRecordFilter* filter) const {
  uint32_t given = 0;
  for (int32_t place = 0; place < std::min(position, count); ++place)
    given += !filter || filter->IsIncluded(At(place));
  return given;
}

ErrorCode DSPageCursor::SaveTSLV(QMTSLVStream& stream) const {
  return transferCursor(FieldSink(stream, true), const_cast<DSPageCursor&>(*this));
}

ErrorCode DSPageCursor::Load(QMTSLVStream& stream) {
  return transferCursor(FieldSink(stream, false), *this);
}

RunMerge::RunMerge(SRSavedRecords& set, std::span<DSPageCursor> cursors, const DSRecordFilter* filter)
    : set_(set),
      cursors_(cursors),
      filter_(filter),
      recordWidth_(set.GetShape().recordLength),
      width_(recordWidth_ + set.GetShape().formulaLength),
      heads_(cursors.size()),
      bytes_(cursors.size() * width_) {
  for (DSPageCursor& cursor : cursors)
    if (cursor.position < 0) {
      cursor.position = -1;
      cursor.Next(filter);
    }
}

ErrorCode RunMerge::readHead(size_t run) {
  const DSPageCursor& cursor = cursors_[run];
  if (!cursor.IsLive()) {
    // An ended run sorts last by the largest key. A live record may have that key too, so isBefore
    // also asks which of the two is live.
    heads_[run] = {UINT64_MAX, true};
    return 0;
  }
  if (auto e = set_.ReadRecordPair(cursor.At(cursor.position), recordOf(run), formulasOf(run))) return e;
  heads_[run] = {set_.GetSortKey({recordOf(run), formulasOf(run)}), true};
  return 0;
}

bool RunMerge::isBefore(uint32_t a, uint32_t b) {
  if (heads_[a].key != heads_[b].key) return heads_[a].key < heads_[b].key;
  if (!cursors_[a].IsLive() || !cursors_[b].IsLive()) return cursors_[a].IsLive();
  int order = 0;
  // A bool cannot carry the error, so it waits here until Peek or GetQueue returns it.
  if (auto e = set_.CompareRecords({recordOf(a), formulasOf(a)}, {recordOf(b), formulasOf(b)}, order))
    compareFailure_ = e;
  return order < 0;
}

ErrorCode RunMerge::buildTree() {
  const size_t size = cursors_.size();
  for (size_t run = 0; run < size; ++run)
    if (auto e = heads_[run].read ? ErrorCode() : readHead(run)) return e;
  std::vector<uint32_t> winners(2 * size);
  losers_.resize(size);
  for (uint32_t run = 0; run < size; ++run) winners[size + run] = run;
  // With 3 runs the leaves are 3, 4 and 5: node 2 plays run 1 against run 2, then node 1 plays the
  // winner against run 0.
  for (size_t node = size - 1; node > 0; --node) {
    winners[node] = winners[2 * node];
    losers_[node] = winners[2 * node + 1];
    if (isBefore(losers_[node], winners[node])) std::swap(losers_[node], winners[node]);
  }
  losers_[0] = winners[1];
  return 0;
}

ErrorCode RunMerge::Peek(PageSlot& lowest) {
  if (cursors_.empty()) return QMSetError(error::recordIndexOutOfRange);
  if (losers_.empty()) {
    if (auto e = buildTree()) return e;
  } else if (uint32_t winner = losers_[0]; !heads_[winner].read) {
    if (auto e = readHead(winner)) return e;
    // Only the matches on the way from the winner's leaf to the root can change. For run 1 of 3
    // these are nodes 2 and 1.
    for (size_t node = (losers_.size() + winner) / 2; node > 0; node /= 2)
      if (isBefore(losers_[node], winner)) std::swap(losers_[node], winner);
    losers_[0] = winner;
  }
  if (compareFailure_) {
    // A failed comparison may have misplaced runs, so the tree is built again next time. Heads
    // that were read stay valid.
    losers_.clear();
    return std::exchange(compareFailure_, {});
  }
  const DSPageCursor& cursor = cursors_[losers_[0]];
  if (!cursor.IsLive()) return QMSetError(error::recordIndexOutOfRange);
  lowest = cursor.At(cursor.position);
  return 0;
}

void RunMerge::Pop() {
  cursors_[losers_[0]].Next(filter_);
  heads_[losers_[0]].read = false;
}

ErrorCode RunMerge::GetQueue(std::vector<uint16_t>& pages) {
  losers_.clear();
  pages.clear();
  for (uint16_t run = 0; run < cursors_.size(); ++run) {
    // Each head is read again, whatever Peek has read. The numbers given are places in the span of
    // cursors.
    if (auto e = readHead(run)) return e;
    if (cursors_[run].IsLive()) pages.push_back(run);
  }
  std::ranges::stable_sort(pages, [&](uint16_t a, uint16_t b) { return isBefore(a, b); });
  return std::exchange(compareFailure_, {});
}

}  // namespace vr
