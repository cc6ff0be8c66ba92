/*
 * Moves a data source between memory and a report document. Saving first writes constants and
 * totals to places of their own, then a SourceState that names these places, then parameters,
 * records, variables and view; loading goes through the stream in the same order. Totals are only
 * attached at first and read when LoadSavedRecords or EnsureTotaller needs them, so totalsComplete
 * may be set while totaller_ is still empty. Failures that show up late are sorted by noteDamage
 * into marks for records or totals, and dropDamagedData acts on these. A source that shares
 * another's records stores only the parameters by which to find it again.
 */
#include "engine/datasources/source_file.h"

#include "engine/analysis/report_analysis.h"
#include "engine/datasources/data_source.h"
#include "engine/datasources/drill_down.h"
#include "framework/base/progress_listener.h"
#include "report/definition/formatted_report.h"
#include "report/definition/formula_interface.h"
#include "report/document/report_document.h"
#include "report/document/save_scope.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/source_records.h"
#include "report/sources/source_work.h"

namespace vr {
namespace {

constexpr uint16_t kSourceStateTag = 43;

// The member pointer lets one function serve both totals and constants. A piece with a start and a
// length is no longer private, so LoadConstants takes the stored length as its limit instead of
// working one out from the layout.
template <PiecePlace SourceState::*Piece>
ErrorCode transferRange(FieldSink& sink, SourceState& source) {
  PiecePlace& piece = source.*Piece;
  piece.isPrivate = false;
  if (auto e = TransferValue(sink, piece.where.start, As::DWord)) return e;
  return TransferValue(sink, piece.where.length, As::DWord);
}

ErrorCode transferTotalsStream(FieldSink& sink, SourceState& source) {
  // hasTotals stands earlier in kSourceSteps, so on loading it is already known here whether these
  // two values follow.
  if (!source.hasTotals) return 0;
  if (auto e = TransferValue(sink, source.totals.where.id, As::DWord)) return e;
  return TransferValue(sink, source.totalsVersion, As::Word);
}

ErrorCode transferConstantsStream(FieldSink& sink, SourceState& source) {
  return TransferValue(sink, source.constants.where.id, As::DWord);
}

// An empty text, which no selection has, stands for all that only the records can tell.
ErrorCode transferSelection(FieldSink& sink, SourceState& source) {
  // An unknown selection writes nothing. On loading readBy then stays empty, and finishLoading has
  // to settle the selection.
  if (sink.IsStoring() && !source.readBy) return 0;
  ReadingSelection readBy = source.readBy.value_or(ReadingSelection());
  SelectionTexts texts = readBy.texts && *readBy.texts ? **readBy.texts : SelectionTexts{""};
  if (auto e = TransferValue(sink, readBy.comparesLetterCase, As::Short)) return e;
  if (auto e = TransferList(sink, texts, As::DWord, [&](std::string& text) { return sink.Text(text); }))
    return e;
  std::ranges::sort(texts);
  readBy.texts = std::make_shared<std::optional<SelectionTexts>>(std::move(texts));
  source.readBy = std::move(readBy);
  return 0;
}

ErrorCode transferMembers(FieldSink& sink, SourceState& source) {
  if (sink.IsStoring() && !source.readFor) return 0;
  // On loading there is no list yet, so one is made to be filled. That it exists tells
  // finishLoading that the file had this part.
  if (!source.readFor) source.readFor = std::make_shared<GroupMembers>();
  return TransferList(sink, *source.readFor, As::DWord, [&](std::vector<std::string>& group) {
    return TransferList(sink, group, As::DWord, [&](std::string& condition) { return sink.Text(condition); });
  });
}

using S = SourceState;
// This is the order of the values in the file, so a step that is moved or left out shifts those
// behind it. transferTotalsStream has to come after hasTotals, which it looks at.
constexpr Step<S> kSourceSteps[] = {
    field<&S::beforeReadingColumns>(As::Word),
    field<&S::otherColumns>(As::Word),
    field<&S::memoColumns>(As::Word),
    field<&S::beforeReadingFormulas>(As::Word),
    field<&S::whileReadingFormulas>(As::Word),
    field<&S::specialFields>(As::Word),
    field<&S::constantLength>(As::Word),
    field<&S::recordLength>(As::Word),
    field<&S::beforeReadingLength>(As::Word),
    field<&S::whileReadingLength>(As::Word),
    field<&S::specialLength>(As::Word),
    field<&S::passed>(As::DWord),
    constant<0>(As::Word),
    field<&S::dataDate>(As::Long),
    field<&S::dataTime>(As::Long),
    field<&S::holdsRecords>(As::Short),
    field<&S::formulasComplete>(As::Short),
    field<&S::hasTotals>(As::Short),
    call<transferConstantsStream>(),
    call<transferTotalsStream>(),
    field<&S::indexComplete>(As::Short),
    field<&S::hasVariables>(As::Short),
    call<transferRange<&S::totals>>({.group = 1}),
    call<transferRange<&S::constants>>({.group = 2}),
    call<transferSelection>({.group = 3}),
    call<transferMembers>({.group = 4}),
};

// Only the PiecePlace part of the piece is replaced. Its stream name is carried over first, since
// transferState reads no name.
ErrorCode takePiece(StoredPiece& piece, PiecePlace place) {
  place.where.name = piece.where.name;
  place.where.format = Layout::Whole;
  static_cast<PiecePlace&>(piece) = std::move(place);
  return piece.attach();
}

size_t recordLengthOf(const LayoutNumbers& layout) {
  return size_t(layout.constantLength) + layout.specialLength;
}

ErrorCode sourceFailure(ErrorCode cause) {
  return withCause(error::sourceDataTransferFailed, cause);
}

}  // namespace

// Both directions run through the same steps, so what SaveTSLV writes and what LoadTSLV expects
// change together. The links lie inside the record, ahead of the fields.
ErrorCode DSDataSource::transferState(FieldSink sink, SourceState& stored) {
  sink.stopTag = kDirectoryEnd;
  if (auto e = sink.Begin(kSourceStateTag, kSourceRecordVersion, 4)) return e;
  if (auto e = sink.IsStoring() ? SaveLinks(*sink.Records()) : LoadLinks(*sink.Records())) return e;
  if (auto e = TransferFields(sink, stored, kSourceSteps)) return e;
  return sink.End();
}

// ---- What is known before any record

ErrorCode SourceFile::SaveConstants(SaveScope& scope, const LayoutNumbers& layout,
                                    const DSRecordStore& record, PiecePlace& saved) {
  RecordBytes bytes;
  // Each part takes up exactly the given length, whatever the record holds. With 100 bytes there
  // already, a part of 30 and a length of 40, the size goes to 130 and then to 140, the last ten
  // bytes being zeros. LoadConstants depends on these widths, which it gets from the layout.
  auto add = [&](std::span<const std::byte> part, size_t length) {
    bytes.insert(bytes.end(), part.begin(), part.end());
    bytes.resize(bytes.size() - part.size() + length);  // cut, or filled with zeros
  };
  if (layout.beforeReadingFormulas) add(record.formulas, layout.beforeReadingLength);
  if (layout.beforeReadingColumns) add(record.record, recordLengthOf(layout));
  // One memo with text brings in all of them, so that each keeps its place in the list. A memo is
  // stored as a four-byte length and its text: abc and an empty one take 4 + 3 + 4 = 11 bytes.
  if (std::ranges::any_of(record.memos, &DSMemoValueBuffer::GetLength))
    for (const DSMemoValueBuffer& memo : record.memos) {
      const std::string_view value = memo.GetBlock();
      const auto length = uint32_t(value.size());
      add(std::as_bytes(std::span(&length, 1)), sizeof length);
      add(std::as_bytes(std::span(value)), length);
    }
  // With nothing to store the piece is dropped. LoadConstants accepts a missing piece only if the
  // layout has no constant records.
  if (bytes.empty()) {
    constants.drop(scope, Layout::Whole, saved);
    return 0;
  }
  auto write = [&](QMFileBase& file) {
    return file.Write(bytes.data(), bytes.size());
  };
  return constants.writePlain(scope, write, saved);
}

// A stream of its own ends before the memos.
ErrorCode SourceFile::LoadConstants(const LayoutNumbers& layout, DSRecordStore& record) const {
  if (!constants.exists()) return layout.HasConstantRecords() ? damagedSavedData() : ErrorCode();
  // The buffers get their lengths from the layout before the reading, because read takes as many
  // bytes as its buffer holds.
  record.formulas.resize(layout.beforeReadingFormulas ? layout.beforeReadingLength : 0);
  record.record.resize(layout.beforeReadingColumns ? recordLengthOf(layout) : 0);
  // This counts down what the piece may still give. With 8 bytes of formulas, a record of 20 and a
  // range of 39, it goes to 31 and then 11; the memos abc and an empty one use up 4, 3 and 4,
  // which ends the loop.
  uint64_t left =
      constants.isPrivate ? record.formulas.size() + record.record.size() : constants.where.length;
  QMFileBase* file;
  if (auto e = constants.openToRead(file)) return e;
  if (auto e = file->Seek(constants.where.start)) return e;
  auto read = [&](auto& bytes) {
    const size_t length = bytes.size() * sizeof bytes[0];
    if (length > left) return damagedSavedData();
    left -= length;
    return file->ReadAll(bytes.data(), length);
  };
  if (auto e = read(record.formulas)) return e;
  if (auto e = read(record.record)) return e;
  while (left) {
    std::array<uint32_t, 1> length;
    if (auto e = read(length)) return e;
    // A damaged length is refused before a string of that size is allocated.
    if (length[0] > left) return damagedSavedData();
    std::string value(length[0], 0);
    if (auto e = read(value)) return e;
    record.memos.emplace_back();
    if (!value.empty()) record.memos.back().SetBlock(value);
  }
  return 0;
}

// ---- Totals

// Nobody has told data sources that were set aside which groups the report has lost.
static bool hasLostGroups(const RDFormattedReport& report) {
  return std::ranges::any_of(report.GetGroupPairs(), [&](const RDGroupAreaPair* read) {
    uint16_t n = 0;
    const RDGroupAreaPair* group;
    while ((group = report.GetDefinition().GetGroupAreaPair(n)) && group != read) ++n;
    // Null means that the walk reached the end of the definition without meeting this pair. One
    // such pair is enough for loadTotals to refuse the stored totals.
    return !group;
  });
}

// Brings stored totals into memory when they are first needed. Each step runs only if those before
// it succeeded, so the first failure is the one returned. After a failure totalsComplete is false,
// and walkSavedRecords computes the totals from the records.
ErrorCode DSDataSource::loadTotals(DSReadProgressListener* listener) {
  if (totaller_ || !state_.totalsComplete) return 0;
  QMFileBase* file;
  Ref<DSTotallerInfo> info;
  const auto& [id, name, format, start, length] = file_.totals.where;
  ErrorCode failure = file_.totals.openToRead(file);
  if (!failure && hasLostGroups(GetFormattedReport())) failure = QMSetError(error::notSupported);
  if (!failure) failure = reportAnalysis().GetTotallerInfo(info, !state_.allFirst || state_.keepsOrder);
  if (!failure)
    failure = DSTotaller::CreateSpilled(*file, start, length, file_.totals.isPrivate, totaller_, *info, *this,
                                        GetSharedStorages(), listener);
  if (!failure) return 0;
  state_.totalsComplete = false;  // Nobody has seen them, so no page is stale.
  discardTotals();
  return failure;
}

// A failure is not reported here. Callers get null and either go on without totals or set an error
// of their own.
DSTotallerBase* DSDataSource::EnsureTotaller() {
  static_cast<void>(loadTotals(nullptr));
  return totaller_.get();
}

ErrorCode DSDataSource::saveTotals(SaveScope& scope, PiecePlace& saved) {
  StoredPiece& totals = file_.totals;
  // The flag says whether summaries are saved with the data.
  const bool wanted = state_.totalsComplete && GetDocument()->IsSecondSavedDataFlag();
  // Totals that can stay where they are need not be read, so this comes before EnsureTotaller.
  if (wanted && totals.canKeep(Layout::Whole, 0)) return totals.keep(scope, saved);
  // EnsureTotaller is asked first, so the totals are in memory before their stored piece is
  // dropped, even where the document does not want them saved.
  if (!EnsureTotaller() || !wanted) {
    totals.drop(scope, Layout::Whole, saved);
    return 0;
  }
  auto write = [&](QMFileBase& file) {
    uint32_t start, length;
    return DSTotaller::SaveToStream(file, start, length, totaller_, GetSharedStorages(), nullptr);
  };
  const ErrorCode failure = totals.writePlain(scope, write, saved);
  if (!totaller_) discardTotals();
  return failure;
}

ErrorCode DSDataSource::ExportTotaller(const GroupTreeWindow& window, QMFileBase& file) {
  constexpr uint16_t kGroupTreeVersion = 1360;
  if (!EnsureTotaller()) return QMSetError(error::totalsNotExported);
  SetCancelled(false, CancelScope::OnlyThis);  // An earlier run may have ended so.
  QMTSLVStream stream(&file, kGroupTreeVersion);
  // The caller's window stays untouched: its start path is made relative in a copy. That copy only
  // points to the local path, which therefore has to live until Write returns.
  GroupTreeWindow own = window;
  const GroupPath start = window.start ? MakePathRelative(*window.start) : GroupPath();
  if (window.start) own.start = &start;
  ErrorCode failure = totaller_->Write(stream, own);
  if (!failure) failure = stream.Flush();
  return withCause(error::totalsNotExported, failure);
}

// ---- Saving

ErrorCode DSDataSource::SaveTSLV(QMTSLVStream& stream) {
  SaveScope* scope = GetDocument()->GetSaveScope();
  if (!scope) return sourceFailure(QMSetError(error::notSupported));
  // Shared records count as none here; the parameters of the attached source are written in their
  // place.
  const bool savesRecords = state_.holdsRecords && !sharesRecords();
  // Whoever opens the file selects them once their formulas are evaluated.
  if (savesRecords && !state_.viewComplete) evaluateAgain();
  // evaluateAgain may just have cleared formulasComplete, so this test has to follow it.
  if (savesRecords && !state_.formulasComplete)
    if (auto e = saved_->ResetFormulaRecords(layout_.whileReadingLength)) return sourceFailure(e);
  SourceState stored{layout_,      state_.passed,          dataDateTime_.day, dataDateTime_.seconds,
                     savesRecords, state_.formulasComplete};
  if (savesRecords) stored.readBy = selectionToStore();
  if (savesRecords) stored.readFor = membersToStore();
  if (stored.readFor && !stored.readBy)
    stored.readBy = reportAnalysis().GetSelection(GetParameters());  // It stands before.
  // Constants and totals are written ahead of the state, because the state has to name the places
  // they were given.
  if (auto e = file_.SaveConstants(*scope, layout_, *beforeReading_, stored.constants))
    return sourceFailure(e);
  if (auto e = saveTotals(*scope, stored.totals)) return sourceFailure(e);
  // This goes by the place that saveTotals filled in and not by state_, since complete totals may
  // still be left out of the file.
  stored.hasTotals = stored.totals.where.id != 0;
  // The older form lacks the view, which merges the sorted pages.
  const bool losesOrder = stream.SaveFormat == OlderFormat && savesRecords && !saved_->IsUnsorted();
  // In the older form, sorted records count as indexed only if the set has an index itself.
  // Otherwise the flag is cleared, and indexSavedRecords sorts the pages again after loading.
  stored.indexComplete = state_.indexComplete && (!losesOrder || saved_->HasIndex());
  stored.hasVariables = state_.formulasComplete && finalVariables_;

  // LoadTSLV takes these parts in the same order, beginning with the state. Parts that are not in
  // every file are announced there: holdsRecords stands for the records, hasVariables for the
  // variables.
  if (auto e = SaveKind(stream)) return e;
  if (auto e = transferState(FieldSink(stream, true), stored)) return e;
  if (auto e = GetParametersToStore().SaveTSLV(stream)) return e;
  if (auto e = savesRecords      ? saved_->SaveTSLV(stream)
               : sharesRecords() ? GetAttachedSource()->GetParametersToStore().SaveTSLV(stream)
                                 : ErrorCode())
    return e;
  if (auto e = stored.hasVariables ? finalVariables_->SaveTSLV(stream) : ErrorCode()) return e;
  if (auto e = view_.SaveTSLV(stream)) return e;
  return writeMark(stream, kEndOfDataSource);
}

ErrorCode DSDataSource::PrepareSavedRecords() {
  const uint32_t count = view_.GetRecordCount();
  const bool merges = saved_ && saved_->IsLoaded() && !saved_->IsUnsorted() && state_.indexComplete;
  // With 500 records of which 120 are merged, asking for record 499 puts the other 380 in order.
  // An empty view has to leave here, as its count less one would wrap around.
  if (!merges || !count || view_.GetMergedCount() == count) return 0;
  return view_.GetRecord(count - 1, *makeRef<DSRecordStore>(this));  // The view orders all that come before.
}

// Damaged records do not keep a report from being saved without them.
ErrorCode DSDataSource::ForgetSavedDataStreams() {
  // Records and totals are brought into memory first, because the streams they come from are let
  // go below.
  if (auto e = LoadSavedRecords(nullptr))
    return state_.holdsRecords ? e : ErrorCode();  // Damaged ones are gone.
  ErrorCode failure = saved_ && !sharesRecords() ? saved_->ReleaseStreams(true) : ErrorCode();
  if (!failure) failure = view_.ReleaseStreams(true);
  // The failure is passed on unless the records are marked as damaged. In that case they are
  // dropped in the next step and saving can go on.
  if (auto e = noteDamage(failure); e && !state_.hasDamagedRecords) return e;
  dropDamagedData();
  file_.totals.release();
  file_.constants.release();
  return 0;
}

// ---- Loading

// Totals of another form or of other groups are no error: they are computed again.
ErrorCode DSDataSource::takeState(const SourceState& stored) {
  // The version tells whether the totals have the present form, and the comparison whether their
  // layout is still that of the report.
  const bool totalsFit =
      stored.totalsVersion == SourceState::kTotalsVersion && stored == reportAnalysis().GetLayout();
  layout_ = stored;
  dataDateTime_ = {stored.dataDate, stored.dataTime};
  selection_ = stored.readBy;
  members_ = stored.readFor;
  // Flags that are not named here fall back to their defaults. viewComplete is settled in
  // finishLoading.
  state_ = {.holdsRecords = stored.holdsRecords,
            .formulasComplete = stored.formulasComplete,
            .indexComplete = stored.indexComplete,
            .totalsComplete = stored.hasTotals && totalsFit};
  if (auto e = takePiece(file_.constants, stored.constants)) return e;
  // Private totals that do not fit are attached all the same, so that the release below has
  // something to act on.
  if (stored.hasTotals && (totalsFit || stored.totals.isPrivate))
    if (auto e = takePiece(file_.totals, stored.totals)) return e;
  if (!totalsFit)
    file_.totals.release();  // An older report's stream goes; others may have theirs in a new one.
  // This reads by layout_ from the attached constants, so both have to be in place by now.
  return file_.LoadConstants(layout_, *beforeReading_);
}

// Record buffers are sized by the layout's numbers, so a set with other widths would be split in
// the wrong places. A missing set counts as damage as well.
ErrorCode CheckShape(const SRSavedRecords* records, const LayoutNumbers& layout) {
  if (!records) return damagedSavedData();
  const SavedRecordsShape& shape = records->GetShape();
  const bool fits = shape.recordLength == layout.recordLength && shape.memoFields == layout.memoColumns &&
                    shape.formulaLength == layout.whileReadingLength;
  return fits ? ErrorCode() : damagedSavedData();
}

ErrorCode DSDataSource::loadRecords(QMTSLVStream& stream) {
  saved_ = makeRef<SRSavedRecords>(*this);
  if (auto e = saved_->LoadTSLV(stream)) return e;
  return CheckShape(saved_.get(), layout_);
}

ErrorCode DSDataSource::loadVariables(QMTSLVStream& stream) {
  // The values are loaded into a new set, and variables_ is brought up to date from it only if
  // that succeeds.
  finalVariables_ = makeRef<FLVariableValueSet>(GetDocument()->GetFormulaInterface());
  if (auto e = finalVariables_->LoadTSLV(stream)) return e;
  return variables_->Update(finalVariables_.get());
}

ErrorCode DSDataSource::LoadTSLV(QMTSLVStream& stream, bool hasAlerts) {
  SourceState stored;
  std::unique_ptr<DSDataSourceParameters> parameters;
  if (auto e = transferState(FieldSink(stream, false), stored)) return e;
  // The state has to be taken before the records come, since loadRecords checks their shape
  // against layout_.
  if (auto e = takeState(stored)) return sourceFailure(e);
  if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, parameters)) return e;
  SetParameters(*parameters);
  GetParameters().KeepDatabaseValues();
  if (stored.holdsRecords) {
    if (auto e = loadRecords(stream)) return e;
  } else if (hasAlerts) {
    // These second parameters belong to the source whose records were shared, and serve only to
    // find it. If it is not found, loading goes on without its records.
    if (auto e = DSDataSourceParameters::CreateFromTSLV(stream, parameters)) return e;
    DSDataSourceBase* whole = GetDataSourceManager()->FindDataSourceForSubreport(*parameters);
    if (whole) Attach(*whole);
  }
  if (auto e = stored.hasVariables ? loadVariables(stream) : ErrorCode()) return e;
  // recordNotFound is let through, so a missing view does not stop the loading.
  if (auto e = view_.LoadTSLV(stream); e && e != error::recordNotFound) return e;
  finishLoading();
  return readMark(stream, kEndOfDataSource, kDirectoryEnd);
}

