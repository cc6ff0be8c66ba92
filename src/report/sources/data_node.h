// The two orders of a report's data sources: trees by their group paths, and lists by their level ranges.
#pragma once
#include <algorithm>
#include <vector>

#include "framework/base/date.h"
#include "report/sources/analysis.h"
#include "values/record_position.h"

namespace vr {

class RDReportDefinition;

// A data source's place in its tree. The manager owns it, and ends it with its data source.
class DSDataNode {
 public:
  explicit DSDataNode(DSDataSourceBase&);
  DSDataNode(const DSDataNode&) = delete;
  ~DSDataNode();

  DSDataSourceBase& GetDataSource() const { return source_; }
  DSDataNode* GetParent() const { return parent_; }
  uint16_t GetLevel() const { return level_; }
  DSDataNode* FindNode(const GroupPath&, bool acceptAncestor);
  DSDataNode* FindChild(uint32_t key) const;
  void InsertNode(DSDataNode&, const GroupPath&);  // Does nothing while the node above it is missing.

 private:
  DSDataSourceBase& source_;
  uint16_t level_;
  uint32_t key_;  // the last entry of its path
  DSDataNode* parent_ = nullptr;
  std::vector<DSDataNode*> children_;  // ordered by key
};

// The data sources of one level range, with the view of the report and the analysis that they share.
class DSDataSourceNodeList : public RefCounted {
 public:
  // `otherLists`: it is not the manager's first list, so lists for outer levels stand before it.
  DSDataSourceNodeList(LevelRange, RDReportDefinition&, bool otherLists);
  ~DSDataSourceNodeList() override;

  LevelRange GetGroupRange() const { return range_; }
  void SetGroupRange(LevelRange);
  const std::vector<DSDataSourceBase*>& GetDataSources() const { return sources_; }
  void Add(DSDataSourceBase& source) { sources_.push_back(&source); }
  bool Remove(DSDataSourceBase& source) {
    ++removed_;
    const auto found = std::find(sources_.rbegin(), sources_.rend(), &source);
    if (found == sources_.rend()) return false;
    sources_.erase(found.base() - 1);
    return true;
  }

  // Makes the view of the report and the analysis, if they are missing.
  ErrorCode GetFormattedReport(RDFormattedReport*&, bool direct = false);
  RDFormattedReport* GetExistingFormattedReport() const { return report_.get(); }
  DSDataSourceAnalysis* GetAnalysis() const { return analysis_.get(); }
  // Also applies the analysis to every data source. If only one is new, and the report has not changed, the
  // others have it already.
  ErrorCode Analyse(const AnalysisRequest&, DSDataSourceBase* newSource = nullptr);
  ErrorCode GetAnalysisResult(bool& savedDataNeedRefresh, bool direct);
  void Invalidate();  // Call it when the report has changed.
  // The data sources know an older report, or its formulas as they were at another date of printing.
  bool IsOutdated() const { return needsAnalysis() && !sources_.empty(); }
  void Clear();  // Drops the analysis. Also called ReleaseAnalysis.

 private:
  bool coversDetails() const;
  bool needsAnalysis() const;

  LevelRange range_;
  RDReportDefinition& definition_;
  bool otherLists_;
  bool dirty_ = true, prepared_ = false;
  bool isDirect_ = false;  // The last analysis was; see AnalysisRequest.
  DateTime analysedFor_;   // the date of printing
  std::vector<DSDataSourceBase*> sources_;
  uint32_t removed_ = 0;  // Counts the calls of Remove, so that a walk over the list notices them.
  Ref<RDFormattedReport> report_;
  Ref<DSDataSourceAnalysis> analysis_;
};

}  // namespace vr
