// Delivers the records of one report for one set of parameters. Its manager owns it, and deletes it when its
// last user releases it.
//
//   54 { kind, has alerts }   how every data source begins in the directory of saved data
//   66 { children: subreport number, place in its directory; 0; names of the alerts that were raised;
//        what each of them says }
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "platform/com/com_ptr.h"
#include "report/saved/record_layout.h"
#include "report/sources/analysis.h"
#include "report/sources/field_places.h"
#include "report/sources/parameters.h"
#include "values/value_order.h"

namespace vr {

class DSDataSourceManager;
class DSDataValue;
class DSReadProgressListener;
class DSRecordStore;
class DSSubtotalHandle;
class DSTotallerBase;
class QMFileBase;
class SharedValueArray;
class DSRecordReader;
class RDSection;
class NamedStreamRegistry;
class SRSavedRecords;
class TempStorageCache;
struct GroupTreeWindow;
struct IStorage;
struct SortField;

class FLVariableValueSet;
enum class FLValueSetKind : int32_t;

enum class SourceKind : uint16_t { Main = 1, DrillDown = 2 };

enum class CancelScope { OnlyThis, WithChildren };

// Where a group lies in the records of a data source.
struct GroupPlace {
  uint32_t firstRecord = 0, recordCount = 0, number = 0;
  uint16_t hierarchyDepth = 0;
};

// Where reading stands when its limit is tested.
struct ReadingPoint {
  bool atEnd = false;
  bool whileReading = false;
};

class DSDataSourceBase : public QMObjectWithDependencies, public FieldPlaces {
 public:
  DSDataSourceBase(RDFormattedReport&, const DSDataSourceParameters&);
  DSDataSourceBase(const DSDataSourceBase&) = delete;
  ~DSDataSourceBase() override;

  virtual SourceKind GetSourceKind() const { return SourceKind::Main; }
  RDReportDocument* GetDocument() const { return document_; }
  DSDataSourceManager* GetDataSourceManager() const;  // null while the report closes
  RDFormattedReport& GetFormattedReport() const { return *report_; }
  DSDataSourceAnalysis* GetAnalysis() const { return analysis_.get(); }
  void SetAnalysis(DSDataSourceAnalysis* analysis) { analysis_ = Ref<DSDataSourceAnalysis>(analysis); }
  DSDataSourceParameters& GetParameters() const { return *parameters_; }
  void SetParameters(const DSDataSourceParameters&);
  // A file has one database value for each parameter that nobody was asked for. If the run had another one,
  // it counts as given there, for all data sources of that run: they find each other by their parameters.
  DSDataSourceParameters GetParametersToStore() const;
  bool HasAlerts() const { return parameters_->HasAlerts(); }
  bool IsDrillDownSource() const { return parameters_->GetDrillDownParameters() != nullptr; }
  // Despite its name: whether it is a drill-down that shows records of its own.
  bool IsTopLevel() { return IsDrillDownSource() && GetEffectiveSource() == this; }
  uint16_t GetDepth() const { return parameters_->GetGroupPath().count; }
  virtual uint16_t GetBaseLevel() const;           // The level of the group to which it drills down; 0: none.
  virtual DSDataSourceBase* GetEffectiveSource();  // The data source whose saved records it shows.
  // The data source that reads the records. Databases and user function libraries get it as the job's handle.
  virtual DSDataSourceBase* GetSelf() { return this; }

  // ---- Uses. DataSourceUse holds one.
  void AddUse() { ++uses_; }
  void Release();  // may delete it
  // Unlike Release, it leaves the data source with its manager, also without a user.
  void DropUse() { --uses_; }
  uint32_t GetUseCount() const { return uses_; }
  uint32_t keep = 0;  // While this is above 0, the data source stays even without a user.

  // ---- Other data sources, of each of which it holds a use
  const std::vector<DSDataSourceBase*>& GetChildren() const { return children_; }
  size_t AddChild(DSDataSourceBase&);
  void ReleaseChild(DSDataSourceBase&);  // may delete it
  void ReleaseChildren(bool ofEarlierRunsOnly, const RDReportDocument* ofReport = nullptr);
  uint16_t UpdateRunNumber();  // Begins a run: children from before are those of earlier runs.
  uint16_t GetRunNumber() const { return runNumber_; }
  // The parent has the records of the group around this one's. The attached one is that whose records it
  // shows, if it has none of its own: as for raised alerts.
  DSDataSourceBase* GetParentSource() const { return parent_; }
  DSDataSourceBase* GetAttachedSource() const { return attached_; }
  virtual void SetParentSource(DSDataSourceBase*);
  void SetAttachedSource(DSDataSourceBase*);
  // Also shares that source's records.
  virtual void Attach(DSDataSourceBase& source) { SetAttachedSource(&source); }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  // ---- The alerts that its records have raised, and what they say of these
  struct RaisedAlert {
    Ref<RDReportAlert> alert;
    std::string message;
  };
  std::vector<RaisedAlert> raisedAlerts;
  bool AddTriggeredAlert(RDReportAlert&);  // false if it was there already
  bool RemoveTriggeredAlert(const RDReportAlert&, bool withChildren = false);  // false if it was not there
  bool IsAlertTriggered(const RDReportAlert&, bool withChildren = false) const;
  // The children's alerts stand behind its own. Null past the end. Nobody calls it.
  RDReportAlert* GetTriggeredAlert(size_t index, bool withChildren = false) const;

