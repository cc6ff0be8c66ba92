/*
 * Keeps subtotals in one SpilledLevel for the report and one for each group level, with cross-tab
 * grids beside them in the same spill file. Init must come first, since it makes the levels. They
 * are then filled by the partner while it takes records, until FinishTotals drops it; by CopyFrom,
 * which walks the tree of another totaller; or by LoadFromStream. Lookups go from the report
 * inwards, matching the ranges of sorted indexes of one level with those of the next.
 */
#include "engine/totals/spill/spilled_totaller.h"

#include "engine/totals/spill/spilled_subtotal_handle.h"
#include "engine/totals/subtotaller.h"
#include "framework/base/progress_listener.h"
#include "framework/files/implode.h"
#include "report/document/report_document.h"
#include "report/saved/spill_storage.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

// Exactly 500 subtotals still pass without a notice; 501 bring one.
constexpr uint32_t kSubtotalsWorthANotice = 500;
constexpr uint16_t kNamedLevel = 1;  // Only its groups have their names in saved data.

// Tells a listener of a long operation, and that it ends.
class LongOperation {
 public:
  LongOperation(DSTotallerBase& totaller, DSReadProgressListener* listener) : totaller_(totaller) {
    totaller_.SetListener(listener);
  }
  LongOperation(const LongOperation&) = delete;
  // Runs on early returns too, so the totaller keeps no pointer to a listener after the operation.
  ~LongOperation() { totaller_.SetListener(nullptr); }

 private:
  DSTotallerBase& totaller_;
};

}  // namespace

DSSpilledTotaller::DSSpilledTotaller(DSTotallerInfo& info, DSDataSourceBase& source, TempStorageCache* files)
    : DSTotallerBase(info, source, error::storedSubtotalNotFound), file_(files) {}

DSSpilledTotaller::DSSpilledTotaller(DSTotallerInfo& info, DSDataSourceBase& source, TempStorageCache* files,
                                     SuppliedTotals supplied)
    : DSSpilledTotaller(info, source, files) {
  partner_ = std::make_unique<DSTotaller>(info, source, std::move(supplied));
  // The partner collects the records and hands its finished groups to this totaller, which owns
  // it.
  partner_->HandOverTo(*this);
}

DSSpilledTotaller::~DSSpilledTotaller() = default;

ErrorCode DSSpilledTotaller::Init() {
  return guarded([&]() -> ErrorCode {
    levels_.clear();
    // Level 0 is the report, so two groups make three levels. They must exist before the partner
    // starts, because its finished groups go into them.
    for (uint16_t level = 0; level <= GetInfo().GetGroupCount(); ++level)
      levels_.push_back(std::make_unique<SpilledLevel>(*this, GetInfo().GetSubtotalInfo(level), file_));
    return partner_ ? partner_->Init() : ErrorCode();
  });
}

// Writing and reading both rely on this order, the report first. The pointers do not own the
// levels.
StoredLevels DSSpilledTotaller::storedLevels() const {
  StoredLevels levels;
  for (const auto& level : levels_) levels.push_back(level.get());
  return levels;
}

void DSSpilledTotaller::trim() {
  for (const auto& level : levels_) level->Trim();
  if (grids_) grids_->Trim();
}

void DSSpilledTotaller::Flush() {
  for (const auto& level : levels_) level->FreeBuffers();
  // Tests grids_ instead of calling GetGrids, which would create a store just to empty it.
  if (grids_) grids_->FreeBuffers();
}

CrossTabGridStore& DSSpilledTotaller::GetGrids() {
  if (!grids_) grids_ = std::make_unique<CrossTabGridStore>(GetInfo(), file_);
  return *grids_;
}

void DSSpilledTotaller::ClearRecordBuffer() {
  DSTotallerBase::ClearRecordBuffer();
  if (partner_) partner_->ClearRecordBuffer();
  for (const auto& level : levels_) level->ForgetFieldPlaces();
}

// ---- The totals of others

ErrorCode DSSpilledTotaller::AddSubtotal(const DSSubtotalHandle& subtotal) {
  SpilledLevel& level = *levels_[subtotal.GetLevel()];
  ErrorCode failure = level.Add(subtotal);
  // GetGrids creates the store on first use, so a level without cross-tabs leaves it alone.
  if (!failure && !level.info.GetCrossTabs().empty()) failure = GetGrids().AddGrids(subtotal);
  return withCause(error::storedSubtotalNotAdded, failure);
}

