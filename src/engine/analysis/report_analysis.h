// Compares a report with the state for which its records were read. It tells the data sources of one level
// range what has changed since, where each value lies in their records, and what they total.
//
// A run (run.cpp) takes one kind of thing after another. It compares each with the items that the last run
// left, notes what has changed, and makes those items anew.
#pragma once
#include <functional>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "engine/analysis/changes.h"
#include "engine/analysis/group_members.h"
#include "engine/analysis/items/grid_items.h"
#include "engine/analysis/items/section_item.h"
#include "engine/analysis/items/summary_item.h"
#include "engine/analysis/layout_numbers.h"
#include "engine/analysis/reading_selection.h"
#include "engine/totals/totaller_info.h"
#include "platform/system/locale.h"
#include "report/definition/sort_field.h"
#include "report/saved/record_order.h"
#include "report/sources/analysis.h"

namespace vr {

class DBDatabaseDefinition;
struct DBFieldPosition;
struct RecordColumns;

// The bytes that a value takes in a record. A column has as many as its driver gives it.
uint16_t RoomFor(const RDFieldDefinition&);

class DSReportAnalysis final : public DSDataSourceAnalysis {
 public:
  explicit DSReportAnalysis(RDFormattedReport&);
  ~DSReportAnalysis() override;

  RDFormattedReport& GetFormattedReport() const { return *report_; }
  LevelRange GetGroupRange() const { return range_; }
  bool CoversDetails() const { return coversDetails_; }  // If false, each record is a group's total.

  // ---- For the manager
  void SetGroupRange(LevelRange, bool coversDetails) override;
  ErrorCode CanRead(DSDataSourceBase&, bool& can) override;
  ErrorCode Analyse(const AnalysisRequest&) override;
  ErrorCode ApplyTo(DSDataSourceBase&, const AnalysisRequest&) override;
  ErrorCode GetResult(bool& savedDataNeedRefresh) override;
  bool CanUseSavedData() const override;
  bool NeedsOtherTables() const override;
  void OnTablesRenamed(const std::map<std::string, std::string>&) override;

  // ---- What has changed. Each data source remembers the run that it has applied.
  uint32_t GetRunNumber() const { return run_; }
  // What has changed since a run: nothing since the last one, everything for a data source that has applied
  // none, or has missed one.
  Changes GetChangesSince(std::optional<uint32_t> run) const;

  // ---- Records
  const LayoutNumbers& GetLayout() const { return layout_; }
  // Tells records that are laid out otherwise. Who has records holds it: then they may serve again later.
  const std::shared_ptr<RecordColumns>& GetColumns() const { return columns_; }
  const SortFieldList& GetSortKeys() const { return sortKeys_; }
  // What the report selects for the data source's parameter values, as of this run.
  ReadingSelection GetSelection(const DSDataSourceParameters&);
  // The groups in the order in which they sort records. Groups around a drill-down come last: a top N may
  // have gathered several, whose records the groups within are to share.
  std::vector<const RDGroupAreaPair*> GetGroupsBySorting() const;
  // Tells where a field's value lies. What is known before reading lies in a record of its own, all else in
  // every record. Values without a place are computed. A column that is not read answers
  // error::fieldWithoutValue. The index of a field stays the same from run to run.
  ErrorCode DescribeValue(const RDFieldDefinition&, ValueDescription&);
  // The place of an item's value, also for a memo or blob, and for a summary that the server delivers.
  FieldPlace PlaceOf(const DSFieldAssociationItem&) const;
  // Whether the read that the database has prepared delivers each column and summary at its place.
  bool AgreesWithRead(DBDatabaseDefinition&) const;
  // Where records hold the number of a group in original order.
  std::optional<FieldPlace> GetGroupNumberPlace(uint16_t level) const;
  const RecordLayout& GetRecordLayout(RecordKind) const;  // Of records, or of their formulas; by offset.

