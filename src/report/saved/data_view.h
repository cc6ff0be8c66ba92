// Some of a data source's saved records, in the order of its sort fields, without a copy of them. The pages
// are merged only as far as somebody reads; the merged order is remembered, and stored with the report.
// data_view_file.cpp has the stored form.
#pragma once
#include "report/saved/run_merge.h"
#include "report/saved/saved_records.h"

namespace vr {

class DSDataView : public QMObject {
 public:
  explicit DSDataView(DSDataSourceBase&);
  ~DSDataView() override;

  ErrorCode BuildPages();             // Call it once the set has all its records.
  ErrorCode Prepare();                // Call it before reading. After a load it fetches what was stored.
  ErrorCode SortPage(uint16_t page);  // Call it after the sort fields have changed.

  // ---- Records are named by their number in the set's natural order. A new filter includes none.
  ErrorCode CreateFilter();
  ErrorCode Include(uint32_t number) { return setIncluded(number, true); }
  ErrorCode Exclude(uint32_t number) { return setIncluded(number, false); }
  bool IsIncluded(uint32_t number) const;
  const DSRecordFilter* GetFilter() const { return filter_.get(); }
  // The filter can outlive the view, and serve again for the same records. Null includes all.
  ErrorCode TakeFilter(std::unique_ptr<DSRecordFilter>&);
  ErrorCode UseFilter(std::unique_ptr<DSRecordFilter>);
  uint32_t GetRecordCount() const;

  // In filter order nothing is sorted. Beyond the last record it answers error::recordIndexOutOfRange.
  ErrorCode GetRecord(uint32_t position, DSRecordStore&, int parts = SRSavedRecords::AllParts,
                      bool inFilterOrder = false);
  uint32_t GetMergedCount() const { return merged_ ? merged_->GetRecordCount() : 0; }
  // Whether it has pages in another order than the set has them.
  bool HasPageOrders() const;

  void DropSortOrder();       // also the orders of single pages
  void DropFilterAndOrder();  // The single pages keep their orders.
  void Reset();               // Forgets the pages too, as when the set has other records.

  // ---- The file
  ErrorCode SaveTSLV(QMTSLVStream&) override;  // Works only within a save of the document.
  ErrorCode Save(QMTSLVStream&, SaveScope&, DSReadProgressListener* = nullptr);
  ErrorCode LoadTSLV(QMTSLVStream&);
  ErrorCode LoadSortIndexPages(DSReadProgressListener* = nullptr);  // Afterwards it needs no stream.
  // Lets go of the file. Unless `loadFirst`, what was not loaded yet is lost.
  ErrorCode ReleaseStreams(bool loadFirst);

 private:
  struct Stored;
  SRSavedRecords* records() const;
  std::optional<PageSlot> placeOf(uint32_t number) const;
  ErrorCode setIncluded(uint32_t number, bool);
  bool hasOwnOrder() const;
  void countIncluded();
  ErrorCode locate(uint32_t position, bool inFilterOrder, PageSlot&);
  PageSlot locateUnsorted(uint32_t position);
  ErrorCode mergeUpTo(uint32_t position, PageSlot&);
  void createMergedOrder();
  void dropMergedOrder();
  ErrorCode BuildIndexFromSavedIndex();

  ErrorCode attachStreams();
  ErrorCode ReadFilterStream();
  bool cursorsSuitTheSet() const;
  bool mergedOrderSuitsCursors() const;
  ErrorCode WriteSortIndex(SaveScope&, Stored&);
  ErrorCode WriteFilterStream(SaveScope&, Stored&);
  ErrorCode transfer(FieldSink, Stored&);

  DSDataSourceBase& source_;
  std::vector<DSPageCursor> cursors_;
  std::unique_ptr<DSRecordFilter> filter_;
  // For each page, the included records before it. Empty until they are counted.
  std::vector<uint32_t> includedBefore_;
  StoredPiece indexPiece_, filterPiece_;
  std::unique_ptr<IndexArray> merged_;  // page << 16 | slot
  std::unique_ptr<RunMerge> merge_;
  // Whether the cursors are there; whether nothing waits in the file; whether a stored order does.
  bool pagesBuilt_ = false, streamsAttached_ = true, storedOrderWaits_ = false;
};

}  // namespace vr