void DSDataSource::finishLoading() {
  if (state_.holdsRecords) {
    columns_ = reportAnalysis().GetColumns();
    // Nobody tells for which day.
    if (!selection_ && SelectsByClock(GetFormattedReport()))
      selection_ = {.texts = std::make_shared<std::optional<SelectionTexts>>()};
    // If the file names no selection, the records are taken to have been read by the one the
    // report has now. The members below are treated likewise.
    if (!selection_) selection_ = reportAnalysis().GetSelection(GetParameters());
    // Records that were saved without what formulas count in them, while the database was away, serve none.
    selection_->servesAny = state_.formulasComplete || !selectsByVariables();
    if (!members_) members_ = reportAnalysis().GetMembers();
    // The selection is stale if the records cannot serve any selection, because formulas it
    // depends on are incomplete, or if they lack members that the report's groups need.
    state_.isSelectionStale = !selection_->servesAny || lacksMembers(members_);
  }
  // A save has found them without what the report needs, and nobody has selected them. Of shared ones, the
  // file does not tell which are selected.
  if (!sharesRecords()) state_.viewComplete = state_.formulasComplete || !state_.holdsRecords;
  state_.passed = state_.holdsRecords ? view_.GetRecordCount() : 0;
  state_.finished = state_.IsReadingComplete();
  state_.hasOtherTextOrder = state_.holdsRecords && !reportAnalysis().IsAnalysisCurrent();
  state_.hasVariables = finalVariables_ && !finalVariables_->HasNoValues();
  // loadTotals looks at this flag when it asks for the totaller's info, so it has to be set before
  // the totals are first needed.
  state_.keepsOrder = saved_ && saved_->IsUnsorted();
  if (comeSorted()) saved_->SetSortedByServer(true);  // Other programs' files do not say so themselves.
  appliedRun_ = reportAnalysis().GetRunNumber();
}

