// A record set in a report's file: these records in the directory of saved data, and a piece in each of four
// streams.
//
//   44 { count of sort fields 2 }
//   45 { record length 2, memo fields 2, formula record length 2, records 4,
//        unsorted 2, sorted by a server 2, memos enabled 2, finished 2, irregular pages 2, reserved 2,
//        stream id 4 and format 2 of: records, memos, formulas, index;  has an index 2,
//        start 4 and length 4 of: records, formulas, index, memos;      older reports end before these, and
//        two memo positions 4,                                          have streams to themselves
//        in the current format: counts 2 of the blocks of records, formulas, index, memos; then those (109) }
//   38 for each sort field
//   46
//
//   SavedRecordsStream     the pages of the records, then those of their memo entries
//   FormulaRecordsStream   pages that end where those of the records do
//   MemoValuesStream       see memo_values.h
//   IndexStream            pages of (page 2, slot 2) in sorted order; never in the current format
#include "framework/app/module_app.h"
#include "report/document/report_document.h"
#include "report/document/save_scope.h"
#include "report/saved/memo_values.h"
#include "report/saved/record_compressor.h"
#include "report/saved/saved_records.h"
#include "report/sources/data_source_base.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

constexpr uint16_t kCountTag = 44, kHeaderTag = 45, kRecordVersion = 0x701;
constexpr uint16_t kArchiveVersion = 1280;

// The pieces in the order of their ids, and the order in which their ranges and blocks are stored.
constexpr size_t kRecords = 0, kMemos = 1, kFormulas = 2, kIndex = 3;
// Ids and formats are stored in the order 0, 1, 2, 3, but ranges, block counts and blocks in the
// order 0, 2, 3, 1, so the memos come last there. Another order here would misread reports already
// stored.
constexpr size_t kRangeOrder[] = {kRecords, kFormulas, kIndex, kMemos};

// The sink decides whether the values are read or written, so writeHeader and readPlaces share
// this one order.
ErrorCode transferRanges(FieldSink& sink, const std::array<PiecePlace*, 4>& places) {
  for (size_t i : kRangeOrder)
    if (auto e = TransferValues(sink, As::DWord, places[i]->where.start, places[i]->where.length)) return e;
  return 0;
}

void runIdle() {
  if (QMModuleApp* application = QMGetModuleApp()) application->RunIdle();
}

}  // namespace

// ---- The header

ErrorCode SRSavedRecords::transferCounts(FieldSink& sink) {
  // Both LoadTSLV and writeHeader come through here, so a field added or moved changes reading and
  // writing together. SerializeEx has a list of its own, because its format puts the formula
  // length before the memo fields.
  if (auto e = TransferValues(sink, As::Word, shape_.recordLength, shape_.memoFields, shape_.formulaLength))
    return e;
  if (auto e = TransferValues(sink, As::DWord, recordCount_)) return e;
  if (auto e = TransferValues(sink, As::Short, shape_.unsorted, carried_.sortedByServer, memosEnabled_,
                              finished_, carried_.irregularPages))
    return e;
  return TransferValues(sink, As::Word, carried_.reservedC);
}

// The ids, ranges and blocks must be final by now, so Save calls this after savePieces has filled
// them in. The order of the steps is the format, and readPlaces mirrors it.
ErrorCode SRSavedRecords::writeHeader(QMTSLVStream& stream, SavedPieces& saved) {
  FieldSink sink(stream, true);
  // The carried value is the one last read from a file, so it is brought up to date before
  // transferCounts writes it.
  carried_.irregularPages = HasIrregularPages();
  if (auto e = sink.Begin(kHeaderTag, kRecordVersion, 4)) return e;
  if (auto e = transferCounts(sink)) return e;
  for (PiecePlace& place : saved) {
    if (auto e = TransferValues(sink, As::DWord, place.where.id)) return e;
    if (auto e = TransferValues(sink, As::Word, place.where.format)) return e;
  }
  // The flag follows the stream that was written, not hasIndex_. In the blocked layout savePieces
  // drops the index, its id is 0, and the file must say that there is none, even if this set still
  // has one in memory.
  if (auto e = stream.WriteShort(saved[kIndex].where.id != 0)) return e;
  if (auto e = transferRanges(sink, {&saved[0], &saved[1], &saved[2], &saved[3]})) return e;
  // The positions apply to whole memo data. For blocked memo data zeros are written, which keeps
  // the length of the header the same.
  for (uint32_t base : carried_.memoBases)
    if (auto e = stream.WriteDWord(saved[kMemos].where.format == Layout::Whole ? base : 0)) return e;
  if (stream.SaveFormat == CurrentFormat) {
    // The count stored for the memos is that of the pages of memo entries, which sit at the end of
    // the records' blocks. It is needed even where the memo data are whole and have no blocks. A
    // set that was kept without being loaded has no pages to count, so the number read from its
    // file is passed on.
    const size_t memoPages = loaded_ && memos_ ? memos_->GetEntries().GetPageCount() : carried_.memoBlocks;
    for (size_t i : kRangeOrder)
      if (auto e = stream.WriteWord(uint16_t(i == kMemos ? memoPages : saved[i].blocks.size()))) return e;
    for (size_t i : kRangeOrder)
      for (const BlockRecord& block : saved[i].blocks)
        if (auto e = block.SaveTSLV(stream)) return e;
  }
  return sink.End();
}

