/*
 * Keeps the records of a run in parallel arrays, one of record bytes and one of formula values, so
 * that one page and slot finds both parts. Appending fills the open pages; when one is full, both
 * are sorted by the same slots and closed together, and the shared writer is waited for at the
 * end. Reading first loads what is still in the file and sorts the open page, then turns a number
 * into a page and slot, directly or through an old index. Memos are found by sequence number, so
 * sorting does not disturb them. Where there are no record bytes, the formula array alone decides
 * the pages.
 */
#include "report/saved/saved_records.h"

#include "report/saved/memo_values.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

constexpr uint32_t kIndexBudget = 16384;  // bytes in memory

ErrorCode commit(SavedRecordArray* array) {
  return withCause(error::savedArrayNotCommitted, array ? array->Commit() : ErrorCode());
}

// A part of a record that the set does not have comes out empty.
ErrorCode readInto(SavedRecordArray* array, PageSlot at, RecordBytes& bytes) {
  // Without an array the size becomes 0, so the bytes of an earlier record cannot pass for those
  // of this one.
  bytes.resize(array ? array->GetShape().width : 0);
  return array ? array->GetRecord(at, bytes) : ErrorCode();
}

}  // namespace

// ---- The set's life

SRSavedRecords::SRSavedRecords(DSDataSourceBase& source, const SavedRecordsShape& shape)
    : source_(source),
      shape_(shape),
      order_(source),
      recordPiece_(source, "SavedRecordsStream"),
      memoPiece_(source, "MemoValuesStream"),
      formulaPiece_(source, "FormulaRecordsStream"),
      indexPiece_(source, "IndexStream"),
      kinds_(source.GetSharedStorages()),
      self_(std::make_shared<SRSavedRecords*>(this)) {
  buildArrays();
}

SRSavedRecords::~SRSavedRecords() = default;

std::unique_ptr<SavedRecordArray> SRSavedRecords::makeArray(RecordKind kind, uint16_t width) {
  // A part without width has no array at all, which is why the other methods test for null.
  if (!width) return nullptr;
  // The read-ahead is divided by width: with records of 300 bytes and formulas of 100, they get 30
  // MB and 10 MB of the 40. The divisor is not 0, since the width is one of its terms.
  const PageCacheLimits share{kReadAhead * width / (shape_.recordLength + shape_.formulaLength), kMostPages};
  auto array = std::make_unique<SavedRecordArray>(PageShape{kind, width, kRecordsPerPage}, kPageByteBudget,
                                                  &kinds_, writer_, share);
  array->SetUnsorted(shape_.unsorted);
  return array;
}

void SRSavedRecords::buildArrays() {
  // The writer is shared by the arrays, so it must stop before they are replaced.
  writer_.StopWriter();
  records_ = makeArray(RecordKind::Record, shape_.recordLength);
  index_ = nullptr;
  if (hasIndex_)
    index_ = std::make_unique<IndexArray>(RecordKind::Index, kRecordsPerPage, kIndexBudget, &kinds_);
  memos_ = nullptr;
  if (shape_.memoFields)
    memos_ = std::make_unique<MemoValueSet>(shape_.memoFields, RecordKind::MemoEntry, RecordKind::MemoData,
                                            kinds_, writer_);
  buildFormulaArrays();
  // The record stores start afresh. A view still uses the store of its order.
  for (RecordKind kind : {RecordKind::Index, RecordKind::Record, RecordKind::MemoData, RecordKind::Formula})
    kinds_.Remove(kind);
  // The new arrays have no open page yet, so there is nothing to sort.
  currentPageSorted_ = true;
}

void SRSavedRecords::buildFormulaArrays() {
  formulas_ = makeArray(RecordKind::Formula, shape_.formulaLength);
  secondMemos_ = nullptr;
  if (shape_.secondMemoFields)
    secondMemos_ = std::make_unique<MemoValueSet>(shape_.secondMemoFields, RecordKind::MemoEntry2,
                                                  RecordKind::MemoData2, kinds_, writer_);
}

ErrorCode SRSavedRecords::ResetSavedRecords(const SavedRecordsShape& shape) {
  for (StoredPiece* piece : pieces()) {
    piece->release();
    piece->where.format = Layout::Blocked;
  }
  shape_ = shape;
  recordCount_ = 0;
  finished_ = hasIndex_ = false;
  // Nothing is left in a file after the pieces were released, so the set counts as loaded and Load
  // does nothing.
  memosEnabled_ = loaded_ = true;
  carried_ = {};
  return withCause(error::savedDataNotReset, guarded([&] { buildArrays(); }));
}

