// Records of one width, in pages. They gather in the current page, whose number follows those of the closed
// ones; closed pages leave memory for the store of their kind. An array belongs to one thread.
#pragma once
#include <memory>

#include "framework/base/pool.h"
#include "report/saved/page_table.h"
#include "report/saved/record_page.h"

namespace vr {

class PageWriter;
class RecordKindMap;
class StoredPiece;

class RecordArray {
 public:
  // A page is full when it has its count of records, or one more would exceed the budget; 0 sets none. Later
  // pages of many may be larger. The map tells where closed pages go. Without one they stay in memory.
  RecordArray(const PageShape&, uint32_t pageByteBudget, RecordKindMap*, PageCacheLimits = {});
  RecordArray(const RecordArray&) = delete;
  virtual ~RecordArray();

  const PageShape& GetShape() const { return shape_; }
  uint32_t GetRecordCount() const { return firsts_.back() + GetCurrentCount(); }
  uint32_t GetCurrentCount() const { return currentCount_; }
  uint16_t GetPageCount() const { return uint16_t(pages_.size()); }  // Counts only the closed pages.
  const RecordIndexPage* GetPage(size_t page) const {
    return page < pages_.size() ? pages_[page].get() : nullptr;
  }
  uint32_t GetPageRecordCount(size_t page) const;  // Works for the current page too.
  bool HasPartialPages(bool excludeLast) const;    // Whether closed pages have room for more records.
  uint64_t GetBytesInMemory() const { return uint64_t(GetCurrentCount() + closedInMemory_) * shape_.width; }
  uint64_t GetTotalSize(bool storedForm) const;  // `storedForm`: with compacted records, as stores have them
  bool IsUnsorted() const { return unsorted_; }
  void SetUnsorted(bool);  // An unsorted array is read from front to back.
  virtual bool HasRandomAccess() const { return !unsorted_; }

  // ---- Filling
  virtual ErrorCode AppendRecord(std::span<const std::byte>);
  bool IsPageFull() const;
  bool IsFull() const { return pages_.size() >= kMostPages; }
  virtual ErrorCode ClosePage();  // Does nothing if the page is empty.
  ErrorCode Commit();             // Closes the current page, and frees its buffer.
  ErrorCode EnsureStore();        // Takes the store of its kind, if it has none yet.
  // Writes the closed pages that are in memory, to free that. If there are none, it closes the current page
  // first; one of a few records is not worth it, and answers error::memoryFull.
  ErrorCode WritePages();
  ErrorCode FlushToStore();  // Writes all records, also those of the current page.

  // ---- Reading. A buffer that is narrower than a record gets its beginning.
  virtual ErrorCode GetRecord(PageSlot, std::span<std::byte>);
  ErrorCode GetRecordByNumber(uint32_t number, std::span<std::byte>);
  ErrorCode Locate(uint32_t number, PageSlot&) const;
  // Gives all records of the page, which may be the current one.
  ErrorCode LoadRecords(uint16_t page, RecordBytes&);
  ErrorCode ReadImage(size_t page, bool storedForm, RecordBytes&, BlockRecord&);
  ErrorCode ArrangePage(uint16_t page, const SlotOrder&);  // Prepares the page for being read in this order.
  ErrorCode RewritePage(uint16_t page, std::span<const std::byte> records);  // All of them, by their slots.
  void ReleasePageTable() { table_.ReleaseAll(); }

  // ---- From a file
  // The array's pages become blocks of the piece, which are read when they are wanted. They follow the piece
  // when it is kept in a save; before it is released, or written without them, call LoadAllPages.
  ErrorCode AttachBlocks(const StoredPiece&, size_t first, size_t count);
  ErrorCode LoadPages(const StoredPiece&);              // Reads a piece of either layout into an empty array.
  ErrorCode LoadAllPages();                             // Copies them into the store.
  ErrorCode AddPage(std::span<const std::byte> image);  // The image has records of the full width.

 protected:
  virtual bool ShouldSpill() { return false; }
  ErrorCode gather(std::span<const std::byte>);
  RecordIndexPage& closeCurrentPage();
  ErrorCode writePage(RecordIndexPage&);

  RecordLayout layout_;  // If it is empty, pages are not compacted.
  RecordBytes current_;
  const uint32_t pageByteBudget_;

 private:
  friend class PageWriter;
  RecordIndexPage& addPage(std::unique_ptr<RecordIndexPage>);
  void finishWrittenPage(RecordIndexPage&, RecordIndexPage::Written);
  ErrorCode ensureLoaded(size_t page);
  ErrorCode findRecord(PageSlot, const std::byte*&);

  const PageShape shape_;
  RecordKindMap* kinds_;
  std::shared_ptr<DataStore> store_;
  std::vector<std::unique_ptr<RecordIndexPage>> pages_;
  std::vector<uint32_t> firsts_{0};  // the number of each page's first record, the current page's too
  uint32_t currentCount_ = 0, closedInMemory_ = 0;
  bool unsorted_ = false;
  const StoredPiece* piece_ = nullptr;
  size_t firstBlock_ = 0;
  DSRecordPageTable table_;
};

// Entries of 4 bytes that are read from front to back: a sort index, the merged order of a view. Its pages go
// to the store when it holds its budget.
class IndexArray : public RecordArray, public Pooled<IndexArray> {
 public:
  IndexArray(RecordKind kind, uint32_t entriesPerPage, uint32_t budget, RecordKindMap* kinds)
      : RecordArray({kind, sizeof(uint32_t), entriesPerPage}, budget, kinds) {}
  bool HasRandomAccess() const override { return false; }
  ErrorCode AppendEntry(uint32_t entry) { return AppendRecord(std::as_bytes(std::span(&entry, 1))); }
  ErrorCode GetEntry(uint32_t number, uint32_t& entry) {
    return GetRecordByNumber(number, std::as_writable_bytes(std::span(&entry, 1)));
  }

 protected:
  bool ShouldSpill() override;

 private:
  uint16_t calls_ = 0;
};

// Records, formula records or memo entries. Its owner closes the pages, which go to the writer.
class SavedRecordArray : public RecordArray, public Pooled<SavedRecordArray> {
 public:
  SavedRecordArray(const PageShape& shape, uint32_t pageByteBudget, RecordKindMap* kinds, PageWriter& writer,
                   PageCacheLimits limits)
      : RecordArray(shape, pageByteBudget, kinds, limits), writer_(writer) {}
  // Don't call it while pages are with the writer.
  void SetLayout(RecordLayout layout) { layout_ = std::move(layout); }

  ErrorCode AppendRecord(std::span<const std::byte>) override;
  ErrorCode GetRecord(PageSlot, std::span<std::byte>) override;  // Also called ReadRecordAt.
  ErrorCode ClosePage() override;
  std::span<const std::byte> GetCurrentRecords() const { return current_; }
  void ReorderCurrentPage(const SlotOrder& order) { current_ = inOrder(current_, order); }

 private:
  PageWriter& writer_;
};

// Reads a piece of Layout::Whole, which is one page image after another at full width. Each page goes to the
// array of its kind; null arrays are passed over.
ErrorCode LoadWholePages(const StoredPiece&, std::initializer_list<RecordArray*>);

}  // namespace vr
