// The data sources of one report, and their saved data. All users with equal parameters share one data
// source. The bodies lie in the files that the headings name.
#pragma once
#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "platform/com/com_ptr.h"
#include "report/document/formats.h"
#include "report/sources/data_node.h"

namespace vr {

class DSReportParameters;
class DataSourceWatch;
class DrawingStore;
class OlapGridValues;
class RDFieldDefinition;
class RDReportDocument;
class ServerSelectionRangeTree;
struct IStorage;

// An entry in the directory of an archived report: the ids of one data source's streams, 0 for none.
struct SavedDataSourceEntry {
  uint32_t dataSource = 0, totaller = 0, savedRecords = 0, formulaRecords = 0, index = 0, memoValues = 0;
  uint16_t position = 0;
};

class DSDataSourceManager : public QMObject {
 public:
  explicit DSDataSourceManager(RDReportDocument&);
  ~DSDataSourceManager() override;
  RDReportDocument& GetDocument() const { return document_; }

  // ---- Finding and making (data_source_manager.cpp). Whoever keeps a data source takes a use of it. See
  // AnalysisRequest for `direct`.
  ErrorCode GetDataSource(const DSDataSourceParameters&, DSDataSourceBase*&, bool direct = false);
  // For who reads it at once. Groups that the server does not form give way to all records.
  ErrorCode GetReadableDataSource(const DSDataSourceParameters&, DSDataSourceBase*&, bool direct = false);
  // Both answer null if there is none. The second also finds a subreport's share of records, which stands in
  // no tree (IsDrillDownWithoutPath).
  DSDataSourceBase* FindDataSource(const DSDataSourceParameters&) const;
  DSDataSourceBase* FindDataSourceForSubreport(const DSDataSourceParameters&) const;
  // On failure the data source is deleted. A detached one stands in no tree.
  ErrorCode RegisterDataSource(std::unique_ptr<DSDataSourceBase>, bool detached = false);
  void RemoveDataSource(DSDataSourceBase&);  // Deletes the data source.
  size_t GetDataSourceCount() const { return entries_.size(); }
  // Records name a data source by its place in the file, which after a load is that of its registration.
  DSDataSourceBase* GetDataSourceAt(int32_t index) const;  // null when there is none
  int16_t GetStoredIndex(const DSDataSourceBase*) const;   // Answers -1 if it is not there.
  // Nobody calls these two.
  ErrorCode WriteDataSourceIndex(QMTSLVStream&, const DSDataSourceBase*) const;
  size_t CountSourcesContaining(const RDFieldDefinition&) const;
  DSDataNode* FindNodeOf(const DSDataSourceBase&) const;
  // Before a drill-down reads records of its own: reads the data source above it whole.
  ErrorCode PositionDrillDownSource(DSDataSourceBase&);
  // Gives the view of the report for the data sources of this depth, or of depth 0.
  ErrorCode GetFormattedReport(uint16_t depth, RDFormattedReport*&);
  ErrorCode GetFirstFormattedReport(RDFormattedReport*& report) { return GetFormattedReport(0, report); }

  void DropSourcesWithoutUsers();
  void DropUnusedSources();    // Like DropSourcesWithoutUsers, but keeps those with saved data.
  void ReleaseStaleSources();  // Also covers the subreports. Nobody calls it.
  void DropSourcesWithoutSavedData();
  // Drops those whose groups are of this level, or of an inner one.
  void DropSourcesFromLevel(uint16_t level);
  void ReleaseChildSources();  // They let go of their children of earlier runs.
  // Ends the read of the database, of which a report has one at a time. OnQueryOpened tells whose it is.
  void ResetAllSources();
  void OnQueryOpened(DSDataSourceBase&);
  ErrorCode MergeParameters(const DSReportParameters*);  // Also covers the subreports.

  // ---- Before records are read (preparation.cpp)
  struct Preparation {
    bool loadSavedData = false;
    bool refresh = false;  // Analyses anew, with `direct` (AnalysisRequest). Nobody asks for it.
    DSReportParameters* parameters = nullptr;  // The parameters of the run.
    bool prompt = false;                       // The user is asked for those that have no value.
  };
  // The data source may be another one afterwards; then the caller has no use of it yet.
  ErrorCode PrepareDataSources(DSDataSourceBase*&, const Preparation&);
  ErrorCode AnalyseAll(bool direct, bool force);
  bool IsOutdated() const;  // AnalyseAll would find that the report has changed.
  // Tells whether its saved data are complete; `read` completes them. Data that cannot serve clear `usable`.
  ErrorCode ReadRecordsFor(DSReportParameters&, bool& complete, bool& usable, bool read, bool olderFormat);
  // Reads all records while the status bar tells how far it is. A new data source is analysed first. A cancel
  // answers error::userCancelled.
  ErrorCode ReadWithProgress(DSDataSourceBase&, bool isNew);
  void InvalidateNodeLists();
  void OnDocumentChange(int32_t code);  // Stops readings that the change has made useless.
  void OnRecordsRead();                 // Call it when a data source has all its records from the database.
  void OnRunEnded();                    // Call it when the main report needs no more records of this one.
  void MarkSavedDataStale() { InvalidateNodeLists(); }

