// A view in a report's file. The merged order lies in the stream "DataViewSortIndex", a block for each page;
// the filter's bits lie in "DataViewRecordFilter", deflated in one. The older format stores no view.
//
//   95 { pages 2, place of the order, 94 for each page, queue: count 2 and pages 2, has a filter 2, [96],
//        has an order 2, it is complete 2, pages are built 2, [blocks 2, 109 ...], [place of the filter] }
//   a place is: stream id 4, start 4, length 4, format 2
#include "framework/base/progress_listener.h"
#include "framework/objects/record_form.h"
#include "report/document/report_document.h"
#include "report/saved/data_view.h"
#include "report/saved/record_compressor.h"
#include "report/sources/data_source_base.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

constexpr uint16_t kTag = 95, kVersion = 0x801;

ErrorCode transferPlace(FieldSink& sink, StreamDescriptor& where) {
  for (uint32_t* number : {&where.id, &where.start, &where.length})
    if (auto e = TransferValue(sink, *number, As::DWord)) return e;
  return TransferValue(sink, where.format, As::Word);
}

// Reads or writes a list. A list that is read grows only with its items.
template <class T, class F>
ErrorCode transferItems(FieldSink& sink, std::vector<T>& items, int64_t count, F one) {
  for (int64_t i = 0; i < count; ++i)
    if (auto e = one(sink.IsStoring() ? items[size_t(i)] : items.emplace_back())) return e;
  return 0;
}

bool isOfLaterProgram(const StoredPiece& piece) {
  return piece.where.format > Layout::Blocked;
}

}  // namespace

struct DSDataView::Stored {
  PiecePlace index, filter;
  std::vector<uint16_t> queue;  // the pages with records that are not merged yet (RunMerge::GetQueue)
  bool hasFilter = false, hasOrder = false, complete = false;
};

ErrorCode DSDataView::transfer(FieldSink sink, Stored& stored) {
  QMTSLVStream& stream = *sink.Records();
  const bool storing = sink.IsStoring();
  sink.stopTag = kEndOfDataSource;
  auto pages = int64_t(cursors_.size()), queued = int64_t(stored.queue.size()),
       blocks = int64_t(stored.index.blocks.size());
  auto cursor = [&](DSPageCursor& one) {
    return storing ? one.SaveTSLV(stream) : one.Load(stream);
  };
  auto page = [&](uint16_t& one) {
    return TransferValue(sink, one, As::Word);
  };
  auto block = [&](BlockRecord& one) {
    return storing ? one.SaveTSLV(stream) : one.ReadTSLV(stream);
  };

  if (auto e = sink.Begin(kTag, kVersion, 4)) return e;
  if (auto e = sink.Count(As::Word, pages)) return e;
  if (auto e = transferPlace(sink, stored.index.where)) return e;
  if (auto e = transferItems(sink, cursors_, pages, cursor)) return e;
  if (auto e = sink.Count(As::Word, queued)) return e;
  if (auto e = transferItems(sink, stored.queue, queued, page)) return e;
  if (auto e = TransferValue(sink, stored.hasFilter, As::Short)) return e;
  if (stored.hasFilter) {
    if (!storing) filter_ = std::make_unique<DSRecordFilter>();
    if (auto e = storing ? filter_->SaveTSLV(stream) : filter_->Load(stream)) return e;
  }
  if (auto e = TransferValue(sink, stored.hasOrder, As::Short)) return e;
  if (auto e = TransferValue(sink, stored.complete, As::Short)) return e;
  if (!storing && !sink.BytesLeft()) {  // Older records end here.
    pagesBuilt_ = pages > 0;
    return sink.End();
  }
  if (auto e = TransferValue(sink, pagesBuilt_, As::Short)) return e;
  if (stored.hasOrder) {
    if (auto e = sink.Count(As::Word, blocks)) return e;
    if (auto e = transferItems(sink, stored.index.blocks, blocks, block)) return e;
  }
  if (auto e = stored.hasFilter ? transferPlace(sink, stored.filter.where) : ErrorCode()) return e;
  return sink.End();
}

