// A report as far as one run formats it: the pairs of some levels, their sections, and the fields in use.
#pragma once
#include "report/definition/report_definition.h"

namespace vr {

class DSFieldManagerInterface;
class NamedStreamRegistry;
class RDDrawingObject;
class RDSummaryFieldDefinition;
class TempStorageCache;

class RDFormattedReport : public QMObject, public RefCounted {
 public:
  explicit RDFormattedReport(RDReportDefinition&);
  ~RDFormattedReport() override;

  struct Range {
    uint16_t lowestLevel = 0, highestLevel = 0;  // Both are included. They count as LevelOf does.
    bool withSummaries = false;                  // Summaries and record sorts are taken too.
    bool withPagePair = false;
    // The fields that only group orders and grids use stay in the set. A run leaves them out.
    bool keepCollected = false;
  };
  ErrorCode Build(const Range&);
  // Adds to the innermost level the summaries that outer levels have, so that theirs can be added up from it.
  ErrorCode AddMissingSummaries();  // Begins at the lowest level for which the data sources have totals.
  ErrorCode AddMissingSummaries(uint16_t lowestLevel);
  const Range& GetRange() const { return range_; }
  RDReportDefinition& GetDefinition() const { return definition_; }
  DSFieldManagerInterface* GetUsedFields() const { return usedFields_.get(); }  // null before the first Build

  const std::vector<RDAreaPair*>& GetAreaPairs() const { return pairs_; }
  const std::vector<RDGroupAreaPair*>& GetGroupPairs() const { return groups_; }
  const std::vector<RDSection*>& GetSections() const { return sections_; }  // in print order
  const std::vector<RDSubreportObject*>& GetSubreportObjects() const { return subreports_; }
  const std::vector<RDReportObject*>& GetCrossTabs() const { return crossTabs_; }
  const std::vector<RDReportObject*>& GetOlapGrids() const { return olapGrids_; }
  const std::vector<RDSortField*>& GetRecordSortFields() const { return recordSorts_; }
  const std::vector<RDSortField*>& GetGroupSortFields() const { return groupSorts_; }
  RDFormulaFieldDefinition* GetRecordSelectionFormula() const;
  RDAreaPair* GetPageAreaPair() const;
  RDAreaPair* GetReportAreaPair() const;
  RDDetailArea* GetDetailArea() const;
  RDAreaPair* GetAreaPairForLevel(uint16_t) const;
  RDSection* GetSection(AreaKind, uint16_t index = 0, uint16_t group = 0, bool header = true) const;
  int32_t GetSectionIndex(const RDSection*) const;  // Answers -1 if it is not there.
  // Counts the report and its groups, also those outside the range.
  uint16_t GetNumberOfLevels() const;
  std::vector<RDGroupAreaPair*> GetGroupsInOriginalOrder() const;  // those with vrOriginalOrder
  void CollectBoxes(std::vector<RDDrawingObject*>&) const;
  void CollectLines(std::vector<RDDrawingObject*>&) const;
  void CollectUsedObjects(FieldCollector&) const;
  void CollectPairFields(const RDAreaPair&, FieldCollector&) const;
  bool NeedsRunningTotalsOrAlerts() const;

  // The report's data sources share these two. They are made on first use, and are null without a document.
  TempStorageCache* GetSpillFilePool();
  NamedStreamRegistry* GetStreamTable();

 private:
  FieldWalk walk() const { return {.throughSummaries = range_.withSummaries, .formatFormulas = true}; }
  void useField(RDFieldDefinition*);
  void takeSearchedTotals();
  void takeSortFields();
  void takePairs();
  void takePlacedObjects();
  template <class Pair>
  Pair* ifInView(Pair*) const;
  std::vector<RDSummaryFieldDefinition*> summaries() const;
  void releaseIdleSummaries(uint16_t innermost);

  RDReportDefinition& definition_;
  Range range_;
  std::unique_ptr<DSFieldManagerInterface> usedFields_;
  std::vector<RDAreaPair*> pairs_;
  std::vector<RDGroupAreaPair*> groups_;
  std::vector<RDSection*> sections_;
  std::vector<RDSubreportObject*> subreports_;
  std::vector<RDReportObject*> crossTabs_, olapGrids_;
  std::vector<RDSortField*> recordSorts_, groupSorts_;
  FormulaReference recordSelection_{nullptr, CountedAs::Hold};
  Ref<TempStorageCache> stores_;
  Ref<NamedStreamRegistry> streams_;
};

// Answers 0 for the report, 1 to n for its groups from the outermost, n + 1 for the details, n + 2 for the
// page.
uint16_t LevelOf(const RDFormattedReport&, const RDAreaPair&);

}  // namespace vr