// These pass, and what the file holds is as good as before.
static bool isShortage(const QMErrorInfo& cause) {
  return cause.HasCode(error::diskFull) || cause.HasCode(error::tooManyOpenFiles);
}

// Whoever needs the records calls it, so it must cost nothing once they are there.
ErrorCode DSDataSource::LoadSavedRecords(DSReadProgressListener* listener) {
  // Nothing is left to do once the records are loaded and the totals are either in memory or not
  // claimed. The latter also holds after loadTotals has failed, since it clears totalsComplete.
  if (!saved_ || (saved_->IsLoaded() && (totaller_ || !state_.totalsComplete))) return 0;
  // Only a cancel ends the loading here. Other failures of the totals are passed over, as these
  // can be computed from the records.
  const ErrorCode totals = loadTotals(listener);
  if (QMIsUserCancelled(totals)) return totals;
  ErrorCode failure = saved_->Load(listener);
  if (!failure) failure = view_.Prepare();
  if (!failure) {
    if (saved_->NeedsFormulaRecords()) evaluateAgain();
    return 0;
  }
  // The error is kept aside, because discarding the data could replace the current one before the
  // caller sees it.
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  // If the disk is full while the records load, they are kept for another try. If view_.Prepare
  // fails, the records are loaded already, and they are discarded whatever the cause.
  if (saved_->IsLoaded() || !isShortage(*cause)) DiscardSavedData();
  return sourceFailure(QMSetCurrentError(cause));
}