// The header has grown over time, so what is left of it decides how far this reads: ids and
// formats, the index flag, then perhaps ranges, memo positions and blocks. Whatever is absent
// keeps the value it had after the reset.
ErrorCode SRSavedRecords::readPlaces(FieldSink& sink, SavedPieces& places) {
  for (PiecePlace& place : places) {
    if (auto e = TransferValues(sink, As::DWord, place.where.id)) return e;
    if (auto e = TransferValues(sink, As::Word, place.where.format)) return e;
    // Clearing the places leaves the set without streams. The report still opens, and a later load
    // of a set with records fails with savedDataStreamNotOpened.
    if (place.where.format > Layout::Blocked) {  // A later program wrote it, and what follows is unknown.
      places = {};
      return 0;
    }
  }
  if (auto e = TransferValues(sink, As::Short, hasIndex_)) return e;
  if (!sink.BytesLeft()) {
    // No ranges follow, so a piece owns its stream from the first byte to the last. The mark makes
    // StoredPiece::readWhole take the length from the file, and load give the stream up
    // afterwards.
    for (PiecePlace& place : places) place.isPrivate = place.where.id != 0;
    return 0;
  }
  if (auto e = transferRanges(sink, {&places[0], &places[1], &places[2], &places[3]})) return e;
  for (uint32_t& base : carried_.memoBases)
    if (auto e = sink.BytesLeft() ? TransferValues(sink, As::DWord, base) : ErrorCode()) return e;
  if (version_ != CurrentFormat || !sink.BytesLeft()) return 0;

  uint16_t counts[4];
  for (size_t i : kRangeOrder)
    if (auto e = TransferValues(sink, As::Word, counts[i])) return e;
  carried_.memoBlocks = counts[kMemos];
  // The count was stored for the split of the records' blocks and is saved in memoBlocks just
  // above. Whole memo data have no blocks in the header, and reading some would take the bytes of
  // something else.
  if (places[kMemos].where.format <= Layout::Whole) counts[kMemos] = 0;
  for (size_t i : kRangeOrder)
    while (places[i].blocks.size() < counts[i])
      if (auto e = places[i].blocks.emplace_back().ReadTSLV(*sink.Records())) return e;
  return 0;
}

// Whatever a piece says of its format, without blocks it is whole.
ErrorCode SRSavedRecords::attachPieces(SavedPieces& places) {
  // The arrays depend on the shape, so the counts must have been read before. The records
  // themselves wait for the first load.
  buildArrays();
  loaded_ = false;
  for (size_t i = 0; i < places.size(); ++i) {
    PiecePlace& place = places[i];
    StoredPiece& piece = *pieces()[i];
    if (!place.where.id) continue;
    // The file stores ids but no names. The name is copied from the piece before the assignment
    // below overwrites it.
    place.where.name = piece.where.name;
    place.where.format = place.blocks.empty() ? Layout::Whole : Layout::Blocked;
    place.records = recordCount_;
    static_cast<PiecePlace&>(piece) = std::move(place);
    if (auto e = piece.attach()) return e;
  }
  // A flag without a stream behind it counts as no index.
  hasIndex_ = hasIndex_ && indexPiece_.exists();
  return 0;
}