  // What the report uses, in texts that name its tables.
  struct NamedUses {
    std::string selection, groups;
    std::vector<std::string> totals;  // in the order of their fields
  };
  NamedUses DescribeUses() const;
  // Tables have got other names, by their former ones. Groups of a server also need to know what the report
  // used before.
  void OnTablesRenamed(const std::map<std::string, std::string>& names, const NamedUses* before = nullptr);

  // ---- Level ranges (level_ranges.cpp)
  ErrorCode RebuildLevelRanges();  // Does nothing unless they are stale.
  const LevelRanges& GetLevelRanges() const { return ranges_; }
  void ApplyLevelRanges(LevelRanges);
  // The first level that the range serves. Also called GetLowestTotalsLevel.
  uint16_t GetRangeStart(LevelRange) const;
  uint16_t GetServerGroupingLevel(const DSDataSourceBase&) const;
  // Adds what the records of the data source's group have in common.
  ErrorCode BuildDrillDownRanges(ServerSelectionRangeTree&, DSDataSourceBase&);

  // ---- Saved data (saved_data_directory.cpp)
  bool HasSavedData() const;
  bool HoldsServerGroups() const;              // Some of its records are groups that a server has formed.
  void DiscardSavedData(bool withSubreports);  // Data sources that are in use stay, without records.
  void DropAll();                              // Data sources go too, also those of subreports.
  ErrorCode Load(uint32_t streamId, SaveFormat, bool& found);
  ErrorCode Save(uint32_t streamId, SaveFormat);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode ReadDataSources(QMArchive&, bool& found, uint16_t archiveVersion);
  ErrorCode SkipDataSources(QMArchive&, uint16_t archiveVersion);  // Also destroys their streams.
  ErrorCode AttachLegacySavedData(std::unique_ptr<QMObject> reader);
  ErrorCode CheckStorable() const;  // Fails if there are more data sources than a file can count.
  ErrorCode PrepareSavedRecords();  // Call it before a save in the current format.
  // Whether all that there is was read for another selection of the report, and can't serve the present one.
  bool HasOnlyFormerSources() const;
  bool HasFormerSources() const { return former_ != nullptr; }  // They may not even fit its groups.
  // Brings back the records that lack what the report needs now, for a save that can have no others. Tells
  // whether there were any.
  ErrorCode TakeFormerRecords(bool& any);
  ErrorCode CloseSharedStreams();
  ErrorCode ForgetSavedDataStreams();
  void AttachStorage(IStorage*);
  void DetachStorage() { AttachStorage(nullptr); }
  void ClearCachedRecordValues();

  // ---- When other links feed a subreport, options have records read otherwise, or groups lack the columns
  // of another selection (former_sources.cpp). What there is was read for the former ones. It stays until a
  // run has read others, and serves again when the links, the options or the selection are what they were.
  void OnLinksChanged(const std::string& before, const std::string& now);
  // `changed` is its report or the main report, whose options were these before (DescribeReadingOptions).
  void OnReadingOptionsChanged(const RDReportDocument& changed, const std::string& before);
  // Call it before a save that leaves their streams behind. It drops them if there is much to load.
  void ForgetFormerStreams();

  // ---- When the report is to read all its records anew. Those that it has go only once others are there.
  void BeginRefresh();
  void EndRefresh(bool takesBack);  // `takesBack`: no others have come, and the former ones serve again.

  // ---- What charts and maps keep for their drawings
  DrawingStore& GetObjectInstanceManager();
  DrawingStore& GetGridManager();
  std::array<DrawingStore*, 2> GetDrawingStores() { return {&GetObjectInstanceManager(), &GetGridManager()}; }

  OlapGridValues& GetOlapGridStore();  // the values of OLAP grids; made on first use

 private:
  struct Entry {
    std::unique_ptr<DSDataSourceBase> source;
    std::unique_ptr<DSDataNode> node;
    std::optional<size_t> rootHash;  // The node's key, if it is a root.
  };
  using Lists = std::vector<Ref<DSDataSourceNodeList>>;
  // What the groups of a server were formed for.
  struct Grouping {
    std::string selection;
    std::string groups;               // in whatever order
    std::vector<std::string> totals;  // in alphabetical order
    bool isSelectedByGroups = false;  // The selection uses no column that they lack.
  };
  struct FormerSources {
    struct Kept {
      std::unique_ptr<DSDataSourceBase> source;
      // The values of parameters go with the fields that a change of the links removes.
      std::string parameters;
    };
    std::string links, options;
    Grouping grouping;
    LevelRanges ranges;
    Lists lists;
    std::vector<Kept> sources;
    bool holdsDetails() const;
    bool othersRead = false;  // at least some of them, for the links as they are now
    bool databaseChecked = true, definitionCheckPending = false;
  };

