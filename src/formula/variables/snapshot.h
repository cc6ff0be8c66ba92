// The pages of one formatter: their numbers, and what goes on from one page to the next. The page formatter
// adds all else that it needs to format a page again (output/formatting/page_state.h).
#pragma once
#include <memory>
#include <vector>

#include "framework/base/object.h"
#include "framework/base/ref.h"

namespace vr {

class FLVariableSnapshot;
class RDReportObject;

// What an object leaves for the page on which it goes on. The page formatter derives from it.
struct FLSubreportEntry {
  explicit FLSubreportEntry(const RDReportObject* key, Ref<FLVariableSnapshot> snapshot = {});
  virtual ~FLSubreportEntry();

  const RDReportObject* key;
  Ref<FLVariableSnapshot> snapshot;  // The state of a subreport's own formatter; null for other objects.
};

// One page. It holds no variables itself: PFPageState, which derives from it, does.
class FLVariableSnapshot : public QMSortableObject, public RefCounted {
 public:
  explicit FLVariableSnapshot(uint32_t pageNumber, int32_t pageInNumbering = 1);
  struct After {};
  FLVariableSnapshot(After, const FLVariableSnapshot& previous);  // Makes that of the next page.

  uint32_t GetPageNumber() const { return pageNumber_; }
  bool IsEqual(const QMObject* other) const override;
  bool IsLessThan(const QMSortableObject* other) const override;

  // Both count within its run of page numbers, which ends where a page restarts the numbering. The second is
  // a guess until ResolvePageCounts.
  int32_t pageInNumbering, pagesInNumbering;
  bool lastPage = false;
  bool restartNumbering = false;  // after this page

  // ---- Objects that go on from the page before
  using Subreports = std::vector<std::unique_ptr<FLSubreportEntry>>;
  const Subreports& GetSubreports() const { return subreports_; }
  FLSubreportEntry* FindSubreport(const RDReportObject* key) const;
  void AddSubreport(std::unique_ptr<FLSubreportEntry>);  // Replaces an entry with the same key.
  void RemoveSubreport(const RDReportObject* key);

 private:
  uint32_t pageNumber_;
  Subreports subreports_;
};

// The snapshots of one page formatter, by their pages.
class FLVariableSnapshotList {
 public:
  // For a page without a snapshot: the last one if the page lies beyond it, else a neighbour. Null when
  // empty.
  FLVariableSnapshot* Find(uint32_t page);
  // Answers true if its page had one already, which then stays.
  bool Add(Ref<FLVariableSnapshot>);
  void TruncateFrom(uint32_t page);

  // Once the last page is known, tells every page how long its run of page numbers is. Answers whether any
  // page has been told something else before.
  bool ResolvePageCounts();
  void KeepPageCounts() { pagesResolved_ = IsLastPageKnown(); }  // as they are, though pages came or went
  bool ArePagesResolved() const { return pagesResolved_; }

  FLVariableSnapshot* GetLast() const { return snapshots_.empty() ? nullptr : snapshots_.back().get(); }
  bool IsLastPageKnown() const { return GetLast() && GetLast()->lastPage; }
  uint32_t GetLastPageNumber() const { return GetLast() ? GetLast()->GetPageNumber() : 0; }

 private:
  size_t firstFrom(uint32_t page) const;

  std::vector<Ref<FLVariableSnapshot>> snapshots_;
  bool pagesResolved_ = false;
  size_t cursor_ = 0;  // the one that was found last; mostly the next is wanted
};

}  // namespace vr