// The order of the calls matters: version_ tells readPlaces whether blocks can follow, and
// transferCounts supplies the shape and record count that attachPieces uses. The number of sort
// fields comes first, in a record of its own, while the fields themselves stand after the header.
ErrorCode SRSavedRecords::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = ResetSavedRecords({})) return e;
  version_ = stream.SaveFormat;
  FieldSink sink(stream, false);
  sink.stopTag = kEndOfSavedRecords;
  uint16_t sortFieldCount = 0;
  if (auto e = sink.Begin(kCountTag, kRecordVersion, 1)) return e;
  if (auto e = TransferValues(sink, As::Word, sortFieldCount)) return e;
  if (auto e = sink.End()) return e;

  SavedPieces places;
  if (auto e = sink.Begin(kHeaderTag, kRecordVersion, 4)) return e;
  if (auto e = transferCounts(sink)) return e;
  if (auto e = readPlaces(sink, places)) return e;
  if (auto e = sink.End()) return e;
  if (auto e = attachPieces(places)) return e;

  SortFieldList fields;
  while (sortFieldCount--) {
    SortField field;
    if (auto e = field.ReadTSLV(stream)) return e;
    addSortField(fields, field);
  }
  order_.SetFields(std::move(fields));
  if (auto e = readMark(stream, kEndOfSavedRecords, kDirectoryEnd, kRecordVersion)) return e;
  // Blocks cost no reading, so damage in them shows now, while the report can still open without its data.
  const bool blocked = recordPiece_.where.format == Layout::Blocked && recordPiece_.exists();
  return blocked ? withCause(error::savedDataTransferFailed, loadRecords()) : ErrorCode();
}

// Reads the archive format, which has neither ranges nor blocks: each piece that has an id owns
// its stream. Storing is refused, since saving goes through SaveTSLV.
ErrorCode SRSavedRecords::SerializeEx(QMArchive& archive) {
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (archive.IsStoring()) return QMSetError(error::notSupported);
    if (auto e = archive.ReadVersion({kArchiveVersion})) return e;
    if (auto e = ResetSavedRecords({})) return e;
    FieldSink sink(archive);
    SavedPieces places;
    if (auto e = TransferValues(sink, As::Word, shape_.recordLength, shape_.formulaLength, shape_.memoFields,
                                shape_.secondMemoFields))
      return e;
    if (auto e = TransferValues(sink, As::DWord, recordCount_)) return e;
    if (auto e = TransferValues(sink, As::Short, shape_.unsorted, carried_.reservedA, carried_.sortedByServer,
                                memosEnabled_, finished_, carried_.irregularPages, carried_.reservedC))
      return e;
    // Five ids are stored for four pieces. The fourth belongs to none of them and is carried along
    // just to keep the index id in its place.
    if (auto e = TransferValues(sink, As::DWord, places[kRecords].where.id, places[kMemos].where.id,
                                places[kFormulas].where.id, carried_.unusedStream, places[kIndex].where.id))
      return e;
    if (auto e = TransferValues(sink, As::Short, hasIndex_)) return e;
    for (PiecePlace& place : places) place.isPrivate = place.where.id != 0;
    return attachPieces(places);
  });
  return withCause(error::savedDataTransferFailed, failure);
}

ErrorCode SRSavedRecords::LoadFromArchive(QMArchive& archive, DSDataSourceBase& source,
                                          Ref<SRSavedRecords>& set) {
  int16_t absent = 0;
  uint16_t isNew = 0;
  // An absent set is no error: e is 0 then, so the caller gets success and its reference is left
  // as it was.
  if (auto e = archive.ReadShort(absent); e || absent) return e;
  if (auto e = archive.ReadWord(isNew)) return e;
  // For any other value of isNew the set passed in is read again, and a null one ends in
  // memoryFull.
  if (isNew == 1) set = makeRef<SRSavedRecords>(source);
  return set ? set->SerializeEx(archive) : QMSetError(error::memoryFull);
}

// ---- Loading the records

