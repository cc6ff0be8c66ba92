// How things stood when a page began: its numbers, the reader's place, the variables. With that the page
// formatter can go back and format the page again.
#pragma once
#include <map>

#include "formula/variables/value_set.h"
#include "values/record_position.h"

namespace vr {

class DSSummaryArrayHolder;
class FLVariableSnapshot;

// What a snapshot asks of a record reader.
class FLSnapshotSource {
 public:
  virtual void GetPositionInfo(RecordPosition&) const = 0;
  virtual ErrorCode EvaluateVariables(Ref<FLVariableValueSet>& newSet, FLValueSetKind) = 0;

 protected:
  ~FLSnapshotSource() = default;
};

struct FLStateHolder : RefCounted {
  Ref<FLVariableValueSet> values;  // The variables of printing.
  std::shared_ptr<DSSummaryArrayHolder> summaries;
};

// What an object leaves for the page on which it goes on. The page formatter derives from it.
struct FLSubreportEntry {
  explicit FLSubreportEntry(const RDReportObject* key, Ref<FLVariableSnapshot> snapshot = {});
  virtual ~FLSubreportEntry();
  virtual bool KeepsPageState() const { return true; }

  const RDReportObject* key;
  Ref<FLVariableSnapshot> snapshot;  // The state of a subreport's own formatter; null for other objects.
};

class FLVariableSnapshot : public QMSortableObject, public RefCounted {
 public:
  static constexpr int32_t kUnknownPages = -1;
  using FormatterValues = std::array<intptr_t, 2>;  // only the page formatter knows what its values mean

  // Without a reader it stands at no record.
  FLVariableSnapshot(uint32_t pageNumber, FormatterValues, const FLSnapshotSource* reader, Ref<FLStateHolder>,
                     int32_t pageInNumbering);
  // Makes the snapshot of the page that follows `previous`.
  FLVariableSnapshot(const FLVariableSnapshot& previous, FormatterValues, const FLSnapshotSource* reader,
                     Ref<FLStateHolder>, int32_t formatterValue);

  uint32_t GetPageNumber() const { return pageNumber_; }
  bool IsEqual(const QMObject* other) const override;
  bool IsLessThan(const QMSortableObject* other) const override;

  int32_t pageInNumbering, pagesInNumbering;  // Both count within its run of page numbers.
  bool lastPage = false;
  bool restartNumbering = false;  // after this page
  RecordPosition recordPosition;
  FormatterValues formatterValues;
  int32_t formatterValue = 0;

  // ---- Variables
  FLStateHolder* GetStateHolder() const { return stateHolder_.get(); }
  void SetStateHolder(Ref<FLStateHolder> holder) { stateHolder_ = std::move(holder); }
  FLVariableValueSet* GetValueSet(const void* key) const;  // the first with the key, or null
  // Replaces the last one, if that has the key.
  void SetValueSet(const void* key, Ref<FLVariableValueSet>);
  ErrorCode CapturePrintingValues(FLSnapshotSource& reader);
  ErrorCode CaptureSharedValues(const void* key, FLSnapshotSource& reader);
  void TakeValuesOf(const FLVariableSnapshot&);  // its subreports take those of the other one's

  // ---- Objects that go on from the page before
  using Subreports = std::vector<std::unique_ptr<FLSubreportEntry>>;
  const Subreports& GetSubreports() const { return subreports_; }
  FLSubreportEntry* FindSubreport(const RDReportObject* key) const;
  void AddSubreport(std::unique_ptr<FLSubreportEntry>);  // Replaces an entry with the same key.
  void RemoveSubreport(const RDReportObject* key);

  void SetKeyedValue(const void* key, uint32_t secondKey, int32_t value);
  // If there is none, the value is 1.
  bool FindKeyedValue(const void* key, uint32_t secondKey, int32_t& value) const;

 private:
  struct KeyedSet {
    const void* key;
    Ref<FLVariableValueSet> set;
  };

  uint32_t pageNumber_;
  Ref<FLStateHolder> stateHolder_;
  std::vector<KeyedSet> valueSets_;
  Subreports subreports_;
  std::map<std::pair<const void*, uint32_t>, int32_t> keyedValues_;
};

// The snapshots of one page formatter, by their pages.
class FLVariableSnapshotList {
 public:
  // For a page without a snapshot: the last one if the page lies beyond it, else a neighbour. Null when
  // empty.
  FLVariableSnapshot* Find(uint32_t page);
  // Answers true if its page had one already, which then stays and takes the values.
  bool Add(Ref<FLVariableSnapshot>);
  void TruncateFrom(uint32_t page);

  // Once the last page is known, tells every page how long its run of page numbers is.
  void ResolvePageCounts();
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
