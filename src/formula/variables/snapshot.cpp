#include "formula/variables/snapshot.h"

#include <algorithm>

namespace vr {
namespace {

// Is told the pages of one report from the last to the first.
class RunLength {
 public:
  void tell(FLVariableSnapshot& page) {
    if (!length_ || page.restartNumbering) length_ = page.pageInNumbering;
    page.pagesInNumbering = *length_;
  }

 private:
  std::optional<int32_t> length_;
};

FLVariableSnapshot* pageStateOf(const FLSubreportEntry* entry) {
  return entry && entry->KeepsPageState() ? entry->snapshot.get() : nullptr;
}

}  // namespace

FLSubreportEntry::FLSubreportEntry(const RDReportObject* key, Ref<FLVariableSnapshot> snapshot)
    : key(key), snapshot(std::move(snapshot)) {}
FLSubreportEntry::~FLSubreportEntry() = default;

// ---- One page

FLVariableSnapshot::FLVariableSnapshot(uint32_t pageNumber, FormatterValues values,
                                       const FLSnapshotSource* reader, Ref<FLStateHolder> holder,
                                       int32_t pageInNumbering)
    : pageInNumbering(pageInNumbering),
      pagesInNumbering(int32_t(pageNumber)),
      formatterValues(values),
      pageNumber_(pageNumber),
      stateHolder_(std::move(holder)) {
  if (reader) reader->GetPositionInfo(recordPosition);
}

FLVariableSnapshot::FLVariableSnapshot(const FLVariableSnapshot& previous, FormatterValues values,
                                       const FLSnapshotSource* reader, Ref<FLStateHolder> holder,
                                       int32_t value)
    : FLVariableSnapshot(previous.pageNumber_ + 1, values, reader, std::move(holder),
                         previous.restartNumbering ? 1 : previous.pageInNumbering + 1) {
  pagesInNumbering = previous.pagesInNumbering == kUnknownPages ? pageInNumbering : previous.pagesInNumbering;
  formatterValue = value;
  valueSets_ = previous.valueSets_;
}

bool FLVariableSnapshot::IsEqual(const QMObject* other) const {
  auto* snapshot = dynamic_cast<const FLVariableSnapshot*>(other);
  return snapshot && snapshot->pageNumber_ == pageNumber_;
}

bool FLVariableSnapshot::IsLessThan(const QMSortableObject* other) const {
  auto* snapshot = dynamic_cast<const FLVariableSnapshot*>(other);
  return snapshot && pageNumber_ < snapshot->pageNumber_;
}

FLVariableValueSet* FLVariableSnapshot::GetValueSet(const void* key) const {
  const auto found = std::ranges::find(valueSets_, key, &KeyedSet::key);
  return found == valueSets_.end() ? nullptr : found->set.get();
}

void FLVariableSnapshot::SetValueSet(const void* key, Ref<FLVariableValueSet> set) {
  if (!valueSets_.empty() && valueSets_.back().key == key) valueSets_.pop_back();
  valueSets_.push_back({key, std::move(set)});
}

ErrorCode FLVariableSnapshot::CapturePrintingValues(FLSnapshotSource& reader) {
  if (!stateHolder_) stateHolder_ = makeRef<FLStateHolder>();
  Ref<FLVariableValueSet> set;
  if (auto e = reader.EvaluateVariables(set, FLValueSetKind::Printing)) return e;
  stateHolder_->values = std::move(set);
  return 0;
}

ErrorCode FLVariableSnapshot::CaptureSharedValues(const void* key, FLSnapshotSource& reader) {
  Ref<FLVariableValueSet> set;
  if (auto e = reader.EvaluateVariables(set, FLValueSetKind::SharedOnly)) return e;
  SetValueSet(key, std::move(set));
  return 0;
}

void FLVariableSnapshot::TakeValuesOf(const FLVariableSnapshot& other) {
  stateHolder_ = other.stateHolder_;
  valueSets_ = other.valueSets_;
  for (const auto& entry : subreports_) {
    FLVariableSnapshot* own = pageStateOf(entry.get());
    const FLVariableSnapshot* theirs = pageStateOf(other.FindSubreport(entry->key));
    if (own && theirs) own->TakeValuesOf(*theirs);
  }
}

FLSubreportEntry* FLVariableSnapshot::FindSubreport(const RDReportObject* key) const {
  const auto found = std::ranges::find(subreports_, key, &FLSubreportEntry::key);
  return found == subreports_.end() ? nullptr : found->get();
}

void FLVariableSnapshot::AddSubreport(std::unique_ptr<FLSubreportEntry> entry) {
  RemoveSubreport(entry->key);
  subreports_.push_back(std::move(entry));
}

void FLVariableSnapshot::RemoveSubreport(const RDReportObject* key) {
  std::erase_if(subreports_, [&](const auto& entry) { return entry->key == key; });
}

void FLVariableSnapshot::SetKeyedValue(const void* key, uint32_t secondKey, int32_t value) {
  keyedValues_[{key, secondKey}] = value;
}

bool FLVariableSnapshot::FindKeyedValue(const void* key, uint32_t secondKey, int32_t& value) const {
  const auto found = keyedValues_.find({key, secondKey});
  value = found == keyedValues_.end() ? 1 : found->second;
  return found != keyedValues_.end();
}

// ---- All pages

size_t FLVariableSnapshotList::firstFrom(uint32_t page) const {
  return size_t(std::ranges::lower_bound(snapshots_, page, {}, &FLVariableSnapshot::GetPageNumber) -
                snapshots_.begin());
}

FLVariableSnapshot* FLVariableSnapshotList::Find(uint32_t page) {
  if (page >= GetLastPageNumber()) return GetLast();
  if (cursor_ + 1 < snapshots_.size() && snapshots_[cursor_ + 1]->GetPageNumber() == page)
    return snapshots_[++cursor_].get();
  for (size_t low = 0, high = snapshots_.size(); low < high;) {
    cursor_ = (low + high - 1) / 2;
    const uint32_t found = snapshots_[cursor_]->GetPageNumber();
    if (found == page) break;
    if (found < page)
      low = cursor_ + 1;
    else
      high = cursor_;
  }
  return snapshots_[cursor_].get();
}

bool FLVariableSnapshotList::Add(Ref<FLVariableSnapshot> snapshot) {
  const uint32_t page = snapshot->GetPageNumber();
  const size_t place = firstFrom(page);
  if (place < snapshots_.size() && snapshots_[place]->GetPageNumber() == page) {
    snapshots_[place]->TakeValuesOf(*snapshot);
    return true;
  }
  if (GetLast() && GetLastPageNumber() + 1 == page && GetLast()->restartNumbering)
    snapshot->pageInNumbering = 1;
  snapshots_.insert(snapshots_.begin() + ptrdiff_t(place), std::move(snapshot));
  return false;
}

void FLVariableSnapshotList::TruncateFrom(uint32_t page) {
  if (const size_t kept = firstFrom(page); kept < snapshots_.size()) {
    snapshots_.resize(kept);
    pagesResolved_ = false;
  }
  if (snapshots_.empty()) return;
  GetLast()->restartNumbering = false;
  if (snapshots_.size() == 1) GetLast()->lastPage = false;
}

void FLVariableSnapshotList::ResolvePageCounts() {
  if (!IsLastPageKnown() || std::exchange(pagesResolved_, true)) return;
  RunLength ofReport;
  std::map<const RDReportObject*, RunLength> ofSubreports;
  for (size_t i = snapshots_.size(); i--;) {
    const auto& page = snapshots_[i];
    ofReport.tell(*page);
    for (const auto& entry : page->GetSubreports())
      if (FLVariableSnapshot* subreportPage = pageStateOf(entry.get())) {
        RunLength& run = ofSubreports[entry->key];
        run.tell(*subreportPage);
        if (subreportPage->GetPageNumber() == 2) run = {};  // What comes before is another record's.
      }
  }
}

}  // namespace vr