ErrorCode SRSavedRecords::ResetFormulaRecords(uint16_t formulaLength, uint16_t secondMemoFields) {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    // The records stay while their formulas are replaced, so their open page is closed and written
    // before the writer stops. Closing it also fixes the page sizes that the new formula pages
    // have to follow.
    if (auto e = closeCurrentPages()) return e;
    if (auto e = waitForWriter()) return e;
    writer_.StopWriter();
    shape_.formulaLength = formulaLength;
    shape_.secondMemoFields = secondMemoFields;
    formulaPiece_.release();
    buildFormulaArrays();
    kinds_.Remove(RecordKind::Formula);
    kinds_.Remove(RecordKind::MemoData2);
    return 0;
  });
  return withCause(error::savedFormulasNotReset, failure);
}

void SRSavedRecords::DropIndex() {
  // The array, its piece and the flag go together: MapRecordNumber asks the flag, ReadIndexEntry
  // the array.
  index_ = nullptr;
  indexPiece_.release();
  hasIndex_ = false;
}

void SRSavedRecords::SetUnsorted(bool unsorted) {
  shape_.unsorted = unsorted;
  for (SavedRecordArray* array : {records_.get(), formulas_.get()})
    if (array) array->SetUnsorted(unsorted);
}

void SRSavedRecords::SetSortFields(SortFieldList fields, bool propagate) {
  if (propagate) SetUnsorted(fields.empty());
  order_.SetFields(std::move(fields));
  // The open page has to be sorted again by the new fields, unless the set is unsorted. Pages that
  // are closed already are not sorted again here; SortPage does that.
  currentPageSorted_ = shape_.unsorted;
}

// ---- Filling

// Whatever can fail comes before the record is added to any array, so that all stay in step.
ErrorCode SRSavedRecords::AppendRecord(DSRecordStore& record) {
  // An error from pages that were written meanwhile comes out here, before this record changes
  // anything.
  if (auto e = writer_.FinishWrittenPages()) return QMSetError(error::savedDataRecordNotAppended, e);
  if (auto e = Load()) return QMSetError(error::savedDataRecordNotAppended, e);
  if (records_ && record.record.size() != shape_.recordLength)
    return QMSetError(error::savedDataRecordNotAppended, QMSetError(error::noRecordToAppend));
  // The counts differ while formulas are being evaluated again. A record added then would get its
  // formula values in the slot of an earlier one.
  if (formulas_ &&
      (record.formulas.size() != shape_.formulaLength || formulas_->GetRecordCount() != recordCount_))
    return QMSetError(error::savedDataFormulaRecordNotAppended, QMSetError(error::noRecordToAppend));

  // The two arrays may fill up at different counts, but both pages close as soon as one is full.
  // Otherwise a slot would no longer mean the same record in both.
  if ((records_ && records_->IsPageFull()) || (formulas_ && formulas_->IsPageFull()))
    if (auto e = closeCurrentPages()) return QMSetError(error::savedDataRecordNotAppended, e);
  if (pagedArray() && pagedArray()->IsFull())
    return QMSetError(error::savedDataRecordNotAppended, QMSetError(error::recordIndexOutOfRange));
  if (memos_) {
    // When memos are off, an empty span is still appended rather than the call left out, since
    // memos are looked up by the record's sequence number.
    const auto values = memosEnabled_ ? std::span(record.memos) : std::span<DSMemoValueBuffer>();
    if (auto e = memos_->Append(values)) return QMSetError(error::savedDataRecordNotAppended, e);
  }

  if (auto e = records_ ? records_->AppendRecord(record.record) : ErrorCode())
    return QMSetError(error::savedDataRecordNotAppended, e);
  if (auto e = formulas_ ? formulas_->AppendRecord(record.formulas) : ErrorCode())
    return QMSetError(error::savedDataFormulaRecordNotAppended, e);
  record.memos.clear();
  ++recordCount_;
  // The new record may belong further up in the open page. Sorting waits until the page is read or
  // closed, so that a run of appends sorts once.
  currentPageSorted_ = shape_.unsorted;
  // An index from a file knows nothing of the new record.
  if (hasIndex_) DropIndex();
  return 0;
}

