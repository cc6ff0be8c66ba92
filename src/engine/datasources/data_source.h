// The records of one report for one set of parameters: read from its tables, selected, totalled and kept, so
// that the report can be formatted again, and sorted and selected otherwise, without its tables.
//
//   applying.cpp         what a change of the report leaves useful
//   former_records.cpp   what it leaves useless, until others have been read
//   reading.cpp          the records come from a feed, as far as somebody wants them
//   saved_walk.cpp       saved records are evaluated, selected, sorted and totalled again
//   record_taking.cpp    what both do with each record
//   before_reading.cpp   what is known before any record
//   instance_pass.cpp    what subreports show for its records
#pragma once
#include <functional>

#include "database/access/cube_reads.h"
#include "engine/analysis/changes.h"
#include "engine/analysis/layout_numbers.h"
#include "engine/analysis/reading_selection.h"
#include "engine/analysis/server_work.h"
#include "engine/datasources/reading_state.h"
#include "engine/datasources/record_feed.h"
#include "engine/datasources/source_file.h"
#include "engine/totals/totaller.h"
#include "framework/base/date.h"
#include "framework/base/pool.h"
#include "report/saved/data_view.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"
#include "report/sources/record_reader.h"

namespace vr {

class CEvent;
class DSReportAnalysis;
class SROldFormatRecordReader;
struct RecordColumns;
struct RecordTaking;
struct ServerOrder;

// Subreports may need thousands of data sources, so they lie in pools with blocks of 8 KB.
class DSDataSource : public DSDataSourceBase, public Pooled<DSDataSource, 8192> {
 public:
  DSDataSource(RDFormattedReport&, const DSDataSourceParameters&);
  ~DSDataSource() override;
  static ErrorCode Create(RDFormattedReport&, const DSDataSourceParameters&,
                          std::unique_ptr<DSDataSourceBase>&);

  // ---- A run. It drops what the changes have made useless, and prepares to read what is missing.
  ErrorCode ApplyAnalysis(DSReportAnalysis&, const AnalysisRequest&);
  const LayoutNumbers& GetLayoutNumbers() const { return layout_; }
  const ReadingState& GetReadingState() const { return state_; }

  // ---- Reading
  ErrorCode ReadAllRecords(DSReadProgressListener*) override;
  ErrorCode ReadAtMost(std::optional<uint32_t> records, DSReadProgressListener*);  // that pass the selection
  // Reads about a thousand more. The event, if there is one, ends it early.
  ErrorCode ReadMoreRecords(bool& done, CEvent* cancel = nullptr);
  bool IsComplete() const override { return state_.IsComplete(); }
  bool IsReadingComplete() const override { return state_.IsReadingComplete(); }
  bool ReadsAllFirst() const override { return state_.allFirst; }
  uint32_t GetRecordCount() const override;  // that were read, selected or not
  uint32_t GetSelectedRecordCount() const override { return state_.passed; }
  bool IsReadLimitReached(uint32_t count, ReadingPoint) override;
  void SetCancelled(bool, CancelScope) override;
  void DropCutRecords() override;
  ErrorCode CloseQuery() override;  // A reading that this breaks off begins anew when it is wanted.
  void MarkForRefresh() override { state_.isSelectionStale = true; }

  // ---- Records, by their place in the report
  ErrorCode ReadRecord(uint32_t number, DSRecordStore&, const RecordRequest&) override;
  ErrorCode EvaluateRecordFormula(DSRecordStore&, bool& passes);  // Evaluates the group selection.
  DSRecordStore* GetBeforeReadingRecord() override { return beforeReading_.get(); }
  ErrorCode ReadStoredRecord(uint32_t position, DSRecordStore&) override;
  ErrorCode DescribeValue(const RDFieldDefinition&, ValueDescription&) override;
  // Computes summaries and group names; formulas are evaluated for the record.
  ErrorCode ComputeValue(RDFieldDefinition&, DSRecordStore&, Ref<DSDataValue>&) override;
  ErrorCode EvaluateSectionFormulas(const RDSection&, DSRecordReader&) override;
  ErrorCode CreateRunningTotals(std::shared_ptr<SharedValueArray>&) override;
  ErrorCode RefreshSpecialFields() override;
  // When the records were read; kNoDate before that.
  int32_t GetDataDate() const { return dataDateTime_.day; }
  int32_t GetDataTime() const { return dataDateTime_.seconds; }
  std::string GetDataDateTimeText() const;  // in the user's form; empty before that

  FLVariableValueSet* GetVariableValues() override { return variables_.get(); }
  const FLVariableValueSet* GetFinalVariableValues() const override { return finalVariables_.get(); }

  // ---- Groups. While records are read, it reads on until it has the whole group. Without a totaller:
  // error::notSupported. Without records there are none, and that is no error.
  DSTotallerBase* GetTotaller() override { return EnsureTotaller(); }
  ErrorCode GetGroupOfRecord(uint16_t level, uint32_t record, SubtotalHandle&) override;
  ErrorCode GetGroupByPath(const GroupPath&, SubtotalHandle&) override;
  bool GetGroupPathOfRecord(uint16_t level, uint32_t record, GroupPath&,
                            std::string* groupName = nullptr) override;
  uint32_t GetTotalGroupCount() const override;
  uint32_t GetGroupCountAtLevel(uint16_t level) const override;
  std::optional<FieldPlace> GetGroupNumberPlace(uint16_t level) const override;