  // ---- For its readers. These bodies lie in engine/datasources; here it has no records.
  struct RecordRequest {
    DSReadProgressListener* listener = nullptr;
    bool filter = false;  // passes over the records that the group selection refuses
    bool forward = true;
    std::optional<uint32_t> limit;  // the last record that a filter may reach
  };
  // Sets the record's number, which a filter may have changed, or its end of data.
  virtual ErrorCode ReadRecord(uint32_t number, DSRecordStore&, const RecordRequest&);
  virtual uint32_t GetRecordCount() const { return 0; }
  virtual uint32_t GetSelectedRecordCount() const { return GetRecordCount(); }  // that the selection took
  // A drill-down counts from its group's first record. This is the number in the data source above it.
  virtual uint32_t MapRecordNumber(uint32_t number) const { return number; }
  // The values that are known before records are read, and hold for all of them.
  virtual DSRecordStore* GetBeforeReadingRecord() { return nullptr; }
  virtual ErrorCode EvaluateSectionFormulas(const RDSection&, DSRecordReader&);
  // Makes the totals for a reader at the first record; none if the report has no running totals.
  virtual ErrorCode CreateRunningTotals(std::shared_ptr<SharedValueArray>&);
  // A range is two values and one byte of flags.
  virtual ErrorCode GetParameterValues(RDFieldDefinition&, std::vector<Ref<DSDataValue>>&,
                                       std::vector<uint8_t>& rangeFlags);
  // Called at the start of each run, for the print date, the title and the like.
  virtual ErrorCode RefreshSpecialFields() { return 0; }

  // ---- The variables of formulas
  virtual FLVariableValueSet* GetVariableValues() { return nullptr; }
  // The variables as they were after all records.
  virtual const FLVariableValueSet* GetFinalVariableValues() const { return nullptr; }
  ErrorCode SetVariableValues(const FLVariableValueSet*);
  ErrorCode RestoreVariables(DSRecordReader&, const FLVariableValueSet*);  // Null restores the final values.
  ErrorCode EvaluateVariables(DSRecordReader&, Ref<FLVariableValueSet>& newSet, FLValueSetKind);

  // ---- Groups. Its totaller counts paths from its base path; all others count them from the report.
  GroupPath MakePathAbsolute(GroupPath) const;
  GroupPath MakePathRelative(GroupPath) const;
  virtual DSTotallerBase* GetTotaller() { return nullptr; }
  virtual ErrorCode GetGroupOfRecord(uint16_t level, uint32_t record, std::unique_ptr<DSSubtotalHandle>&);
  virtual ErrorCode GetGroupByPath(const GroupPath&, std::unique_ptr<DSSubtotalHandle>&);
  virtual ErrorCode LocateGroupOfRecord(uint16_t level, uint32_t record, GroupPlace&);
  virtual bool GetGroupPathOfRecord(uint16_t level, uint32_t record, GroupPath&,
                                    std::string* groupName = nullptr) {
    return false;
  }
  virtual uint32_t GetTotalGroupCount() const { return 0; }
  virtual uint32_t GetGroupCountAtLevel(uint16_t level) const { return 0; }
  // Writes the group tree for viewers. The window's path counts from the report.
  virtual ErrorCode ExportTotaller(const GroupTreeWindow&, QMFileBase&) {
    return QMSetError(error::totalsNotExported);
  }

  // ---- For its totaller: a record by its reading position, and where a record holds the number of its group
  // at a level in original order, in 4 bytes.
  virtual ErrorCode ReadStoredRecord(uint32_t position, DSRecordStore&) {
    return QMSetError(error::notSupported);
  }
  virtual std::optional<FieldPlace> GetGroupNumberPlace(uint16_t level) const { return {}; }