  const ItemList<DSDatabaseFieldAssociationItem>& GetDatabaseFields() const { return databaseFields_; }
  const ItemList<DSSQLExpressionAssociationItem>& GetSQLExpressions() const { return sqlExpressions_; }
  // Each formula stands behind those that it uses.
  const ItemList<DSFormulaAssociationItem>& GetFormulas(EvaluationLevel level) const {
    return formulas_[size_t(level)];
  }
  // When the field is evaluated: formulas that nothing needs while records are read wait for printing.
  EvaluationLevel GetLevelOf(const RDFieldDefinition&) const;
  // The formulas to evaluate each time that the section is formatted; null for none.
  const DSSectionAssociationItem* GetSectionFormulas(const RDSection&) const;
  const ItemList<DSSummaryAssociationItem>& GetSummaries() const { return summaries_; }
  // Groups in specified order that discard the others: records of these do not count.
  const std::vector<RDGroupAreaPair*>& GetGroupsWithoutOthers() const { return groupsWithoutOthers_; }
  const std::shared_ptr<GroupMembers>& GetMembers() const { return members_; }  // as of the last run

  // ---- Totals
  // For `spill` see DSTotallerInfo::SetSpill.
  ErrorCode GetTotallerInfo(Ref<DSTotallerInfo>&, bool spill = false);
  bool NeedsRecordOrder() const { return needsRecordOrder_; }

  // ---- The saved form (saved_form.cpp)
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode CompareWithReport(QMTSLVStream&) override;  // Also called LoadTSLV.
  void ForgetSelection() override;
  // The parts that a data source of an older report has among its own fields. The first one fills the
  // analysis; the same parts of others are read past.
  enum class ArchivePart {
    Version,
    PrintTimeCount,
    Fields,
    Selections,
    SpecialFields,
    Grids,
    Text,
    TableName
  };
  ErrorCode ReadArchivePart(QMArchive&, ArchivePart);
  ErrorCode FinishArchive(const LayoutNumbers&, bool areRecordsSorted);  // Call it after the last part.
  // False while the records are those of an older release or of another region, which ordered texts
  // otherwise. Reading them anew makes it true.
  bool IsAnalysisCurrent() const { return textOrder_ == TextOrder(); }
  void MakeAnalysisCurrent() { textOrder_ = {}; }
  // Call it where such records are to be compared or totalled again, which goes by the order of texts here.
  // Answers all that rests on that order and has to follow it.
  Changes FollowTextOrder();

  struct TextOrder {
    static constexpr uint32_t kCurrentVersion = 2, kMixedRegions = 0;
    uint32_t version = kCurrentVersion, region = userLocale();
    bool operator==(const TextOrder&) const = default;
  };

 private:
  struct Run;
  struct Value {
    FieldReference field{nullptr, CountedAs::Nothing};
    ValueDescription description;
  };
  static uint32_t nextRunNumber();
  const std::vector<RDFieldDefinition*>& fieldsInUse(FieldKind) const;
  std::vector<RDFieldDefinition*> columnsInUse(FieldKind) const;
  std::vector<RDSummaryFieldDefinition*> summariesInUse() const;
  void addTablesOf(const RDFieldDefinition&, std::vector<std::string>& names) const;
  std::vector<std::string> tablesInUse(const RecordColumns&) const;  // in alphabetical order
  void addTablesInUse();

  // ---- The passes of a run
  ErrorCode compileFormulas();  // run.cpp
  ErrorCode compareAll(Run&, const AnalysisRequest&);
  void compareColumns(Run&) const;  // compare_fields.cpp
  void compareTables(Run&);
  ErrorCode compareSummaries(Run&);
  bool addDeliveredSummary(RDSummaryFieldDefinition&, const Run&);
  void compareRunningTotals(Run&);
  void compareFilter(Run&);
  void compareGroupSelection(Run&);
  void compareAlerts(Run&);
  bool renewSelection(RDFormulaFieldDefinition*, std::unique_ptr<DSFormulaAssociationItem>&);
  bool hasOtherFormulas(const RDFormulaFieldDefinition& selection) const;
  ErrorCode compareFormulas(Run&);  // compare_formulas.cpp
  void dropFormulas(Run&);
  std::optional<EvaluationLevel> findOtherVariables() const;
  bool lacksOnlyValueOf(const RDFormulaFieldDefinition&) const;
  ErrorCode layOutFormulas(EvaluationLevel);
  static void measureFormulas(const std::vector<DSFormulaAssociationItem*>& inOrder, size_t firstOffset);
  void placeGroupNumbers(size_t groups);
  void listSectionFormulas(Run&);
  void compareGroupSorts(Run&);  // compare_groups.cpp
  void compareGroups(Run&);
  void compareCrossTabs(Run&);
  ErrorCode compareAnalysisObjects(Run&);
  void compareSortKeys(Run&);
  SortFieldList makeSortKeys();
  void findGroupsWithoutOthers();
  void setColumnsAside();  // former_columns.cpp
  bool hasFailedToRead(const RecordColumns&) const;
  bool followsItsColumns() const;
  std::vector<std::string> shownOfCubes() const;
  bool hasColumnsInUse(const RecordColumns&) const;
  bool takeFormerColumns(bool alsoIncomplete);
  ErrorCode layOutRecord();  // record_layout.cpp
  ErrorCode layOutOlderRecord();
  ErrorCode placeColumns(const std::function<ErrorCode(RDFieldDefinition&, DBFieldPosition&)>& find);
  void measureColumns();
  ErrorCode layOutSpecialFields();
  Value& numbered(RDFieldDefinition&);  // The field's entry in values_; a new one gets the next index.
  void describe(DSFieldAssociationItem&);
  void numberValues();
  void findFormulasWithoutRoom();  // run.cpp
  ErrorCode finishLoading();
  ErrorCode transferRecords(FieldSink&);  // saved_form.cpp
  bool addExtraSummaries(bool alsoUnplaced);
  void attachSelections();
  void attachBeforeReading();