ErrorCode SRSavedRecords::load(DSReadProgressListener* listener) {
  if (listener) listener->OnBegin();
  const ErrorCode failure = guarded([&] { return loadArrays(listener); });
  if (listener) listener->OnEnd(failure);
  // Some arrays may be filled and others not, so all are built afresh. loaded_ is not set, and the
  // set does not pass for a loaded one.
  if (failure) {
    buildArrays();
    return QMSetError(error::savedDataTransferFailed, failure);
  }
  loaded_ = true;
  // A piece with a stream to itself gives it up here. Pieces that share a stream stay attached,
  // because blocked pages are fetched from it later.
  for (StoredPiece* piece : pieces())
    if (piece->isPrivate) piece->release();
  return 0;
}

// The records come first because the later steps measure themselves against them: formulas compare
// pages, and memos ask how many entries were found. An empty set succeeds at once, without streams
// and without progress. Otherwise progress runs from 1 to 4 of 4.
ErrorCode SRSavedRecords::loadArrays(DSReadProgressListener* listener) {
  if (!recordCount_) return 0;
  constexpr ErrorCode (SRSavedRecords::*kSteps[])() = {
      &SRSavedRecords::loadRecords, &SRSavedRecords::loadFormulas, &SRSavedRecords::loadMemos,
      &SRSavedRecords::loadIndex};
  size_t done = 0;
  for (auto step : kSteps) {
    if (auto e = (this->*step)()) return e;
    if (listener) listener->OnProgress(++done, std::size(kSteps));
  }
  return 0;
}

ErrorCode SRSavedRecords::loadRecords() {
  SavedRecordArray* entries = memos_ ? &memos_->GetEntries() : nullptr;
  // Records can do without an array of their own if they consist of formula values alone. With
  // memos, or with no formulas either, a record count above zero contradicts the shape.
  if (!records_) return entries || !formulas_ ? damagedSavedData() : ErrorCode();
  if (!recordPiece_.exists()) return QMSetError(error::savedDataStreamNotOpened);
  if (recordPiece_.where.format == Layout::Whole) {
    if (auto e = LoadWholePages(recordPiece_, {records_.get(), entries})) return e;
  } else {
    // This must come before the subtraction, which is unsigned and would wrap. With 5 blocks and
    // memoBlocks 2, blocks 0 to 2 are records and blocks 3 and 4 are memo entries.
    if (carried_.memoBlocks > recordPiece_.blocks.size()) return damagedSavedData();
    const size_t pages = recordPiece_.blocks.size() - carried_.memoBlocks;
    if (auto e = records_->AttachBlocks(recordPiece_, 0, pages)) return e;
    if (auto e = entries ? entries->AttachBlocks(recordPiece_, pages, carried_.memoBlocks) : ErrorCode())
      return e;
  }
  // With memos disabled the entries may be fewer than the records. Otherwise there must be one for
  // each record.
  const bool entriesFit = !entries || !memosEnabled_ || entries->GetRecordCount() == recordCount_;
  return records_->GetRecordCount() == recordCount_ && entriesFit ? ErrorCode() : damagedSavedData();
}

// Formula records that do not match the records are dropped, and NeedsFormulaRecords says so.
ErrorCode SRSavedRecords::loadFormulas() {
  if (!formulas_ || !formulaPiece_.exists()) return 0;
  if (auto e = formulas_->LoadPages(formulaPiece_)) return e;
  // Equal totals do not prove equal pages: 60 and 40 records make 100, and so do 50 and 50.
  // Therefore the pages are checked one by one as well, until one fails.
  bool inStep = formulas_->GetRecordCount() == recordCount_;
  for (uint16_t page = 0; inStep && page < GetPageCount(); ++page) inStep = hasFormulasOf(page);
  if (inStep) return 0;
  buildFormulaArrays();
  // Without its stream the piece no longer exists for a later save, which then cannot carry the
  // stale formulas on.
  formulaPiece_.release();
  return 0;
}

ErrorCode SRSavedRecords::loadMemos() {
  // The entries were read by loadRecords. If there are none, a missing memo stream is no damage.
  if (!memos_ || !memos_->GetEntries().GetRecordCount()) return 0;
  if (!memoPiece_.exists()) return QMSetError(error::savedDataStreamNotOpened);
  return memoPiece_.where.format == Layout::Whole ? memos_->Open(memoPiece_)
                                                  : memos_->AttachBlocks(memoPiece_);
}

