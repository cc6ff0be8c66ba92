// Merges pages that are each in order, one record at a time.
//
//   94 { page 2, first number 4, position 2, count 2, included 2, has an order 2, its slots 2 }
#pragma once
#include "report/saved/record_filter.h"

namespace vr {

struct DSPageCursor {
  uint16_t page = 0;
  uint32_t firstNumber = 0;
  int16_t position = -1;  // The place in `order` of the record that it gives next; -1 before a merge.
  int16_t count = 0;
  int16_t includedCount = -1;  // -1 until they are counted.
  SlotOrder order;

  bool IsLive() const { return position >= 0 && position < count; }
  PageSlot At(int32_t place) const { return {page, order.empty() ? uint16_t(place) : order[size_t(place)]}; }
  uint16_t CurrentSlot() const { return At(position).slot; }
  void Next(const DSRecordFilter*);
  uint32_t CountGiven(const DSRecordFilter*) const;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode Load(QMTSLVStream&);
};

// A merge goes on from where the cursors stand. After a failure nothing is lost: the next call tries again.
class RunMerge {
 public:
  RunMerge(SRSavedRecords&, std::span<DSPageCursor>, const DSRecordFilter*);

  ErrorCode Peek(PageSlot& lowest);
  void Pop();  // Moves past the record that Peek gave.
  // Gives the pages that have records left, ordered by their next record.
  ErrorCode GetQueue(std::vector<uint16_t>& pages);

 private:
  struct Head {
    uint64_t key = 0;
    bool read = false;
  };
  std::span<std::byte> recordOf(size_t run) { return std::span(bytes_).subspan(run * width_, recordWidth_); }
  std::span<std::byte> formulasOf(size_t run) {
    return std::span(bytes_).subspan(run * width_ + recordWidth_, width_ - recordWidth_);
  }
  ErrorCode readHead(size_t run);
  ErrorCode buildTree();
  bool isBefore(uint32_t a, uint32_t b);

  SRSavedRecords& set_;
  std::span<DSPageCursor> cursors_;
  const DSRecordFilter* filter_;
  size_t recordWidth_, width_;
  std::vector<Head> heads_;
  RecordBytes bytes_;
  // Run i is the leaf size + i. Each node holds the loser of its match, node 0 the winner of all. Empty: it
  // must be built.
  std::vector<uint32_t> losers_;
  ErrorCode compareFailure_;
};

}  // namespace vr