// Much of what a file holds is read late, when somebody shows it. So the next run drops what is damaged.
ErrorCode DSDataSource::noteDamage(ErrorCode failure) {
  constexpr ErrorCode kOfRecords[] = {error::savedDataRecordNotRead, error::savedDataFormulaRecordNotRead,
                                      error::recordPagesNotLoaded,   error::savedDataTransferFailed,
                                      error::savedRecordsNotRead,    error::savedValueNotRead};
  if (!failure) return failure;
  // The cause is looked through for the codes in the list and then set again, so the caller gets
  // the same error back.
  const QMErrorInfoPtr cause = QMMakeCurrentError(failure);
  // A failure is laid on the records if they come from a file, the cause is no shortage and one of
  // the listed codes is in it. The mark goes to the effective source, whose records others may
  // share. Otherwise stored totals, if there are some, are marked.
  if ((older_ || (saved_ && saved_->IsInFile())) && !isShortage(*cause) &&
      std::ranges::any_of(kOfRecords, [&](ErrorCode code) { return cause->HasCode(code); }))
    static_cast<DSDataSource*>(GetEffectiveSource()->GetSelf())->state_.hasDamagedRecords = true;
  else if (file_.totals.exists())
    state_.hasDamagedTotals = true;
  return QMSetCurrentError(cause);
}