// ---- Saving

ErrorCode DSDataView::SaveTSLV(QMTSLVStream& stream) {
  SaveScope* scope = source_.GetDocument()->GetSaveScope();
  return scope ? Save(stream, *scope) : QMSetError(error::notSupported);
}

ErrorCode DSDataView::Save(QMTSLVStream& stream, SaveScope& scope, DSReadProgressListener* listener) {
  if (auto e = LoadSortIndexPages(listener)) return e;  // its old stream goes, whatever is written
  Stored stored;
  const bool older = stream.SaveFormat == OlderFormat;
  // What is picked from the records of another data source is not stored, but picked anew.
  const bool own = !older && source_.GetEffectiveSource() == &source_;
  stored.hasOrder = own && GetMergedCount();
  stored.hasFilter = own && filter_;
  if (listener) listener->OnBegin();
  ErrorCode failure = guarded([&] { return WriteSortIndex(scope, stored); });
  if (!failure) failure = WriteFilterStream(scope, stored);
  if (listener) listener->OnEnd(failure);
  if (failure || older) return failure;
  countIncluded();
  return transfer(FieldSink(stream, true), stored);
}

ErrorCode DSDataView::WriteSortIndex(SaveScope& scope, Stored& stored) {
  if (!stored.hasOrder) {
    indexPiece_.drop(scope, Layout::Blocked, stored.index);
    return 0;
  }
  const uint32_t count = merged_->GetRecordCount();
  stored.complete = count == GetRecordCount();
  if (!stored.complete) {
    if (!merge_) merge_ = std::make_unique<RunMerge>(*records(), cursors_, filter_.get());
    if (auto e = merge_->GetQueue(stored.queue)) return e;
  }
  if (indexPiece_.canKeep(Layout::Blocked, count)) return indexPiece_.keep(scope, stored.index);
  if (auto e = merged_->ClosePage()) return e;
  auto contents = [&](RecordCompressor& to) {
    return to.CompressPages(*merged_);
  };
  return indexPiece_.write(scope, Layout::Blocked, count, contents, stored.index);
}

ErrorCode DSDataView::WriteFilterStream(SaveScope& scope, Stored& stored) {
  if (!stored.hasFilter) {
    filterPiece_.drop(scope, Layout::Blocked, stored.filter);
    return 0;
  }
  if (filterPiece_.exists()) return filterPiece_.keep(scope, stored.filter);
  auto contents = [&](RecordCompressor& to) {
    return to.CompressBytes(filter_->GetBytes());
  };
  return filterPiece_.write(scope, Layout::Blocked, filter_->GetRecordCount(), contents, stored.filter);
}

// ---- Loading

ErrorCode DSDataView::LoadTSLV(QMTSLVStream& stream) {
  Reset();
  Stored stored;
  // The record lacks the names of the streams.
  stored.index.where = indexPiece_.where;
  stored.filter.where = filterPiece_.where;
  ErrorCode failure = guarded([&] { return transfer(FieldSink(stream, false), stored); });
  if (!failure) {
    static_cast<PiecePlace&>(indexPiece_) = stored.index;
    static_cast<PiecePlace&>(filterPiece_) = stored.filter;
    if (!(failure = indexPiece_.attach())) failure = filterPiece_.attach();
  }
  if (!failure && stored.hasOrder && !records()) failure = QMSetError(error::notSupported);
  if (failure) {
    Reset();
    return failure;
  }

  streamsAttached_ = false;
  storedOrderWaits_ = stored.hasOrder && indexPiece_.exists() && !isOfLaterProgram(indexPiece_);
  std::vector<bool> queued(cursors_.size());
  for (uint16_t page : stored.queue)
    if (page < queued.size()) queued[page] = true;
  // Pages that are not in the queue are merged to their end. Without an order, all are merged anew.
  for (size_t i = 0; i < cursors_.size(); ++i)
    if (!storedOrderWaits_ || !queued[i]) cursors_[i].position = storedOrderWaits_ ? cursors_[i].count : -1;
  if (!storedOrderWaits_) indexPiece_.release();
  if (filter_ && (!filterPiece_.exists() || isOfLaterProgram(filterPiece_))) DropFilterAndOrder();
  if (records() && hasOwnOrder()) records()->SetUnsorted(false);
  return 0;
}