  Ref<RDFormattedReport> report_;
  LevelRange range_;
  bool coversDetails_ = false, needsRecordOrder_ = false;
  // The numbers of the last run and of the one before. They are equal until the first run.
  uint32_t run_, runBefore_;
  TextOrder textOrder_;  // of the records: see FollowTextOrder
  Changes ofTextOrder_;  // what rests on it, as of this run
  Changes changes_;
  Changes unapplied_;   // found by runs that have failed
  StringCompare text_;  // how the last run compared texts; null: not known of the records of a file
  std::unordered_set<const RDFieldDefinition*> deferred_;  // formulas that wait for printing; see GetLevelOf

  LayoutNumbers layout_;
  std::shared_ptr<RecordColumns> columns_;
  std::weak_ptr<RecordColumns> formerColumns_;  // Until others have been read for all who hold them.
  SortFieldList sortKeys_;
  std::vector<FieldPlace> groupNumbers_;  // one for each group in original order
  std::unordered_map<const RDFieldDefinition*, Value> values_;
  uint16_t valueCount_ = 0;
  RecordLayout recordLayout_, formulaLayout_;

  ItemList<DSDatabaseFieldAssociationItem> databaseFields_;
  ItemList<DSSQLExpressionAssociationItem> sqlExpressions_;
  std::array<ItemList<DSFormulaAssociationItem>, 3> formulas_;  // by evaluation level
  ItemList<DSSectionAssociationItem> sections_;
  ItemList<DSSummaryAssociationItem> summaries_;
  ItemList<DSSummaryAssociationItem> delivered_;  // By the server, for summaries that have gone since.
  ItemList<DSRunningTotalAssociationItem> runningTotals_;
  ItemList<DSSpecialFieldAssociationItem> specialFields_;
  std::vector<std::unique_ptr<DSGroupOptionsSnapshot>> groups_;
  std::vector<RDGroupAreaPair*> groupsWithoutOthers_;
  std::shared_ptr<GroupMembers> members_ = std::make_shared<GroupMembers>();
  ItemList<DSCrossTabAssociationItem> crossTabs_;
  ItemList<DSAnalysisObjectAssociationItem> analysisObjects_;
  std::unique_ptr<DSFormulaAssociationItem> recordSelection_, groupSelection_;
  // What an older file has no item of, until the first run makes it: formulas that the record selection rests
  // on, and those of before reading.
  ItemList<DSFormulaAssociationItem> unstoredFormulas_;
  std::vector<std::unique_ptr<RDSortField>> groupSorts_;  // They hold their fields.
  std::vector<std::string> tableNames_;
  std::string filterText_;
  std::shared_ptr<const std::optional<SelectionTexts>>
      selectionTexts_;                       // null until somebody asks in this run
  std::vector<CompiledCopy> alertFormulas_;  // of the last run; none before the first one
  int32_t alertDay_ = 0;                     // its date of printing
  std::optional<std::string> archiveText_;   // of an older report; it is only handed on
  bool archiveIsRead_ = false;
  std::array<Ref<DSTotallerInfo>, 2> totallerInfos_;  // the second for totals that spill
};

}  // namespace vr