// Adds children before their parent, as AddSubtotal requires: a group with two inner groups is
// stored as the first inner one, the second, then the group itself. The report comes last.
ErrorCode DSSpilledTotaller::addTree(const DSSubtotalHandle& subtotal) {
  SubtotalHandle child;
  for (uint32_t i = 0, count = subtotal.GetChildCount(); i < count; ++i) {
    if (auto e = subtotal.GetChild(i, child)) return e;
    if (auto e = addTree(*child)) return e;
  }
  // Names are matched to groups by position. If a formula names the groups, none are added here,
  // and addMissingNames later starts at the first group.
  if (subtotal.GetLevel() == kNamedLevel && !GetInfo().GetGroupInfo(kNamedLevel).GetNameFormula())
    if (auto e = addName(subtotal)) return e;
  return AddSubtotal(subtotal);
}

// A name that cannot be had now is sought again when it is wanted.
ErrorCode DSSpilledTotaller::addName(const DSSubtotalHandle& group) {
  std::string name;
  // A failure to get the name is not passed on. The empty entry is still added, since leaving it
  // out would shift the names of later groups.
  if (group.IsNamedByFirstRecord() || group.GetGroupName(name)) name.clear();
  return levels_[kNamedLevel]->AddName(name);
}

ErrorCode DSSpilledTotaller::CopyFrom(DSTotallerBase& totals, DSReadProgressListener* listener) {
  const LongOperation operation(*this, listener);
  if (listener && totals.GetSubtotalCount() > kSubtotalsWorthANotice) listener->OnSpillTotals();
  SubtotalHandle report;
  ErrorCode failure = totals.FindSubtotal({}, report);
  // If the source has no report subtotal, an empty one is stored, because GetRecordCount reads
  // entry 0 of this level.
  if (!failure) failure = report ? addTree(*report) : levels_[0]->subtotals.Append({0, 0, 0, kNoOffset});
  trim();
  return withCause(error::sourceTotalsNotSpilled, failure);
}

ErrorCode DSSpilledTotaller::SaveToStream(QMFileBase& file, uint32_t& start, uint32_t& length,
                                          DSReadProgressListener* listener) {
  // While there is a partner, groups may still be open and the stored totals incomplete.
  if (partner_) return QMSetError(error::notSupported);
  const LongOperation operation(*this, listener);
  if (listener) listener->OnSaveTotals();
  uint64_t position = 0;
  ErrorCode failure = file.SeekToEnd(position);
  // The totals go at the end of the file, but start has just 32 bits: a position above 4294967295
  // does not fit.
  if (!failure && position > UINT32_MAX) failure = QMSetError(error::notSupported);
  start = uint32_t(position);
  if (!failure) failure = addMissingNames();
  if (!failure) failure = writeStoredTotals(file, storedLevels(), GetGrids(), length);
  return failure ? QMSetError(error::totalsNotSaved, QMSetError(error::totalsNotCopiedToStream, failure)) : 0;
}

// Totals that were collected from records have none yet, nor have groups that a formula names.
ErrorCode DSSpilledTotaller::addMissingNames() {
  if (levels_.size() <= kNamedLevel) return 0;
  SpilledLevel& level = *levels_[kNamedLevel];
  // Begins at the first group without an entry: with 2 names and 5 groups, those at 2, 3 and 4 get
  // theirs. The handle lives just for the call and has an empty path.
  for (uint32_t i = level.names.size(); i < level.subtotals.size(); ++i)
    if (auto e = addName(DSSpilledSubtotalHandle(*this, kNamedLevel, i, {}))) return e;
  return 0;
}

ErrorCode DSSpilledTotaller::LoadFromStream(QMFileBase& file, uint32_t start, uint32_t length,
                                            bool olderFormat, DSReadProgressListener* listener) {
  const LongOperation operation(*this, listener);
  if (listener) listener->OnLoadTotals();
  // In the older format the file is unpacked from its beginning, so start and length are not used.
  const ErrorCode failure = olderFormat ? loadCompressed(file, listener)
                                        : readStoredTotals(file, start, length, storedLevels(), GetGrids());
  if (failure) return QMSetError(error::storedTotalsNotRead, failure);
  for (const auto& level : levels_)
    if (auto e = level->OnLoaded()) return QMSetError(error::storedTotalsNotRead, e);
  return 0;
}

ErrorCode DSSpilledTotaller::loadCompressed(QMFileBase& file, DSReadProgressListener* listener) {
  SpillStorage& files = *GetDataSource().GetDocument()->GetSpillStorage();
  QMFileBase* plain = files.Open({});  // {}: a plain file without a buffer
  if (!plain) return QMSetError(error::temporaryTotalsInitFailed);
  ErrorCode failure = file.SeekToBegin();
  uint64_t length = 0;
  if (!failure)
    // The two files are those given before. No room is reserved, and more than 4 GB count as damage.
    failure = QMCompressedStream(&file, plain, listener).Decompress(nullptr, nullptr, false, 0, UINT32_MAX);
  if (!failure) failure = plain->GetLength(length);
  failure = failure ? QMSetError(error::totalsNotCopiedFromStream, failure)
                    : readStoredTotals(*plain, 0, uint32_t(length), storedLevels(), GetGrids());
  // Reached after failures too, so that the temporary file does not stay behind.
  files.CloseStream(plain, true);  // and destroy it
  return failure;
}

