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
#include "report/saved/record_layout.h"

namespace vr {

class DSDataSourceBase;
class DSReadProgressListener;
class DSReportSubtotaller;
class DSSpilledTotaller;
class GroupKeyFields;
class OwnedGroupKey;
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
  DSDataSourceBase& GetDataSource() const { return source_; }
  void SetListener(DSReadProgressListener*);
  bool IsCancelled() const;
  // Whether it totals the data source's records in their places, and can read them again. Only a chart's or
  // map's own totaller does not (DSDetailValueGridTotaller).
  virtual bool IsPlainTotaller() const { return true; }

  // ---- The first pass
  virtual ErrorCode Init() = 0;
  // For levels in original order, writes the numbers of its groups into the record.
  virtual ErrorCode AddRecord(DSRecordStore&) = 0;
  virtual ErrorCode FinishTotals(DSReadProgressListener* = nullptr) = 0;
  virtual void CountGroup(uint16_t level) {}  // Called for each new group: GetGroupCount answers the sum.
  // Gives up the memory for what can be read again. Despite its name it writes nothing.
  virtual void Flush() {}
  virtual uint32_t GetRecordCount() const = 0;  // Does not count the records of groups that were cut off.
  // Sets endOfData, storedPosition (the reading position), startsGroup and endsGroup with the outermost level
  // at which they hold (0 for the first and the last record), and skipLevel (in discarded others).
  virtual ErrorCode PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition, DSRecordStore&) = 0;
  // Call it once a positioned record has its bytes. If it is among the others of a top N, its ordering
  // formula is set to say so.
  ErrorCode MarkOthers(uint32_t sortedIndex, DSRecordStore&);
  // Reads into the totaller's own buffer.
  ErrorCode ReadRecord(uint32_t readingPosition, DSRecordStore*& buffer);
  // The key of a group as its first record spells it, which lies at that position.
  ErrorCode ReadGroupKey(uint16_t level, const GroupKeyFields&, uint32_t readingPosition,
                         std::shared_ptr<const OwnedGroupKey>&);
  // Call it also when fields move within the records.
  virtual void ClearRecordBuffer();

  // ---- Groups. Without records nothing is found, and that is no error.
  ErrorCode GetSubtotalForRecord(uint16_t level, uint32_t index, SubtotalHandle&,
                                 IndexKind = IndexKind::Sorted);
  ErrorCode FindSubtotal(const GroupPath&, SubtotalHandle&);
  bool GetGroupTextForRecord(uint16_t level, uint32_t sortedIndex, GroupPath&, std::string* name);
  bool HasNextGroup(uint32_t sortedIndex, uint16_t level);  // Looks only under the same parent.
  uint32_t GetSubtotalCount() const;
  virtual uint32_t GetGroupCount(uint16_t level) const = 0;  // 0 beyond the 25th level
  ErrorCode NotFound(ErrorCode why) const { return QMSetError(notFound_, QMSetError(why)); }
  virtual ErrorCode GetGroupName(std::string& name, const DSSubtotalHandle& group) {
    return group.GetGroupName(name);
  }
  ErrorCode GetPathSummaries(const GroupPath&, SuppliedTotals&);
  ErrorCode Write(QMTSLVStream&, const GroupTreeWindow& = {});  // the group tree, for viewers

  // ---- Totals in temporary storage
  // Call it once the totals are finished. Makes no copy if it is a spilled totaller itself.
  virtual ErrorCode CreateSpilledCopy(std::unique_ptr<DSTotallerBase>&, TempStorageCache*,
                                      DSReadProgressListener*) = 0;

 protected:
  // `notFound` is how a search fails.
  DSTotallerBase(DSTotallerInfo&, DSDataSourceBase&, ErrorCode notFound);
  DSTotallerInfo& shareInfo() const { return *info_; }
  // Answers null if no group of the level holds the record.
  virtual SubtotalHandle findGroup(uint16_t level, uint32_t index, IndexKind) = 0;
  // A step of PositionRecord. Answers false at the end of the data.
  bool beginPositioning(uint32_t sortedIndex, DSRecordStore&) const;
  // Tells the record whether it is the first or the last of a group, for each level from the outermost.
  static void markEnds(DSRecordStore&, uint16_t level, uint32_t place, uint32_t groupSize);

 private:
  struct OthersMark {
    uint16_t level;
    ValueDescription orderFormula;  // where a record holds its value
  };
  std::vector<OthersMark> findOthersMarks() const;
  struct LastKey {
    uint32_t position = 0, recordCount = 0;  // Records that still arrive may move the others.
    std::shared_ptr<const OwnedGroupKey> key;
  };

  const Ref<DSTotallerInfo> info_;
  DSDataSourceBase& source_;
  const ErrorCode notFound_;
  Ref<DSRecordStore> buffer_;  // none until a record is read
  // Of each level of groups. Each page asks for their names, and their first records may lie far from its own.
  std::vector<LastKey> lastKeys_;
  DSReadProgressListener* listener_ = nullptr;
  std::optional<std::vector<OthersMark>> othersMarks_;  // none until they are needed
};