ErrorCode SRSavedRecords::sortCurrentPage() {
  const uint32_t count = pagedArray() ? pagedArray()->GetCurrentCount() : 0;
  if (!currentPageSorted_ && !shape_.unsorted && count > 1) {
    RecordPair all;
    if (records_) all.record = records_->GetCurrentRecords();
    if (formulas_) all.formulas = formulas_->GetCurrentRecords();
    SlotOrder slots;
    // No slots come back when the records are in order already. On failure the flag stays false,
    // so the next read or close tries again.
    if (auto e = order_.Sort(all, count, slots)) return QMSetError(error::savedDataNotSorted, e);
    // Here the records really move, and both arrays by the same slots; ArrangePage, in contrast,
    // leaves each record its slot.
    for (SavedRecordArray* array : {records_.get(), formulas_.get()})
      if (array && !slots.empty()) array->ReorderCurrentPage(slots);
  }
  currentPageSorted_ = true;
  return 0;
}

// Closes the current pages of records and of formula values; neither if one of them has no store.
ErrorCode SRSavedRecords::closeCurrentPages() {
  if (!pagedArray() || !pagedArray()->GetCurrentCount()) return 0;
  // Sorting comes before closing, because only the open page can have its records moved. A merge
  // relies on each page being in order.
  if (auto e = sortCurrentPage()) return e;
  for (SavedRecordArray* array : {records_.get(), formulas_.get()})
    if (auto e = array ? array->EnsureStore() : ErrorCode()) return e;
  for (SavedRecordArray* array : {records_.get(), formulas_.get()})
    if (auto e = array ? closePage(*array) : ErrorCode()) return e;
  return 0;
}

ErrorCode SRSavedRecords::closePage(SavedRecordArray& array) {
  // The layout is asked for only before the first page is closed, so the later pages of the array
  // keep to it.
  if (!array.GetPageCount()) array.SetLayout(source_.layout(array.GetShape().kind));
  return array.ClosePage();
}

ErrorCode SRSavedRecords::waitForWriter() {
  // The errors are collected after the wait; before it, the last pages might still be on their
  // way.
  writer_.WaitForWriter();
  return writer_.FinishWrittenPages();
}

ErrorCode SRSavedRecords::FinishReading() {
  finished_ = true;
  if (auto e = closeCurrentPages()) return QMSetError(error::savedDataNotFinished, e);
  // Formula values that must be evaluated again are not committed.
  SavedRecordArray* formulas = NeedsFormulaRecords() ? nullptr : formulas_.get();
  for (SavedRecordArray* array : {records_.get(), formulas, memos_ ? &memos_->GetEntries() : nullptr})
    if (auto e = commit(array)) return QMSetError(error::savedDataNotFinished, e);
  // Waiting comes last, so that a failure to write the pages just closed is reported by this call.
  return withCause(error::savedDataNotFinished, waitForWriter());
}

// A page of formula values ends where its page of records does, however wide the values are.
ErrorCode SRSavedRecords::AppendFormulaRecord(const DSRecordStore& record) {
  if (!formulas_) return 0;
  auto closeWhenComplete = [&] {
    // The number of closed formula pages is also the number of the open one. If the pages of
    // records hold 1000 and 400, formula page 0 closes at 1000 and page 1 at 400.
    const bool complete =
        records_ ? formulas_->GetCurrentCount() == records_->GetPageRecordCount(formulas_->GetPageCount())
                 : formulas_->IsPageFull();
    return complete && formulas_->GetCurrentCount() ? closePage(*formulas_) : ErrorCode();
  };
  ErrorCode e = writer_.FinishWrittenPages();
  if (!e) e = Load();
  // There can be no more formula records than records; one more is refused before anything is
  // stored.
  if (!e && formulas_->GetRecordCount() >= recordCount_) e = QMSetError(error::recordIndexOutOfRange);
  if (!e) e = formulas_->EnsureStore();
  if (!e) e = formulas_->AppendRecord(record.formulas);
  if (!e) e = closeWhenComplete();
  return withCause(error::laterFormulaRecordNotAppended, e);
}

ErrorCode SRSavedRecords::FinishFormulaRecords() {
  // While formula records are still lacking, the page stays open, and FlushArrays leaves the
  // formulas out.
  if (auto e = formulas_ && !NeedsFormulaRecords() ? closeCurrentPages() : ErrorCode())
    return QMSetError(error::savedDataNotFinished, e);
  return withCause(error::savedDataNotFinished, waitForWriter());
}

ErrorCode SRSavedRecords::RewriteFormulaRecords(uint16_t page, std::span<const std::byte> records) {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = readyToRead()) return e;
    if (!hasFormulasOf(page)) return QMSetError(error::recordIndexOutOfRange);
    // The next save is to write them, not to keep those of the file.
    if (formulaPiece_.exists()) {
      // The other pages may lie only in the file, so all are loaded before the piece is released.
      if (auto e = formulas_->LoadAllPages()) return e;
      formulaPiece_.release();
    }
    return formulas_->RewritePage(page, records);
  });
  return withCause(error::laterFormulaRecordNotAppended, failure);
}