// ---- The first pass

ErrorCode DSSpilledTotaller::AddRecord(DSRecordStore& record) {
  return partner_ ? partner_->AddRecord(record) : QMSetError(error::notSupported);
}

ErrorCode DSSpilledTotaller::FinishTotals(DSReadProgressListener* listener) {
  if (!partner_) return QMSetError(error::notSupported);
  const LongOperation operation(*this, listener);
  if (listener && GetSubtotalCount() > kSubtotalsWorthANotice) listener->OnSpillTotals();
  // Must come before the partner is dropped, since it still has the open groups. Once it is gone,
  // AddRecord refuses, saving is allowed and no subtotal counts as open. If finishing fails, the
  // partner stays.
  if (auto e = partner_->FinishTotals()) return e;
  partner_ = nullptr;
  trim();
  return 0;
}

const DSSubtotaller* DSSpilledTotaller::GetOpenSubtotal(uint16_t level) const {
  return partner_ ? partner_->GetOpenSubtotal(level) : nullptr;
}

ErrorCode DSSpilledTotaller::CreateSpilledCopy(std::unique_ptr<DSTotallerBase>& copy, TempStorageCache*,
                                               DSReadProgressListener*) {
  // The totals are in temporary storage already, so success leaves the copy null.
  copy = nullptr;
  return partner_ ? QMSetError(error::notSupported) : ErrorCode();
}

// ---- Records

uint32_t DSSpilledTotaller::GetRecordCount() const {
  return levels_.empty() ? 0 : levels_[0]->GetPlace(0).count;
}

ErrorCode DSSpilledTotaller::PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition,
                                            DSRecordStore& record) {
  if (!beginPositioning(sortedIndex, record)) return 0;
  std::optional<uint32_t> index;
  for (const auto& level : levels_) {
    // Each level is searched by the sorted index of the record. After the loop, index belongs to
    // the innermost level, which is then asked for the reading position.
    index = level->Find(sortedIndex);
    if (!index) return QMSetError(error::totalsRecordNotFound);
    const RecordRange place = level->GetPlace(*index);
    // For sorted index 12 in a group that starts at 10 and has 5 records, this passes 2 and 5.
    markEnds(record, level->info.GetLevel(), sortedIndex - place.start, place.count);
    bool discarded;
    if (auto e = level->IsDiscarded(*index, discarded)) return QMSetError(error::totalsRecordNotFound, e);
    // The outermost discarded level wins: if skipLevel starts higher, groups discarded at 1 and 3
    // leave 1.
    if (discarded) record.skipLevel = std::min(record.skipLevel, level->info.GetLevel());
  }
  const std::optional<uint32_t> position = levels_.back()->GetReadingPosition(*index, sortedIndex);
  if (!position) return QMSetError(error::totalsRecordNotFound);
  readingPosition = record.storedPosition = *position;
  return 0;
}

// ---- Groups

uint32_t DSSpilledTotaller::GetGroupCount(uint16_t level) const {
  return level < levels_.size() && level <= GroupPath::kMostLevels ? levels_[level]->GetCount() : 0;
}

SpilledLevel::Siblings DSSpilledTotaller::GetChildren(uint16_t level, uint32_t index) const {
  // The innermost level has nothing within it, so the count is 0.
  if (level + 1u >= levels_.size()) return {};
  return levels_[level + 1u]->GetWithin(levels_[level]->GetPlace(index));
}

// Goes inwards one level at a time, as the path needs the number of each group among its siblings.
// A sorted index is sought in the whole level, a reading position just among the children of the
// group found before. A level without a match ends the search with null.
SubtotalHandle DSSpilledTotaller::findGroup(uint16_t level, uint32_t index, IndexKind kind) {
  auto find = [&](const SpilledLevel& in, SpilledLevel::Siblings among) {
    return kind == IndexKind::Sorted ? in.Find(index) : in.FindByReadingPosition(index, among);
  };
  std::optional<uint32_t> found = find(*levels_[0], {0, 1});
  GroupPath path;
  for (uint16_t inner = 1; found && inner <= level; ++inner) {
    const SpilledLevel::Siblings siblings = GetChildren(uint16_t(inner - 1), *found);
    found = find(*levels_[inner], siblings);
    // If the siblings begin at 5 and 7 was found, the path gets 2.
    if (found) path.enter(inner, *found - siblings.first);
  }
  return found ? std::make_unique<DSSpilledSubtotalHandle>(*this, level, *found, path) : nullptr;
}

}  // namespace vr