// Keeps all subtotals in memory.
class DSTotaller : public DSTotallerBase {
 public:
  using Slot = std::unique_ptr<DSTotallerBase>;
  // For `spill` see DSTotallerInfo::SetSpill. The data source must be able to describe its values by now.
  static ErrorCode Create(Slot&, DSTotallerInfo&, bool spill, DSDataSourceBase&, SuppliedTotals = {});
  // Replaces the totaller by its spilled copy. After a failure of this or the next, the slot is empty.
  static ErrorCode ReplaceTotaller(Slot&, TempStorageCache*, DSReadProgressListener*);
  // Appends the totals to the file, and answers where they begin and how many bytes they have.
  static ErrorCode SaveToStream(QMFileBase&, uint32_t& start, uint32_t& length, Slot&, TempStorageCache*,
                                DSReadProgressListener*);
  // Loads what SaveToStream has written. In the older format all of the file is one compressed stream.
  static ErrorCode CreateSpilled(QMFileBase&, uint32_t start, uint32_t length, bool olderFormat, Slot&,
                                 DSTotallerInfo&, DSDataSourceBase&, TempStorageCache*,
                                 DSReadProgressListener*);

  DSTotaller(DSTotallerInfo&, DSDataSourceBase&, SuppliedTotals = {});
  ~DSTotaller() override;
  DSTotallerArena& GetArena() { return arena_; }  // The arena of its subtotals.

  ErrorCode Init() override;
  ErrorCode AddRecord(DSRecordStore&) override;
  ErrorCode FinishTotals(DSReadProgressListener* = nullptr) override;
  void CountGroup(uint16_t level) override;

  uint32_t GetRecordCount() const override;
  ErrorCode PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition, DSRecordStore&) override;
  uint32_t GetGroupCount(uint16_t level) const override;
  ErrorCode CreateSpilledCopy(Slot&, TempStorageCache*, DSReadProgressListener*) override;

  // ---- For a spilled totaller that it collects for. Subtotals that end go there, and leave memory: of each
  // level only the last group is here.
  void HandOverTo(DSSpilledTotaller& spilled) { spilled_ = &spilled; }  // Call it before Init.
  void OnEnded(const DSSubtotaller&);                                   // throws
  const DSSubtotaller* GetOpenSubtotal(uint16_t level) const;

 protected:
  SubtotalHandle findGroup(uint16_t level, uint32_t index, IndexKind) override;

 private:
  void planLevel(uint16_t);
  void finishTree();

  SuppliedTotals supplied_;
  static constexpr size_t kFirstBlock = 512;  // Most subreports have few groups, if any.
  DSTotallerArena arena_{kFirstBlock};
  bool takesRecords_ = true, finished_ = false;
  std::vector<TotallerLevel> levels_;
  DSReportSubtotaller* report_ = nullptr;
  std::array<uint32_t, GroupPath::kMostLevels + 1> groupCounts_{1};  // by level; the report counts as one
  DSSpilledTotaller* spilled_ = nullptr;
  std::vector<std::unique_ptr<DSTotallerArena>> levelArenas_;  // of the groups that are handed over
};

}  // namespace vr
