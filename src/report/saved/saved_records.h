// The records of one run, kept so that the report can be formatted again without the database. There are
// three orders: that of reading, in which the memos lie; that of the pages, each of which is sorted by itself
// (the natural order); and the sorted order of all, which a view merges, or an old report's index tells.
// saved_records_file.cpp has the stored form.
//
// The set needs its data source for everything but its last release.
#pragma once
#include <array>

#include "framework/base/pool.h"
#include "report/saved/page_writer.h"
#include "report/saved/record_array.h"
#include "report/saved/record_kind_map.h"
#include "report/saved/record_order.h"
#include "report/saved/stored_piece.h"

namespace vr {

class DSRecordStore;
class FieldSink;
class MemoValueSet;

struct SavedRecordsShape {
  uint16_t recordLength = 0, formulaLength = 0;
  // The second are those of formula records. Only older files count any, and nobody fills their values.
  uint16_t memoFields = 0, secondMemoFields = 0;
  bool unsorted = true;
};

class SRSavedRecords : public QMObject, public RefCounted, public Pooled<SRSavedRecords, 8192> {
 public:
  static constexpr uint32_t kRecordsPerPage = 1000, kPageByteBudget = 0x80000;
  static constexpr size_t kReadAhead = 40
                                       << 20;  // shared by all pages, since a merge reads them side by side
  enum Part : uint8_t { Record = 1, Formulas = 2, Memos = 4, AllParts = 7 };

  // Without a shape the set is empty, to be filled by reading.
  explicit SRSavedRecords(DSDataSourceBase&, const SavedRecordsShape& = {});
  ~SRSavedRecords() override;

  const SavedRecordsShape& GetShape() const { return shape_; }
  uint32_t GetRecordCount() const { return recordCount_; }
  bool IsFinished() const { return finished_; }
  bool IsUnsorted() const { return shape_.unsorted; }
  void SetUnsorted(bool);
  // Whether a server had sorted them when they were read: then nobody knows in which order the database has
  // them. It goes with the records into their file, and back.
  bool IsSortedByServer() const { return carried_.sortedByServer; }
  void SetSortedByServer(bool sorted) { carried_.sortedByServer = sorted; }
  // With `propagate`, the set becomes unsorted if there are no fields, and sorted otherwise.
  void SetSortFields(SortFieldList, bool propagate);
  const SortFieldList& GetSortFields() const { return order_.GetFields(); }
  RecordKindMap& GetKindMap() { return kinds_; }  // The map lives as long as the set.

  // ---- Filling. The caller puts the count of the records before it into each, as its sequence number.
  ErrorCode AppendRecord(DSRecordStore&);  // Takes the record's memos away from it.
  ErrorCode FinishReading();
  ErrorCode ResetSavedRecords(const SavedRecordsShape&);
  // For formulas that are evaluated again: reset, append one formula record for each record, in natural
  // order, and finish.
  ErrorCode ResetFormulaRecords(uint16_t formulaLength, uint16_t secondMemoFields = 0);
  ErrorCode AppendFormulaRecord(const DSRecordStore&);
  ErrorCode FinishFormulaRecords();
  // Replaces the formula records of a page, once there are all. They are given in natural order.
  ErrorCode RewriteFormulaRecords(uint16_t page, std::span<const std::byte>);

  // ---- Pages, with the one that is being filled. A set from a file has them once it is loaded.
  uint16_t GetPageCount() const;
  uint32_t GetPageRecordCount(uint16_t page) const;
  uint32_t GetLargestPage() const;
  bool HasIrregularPages() const;
  // Gives the slots ordered by the sort fields, or none if they are in order already. Then it does as
  // ArrangePage.
  ErrorCode SortPage(uint16_t page, SlotOrder&);
  // Gives the slots as the records were read, or none if they lie so.
  ErrorCode GetReadingOrder(uint16_t page, SlotOrder&);
  // Makes reading in this order fast. No record changes its slot.
  ErrorCode ArrangePage(uint16_t page, const SlotOrder&);

  // ---- Reading. In sorted order, more than one page needs an index.
  ErrorCode MapRecordNumber(uint32_t number, bool naturalOrder, PageSlot&);
  // Behind the last record of a finished set it sets endOfData.
  ErrorCode ReadRecord(uint32_t number, DSRecordStore&, int parts = AllParts, bool naturalOrder = false);
  ErrorCode ReadRecordAt(PageSlot, DSRecordStore&, int parts = AllParts);
  // Either span may be empty.
  ErrorCode ReadRecordPair(PageSlot, std::span<std::byte> record, std::span<std::byte> formulas);
  ErrorCode ReadMemoValues(DSRecordStore&);  // Finds them by the record's sequence number.
  ErrorCode ReadMemoValues(DSRecordStore&, uint32_t sequenceNumber);
  uint64_t GetSortKey(const RecordPair& pair) const { return order_.GetKey(pair); }
  ErrorCode CompareRecords(const RecordPair& a, const RecordPair& b, int& order) const {
    return order_.Compare(a, b, order);
  }

