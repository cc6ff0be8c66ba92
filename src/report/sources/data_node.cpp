/*
 * Keeps data sources in trees by group path, and runs the analysis that those of one level range
 * share. Nodes only point at each other and own nothing. A list builds its view of the report
 * first, then the analysis on top of it, and then applies the result to its data sources; flags
 * remember which of these steps a change has made stale.
 */
#include "report/sources/data_node.h"

#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_base.h"

namespace vr {

// ---- A node

DSDataNode::DSDataNode(DSDataSourceBase& source) : source_(source) {
  const GroupPath& path = source.GetParameters().GetGroupPath();
  level_ = path.count;
  key_ = level_ ? path.entry[level_ - 1] : 0;
}

// Children outlive their parent here and become roots of their own trees.
DSDataNode::~DSDataNode() {
  if (parent_) std::erase(parent_->children_, this);
  for (DSDataNode* child : children_) child->parent_ = nullptr;
}

DSDataNode* DSDataNode::FindChild(uint32_t key) const {
  auto child = std::ranges::lower_bound(children_, key, {}, &DSDataNode::key_);
  return child != children_.end() && (*child)->key_ == key ? *child : nullptr;
}

DSDataNode* DSDataNode::FindNode(const GroupPath& path, bool acceptAncestor) {
  // The node does not check that it lies on the path itself, so start at the root. For the path 2,
  // 5 the root looks up 2, and that child looks up 5.
  if (path.count <= level_) return this;
  if (DSDataNode* child = FindChild(path.entry[level_])) return child->FindNode(path, acceptAncestor);
  return acceptAncestor ? this : nullptr;
}

void DSDataNode::InsertNode(DSDataNode& node, const GroupPath& path) {
  DSDataNode* parent = path.count ? FindNode(path.first(path.count - 1), false) : nullptr;
  if (!parent) return;
  // Keeps the children ordered by key, which the binary search of FindChild relies on.
  parent->children_.insert(std::ranges::lower_bound(parent->children_, node.key_, {}, &DSDataNode::key_),
                           &node);
  node.parent_ = parent;
  node.source_.SetParentSource(&parent->source_);
}

// ---- A list

DSDataSourceNodeList::DSDataSourceNodeList(LevelRange range, RDReportDefinition& definition, bool otherLists)
    : range_(range), definition_(definition), otherLists_(otherLists) {}

DSDataSourceNodeList::~DSDataSourceNodeList() = default;

// The details come one level after the innermost group: with three groups, a range that ends at 4
// covers them.
bool DSDataSourceNodeList::coversDetails() const {
  return range_.last == definition_.GetNumberOfGroups() + 1;
}

bool DSDataSourceNodeList::needsAnalysis() const {
  return dirty_ || analysedFor_ != definition_.GetDocument()->GetPrintDateTime();
}

void DSDataSourceNodeList::SetGroupRange(LevelRange range) {
  if (std::exchange(range_, range) != range) Invalidate();
  // Passed on even if the range is the same, because the number of groups may have changed what it
  // covers.
  if (analysis_) analysis_->SetGroupRange(range_, coversDetails());
}

ErrorCode DSDataSourceNodeList::GetFormattedReport(RDFormattedReport*& report, bool direct) {
  report = nullptr;
  if (!report_) report_ = makeRef<RDFormattedReport>(definition_);
  if (!prepared_) {
    const bool withPagePair = !otherLists_ && !definition_.GetDocument()->IsSubreport();
    if (auto e = report_->Build({range_.first, range_.last, coversDetails(), withPagePair, direct})) return e;
  }
  if (!analysis_)
    if (auto e = kEngineDataSources.createAnalysis(*report_, analysis_)) return e;
  analysis_->SetGroupRange(range_, coversDetails());
  // Set only after both steps have succeeded, so a failure makes the next call build the view
  // again.
  prepared_ = true;
  report = report_.get();
  return 0;
}

ErrorCode DSDataSourceNodeList::Analyse(const AnalysisRequest& request, DSDataSourceBase* newSource) {
  RDFormattedReport* report;
  if (auto e = GetFormattedReport(report, request.direct)) return e;
  // The reference keeps the analysis alive even if a call below leads to Clear.
  const Ref<DSDataSourceAnalysis> analysis = analysis_;
  // The last analysis may have left formulas to pages, which a direct one must not.
  const bool isNeeded = needsAnalysis() || (request.direct && !isDirect_);
  const auto apply = [&](DSDataSourceBase& source) {
    source.SetAnalysis(analysis.get());
    return analysis->ApplyTo(source, request);
  };
  if (newSource && !isNeeded) return apply(*newSource);
  if (isNeeded) {
    dirty_ = true;  // and stays so after a failure
    if (auto e = analysis->Analyse(request)) return e;
    isDirect_ = request.direct;
  }
  // Reset before the walk, so that an Invalidate during it is not lost.
  dirty_ = false;
  analysedFor_ = definition_.GetDocument()->GetPrintDateTime();
  const uint32_t removedBefore = removed_;
  // Walks over a copy, since applying may remove entries from the list.
  for (DSDataSourceBase* source : std::vector(sources_)) {
    // Some data sources may have gone with another one's old data.
    if (removed_ != removedBefore && std::ranges::count(sources_, source) == 0) continue;
    if (auto e = apply(*source)) return e;
  }
  return 0;
}

ErrorCode DSDataSourceNodeList::GetAnalysisResult(bool& savedDataNeedRefresh, bool direct) {
  savedDataNeedRefresh = false;
  RDFormattedReport* report;
  if (auto e = GetFormattedReport(report, direct)) return e;
  return analysis_->GetResult(savedDataNeedRefresh);
}

void DSDataSourceNodeList::Invalidate() {
  dirty_ = true;
  prepared_ = false;
}

// The view object stays, but is built anew before the next analysis.
void DSDataSourceNodeList::Clear() {
  analysis_ = nullptr;
  Invalidate();
}

}  // namespace vr