  // ---- Cancelling. Reading and formatting poll, and a poll lets waiting messages through now and then.
  virtual bool CheckCancel(bool force);  // Also called PollCancel.
  bool DecideCancel(bool limitReached);
  virtual bool IsReadLimitReached(uint32_t count, ReadingPoint) { return false; }
  virtual bool ReadsAllFirst() const { return true; }  // False if pages can be shown before all is read.
  uint32_t SetPumpInterval(uint32_t milliseconds);     // Answers the interval from before.
  bool IsProgressDue() const;
  void NoteProgress();
  // False while it reads, except for what a waiting message does that CheckCancel lets through.
  virtual bool CanBeReentered() const { return !readNesting_ || pumpDepth_; }
  // Stops a reading that the change has made useless. Answers whether all data are being discarded.
  bool OnDocumentChange(int32_t code);
  // Whether a cancel asks the user if the records that were read so far are to be used.
  virtual bool GetAskBeforeStop() const { return askBeforeStop_; }
  virtual void SetAskBeforeStop(bool ask) { askBeforeStop_ = ask; }

  // ---- Reading, as far as the manager drives it
  virtual bool IsComplete() const = 0;  // True when it has all records, with their totals.
  // Whether it has all that it will read: also true when a cancel has cut that short.
  virtual bool IsReadingComplete() const { return IsComplete(); }
  virtual ErrorCode ReadAllRecords(DSReadProgressListener*) = 0;
  ErrorCode PromptForParameters();  // Gives the database the values of its queries' parameters.
  virtual ErrorCode CloseQuery() { return 0; }
  virtual void MarkForRefresh() {}  // the next analysis has it read and select again
  virtual void ClearCachedRecordValues() {}
  virtual void ReleaseCaches() {}  // Gives up memory for what can be read again.
  virtual bool IsCancelled() const { return cancelled_; }
  virtual bool IsStopRequested() const { return stopRequested_; }
  virtual void SetCancelled(bool, CancelScope);
  virtual void SetStopRequested(bool stop) { stopRequested_ = stop; }
  virtual void DropCutRecords() {}  // those that a cancelled reading has left to a viewer
  virtual void SetCancelEndsReading(bool ends) { cancelEndsReading_ = ends; }  // see WholeReading
  // A user who does not log on to a cube sees pages without its values. A run that needs them all is
  // cancelled.
  bool needsAllValues = false;
  bool pagesLackValues = false;  // Some were seen so. A run that needs all values makes them anew.
  // A reading that had failed has begun anew, perhaps with other records than the pages before show.
  bool pagesAreOutdated = false;
  void OnValuesRefused() {
    if (needsAllValues)
      SetCancelled(true, CancelScope::OnlyThis);
    else
      pagesLackValues = true;
  }

  // ---- Drilling down. None where there is no group; a failure is error::groupNotFound.
  using DrillDown = std::unique_ptr<DSDrillDownParameters>;
  virtual ErrorCode AskGroupNodeByPath(const GroupPath&, std::unique_ptr<DSDrillDownParameters>&);
  ErrorCode AskGroupNode(uint16_t level, uint32_t record, DrillDown&, GroupPath* = nullptr);
  // Describes a drill-down into a child of the record's group, or into that child's own child in a series of
  // a chart over both levels.
  ErrorCode FindRecordForValues(uint16_t level, uint32_t record, uint32_t child, std::optional<size_t> series,
                                DrillDown&, GroupPath* = nullptr);
  virtual ErrorCode QueryGroupByPath(const GroupPath&, GroupPlace&);

  // ---- For its saved records. A value is its bytes, or null.
  virtual SRSavedRecords* GetSavedRecords(bool load) { return nullptr; }
  // For RecordKind::Record and Formula. The base has no fields.
  virtual const RecordLayout& layout(RecordKind) const;
  virtual ErrorCode compare(const SortField&, const void* a, const void* b, int& order);
  virtual uint64_t sortKey(const SortField&, const void* value) const;  // a lower key compares as lower
  bool ConvertsNullToDefault() const;

  // ---- For its record objects. Here both answer error::notSupported.
  virtual ErrorCode DescribeValue(const RDFieldDefinition&, ValueDescription&);
  virtual ErrorCode ComputeValue(RDFieldDefinition&, DSRecordStore&, Ref<DSDataValue>&);
  // For a field that lies in a record.
  ErrorCode GetFieldPlace(const RDFieldDefinition&, FieldPlace&) override;

  // ---- Stores and streams, which are those of its formatted report
  virtual TempStorageCache* GetSharedStorages();
  virtual NamedStreamRegistry* GetStreamTable();
  // Where its streams lie. That is the document's storage, except while a save writes another one.
  IStorage* GetDocumentInterface() const { return storage_.get(); }
  virtual void SetStorage(IStorage*);  // Closes the streams of the old one. Also called SetDocumentInterface.
  bool IsSavedInPlace() const;
  // The id to write under: the current one where that can stay, else a new one with a use.
  ErrorCode ReserveStream(uint32_t currentId, std::string_view name, uint32_t& id);
  ErrorCode ReleaseStream(uint32_t& id, std::string_view name);

