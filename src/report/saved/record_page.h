// A page of records of one width. It lies in memory, in a store, or still in the report's file. Its image, in
// stores and files, is little-endian:
//
//   kind               2 bytes
//   count n            4 bytes
//   width              4 bytes   in memory
//   records per page   4 bytes
//   order length       4 bytes   n, or 0
//   order              2n bytes  slot i is the record order[i]; all 0 when there is none
//   records            n times the stored width, compacted by the page's plan
#pragma once
#include <optional>

#include "framework/base/pool.h"
#include "report/saved/record_layout.h"
#include "report/saved/stream_descriptor.h"

namespace vr {

class DataStore;

// Cuts the unused ends of strings out of records: moves of (source, length, destination), one after another.
class CompactionPlan {
 public:
  CompactionPlan() = default;
  CompactionPlan(const RecordLayout&, std::span<const std::byte> records, uint32_t width);
  // Answers nothing unless the moves stay within a record, and shorten it to the stored width.
  static std::optional<CompactionPlan> From(const BlockRecord&, uint32_t width);

  const std::vector<uint32_t>& GetMoves() const { return moves_; }
  uint32_t GetSavedBytes() const { return saved_; }
  void CompactRecord(std::byte*) const;  // This and the next work in a buffer of the full width.
  void ExpandRecord(std::byte*) const;

 private:
  std::vector<uint32_t> moves_;
  uint32_t saved_ = 0;
};

struct PageShape {
  RecordKind kind;
  uint32_t width;
  uint32_t recordsPerPage;
};

struct PageHeader {
  static constexpr size_t kSize = 18;
  static PageHeader Of(const std::byte* image);
  bool Suits(const PageShape&) const;
  size_t GetImageSize(uint32_t storedWidth) const {
    return kSize + size_t(count) * (2 + size_t(storedWidth));
  }

  RecordKind kind;
  uint32_t count, width, recordsPerPage, orderLength;
};

class RecordIndexPage : public Pooled<RecordIndexPage> {
 public:
  struct Written {
    uint64_t position = 0;
    CompactionPlan plan;
  };

  RecordIndexPage(const PageShape&, RecordBytes records);
  RecordIndexPage(const PageShape&, uint32_t count, CompactionPlan);  // its image comes later: TakeImage

  uint32_t GetCount() const { return count_; }
  uint32_t GetStoredWidth() const { return shape_.width - plan_.GetSavedBytes(); }
  size_t GetSize(bool storedForm) const;  // The size of its image.
  const CompactionPlan& GetPlan() const { return plan_; }
  bool IsInMemory() const { return !records_.empty(); }
  bool IsInStore() const { return store_ != nullptr; }
  bool IsHeaderLoaded() const { return IsInMemory() || IsInStore(); }

  // ---- Into a store. Write changes nothing, so that the page can be read while another thread runs it.
  ErrorCode Write(DataStore&, const RecordLayout&, Written&) const;
  RecordBytes FinishWrite(DataStore&, Written);  // hands out the records, which it no longer needs
  // The image comes from a file, and is checked.
  ErrorCode TakeImage(DataStore&, std::span<const std::byte>);
  // Puts a copy into its store in which these slots lie one behind the other. Slots keep their records.
  ErrorCode Arrange(const SlotOrder&);
  // Replaces all records, given as LoadRecords gives them; another count answers error::notSupported. Windows
  // that were read before keep the old ones.
  ErrorCode RewriteRecords(std::span<const std::byte>);

  // ---- Reading, once the header is loaded
  uint32_t GetPlaceOf(uint16_t slot) const { return order_.empty() ? slot : order_[slot]; }
  const std::byte* GetRecordPointer(uint16_t slot) const;  // null when it is not in memory
  // Reads whole records in the order in which they lie, expanded.
  ErrorCode ReadPlaces(uint32_t first, std::span<std::byte>) const;
  ErrorCode LoadRecords(RecordBytes&) const;  // Gives all records, in the order of their slots.
  ErrorCode ReadImage(bool storedForm, RecordBytes&) const;

 private:
  size_t headSize() const { return PageHeader::kSize + 2 * size_t(count_); }
  RecordBytes imageOf(std::span<const std::byte> records, const SlotOrder&, const CompactionPlan&) const;

  PageShape shape_;
  uint32_t count_;
  RecordBytes records_;
  SlotOrder order_;
  CompactionPlan plan_;
  DataStore* store_ = nullptr;  // its array keeps it
  uint64_t position_ = 0;
};

// Makes a page of the records in `gathered`, which is empty afterwards. A buffer that is at least half full
// passes to the page; another one keeps its memory, and the page gets a copy of the exact size.
std::unique_ptr<RecordIndexPage> CreateRecordPage(const PageShape&, RecordBytes& gathered);

bool isPermutation(const SlotOrder&, size_t count);
RecordBytes inOrder(std::span<const std::byte> records, const SlotOrder&);  // The order must not be empty.

}  // namespace vr
