// The long texts and binary values of saved records, in the order of reading. Each record has an entry for
// each such field; entries and data are little-endian.
//
//   entry   type 2 bytes, 0 2 bytes, offset 4 bytes, length 4 bytes
//   data    at the offset: the length again, 4 bytes, then the value
//
// In blocked data each page of entries has a block of its own, from whose beginning its offsets count. In
// whole data they count from the beginning of all.
#pragma once
#include "report/saved/record_array.h"
#include "report/saved/record_store.h"
#include "report/saved/stored_piece.h"

namespace vr {

class MemoValueSet {
 public:
  MemoValueSet(uint16_t fieldCount, RecordKind entryKind, RecordKind dataKind, RecordKindMap&, PageWriter&);
  SavedRecordArray& GetEntries() { return entries_; }
  // A page with large pictures has fewer records, so that offsets can tell where all of them lie. Only tests
  // lower it.
  uint64_t mostPageData = UINT32_MAX;  // bytes

  ErrorCode Append(std::span<DSMemoValueBuffer>);  // Fields without a buffer are null.
  ErrorCode ReadRecord(uint32_t number, std::vector<DSMemoValueBuffer>&);
  ErrorCode Flush();  // The writer must be idle.

  // ---- From a file, once the entries have their pages
  ErrorCode AttachBlocks(const StoredPiece& data);
  ErrorCode Open(const StoredPiece& data);  // For data of Layout::Whole.
  ErrorCode LoadAllPages();

  // ---- Into a file, after Flush. The layout is that of the data.
  ErrorCode BeginSave(Layout);
  ErrorCode ReadEntryImage(size_t page, RecordBytes&, BlockRecord&);
  ErrorCode WriteData(RecordCompressor&, Layout);

 private:
  struct Entry {
    uint16_t type, unused;
    uint32_t offset, length;
  };
  struct Extent {  // others append to the store too, so the data lie there in parts
    uint64_t offset, position, length;
  };
  struct Data {
    std::vector<Extent> extents;
    uint64_t size() const { return extents.empty() ? 0 : extents.back().offset + extents.back().length; }
    Data part(uint64_t offset, uint64_t length) const;
  };
  struct Page {
    Data data;
    uint32_t base = 0;  // the offset that its entries have for the first byte of its data
    bool loaded = true;
    uint32_t savedBase = 0;  // The base in the file that is being written.
  };

  ErrorCode ensureStore();
  ErrorCode appendData(Data&, std::span<const std::byte>);
  ErrorCode appendValue(Data&, DSMemoValueBuffer&, Entry&);
  ErrorCode LoadPageData(size_t page);
  ErrorCode valueOf(const Page&, const Entry&, DSMemoValueBuffer&) const;
  ByteSink sinkInto(Data&);
  ByteSource sourceOf(std::vector<Extent>) const;

  const RecordKind dataKind_;
  RecordKindMap& kinds_;
  SavedRecordArray entries_;
  std::shared_ptr<DataStore> store_;
  std::vector<Page> pages_;
  std::vector<Entry> previous_, scratch_;
  const StoredPiece* piece_ = nullptr;
};

}  // namespace vr
