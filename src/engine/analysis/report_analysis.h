// Compares a report with the state for which its records were read. It tells the data sources of one level
// range what has changed since, where each value lies in their records, and what the server does for them.
//
// A run works through the passes in the order of run.cpp. Each pass compares one kind of thing with the items
// that the last run left, notes what has changed, and makes those items anew.
#pragma once
#include <optional>
#include <unordered_map>

#include "engine/analysis/changed_formulas.h"
#include "engine/analysis/changes.h"
#include "engine/analysis/items/grid_items.h"
#include "engine/analysis/items/section_item.h"
#include "engine/analysis/items/summary_item.h"
#include "engine/analysis/layout_numbers.h"
#include "engine/analysis/server_work.h"
#include "report/definition/sort_field.h"
#include "report/saved/record_order.h"
#include "report/sources/analysis.h"

namespace vr {

class DSDataSource;
class DSTotallerInfo;

class DSReportAnalysis final : public DSDataSourceAnalysis {
 public:
  explicit DSReportAnalysis(RDFormattedReport&);
  ~DSReportAnalysis() override;

  RDFormattedReport& GetFormattedReport() const { return *report_; }
  LevelRange GetGroupRange() const { return range_; }
  bool CoversDetails() const { return coversDetails_; }  // If false, each record is a group's total.

  // ---- For the manager
  void SetGroupRange(LevelRange, bool coversDetails) override;
  ErrorCode Analyse(const AnalysisRequest&) override;
  ErrorCode ApplyTo(DSDataSourceBase&, const AnalysisRequest&) override;
  void MarkNeedsRefresh() override { pushIsStale_ = true; }
  ErrorCode GetResult(bool& savedDataNeedRefresh) override;
  bool CanUseSavedData() const override { return HasFieldsOfSelections(*this); }
  void DropRecordSelectionItem() { recordSelection_ = nullptr; }  // the next run takes the selection as new

  // ---- What has changed. Runs are numbered; each data source remembers the run that it has applied.
  uint32_t GetRunNumber() const { return run_; }
  // Nothing since the last run; everything for a data source that has applied none, or has missed one.
  Changes GetChangesSince(std::optional<uint32_t> run) const;

  // ---- Records
  const LayoutNumbers& GetLayout() const { return layout_; }
  const SortFieldList& GetSortKeys() const { return sortKeys_; }
  bool HasFormulaSortKey() const;  // also true for the number of a group in original order
  // Values that have no place in a record are computed. A field that the report doesn't use answers
  // error::fieldNotInRecord.
  ErrorCode DescribeValue(const RDFieldDefinition&, ValueDescription&) const;
  // Where records hold the number of a group in original order.
  std::optional<FieldPlace> GetGroupNumberPlace(uint16_t level) const;
  // The values of each record, and of its formulas, by their offsets.
  const RecordLayout& GetRecordLayout(RecordKind) const;

  const ItemList<DSDatabaseFieldAssociationItem>& GetDatabaseFields() const { return databaseFields_; }
  const ItemList<DSSQLExpressionAssociationItem>& GetSQLExpressions() const { return sqlExpressions_; }
  // Each formula stands behind those that it uses.
  const ItemList<DSFormulaAssociationItem>& GetFormulas(EvaluationLevel level) const {
    return formulas_[size_t(level)];
  }
  // The formulas to evaluate each time that the section is formatted; null for none.
  const DSSectionAssociationItem* GetSectionFormulas(const RDSection&) const;
  bool IsSectionPrintStateDependent(const RDSection&) const;
  const ItemList<DSSummaryAssociationItem>& GetSummaries() const { return summaries_; }
  // Groups in specified order that discard the others: records of these do not count.
  const std::vector<RDGroupAreaPair*>& GetGroupsWithoutOthers() const { return groupsWithoutOthers_; }
  const CompiledCopy* GetGroupSelectionCopy() const;

  // ---- Totals
  ErrorCode GetTotallerInfo(Ref<DSTotallerInfo>&);
  void ResetTotals() { totallerInfo_ = nullptr; }
  bool NeedsRecordOrder() const { return needsRecordOrder_; }
  uint16_t GetSummaryLevel() const { return summaryLevel_; }  // see reading_order.h

  // ---- The server. What it was last told holds for one data source only.
  const ServerWork& GetServerWork() const { return serverWork_; }
  // Call it before each query. It has the data source's parameter values and the range of its drill-down.
  ErrorCode PushServerWork(DSDataSourceBase&, ServerWork&);

  // ---- The saved form (saved_form.cpp)
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode CompareWithReport(QMTSLVStream&) override;  // Also called LoadTSLV.
  bool IsAnalysisCurrent() const { return version_ == kCurrentVersion; }
  void MakeAnalysisCurrent() { version_ = kCurrentVersion; }

 private:
  static constexpr uint32_t kCurrentVersion = 2;

  Ref<RDFormattedReport> report_;
  LevelRange range_;
  bool coversDetails_ = false, needsRecordOrder_ = false, pushIsStale_ = false;
  uint32_t run_ = 0, version_ = kCurrentVersion;
  Changes changes_;
  ChangedFormulas changedFormulas_;
  LayoutNumbers layout_;
  SortFieldList sortKeys_;
  RecordLayout recordLayout_, formulaLayout_;
  ServerWork serverWork_;
  uint16_t summaryLevel_ = kNoIndex;

  ItemList<DSDatabaseFieldAssociationItem> databaseFields_;
  ItemList<DSSQLExpressionAssociationItem> sqlExpressions_;
  std::array<ItemList<DSFormulaAssociationItem>, 3> formulas_;  // by evaluation level
  ItemList<DSSectionAssociationItem> sections_;
  ItemList<DSSummaryAssociationItem> summaries_;
  ItemList<DSRunningTotalAssociationItem> runningTotals_;
  ItemList<DSSpecialFieldAssociationItem> specialFields_;
  std::vector<std::unique_ptr<DSGroupOptionsSnapshot>> groups_;
  std::vector<RDGroupAreaPair*> groupsWithoutOthers_;
  ItemList<DSCrossTabAssociationItem> crossTabs_;
  ItemList<DSAnalysisObjectAssociationItem> analysisObjects_;
  std::unique_ptr<DSFormulaAssociationItem> recordSelection_, groupSelection_;
  std::vector<std::unique_ptr<RDSortField>> groupSorts_;
  std::vector<std::string> tableNames_;
  std::string filterText_;
  Ref<DSTotallerInfo> totallerInfo_;
};

}  // namespace vr
