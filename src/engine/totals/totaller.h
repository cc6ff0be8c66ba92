// All that a data source knows of its groups: their totals, their order, and where their records lie.
//
//   DSTotallerInfo::Create, DSTotaller::Create, AddRecord for each record, FinishTotals, then the queries
//
// The totaller only counts records. A reading position is a place in the data source's own sorted records
// (see DSGroupSubtotalInfo), a sorted index is a place in the report. The two differ where groups are ordered
// or cut by their totals, or form a hierarchy.
#pragma once
#include "engine/totals/subtotal_handle.h"
#include "engine/totals/totaller_info.h"

namespace vr {

class DSCrossTabGrid;
class DSCrossTabTotallerInfo;
class DSDataSourceBase;
class DSReadProgressListener;
class DSReportSubtotaller;
class DSValueGrid;
class QMFileBase;
class TempStorageCache;
struct TotallerLevel;

enum class IndexKind { ReadingPosition, Sorted };

// The totals of the groups around a drill-down, which sees only its own records. By level.
struct SuppliedTotals {
  std::vector<std::shared_ptr<const OwnedSummaries>> summaries;
  std::vector<MergeKind> mergeKinds;
};

// A part of the group tree.
struct GroupTreeWindow {
  const GroupPath* start = nullptr;
  uint32_t firstIndex = 0;                               // among the children of the start
  uint16_t depth = 0;                                    // levels below the start; 0: all
  std::array<uint16_t, GroupPath::kMostLevels> sizes{};  // groups of each level, from level 1; 0: all
};

class DSTotallerBase : public QMObject {
 public:
  ~DSTotallerBase() override;
  const DSTotallerInfo& GetInfo() const { return *info_; }
  void SetInfo(DSTotallerInfo& info) { info_ = Ref<DSTotallerInfo>(&info); }  // Call it before Init.
  DSDataSourceBase& GetDataSource() const { return source_; }
  void SetListener(DSReadProgressListener*);
  bool IsCancelled() const;
  virtual bool IsPlainTotaller() const { return true; }

  // ---- The first pass
  virtual ErrorCode Init();
  // For levels in original order, writes the numbers of its groups into the record.
  virtual ErrorCode AddRecord(DSRecordStore&) = 0;
  virtual ErrorCode FinishTotals(DSReadProgressListener* = nullptr) = 0;
  virtual void CountGroup(uint16_t level) {}
  virtual void Flush() {}

  // ---- Records
  virtual uint32_t GetRecordCount() const = 0;  // Does not count the records of groups that were cut off.
  // Sets endOfData, storedPosition (the reading position), startsGroup and endsGroup with the outermost level
  // at which they hold (0 for the first and the last record), and skipLevel (in discarded others).
  virtual ErrorCode PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition, DSRecordStore&) = 0;
  // Call it once a positioned record has its bytes. If it is among the others of a top N, its ordering
  // formula is set to say so.
  virtual ErrorCode MarkOthers(uint32_t sortedIndex, DSRecordStore&) = 0;
  // Reads into the totaller's own buffer.
  ErrorCode ReadRecord(uint32_t readingPosition, DSRecordStore*& buffer);
  void ClearRecordBuffer();

  // ---- Groups. Without records nothing is found, and that is no error.
  virtual ErrorCode GetSubtotalForRecord(uint16_t level, uint32_t index, SubtotalHandle&,
                                         IndexKind = IndexKind::Sorted) = 0;
  virtual ErrorCode FindSubtotal(const GroupPath&, SubtotalHandle&) = 0;
  virtual bool GetGroupTextForRecord(uint16_t level, uint32_t sortedIndex, GroupPath&, std::string* name) = 0;
  virtual bool HasNextGroup(uint32_t sortedIndex, uint16_t level) = 0;  // Looks only under the same parent.
  virtual uint32_t GetSubtotalCount() const = 0;
  virtual uint32_t GetGroupCount(uint16_t level) const = 0;  // Includes groups that were cut off later.
  virtual ErrorCode GetGroupName(std::string& name, const DSSubtotalHandle& group) {
    return group.GetGroupName(name);
  }
  ErrorCode GetPathSummaries(const GroupPath&, SuppliedTotals&);
  ErrorCode Write(QMTSLVStream&, const GroupTreeWindow& = {});  // the group tree, for viewers