// ---- Pages

uint16_t SRSavedRecords::GetPageCount() const {
  const RecordArray* array = pagedArray();
  // The open page counts as soon as it holds a record: two closed pages and one record make three.
  return array ? uint16_t(array->GetPageCount() + (array->GetCurrentCount() > 0)) : 0;
}

uint32_t SRSavedRecords::GetPageRecordCount(uint16_t page) const {
  return pagedArray() ? pagedArray()->GetPageRecordCount(page) : 0;
}

uint32_t SRSavedRecords::GetLargestPage() const {
  uint32_t largest = 0;
  for (uint16_t page = 0; page < GetPageCount(); ++page)
    largest = std::max(largest, GetPageRecordCount(page));
  return largest;
}

bool SRSavedRecords::HasIrregularPages() const {
  // Before loading there are no pages to look at, so the answer is the one read from the file.
  if (!loaded_) return carried_.irregularPages;
  return pagedArray() && pagedArray()->HasPartialPages(finished_ && !pagedArray()->GetCurrentCount());
}

ErrorCode SRSavedRecords::SortPage(uint16_t page, SlotOrder& slots) {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = readyToRead()) return e;
    const uint32_t count = GetPageRecordCount(page);
    if (!count) return QMSetError(error::recordIndexOutOfRange);
    RecordBytes records, formulas;
    if (auto e = records_ ? records_->LoadRecords(page, records) : ErrorCode()) return e;
    // Without a complete page of formula values the records are sorted by their own bytes alone.
    if (auto e = hasFormulasOf(page) ? formulas_->LoadRecords(page, formulas) : ErrorCode()) return e;
    if (auto e = order_.Sort({records, formulas}, count, slots)) return e;
    return ArrangePage(page, slots);
  });
  return withCause(error::savedPageNotSorted, failure);
}

ErrorCode SRSavedRecords::GetReadingOrder(uint16_t page, SlotOrder& slots) {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = readyToRead()) return e;
    RecordBytes records;
    // The formula values are not needed, since the sequence number lies in the record's bytes.
    if (auto e = records_ ? records_->LoadRecords(page, records) : ErrorCode()) return e;
    // An order without fields is that of the sequence numbers.
    return RecordOrder(source_).Sort({records, {}}, GetPageRecordCount(page), slots);
  });
  return withCause(error::savedPageNotSorted, failure);
}

bool SRSavedRecords::hasFormulasOf(uint16_t page) const {
  // While formulas are evaluated again, a page that is only partly filled counts as having none,
  // as its slots do not yet match those of the records.
  return formulas_ && formulas_->GetPageRecordCount(page) == GetPageRecordCount(page);
}

ErrorCode SRSavedRecords::ArrangePage(uint16_t page, const SlotOrder& slots) {
  if (auto e = readyToRead()) return e;
  if (auto e = records_ ? records_->ArrangePage(page, slots) : ErrorCode()) return e;
  return hasFormulasOf(page) ? formulas_->ArrangePage(page, slots) : ErrorCode();
}

// ---- Reading

ErrorCode SRSavedRecords::prepareReading() {
  if (auto e = Load()) return e;
  // Sorting moves the records of the open page, so it must come before a slot is read.
  return sortCurrentPage();
}

ErrorCode SRSavedRecords::MapRecordNumber(uint32_t number, bool naturalOrder, PageSlot& at) {
  ErrorCode e = Load();
  // One page is in sorted order by itself, so its places serve directly. With several, only the
  // index knows the order of all, and without one ReadIndexEntry fails.
  if (!e && !shape_.unsorted && !naturalOrder && (hasIndex_ || GetPageCount() > 1))
    return ReadIndexEntry(number, at);
  if (!e) e = pagedArray() ? pagedArray()->Locate(number, at) : QMSetError(error::recordIndexOutOfRange);
  return withCause(error::savedDataRecordNotFound, e);
}

ErrorCode SRSavedRecords::ReadIndexEntry(uint32_t position, PageSlot& at) {
  ErrorCode e = Load();
  if (!e && !index_) e = QMSetError(error::recordIndexOutOfRange);
  // The entry is copied straight over the page and slot, so PageSlot must keep the layout of an
  // index entry.
  if (!e) e = index_->GetRecordByNumber(position, std::as_writable_bytes(std::span(&at, 1)));
  // An entry from a damaged file could name a slot that its page does not have.
  if (!e && at.slot >= GetPageRecordCount(at.page)) e = damagedSavedData();
  return withCause(error::savedDataRecordNotFound, e);
}