  // ---- Saved data
  virtual bool HasSavedData() const = 0;  // Also called IsSavedDataReady.
  // Not if they lack what the report needs now: then it reads others, and keeps these until it has them.
  virtual bool HasUsableRecords() const { return HasSavedData(); }
  bool HasOnlyFormerRecords() const { return HasSavedData() && !HasUsableRecords(); }
  // Its last reading has failed, perhaps only in its totals. The next one needs an analysis before.
  virtual bool HasFailed() const { return false; }
  virtual void DiscardSavedData() = 0;
  // Clears `usable` when its data cannot give the report's objects all that they show.
  virtual ErrorCode BuildObjectInstances(DSReportParameters&, bool& usable, bool read, bool olderFormat) {
    return 0;
  }
  virtual ErrorCode PrepareSavedRecords() { return 0; }  // Called before a save in the current format.
  // Called when the report is saved without its data, and will leave their streams behind. The data source
  // loads what it still needs.
  virtual ErrorCode ForgetSavedDataStreams() { return 0; }
  // Called before a save that leaves their streams behind.
  virtual void ForgetFormerStreams() {}
  // Called when the report has read its database for the first time. From then on, the records of its file
  // serve a selection only if they surely have all that it wants.
  virtual void OnDatabaseRead() {}

  // SaveTSLV begins with SaveKind; LoadTSLV reads what follows that, its parameters among it.
  virtual ErrorCode LoadTSLV(QMTSLVStream&, bool hasAlerts) = 0;

 protected:
  ErrorCode SaveKind(QMTSLVStream&) const;   // record 54
  ErrorCode SaveLinks(QMTSLVStream&) const;  // record 66
  ErrorCode LoadLinks(QMTSLVStream&);
  ErrorCode LoadArchivedLinks(QMArchive&);  // with its parameters

  bool cancelled_ = false, stopRequested_ = false, askBeforeStop_ = true;
  bool cancelEndsReading_ = false;  // of its subreports too
  bool stopsAtLimit_ = false;       // Then the records that were read by the stop are the report.
  bool stopAfterChange_ = false;
  uint16_t readNesting_ = 0;

 private:
  void link(DSDataSourceBase&);
  void unlink(DSDataSourceBase*&);
  void collectAlerts(std::vector<RDReportAlert*>&, bool withChildren) const;

  RDReportDocument* document_;
  Ref<RDFormattedReport> report_;
  Ref<DSDataSourceAnalysis> analysis_;
  std::unique_ptr<DSDataSourceParameters> parameters_;
  ComPtr<IStorage> storage_;
  uint32_t uses_ = 0;
  uint32_t pumpInterval_ = 250, lastPump_ = 0, lastCheck_ = 0;  // milliseconds
  std::optional<uint32_t> lastProgress_;
  uint16_t pumpDepth_ = 0;
  uint16_t runNumber_ = 0, addedInRun_ = 0;
  std::vector<DSDataSourceBase*> children_;
  DSDataSourceBase *parent_ = nullptr, *attached_ = nullptr;
};

// Points at a data source until that is deleted.
class DataSourceWatch : public QMObject {
 public:
  explicit DataSourceWatch(DSDataSourceBase* source = nullptr) { watch(source); }
  DataSourceWatch(const DataSourceWatch&) = delete;
  ~DataSourceWatch() override { watch(nullptr); }

  DSDataSourceBase* get() const { return source_; }
  DSDataSourceBase* operator->() const { return source_; }
  DSDataSourceBase& operator*() const { return *source_; }
  explicit operator bool() const { return source_ != nullptr; }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 protected:
  void watch(DSDataSourceBase*);

 private:
  DSDataSourceBase* source_ = nullptr;
};

// For a run that is whole or abandoned. When it is cancelled while records are read, those that are there go:
// the next run would take them for all. So do those that a viewer has after an earlier cancel.
class WholeReading {
 public:
  explicit WholeReading(DSDataSourceBase& source) : source_(&source) {
    source.DropCutRecords();
    source.SetCancelEndsReading(true);
  }
  WholeReading(const WholeReading&) = delete;
  ~WholeReading() {
    if (source_) source_->SetCancelEndsReading(false);
  }

 private:
  const DataSourceWatch source_;
};

// Like DataSourceWatch, but the data source is not dropped as unused meanwhile. Nor does it go when the hold
// ends.
class DataSourceHold : public DataSourceWatch {
 public:
  explicit DataSourceHold(DSDataSourceBase* source) { Set(source); }
  ~DataSourceHold() override { Set(nullptr); }
  void Set(DSDataSourceBase*);
};

// Like DataSourceWatch, but it counts as a user. The manager may still delete the data source when the groups
// change.
class DataSourceUse : public DataSourceWatch {
 public:
  explicit DataSourceUse(DSDataSourceBase* source = nullptr) { Set(source); }
  ~DataSourceUse() override { Set(nullptr); }
  void Set(DSDataSourceBase*);
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
};

}  // namespace vr