  // ---- The saved records
  SRSavedRecords* GetSavedRecords(bool load) override;
  const RecordLayout& layout(RecordKind) const override;
  bool HasSavedData() const override { return HasUsableRecords() || (former_ && !feed_); }
  bool HasUsableRecords() const override { return state_.holdsRecords || copied_ || older_; }
  // Whether it has records in this layout, with all that the report selects.
  bool HasRecordsIn(const RecordColumns&) const;
  bool HasFailed() const override {
    return stopAfterChange_ && state_.finished && !state_.IsReadingComplete();
  }
  void DiscardSavedData() override;
  // Clears `usable` if something is missing and is not to be read. A cancel answers error::userCancelled.
  // `direct`: for a save in the older format.
  ErrorCode BuildObjectInstances(DSReportParameters&, bool& usable, bool read, bool direct) override;
  void ClearCachedRecordValues() override;
  void ReleaseCaches() override;

  // ---- In the report's file (source_file.cpp)
  DSTotallerBase* EnsureTotaller();  // Loads the totals; null if there are none.
  ErrorCode LoadSavedRecords(DSReadProgressListener*);
  ErrorCode ExportTotaller(const GroupTreeWindow&, QMFileBase&) override;
  void Attach(DSDataSourceBase&) override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode PrepareSavedRecords() override;
  void ForgetFormerStreams() override;
  void OnDatabaseRead() override;
  ErrorCode ForgetSavedDataStreams() override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&, bool hasAlerts) override;
  ErrorCode SerializeEx(QMArchive&) override;  // Reads the older form, which is never written.

 protected:
  DSReportAnalysis& reportAnalysis() const;
  bool sharesRecords() const { return HasAlerts() && GetAttachedSource(); }

  // ---- applying.cpp
  void dropUselessRecords(Changes, const AnalysisRequest&, bool needsOriginalOrder);
  void keepRecords(Changes, bool direct);
  bool evaluatesFor(Changes) const;
  void evaluateAgain();
  void beginCopying();
  void giveUpCopying();
  void takeOlderData(DSReportAnalysis&);
  bool numbersGroups() const;
  bool comeInFinalOrder() const;
  bool comeSorted() const;
  bool lackOrder(SRSavedRecords&, ServerOrder*);
  void planReading();
  void findPlainFormulas();
  ErrorCode findTotalsAbove(SuppliedTotals&) const;
  ErrorCode createTotaller(bool recordsArriveInOrder);
  void discardRecords();
  void discardTotals();

  // ---- former_records.cpp
  struct FormerRecords;
  bool lacksSelected(const std::optional<ReadingSelection>& readBy) const;
  bool lacksMembers(const std::shared_ptr<GroupMembers>& readFor) const;
  std::optional<ReadingSelection> selectionToStore() const;
  std::shared_ptr<GroupMembers> membersToStore() const;
  void setRecordsAside();
  void takeFormerRecords(const AnalysisRequest&);  // Does nothing while they lack something.
  bool takeFormerOrder();
  ErrorCode readOlderRecords();

  // ---- reading.cpp
  class ReadingScope;
  struct Goal {
    DSReadProgressListener* listener = nullptr;
    std::optional<uint32_t> enough = {};  // Reading may stop once more records than this have passed.
    CEvent* cancel = nullptr;             // Once it is set, reading stops.
  };
  ErrorCode readUntil(const std::function<bool()>& isThere, DSReadProgressListener* = nullptr);
  bool isGroupComplete(uint16_t level, uint32_t record);
  ErrorCode readRecords(const Goal&);
  ErrorCode shareRecords();
  ErrorCode failReading(ErrorCode);
  ErrorCode openQuery();
  ErrorCode openFeed();
  ErrorCode beginReading();
  ErrorCode readFeedOrTakeFormer(const Goal&);
  ErrorCode readFeed(const Goal&);
  ErrorCode readNext(const RecordTaking&, uint32_t mostFetched, bool& ended);
  ErrorCode fetchRecord(bool& got);
  ErrorCode completeReading(DSReadProgressListener*);
  ErrorCode finishTotals(DSReadProgressListener*);
  void tellProgress(DSReadProgressListener*);

  // ---- record_taking.cpp. Both loops use it: that over a feed, and that over saved records.
  struct RecordWork {
    bool formulas = false, selection = false, groupOrders = false, totals = false, alerts = false;
  };
  const DSDataView* viewOfReport() const;
  bool countsInVariables() const;
  bool sortsByVariables() const;
  std::vector<RDFormulaFieldDefinition*> selectionsInUse() const;  // also those of alerts and groups
  bool selectsByVariables(std::optional<EvaluationLevel> ofOthers = {}) const;
  RecordTaking planTaking(const RecordWork&) const;
  ErrorCode takeRecord(const RecordTaking&, bool& passes);
  ErrorCode selectRecord(const RecordTaking&, bool& passes);