  // ---- The sort index of an old report
  bool HasIndex() const { return hasIndex_; }
  ErrorCode ReadIndexEntry(uint32_t position, PageSlot&);
  void DropIndex();

  // ---- Memory
  uint64_t GetBytesInMemory() const;
  void ReleaseCaches();
  void ReleaseStores();     // Afterwards the set cannot be read any more. Nobody calls it.
  ErrorCode FlushArrays();  // Writes all records into temporary files. A save begins with it.

  // ---- The file
  ErrorCode SaveTSLV(QMTSLVStream&) override;  // Works only within a save of the document.
  ErrorCode Save(QMTSLVStream&, SaveScope&, DSReadProgressListener* = nullptr);
  ErrorCode LoadTSLV(QMTSLVStream&);           // the records stay in their streams
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, like LoadTSLV. It cannot be written.
  static ErrorCode LoadFromArchive(QMArchive&, DSDataSourceBase&, Ref<SRSavedRecords>& inOut);
  uint16_t GetVersion() const { return version_; }
  bool IsLoaded() const { return loaded_; }
  bool IsInFile() const { return recordPiece_.exists() || formulaPiece_.exists() || memoPiece_.exists(); }
  // Loads the records if they are not loaded yet. Whatever needs them calls it.
  ErrorCode Load(DSReadProgressListener* listener = nullptr) {
    return loaded_ ? ErrorCode() : load(listener);
  }
  bool NeedsFormulaRecords() const;  // After loading: whether the formulas must be evaluated again.
  ErrorCode LoadAllPages();          // afterwards it needs its streams no more
  // Lets go of the file. Unless `loadFirst`, what was not loaded yet is lost.
  ErrorCode ReleaseStreams(bool loadFirst);

 private:
  static constexpr uint16_t kNewVersion = 0x600;  // of a set that is in no file yet
  using SavedPieces = std::array<PiecePlace, 4>;  // In the order of pieces().

  void buildArrays();
  void buildFormulaArrays();
  std::unique_ptr<SavedRecordArray> makeArray(RecordKind, uint16_t width);
  SavedRecordArray* pagedArray() const { return records_ ? records_.get() : formulas_.get(); }
  ErrorCode sortCurrentPage();
  ErrorCode closeCurrentPages();
  ErrorCode closePage(SavedRecordArray&);
  ErrorCode waitForWriter();
  bool hasFormulasOf(uint16_t page) const;
  ErrorCode readyToRead() { return loaded_ && currentPageSorted_ ? ErrorCode() : prepareReading(); }
  ErrorCode prepareReading();

  std::array<StoredPiece*, 4> pieces() { return {&recordPiece_, &memoPiece_, &formulaPiece_, &indexPiece_}; }
  ErrorCode transferCounts(FieldSink&);
  ErrorCode writeHeader(QMTSLVStream&, SavedPieces&);
  ErrorCode readPlaces(FieldSink&, SavedPieces&);
  ErrorCode attachPieces(SavedPieces&);
  ErrorCode load(DSReadProgressListener*);
  ErrorCode loadArrays(DSReadProgressListener*);
  ErrorCode loadRecords();
  ErrorCode loadFormulas();
  ErrorCode loadMemos();
  ErrorCode loadIndex();
  Layout memoLayoutFor(Layout) const;
  bool canKeepRecords(Layout) const;
  ErrorCode savePieces(SaveScope&, Layout, SavedPieces&, DSReadProgressListener*);
  ErrorCode saveRecords(SaveScope&, Layout, SavedPieces&);
  // The array is null if there is none.
  ErrorCode saveArray(SaveScope&, Layout, RecordArray*, StoredPiece&, PiecePlace&);

  DSDataSourceBase& source_;
  SavedRecordsShape shape_;
  uint32_t recordCount_ = 0;
  // Only a file can clear memosEnabled_: then its records may lack their memos, and later ones get null.
  bool finished_ = false, memosEnabled_ = true, hasIndex_ = false;
  bool loaded_ = true, currentPageSorted_ = true;
  uint16_t version_ = kNewVersion;
  struct Carried {  // read from a file, and written again
    int16_t reservedA = 0, sortedByServer = 0;
    uint16_t reservedC = 0;
    bool irregularPages = false;  // until the pages are there to tell
    uint32_t memoBases[2] = {};
    uint32_t unusedStream = 0;
    uint16_t memoBlocks = 0;  // How many of the last blocks of the records' piece hold memos.
  } carried_;

  RecordOrder order_;
  StoredPiece recordPiece_, memoPiece_, formulaPiece_, indexPiece_;
  RecordKindMap kinds_;
  std::unique_ptr<SavedRecordArray> records_, formulas_;
  std::unique_ptr<IndexArray> index_;  // that of an old report
  std::unique_ptr<MemoValueSet> memos_, secondMemos_;
  PageWriter writer_;                      // ends before the arrays
  std::shared_ptr<SRSavedRecords*> self_;  // a save that ends later finds it by this
};

inline Ref<SRSavedRecords> CreateSavedRecords(const SavedRecordsShape& shape, DSDataSourceBase& source) {
  return makeRef<SRSavedRecords>(source, shape);
}

}  // namespace vr