  RDReportDefinition& definition() const;
  uint16_t detailLevel() const;
  void deleteWhere(const std::function<bool(DSDataSourceBase&)>& goes);
  void releaseWhere(const std::function<bool(DSDataSourceBase&)>& goes);
  ErrorCode forEachSource(const std::function<ErrorCode(DSDataSourceBase&)>&);
  void listRoot(Entry&);
  void unlistRoot(const Entry&);
  DSDataNode* findRoot(const DSDataSourceParameters&, bool matchAlerts) const;
  ErrorCode createDataSource(const DSDataSourceParameters&, DSDataSourceBase*&, bool direct);
  ErrorCode createAtDepth(const DSDataSourceParameters&, DSDataSourceBase*& current, bool direct);
  ErrorCode createDrillDown(DSDataSourceBase* parent, const DSDataSourceParameters&, DSDataSourceBase*&);
  ErrorCode readWhole(DSDataSourceBase*&);

  const LevelRange* findRange(uint16_t depth) const;
  Ref<DSDataSourceNodeList> listOfRange(LevelRange);  // made on first use
  ErrorCode listOfDepth(uint16_t depth, Ref<DSDataSourceNodeList>&);
  ErrorCode resetLevelRanges(Ref<DSDataSourceNodeList>&);
  ErrorCode checkFormulas();

  ErrorCode completeParameters(DSReportParameters&, bool prompt);
  ErrorCode analyseOutdated();
  ErrorCode verifyDatabaseAgain();
  std::string selectionText() const;
  std::string linksText() const;
  std::string optionsText(const RDReportDocument* changed = nullptr, const std::string& before = {}) const;
  std::string groupsText() const;
  std::vector<std::string> listTotals() const;
  std::vector<std::string> totalsInUse() const;  // in alphabetical order, each once
  std::optional<std::string> selectionToStore() const;
  bool canTakeFormer() const;
  bool canUseSavedData() const;
  void followSelection();
  ErrorCode checkSavedData(bool& stale, bool direct);
  ErrorCode checkServerGrouping(DSDataSourceBase&, bool direct);

  std::unique_ptr<FormerSources> setSourcesAside(const std::string& links);
  std::unique_ptr<FormerSources> setGroupsAside();
  void giveWay(std::unique_ptr<FormerSources>, const std::string& links);
  void bringBack(std::unique_ptr<FormerSources>);

  void requireDatabaseCheck();
  ErrorCode readList(QMTSLVStream&, bool isSelectedOtherwise);
  ErrorCode readSource(QMTSLVStream&, DSDataSourceNodeList&);
  ErrorCode loadDataSource(const SavedDataSourceEntry&, DSDataSourceNodeList&);
  void deleteDataSourceStreams(const SavedDataSourceEntry&);

  RDReportDocument& document_;
  std::unique_ptr<DrawingStore> instances_, grids_;  // made on first use
  std::unique_ptr<OlapGridValues> olapGrids_, gridsBeforeRefresh_;
  std::vector<Entry> entries_;                // in the order of registration
  std::multimap<size_t, DSDataNode*> roots_;  // by the hashes of their values
  Lists lists_;                               // by their last level
  std::unique_ptr<DataSourceWatch> reading_;  // whose query was opened last
  LevelRanges ranges_, secondPassRanges_;     // of the two passes in grouping_levels.h
  // Like ranges_, but as if no client handled events: with these, groups that are there still serve.
  LevelRanges keptRanges_;
  bool rangesStale_ = true;
  // The next run verifies the database unless it is checked, and calls CheckOnOpen if that is pending.
  bool databaseChecked_ = true, definitionCheckPending_ = false;
  bool hasReadDatabase_ = false;            // since it was opened
  bool hasOlderOthers_ = false;             // Its file has groups that serve it only with ordersOthers off.
  bool serverGroupingUnavailable_ = false;  // The server can form no groups at all.
  std::unique_ptr<FormerSources> former_;
  std::unique_ptr<FormerSources> refreshed_, formerBeforeRefresh_;  // what there was when a refresh began
  Grouping grouping_;                                               // of the records that are there
  Grouping queried_;                                                // for which the last query was opened
  bool lackSelected_ = false;  // The records were only kept for a file: the report selects others.
  std::string readWith_;       // the options with which those were read that have been brought back
  struct Wanted {
    std::string selection, groups;
    std::vector<std::string> totals;
    LevelRanges ranges;
    bool operator==(const Wanted&) const = default;
  } wanted_;  // by the last run, whether it could read or not
};

}  // namespace vr
