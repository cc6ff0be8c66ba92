/*
 * Holds the page snapshots of a formatter and works out how long each run of page numbers is. Add
 * puts a snapshot in its place, Find looks one up, and TruncateFrom drops the pages from a given
 * one on. The list stays sorted by page number without duplicates, and both binary searches depend
 * on that. Run lengths can be had only from the end, so ResolvePageCounts waits for the last page
 * and then walks back to the first.
 */
#include "formula/variables/snapshot.h"

#include <algorithm>
#include <map>
#include <optional>

namespace vr {
namespace {

// Is told the pages of one report from the last to the first.
class RunLength {
 public:
  // Answers whether the page did not know.
  bool tell(FLVariableSnapshot& page) {
    // Seen from the end, a page that restarts the numbering is the last of its run, so its own
    // number is the length. If page 2 of five restarts, the pages count 1, 2, 1, 2, 3: pages 5 to
    // 3 are told 3, pages 2 and 1 are told 2.
    if (!length_ || page.restartNumbering) length_ = page.pageInNumbering;
    return std::exchange(page.pagesInNumbering, *length_) != *length_;
  }

 private:
  // Empty until the first page is told, so that this page sets the length even without a restart.
  std::optional<int32_t> length_;
};

}  // namespace

FLSubreportEntry::FLSubreportEntry(const RDReportObject* key, Ref<FLVariableSnapshot> snapshot)
    : key(key), snapshot(std::move(snapshot)) {}
FLSubreportEntry::~FLSubreportEntry() = default;

// ---- One page

FLVariableSnapshot::FLVariableSnapshot(uint32_t pageNumber, int32_t pageInNumbering)
    : pageInNumbering(pageInNumbering), pagesInNumbering(int32_t(pageNumber)), pageNumber_(pageNumber) {}

// Page 7 that counts as 3 gives page 8 that counts as 4, or as 1 if page 7 restarts the numbering.
// The flags and the subreports are not taken over.
FLVariableSnapshot::FLVariableSnapshot(After, const FLVariableSnapshot& previous)
    : FLVariableSnapshot(previous.pageNumber_ + 1,
                         previous.restartNumbering ? 1 : previous.pageInNumbering + 1) {
  // Replaces the guess of the other constructor, which is the page number itself.
  pagesInNumbering = previous.pagesInNumbering;
}

bool FLVariableSnapshot::IsEqual(const QMObject* other) const {
  auto* snapshot = dynamic_cast<const FLVariableSnapshot*>(other);
  return snapshot && snapshot->pageNumber_ == pageNumber_;
}

bool FLVariableSnapshot::IsLessThan(const QMSortableObject* other) const {
  auto* snapshot = dynamic_cast<const FLVariableSnapshot*>(other);
  return snapshot && pageNumber_ < snapshot->pageNumber_;
}

FLSubreportEntry* FLVariableSnapshot::FindSubreport(const RDReportObject* key) const {
  const auto found = std::ranges::find(subreports_, key, &FLSubreportEntry::key);
  return found == subreports_.end() ? nullptr : found->get();
}

// Removing first keeps one entry for a key. A pointer that FindSubreport gave for the replaced
// entry is dead afterwards.
void FLVariableSnapshot::AddSubreport(std::unique_ptr<FLSubreportEntry> entry) {
  RemoveSubreport(entry->key);
  subreports_.push_back(std::move(entry));
}

void FLVariableSnapshot::RemoveSubreport(const RDReportObject* key) {
  std::erase_if(subreports_, [&](const auto& entry) { return entry->key == key; });
}

// ---- All pages

size_t FLVariableSnapshotList::firstFrom(uint32_t page) const {
  // Gives the count of snapshots if all pages lie before this one. With pages 1, 2 and 4, page 3
  // gives 2 and page 5 gives 3.
  return size_t(std::ranges::lower_bound(snapshots_, page, {}, &FLVariableSnapshot::GetPageNumber) -
                snapshots_.begin());
}

FLVariableSnapshot* FLVariableSnapshotList::Find(uint32_t page) {
  // Also covers the empty list, whose last page number is 0; the search below can thus count on at
  // least one snapshot.
  if (page >= GetLastPageNumber()) return GetLast();
  if (cursor_ + 1 < snapshots_.size() && snapshots_[cursor_ + 1]->GetPageNumber() == page)
    return snapshots_[++cursor_].get();
  for (size_t low = 0, high = snapshots_.size(); low < high;) {
    // Each probe moves the cursor, so a missing page ends at the last one probed: with pages 1, 2
    // and 5, page 3 probes 2, then 5, and gives 5.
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
  if (place < snapshots_.size() && snapshots_[place]->GetPageNumber() == page) return true;
  // The snapshot may have been made before the last page was marked to restart the numbering, so
  // its count is set here again.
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
  GetLast()->restartNumbering = false;  // That page is formatted again, and tells it anew.
  // With the first page alone the report begins again, and may have more pages now.
  if (snapshots_.size() == 1) GetLast()->lastPage = false;
}

bool FLVariableSnapshotList::ResolvePageCounts() {
  if (!IsLastPageKnown()) return false;
  pagesResolved_ = true;
  bool changed = false;
  RunLength ofReport;
  std::map<const RDReportObject*, RunLength> ofSubreports;
  for (size_t i = snapshots_.size(); i--;) {
    const auto& page = snapshots_[i];
    // With || in place of |= the pages after the first change would not be told.
    changed |= ofReport.tell(*page);
    for (const auto& entry : page->GetSubreports())
      if (FLVariableSnapshot* subreportPage = entry->snapshot.get()) {
        RunLength& run = ofSubreports[entry->key];
        changed |= run.tell(*subreportPage);
        // Page 2 is the first on which a subreport goes on. What comes before is another record's.
        if (subreportPage->GetPageNumber() == 2) run = {};
      }
  }
  return changed;
}

}  // namespace vr