ErrorCode SRSavedRecords::ReadRecord(uint32_t number, DSRecordStore& record, int parts, bool naturalOrder) {
  // Behind the last record of a set that is still being filled, this is no end of data, and the
  // search for the number fails instead.
  record.endOfData = finished_ && number >= recordCount_;
  if (record.endOfData) return 0;
  PageSlot at;
  if (auto e = MapRecordNumber(number, naturalOrder, at)) return e;
  return ReadRecordAt(at, record, parts);
}

ErrorCode SRSavedRecords::ReadRecordAt(PageSlot at, DSRecordStore& record, int parts) {
  if (auto e = readyToRead()) return QMSetError(error::savedDataRecordNotRead, e);
  // Values that were taken from the record borrow its bytes, so they are forgotten before the
  // bytes are overwritten.
  record.BeginRecord();
  const bool memos = parts & Memos && memos_;  // which are found by the record's sequence number
  // Asking for memos alone still reads the record, because its sequence number is needed to find
  // them.
  if (parts & Record || memos)
    if (auto e = readInto(records_.get(), at, record.record))
      return QMSetError(error::savedDataRecordNotRead, e);
  if (parts & Formulas)
    if (auto e = readInto(formulas_.get(), at, record.formulas))
      return QMSetError(error::savedDataFormulaRecordNotRead, e);
  return parts & Memos ? ReadMemoValues(record) : ErrorCode();
}

ErrorCode SRSavedRecords::ReadRecordPair(PageSlot at, std::span<std::byte> record,
                                         std::span<std::byte> formulas) {
  ErrorCode e = readyToRead();
  // A part is skipped if the set has none or the caller gave no room for it, so a merge can pass
  // an empty span.
  if (!e && records_ && !record.empty()) e = records_->GetRecord(at, record);
  if (e) return QMSetError(error::savedDataRecordNotRead, e);
  if (formulas_ && !formulas.empty()) e = formulas_->GetRecord(at, formulas);
  return withCause(error::savedDataFormulaRecordNotRead, e);
}

ErrorCode SRSavedRecords::ReadMemoValues(DSRecordStore& record) {
  return ReadMemoValues(record, record.GetSequenceNumber());
}

ErrorCode SRSavedRecords::ReadMemoValues(DSRecordStore& record, uint32_t sequenceNumber) {
  // Cleared first, so that after a failure the memos of an earlier record do not stay behind.
  record.memos.clear();
  ErrorCode e = Load();
  // A file can switch the memos off and yet hold entries; those are still read.
  if (!e && memos_ && (memosEnabled_ || memos_->GetEntries().GetRecordCount()))
    e = memos_->ReadRecord(sequenceNumber, record.memos);
  return withCause(error::savedDataRecordNotRead, e);
}

// ---- Memory

uint64_t SRSavedRecords::GetBytesInMemory() const {
  // The memo sets are not part of the sum.
  return (records_ ? records_->GetBytesInMemory() : 0) + (formulas_ ? formulas_->GetBytesInMemory() : 0) +
         (index_ ? index_->GetBytesInMemory() : 0);
}

void SRSavedRecords::ReleaseCaches() {
  for (SavedRecordArray* array : {records_.get(), formulas_.get(), memos_ ? &memos_->GetEntries() : nullptr,
                                  secondMemos_ ? &secondMemos_->GetEntries() : nullptr})
    if (array) array->ReleasePageTable();
  if (index_) index_->ReleasePageTable();
}

void SRSavedRecords::ReleaseStores() {
  // The writer stops before the stores that it writes to are removed.
  writer_.StopWriter();
  kinds_.RemoveAll();
}

ErrorCode SRSavedRecords::FlushArrays() {
  // The pages must be closed and the writer done before the arrays are flushed, since both still
  // add to what the stores hold.
  ErrorCode e = closeCurrentPages();
  if (!e) e = waitForWriter();
  if (!e && records_) e = records_->FlushToStore();
  if (e) return QMSetError(error::savedRecordsNotWritten, e);
  // Formula records that are still being evaluated again keep their page open, and are not saved.
  if (auto e = formulas_ && !formulas_->GetCurrentCount() ? formulas_->FlushToStore() : ErrorCode())
    return QMSetError(error::savedFormulasNotWritten, e);
  if (auto e = index_ ? index_->FlushToStore() : ErrorCode()) return QMSetError(error::savedIndexNotWritten, e);
  if (auto e = memos_ ? memos_->Flush() : ErrorCode()) return QMSetError(error::savedMemosNotWritten, e);
  return withCause(error::savedFormulaMemosNotWritten, secondMemos_ ? secondMemos_->Flush() : ErrorCode());
}

}  // namespace vr