void DSDataSource::dropDamagedData() {
  // Damaged records come first, and the totals' mark is not looked at then. That mark is taken
  // back as the totals are dropped, so one failure drops them once.
  if (state_.hasDamagedRecords)
    DiscardSavedData();
  else if (std::exchange(state_.hasDamagedTotals, false))
    discardTotals();
}

// ---- Records of another data source, from which alerts pick some

void DSDataSource::Attach(DSDataSourceBase& source) {
  SetAttachedSource(&source);
  const auto* whole = dynamic_cast<const DSDataSource*>(source.GetSelf());
  if (!whole || !whole->state_.holdsRecords) return;
  // Both sources now refer to the same set of records. The view is reset because it belongs to
  // this source alone, which may select other records from the set.
  saved_ = whole->saved_;
  finalVariables_ = whole->finalVariables_;
  dataDateTime_ = whole->dataDateTime_;
  beforeReading_->record = whole->beforeReading_->record;
  beforeReading_->formulas = whole->beforeReading_->formulas;
  beforeReading_->memos = whole->beforeReading_->memos;
  view_.Reset();
  columns_ = whole->columns_;
  serverOrder_ = whole->serverOrder_;
  state_.holdsRecords = true;
  // Formula values lie in the shared set, so their state is taken over with it. Selection and page
  // order are still open here, and the cleared flags make walkSavedRecords work them out.
  state_.formulasComplete = whole->state_.formulasComplete;
  state_.viewComplete = state_.indexComplete = false;
}