  // ---- before_reading.cpp
  ErrorCode startJob();
  ErrorCode resetFormulas();
  void takeConstants(std::span<const std::byte>);
  ErrorCode storeBeforeReadingValues(bool alsoThoseWithState);
  ErrorCode evaluateBeforeReadingAlone();
  ErrorCode findConstant(RDFieldDefinition&, const ValueDescription&, Ref<DSDataValue>&);

  // ---- saved_walk.cpp
  ErrorCode walkSavedRecords(const Goal&);
  bool raisesBeforeTotals() const;
  ErrorCode evaluateAndSelect(const Goal&);
  ErrorCode walkAsRead(const RecordWork&, const Goal&, bool& whole);
  ErrorCode indexSavedRecords(const Goal&);
  ErrorCode totalThroughView(const Goal&);

  // ---- instance_pass.cpp
  bool isFirstSetOfRun(const DSReportParameters&) const;

  // ---- report_alerts.cpp
  void clearAlerts();
  ErrorCode raiseRecordAlerts(const RecordTaking&);
  ErrorCode raiseGroupAlerts();
  ErrorCode raiseIfDue(RDReportAlert&, DSRecordReader&);
  void tellAlerts();

  // ---- source_file.cpp
  ErrorCode transferState(FieldSink, SourceState&);  // record 43
  ErrorCode takeState(const SourceState&);
  void finishLoading();
  ErrorCode loadRecords(QMTSLVStream&);
  ErrorCode loadVariables(QMTSLVStream&);
  ErrorCode loadTotals(DSReadProgressListener*);
  ErrorCode noteDamage(ErrorCode failure);
  void dropDamagedData();

  // ---- archived_source.cpp
  ErrorCode readArchive(QMArchive&);
  ErrorCode readArchivedState(QMArchive&, SourceState&);
  ErrorCode readArchivedSides(QMArchive&, SourceState&);
  ErrorCode saveTotals(SaveScope&, PiecePlace& saved);  // source_file.cpp

  // ---- data_source.cpp
  ErrorCode readSorted(uint32_t number, DSRecordStore&, DSReadProgressListener* = nullptr);
  ErrorCode readSelected(uint32_t number, DSRecordStore&, const RecordRequest&);
  Ref<DSRecordReader> readerOver(DSRecordStore&);
  bool takeServerSummary(RDFieldDefinition&, const DSRecordStore&, Ref<DSDataValue>&) const;
  ErrorCode computeForGroup(RDFieldDefinition&, const DSRecordStore&, Ref<DSDataValue>&);
  ErrorCode nameGroup(RDFieldDefinition&, uint16_t level, const DSSubtotalHandle&, Ref<DSDataValue>&) const;
  ErrorCode evaluateFormula(RDFormulaFieldDefinition&, DSRecordStore&, Ref<DSDataValue>&);
  void forgetPlainFormulas(DSRecordStore&) const;

  Ref<FLVariableValueSet> variables_, finalVariables_;  // as they are now, and as they were after all records
  std::unique_ptr<DSTotallerBase> totaller_;
  Ref<DSRecordStore> current_, beforeReading_;  // current_ is the record that is being read.
  Ref<DSRecordReader> reader_;                  // It stands on current_.
  DateTime dataDateTime_;
  std::vector<uint16_t> plainFormulas_;  // the indexes of print-time formulas that keep no state
  bool jobStarted_ = false;              // of the libraries of user functions
  std::optional<DBCubeJob> cubes_;       // about whose members these may ask

  LayoutNumbers layout_;
  ReadingState state_;
  ServerWork serverWork_;                   // of the last query
  std::unique_ptr<RecordFeed> feed_;        // while records are read
  Ref<SRSavedRecords> saved_;               // A source of raised alerts shares those of another one.
  std::shared_ptr<RecordColumns> columns_;  // of these records
  // By which they were read. Nothing where it has left out none.
  std::optional<ReadingSelection> selection_;
  std::shared_ptr<GroupMembers> members_;     // Of the groups that have discarded the others. Null: none has.
  std::shared_ptr<ServerOrder> serverOrder_;  // Null if no server has sorted them, and for those of a file.
  Ref<SRSavedRecords> copied_;  // all records, while the others are a copy of those that are selected
  // Whether these are selected already, and which; null for all. To select them again in a later month would
  // lose some.
  bool copiesSelected_ = false;
  std::unique_ptr<DSRecordFilter> copyFilter_;
  // What their formulas have left in the variables; null if these are to be evaluated. Those that count would
  // count only the records that are there.
  Ref<FLVariableValueSet> copiedVariables_;
  std::unique_ptr<FormerRecords> former_;           // until others have been read
  std::unique_ptr<SROldFormatRecordReader> older_;  // The records of an older report, until they are read.
  DSDataView view_{*this};
  SourceFile file_{*this};
  std::optional<uint32_t> appliedRun_;  // of the analysis
};

}  // namespace vr