  // ---- Grids, and totals in temporary storage
  virtual ErrorCode FillValueGrid(uint32_t sortedIndex, DSValueGrid&, DSRecordStore&);
  virtual ErrorCode GetCrossTabForRecord(uint16_t level, uint32_t sortedIndex, const DSCrossTabTotallerInfo&,
                                         DSCrossTabGrid*&);
  // Makes no copy if it is a spilled totaller itself.
  virtual ErrorCode CreateSpilledCopy(std::unique_ptr<DSTotallerBase>&, TempStorageCache*,
                                      DSReadProgressListener*) = 0;

 protected:
  DSTotallerBase(DSTotallerInfo&, DSDataSourceBase&);

 private:
  Ref<DSTotallerInfo> info_;
  DSDataSourceBase& source_;
  Ref<DSRecordStore> buffer_;
  DSReadProgressListener* listener_ = nullptr;
};

// Keeps all subtotals in memory.
class DSTotaller : public DSTotallerBase {
 public:
  using Slot = std::unique_ptr<DSTotallerBase>;
  // For `spill` see DSTotallerInfo::SetSpill. The data source must be able to describe its values by now.
  static ErrorCode Create(Slot&, DSTotallerInfo&, bool spill, DSDataSourceBase&, SuppliedTotals = {});
  static ErrorCode CreateSpilled(QMFileBase&, uint32_t start, uint32_t end, bool olderFormat, Slot&,
                                 DSTotallerInfo&, DSDataSourceBase&, TempStorageCache*,
                                 DSReadProgressListener*);
  // Replaces the totaller by its spilled copy. After a failure of this or the next, the slot is empty.
  static ErrorCode ReplaceTotaller(Slot&, TempStorageCache*, DSReadProgressListener*);
  static ErrorCode SaveToStream(QMFileBase&, uint32_t& start, uint32_t& end, Slot&, TempStorageCache*,
                                DSReadProgressListener*);

  DSTotaller(DSTotallerInfo&, DSDataSourceBase&, SuppliedTotals = {});
  ~DSTotaller() override;
  virtual DSTotallerArena& GetArena() { return *arena_; }  // The arena of its subtotals.
  // The arena of the value grids within its groups.
  DSTotallerArena& GetSecondArena() { return *secondArena_; }
  void SetSecondArena(DSTotallerArena&);

  ErrorCode Init() override;
  ErrorCode AddRecord(DSRecordStore&) override;
  ErrorCode FinishTotals(DSReadProgressListener* = nullptr) override;
  void CountGroup(uint16_t level) override;

  uint32_t GetRecordCount() const override;
  ErrorCode PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition, DSRecordStore&) override;
  ErrorCode MarkOthers(uint32_t sortedIndex, DSRecordStore&) override;

  ErrorCode GetSubtotalForRecord(uint16_t level, uint32_t index, SubtotalHandle&,
                                 IndexKind = IndexKind::Sorted) override;
  ErrorCode FindSubtotal(const GroupPath&, SubtotalHandle&) override;
  bool GetGroupTextForRecord(uint16_t level, uint32_t sortedIndex, GroupPath&, std::string* name) override;
  bool HasNextGroup(uint32_t sortedIndex, uint16_t level) override;
  uint32_t GetSubtotalCount() const override;
  uint32_t GetGroupCount(uint16_t level) const override;
  ErrorCode CreateSpilledCopy(Slot&, TempStorageCache*, DSReadProgressListener*) override;

 private:
  void planLevel(uint16_t);
  const DSSubtotaller* findSubtotal(uint16_t level, uint32_t index, IndexKind, GroupPath&) const;
  void finishTree();
  static ErrorCode spillIfAllowed(Slot&);  // Takes a new totaller, which then works for the spilled one.

  SuppliedTotals supplied_;
  Ref<DSTotallerArena> arena_ = makeRef<DSTotallerArena>(), secondArena_ = makeRef<DSTotallerArena>();
  bool sharesSecondArena_ = false, finished_ = false, hasOthersToMark_ = false;
  std::vector<TotallerLevel> levels_;
  DSReportSubtotaller* report_ = nullptr;
  std::array<uint32_t, GroupPath::kMostLevels + 1> groupCounts_{1};
};

}  // namespace vr