void DSDataSource::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) {
  const bool areRecordsGone = hint == HintStale || hint == HintDeleted;
  if (!areRecordsGone || source != GetAttachedSource() || !sharesRecords())
    return DSDataSourceBase::OnDependencyChanged(source, hint, value);
  // This source holds a reference of its own to the shared set and would go on using it after the
  // owner has gone stale or been deleted. So the data goes first, and then the base class handles
  // the change.
  const SourceWork work(*this);
  DiscardSavedData();
  DSDataSourceBase::OnDependencyChanged(source, hint, value);
}

// ---- What the manager gets its data sources from

namespace {

ErrorCode createEngineAnalysis(RDFormattedReport& report, Ref<DSDataSourceAnalysis>& analysis) {
  return guarded([&] { analysis = makeRef<DSReportAnalysis>(report); });
}

}  // namespace

// The new source has no data yet. The parameters that a DSDataSource gets here are placeholders,
// which LoadTSLV replaces with those from the file.
ErrorCode createSourceToLoad(SourceKind kind, RDFormattedReport& report,
                             std::unique_ptr<DSDataSourceBase>& made) {
  return guarded([&] {
    if (kind == SourceKind::DrillDown)
      made = std::make_unique<DSDrillDownDataSource>(report);
    else
      made = std::make_unique<DSDataSource>(report,
                                            DSDataSourceParameters(report.GetDefinition().GetDocument()));
  });
}

// The entries are given by position, so their order has to stay the one that DataSourceFactories
// expects.
const DataSourceFactories kEngineDataSources{createEngineAnalysis, DSDataSource::Create,
                                             DSDrillDownDataSource::Create, createSourceToLoad,
                                             readArchivedSource};

}  // namespace vr