// A view can do without it.
ErrorCode SRSavedRecords::loadIndex() {
  // A read error is swallowed on purpose here, and an index of the wrong length is treated the
  // same way.
  if (hasIndex_ && (index_->LoadPages(indexPiece_) || index_->GetRecordCount() != recordCount_)) DropIndex();
  return 0;
}

bool SRSavedRecords::NeedsFormulaRecords() const {
  // Before a load the formula array says nothing about the file, so the answer is no until then.
  return loaded_ && formulas_ && formulas_->GetRecordCount() != recordCount_;
}

// Load may do no more than attach blocks. This brings the pages themselves in, so that the set no
// longer depends on its streams.
ErrorCode SRSavedRecords::LoadAllPages() {
  if (auto e = Load()) return e;
  ErrorCode e = index_ ? index_->LoadAllPages() : ErrorCode();
  if (!e && records_) e = records_->LoadAllPages();
  if (!e && formulas_) e = formulas_->LoadAllPages();
  if (!e && memos_) e = memos_->LoadAllPages();
  return withCause(error::savedDataTransferFailed, e);
}

ErrorCode SRSavedRecords::ReleaseStreams(bool loadFirst) {
  // If loading fails, nothing is released and the set can still read. Without loadFirst, pages not
  // yet read lose their source.
  if (auto e = loadFirst ? LoadAllPages() : ErrorCode()) return e;
  for (StoredPiece* piece : pieces()) piece->release();
  return 0;
}

// ---- Saving

ErrorCode SRSavedRecords::SaveTSLV(QMTSLVStream& stream) {
  SaveScope* scope = source_.GetDocument()->GetSaveScope();
  return scope ? Save(stream, *scope)
               : QMSetError(error::savedDataTransferFailed, QMSetError(error::notSupported));
}

// The data go first and the directory second, because the header needs the ids, ranges and blocks
// that savePieces collects. The set itself changes only when the scope adopts the save; until then
// it goes on describing its old file.
ErrorCode SRSavedRecords::Save(QMTSLVStream& stream, SaveScope& scope, DSReadProgressListener* listener) {
  if (auto e = FlushArrays()) return e;
  const Layout layout = stream.SaveFormat == OlderFormat ? Layout::Whole : Layout::Blocked;
  SavedPieces saved;
  if (listener) listener->OnBegin();
  const ErrorCode failure = savePieces(scope, layout, saved, listener);
  if (listener) listener->OnEnd(failure);
  if (failure) return failure;
  // The set may be gone by the time the save is adopted, hence the weak pointer. The pieces have
  // registered their own callbacks during savePieces, and this one asks for their result: if the
  // save wrote no index, the one in memory is dropped too.
  scope.onAdopt([self = std::weak_ptr(self_), version = stream.SaveFormat] {
    auto alive = self.lock();
    if (!alive) return;
    SRSavedRecords& set = **alive;
    set.version_ = version;
    if (!set.indexPiece_.exists()) set.DropIndex();
  });

  FieldSink sink(stream, true);
  auto sortFieldCount = int64_t(GetSortFields().size());
  if (auto e = sink.Begin(kCountTag, kRecordVersion, 1)) return e;
  if (auto e = sink.Count(As::Word, sortFieldCount)) return e;
  if (auto e = sink.End()) return e;
  if (auto e = writeHeader(stream, saved)) return e;
  for (const SortField& field : GetSortFields())
    if (auto e = field.SaveTSLV(stream)) return e;
  return writeMark(stream, kEndOfSavedRecords, kRecordVersion);
}