bool DSDataView::cursorsSuitTheSet() const {
  const SRSavedRecords* set = records();
  if (cursors_.size() != (set && pagesBuilt_ ? set->GetPageCount() : 0)) return false;
  uint32_t first = 0;
  for (uint16_t page = 0; page < cursors_.size(); first += uint32_t(cursors_[page++].count)) {
    const DSPageCursor& cursor = cursors_[page];
    if (cursor.page != page || cursor.firstNumber != first ||
        uint32_t(cursor.count) != set->GetPageRecordCount(page))
      return false;
  }
  return true;
}

// Whether the merged order holds just the records that the cursors have passed, so that an unfinished merge
// can go on.
bool DSDataView::mergedOrderSuitsCursors() const {
  uint64_t given = 0;
  for (const DSPageCursor& cursor : cursors_) {
    if (cursor.IsLive() && filter_ && !filter_->IsIncluded(cursor.At(cursor.position))) return false;
    given += cursor.CountGiven(filter_.get());
  }
  return given == merged_->GetRecordCount();
}

ErrorCode DSDataView::ReadFilterStream() {
  if (!records()) return damagedSavedData();
  const size_t most = size_t(records()->GetPageCount()) * (records()->GetLargestPage() / 8 + 1);
  std::vector<uint8_t> bits;
  auto collect = [&](const void* bytes, size_t count) -> ErrorCode {
    if (count > most - bits.size()) return damagedSavedData();
    bits.insert(bits.end(), static_cast<const uint8_t*>(bytes), static_cast<const uint8_t*>(bytes) + count);
    return 0;
  };
  if (auto e = filterPiece_.readWhole(collect)) return e;
  return filter_->TakeBits(std::move(bits), *records());
}

// An order that does not fit is merged anew. A filter cannot be made again, so its damage is an error.
ErrorCode DSDataView::attachStreams() {
  if (streamsAttached_) return 0;
  if (auto e = records() ? records()->Load() : ErrorCode()) return e;
  if (!cursorsSuitTheSet() || (filter_ && !pagesBuilt_)) return damagedSavedData();
  if (auto e = filter_ ? ReadFilterStream() : ErrorCode()) return e;
  for (const DSPageCursor& cursor : cursors_)
    if (auto e = cursor.order.empty() ? ErrorCode() : records()->ArrangePage(cursor.page, cursor.order))
      return e;
  if (std::exchange(storedOrderWaits_, false)) {
    createMergedOrder();
    if (merged_->AttachBlocks(indexPiece_, 0, indexPiece_.blocks.size()) || !mergedOrderSuitsCursors())
      dropMergedOrder();
    indexPiece_.records = GetMergedCount();
  }
  streamsAttached_ = true;
  return 0;
}

ErrorCode DSDataView::LoadSortIndexPages(DSReadProgressListener* listener) {
  if (auto e = attachStreams()) return e;
  if (!merged_ || !indexPiece_.exists()) return 0;
  if (listener) listener->OnBegin();
  const ErrorCode failure = merged_->LoadAllPages();
  if (listener) listener->OnEnd(failure);
  return failure;
}

ErrorCode DSDataView::ReleaseStreams(bool loadFirst) {
  if (auto e = loadFirst ? LoadSortIndexPages() : ErrorCode()) return e;
  if (!loadFirst && !streamsAttached_) Reset();
  if (!loadFirst && indexPiece_.exists()) dropMergedOrder();
  indexPiece_.release();
  filterPiece_.release();
  return 0;
}

}  // namespace vr