ErrorCode SRSavedRecords::savePieces(SaveScope& scope, Layout layout, SavedPieces& saved,
                                     DSReadProgressListener* listener) {
  auto announce = [&](size_t done) {
    if (listener) listener->OnProgress(done, saved.size());
    runIdle();
  };
  const bool withIndex = hasIndex_ && layout == Layout::Whole;
  // If all the pieces can be taken over as they are, nothing needs to be loaded. If just one
  // cannot, the set is loaded before the first piece is written, since the new contents come from
  // the arrays. A missing formula stream is no obstacle.
  const bool canKeepAll = canKeepRecords(layout) &&
                          (!withIndex || indexPiece_.canKeep(layout, recordCount_)) &&
                          (!formulaPiece_.exists() || formulaPiece_.canKeep(layout, recordCount_));
  if (auto e = canKeepAll ? ErrorCode() : Load()) return e;

  announce(0);  // of four pieces; saveRecords writes two
  if (auto e = saveRecords(scope, layout, saved)) return e;
  announce(2);
  // In a loaded set the array shows whether the formulas are complete. In one that is not loaded
  // the array is no evidence, and the stream decides.
  const bool withFormulas = formulas_ && (loaded_ ? !NeedsFormulaRecords() : formulaPiece_.exists());
  if (auto e =
          saveArray(scope, layout, withFormulas ? formulas_.get() : nullptr, formulaPiece_, saved[kFormulas]))
    return e;
  announce(3);
  // hasIndex_ is asked again because the Load above may have dropped a damaged index.
  return saveArray(scope, layout, withIndex && hasIndex_ ? index_.get() : nullptr, indexPiece_,
                   saved[kIndex]);
}

// Memo data that were whole once stay so.
Layout SRSavedRecords::memoLayoutFor(Layout layout) const {
  // Whole ranks below Blocked, so the lower of the two wins: whole memo data stay whole in a
  // blocked save, and blocked ones become whole in a whole save.
  return std::min(layout, memoPiece_.where.format);
}

// The entries among the records point into the memo data, so the two are kept together or not at all.
bool SRSavedRecords::canKeepRecords(Layout layout) const {
  return recordPiece_.canKeep(layout, recordCount_) &&
         (!memos_ || memoPiece_.canKeep(memoLayoutFor(layout), recordCount_));
}

ErrorCode SRSavedRecords::saveRecords(SaveScope& scope, Layout layout, SavedPieces& saved) {
  const Layout memoLayout = memoLayoutFor(layout);
  const bool keep = canKeepRecords(layout);
  // Without records or memo fields there are no entries to keep in step, so the records are saved
  // like any other array and the memo stream is dropped.
  if (!recordCount_ || !records_ || !memos_) {
    memoPiece_.drop(scope, memoLayout, saved[kMemos]);
    return saveArray(scope, layout, records_.get(), recordPiece_, saved[kRecords]);
  }
  if (keep) {
    if (auto e = recordPiece_.keep(scope, saved[kRecords])) return e;
    return memoPiece_.keep(scope, saved[kMemos]);
  }

  const size_t recordPages = records_->GetPageCount(),
               pages = recordPages + memos_->GetEntries().GetPageCount();
  // Records and memo entries form one run of pages. With 3 record pages and 2 entry pages, page 4
  // is entry page 1, which is the split that loadRecords undoes.
  auto pageOf = [&](size_t page, RecordBytes& image, BlockRecord& block) {
    return page < recordPages ? records_->ReadImage(page, layout == Layout::Blocked, image, block)
                              : memos_->ReadEntryImage(page - recordPages, image, block);
  };
  // BeginSave must come before the first entry image, and must get the same layout as WriteData
  // below, because the entries written here point into the data written there.
  auto writeRecords = [&](RecordCompressor& to) {
    if (auto e = memos_->BeginSave(memoLayout)) return e;
    return layout == Layout::Blocked ? to.CompressPages(pages, pageOf) : to.CompressInOne(pages, pageOf);
  };
  if (auto e = recordPiece_.write(scope, layout, recordCount_, writeRecords, saved[kRecords])) return e;
  auto writeData = [&](RecordCompressor& to) {
    return memos_->WriteData(to, memoLayout);
  };
  return memoPiece_.write(scope, memoLayout, recordCount_, writeData, saved[kMemos]);
}

ErrorCode SRSavedRecords::saveArray(SaveScope& scope, Layout layout, RecordArray* array, StoredPiece& piece,
                                    PiecePlace& saved) {
  // Callers pass null for a piece that this save shall not have, such as incomplete formulas. The
  // old stream then goes when the save is adopted.
  if (!array || !recordCount_) {
    piece.drop(scope, layout, saved);
    return 0;
  }
  // Keeping needs no pages in memory, so the array may still be unloaded here.
  if (piece.canKeep(layout, recordCount_)) return piece.keep(scope, saved);
  auto contents = [&](RecordCompressor& to) {
    return to.CompressArray(*array, layout);
  };
  return piece.write(scope, layout, recordCount_, contents, saved);
}

}  // namespace vr
