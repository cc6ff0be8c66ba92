/*
 * Answers what the manager and the data sources ask of an analysis: whether a source can read,
 * what has changed since a given run, what the report selects and what is totalled. Runs are told
 * apart by number alone. The texts of the selections and the totaller infos are made on first
 * demand and kept for later calls. CanRead and GetTotallerInfo go by the level range, so
 * SetGroupRange has to come before them.
 */
#include "engine/analysis/report_analysis.h"

#include <atomic>

#include "engine/analysis/record_columns.h"
#include "engine/analysis/run.h"
#include "engine/analysis/server_work.h"
#include "engine/datasources/data_source.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/sources/data_source_manager.h"

namespace vr {

// No two analyses share a number: a data source may outlive the one whose run it has applied.
uint32_t DSReportAnalysis::nextRunNumber() {
  static std::atomic<uint32_t> last = 0;
  // Counts up before it answers, so the first analysis gets 1. The atomic keeps numbers distinct
  // across threads.
  return ++last;
}

// runBefore_ copies run_, which is declared before it and so has its number already.
DSReportAnalysis::DSReportAnalysis(RDFormattedReport& report)
    : report_(&report),
      run_(nextRunNumber()),
      runBefore_(run_),
      text_(report.GetDefinition().GetStringCompare()),
      columns_(std::make_shared<RecordColumns>()) {
  if (const auto* filter = report.GetDefinition().GetSupplementarySelectionFormula())
    filterText_ = filter->GetFormulaText();
}

DSReportAnalysis::~DSReportAnalysis() = default;

void DSReportAnalysis::SetGroupRange(LevelRange range, bool coversDetails) {
  range_ = range;
  coversDetails_ = coversDetails;
}

ErrorCode DSReportAnalysis::CanRead(DSDataSourceBase& source, bool& can) {
  can = true;
  // Sources of details can always read. Without details each record is a group's total, which
  // takes a server that groups.
  if (coversDetails_) return 0;
  ServerWork work;
  if (auto e = report_->AddMissingSummaries()) return e;  // The query has them too.
  if (auto e = DescribeServerWork(*this, &source, work)) return e;
  can = work.groups;
  return 0;
}

ErrorCode DSReportAnalysis::ApplyTo(DSDataSourceBase& source, const AnalysisRequest& request) {
  auto* reader = dynamic_cast<DSDataSource*>(&source);
  return reader ? reader->ApplyAnalysis(*this, request) : 0;  // A drill-down shows what its parent has.
}

bool DSReportAnalysis::CanUseSavedData() const {
  return HasFieldsOfSelections(*this);
}

Changes DSReportAnalysis::GetChangesSince(std::optional<uint32_t> run) const {
  if (run == run_) return {};
  // An empty `run` equals neither number, so it gets everything. So does a number older than
  // runBefore_: with run_ 7 and runBefore_ 5, asking for 5 gives changes_, asking for 3 gives all.
  return run == runBefore_ ? changes_ : Changes::All();
}

ReadingSelection DSReportAnalysis::GetSelection(const DSDataSourceParameters& parameters) {
  // A null pointer means that nobody has asked yet; a pointer to an empty optional means that the
  // selections rest on variables.
  if (!selectionTexts_)
    selectionTexts_ = std::make_shared<std::optional<SelectionTexts>>(DescribeSelections(*report_));
  FieldCollector fields;
  for (RDFormulaFieldDefinition* formula : SelectionsInUse(*report_)) formula->EnumerateFields(fields, {});
  ReadingSelection selection{
      selectionTexts_, {}, !report_->GetDefinition().IsCaseInsensitiveCompare(), CompareTexts(fields)};
  if (!*selectionTexts_) return selection;  // Only the records can tell.
  ServerSelectionRangeTree tree;
  bool saysAll = true;
  // A failure here does not reach the caller: the ranges stay empty, just as when the selections
  // say more than ranges can.
  if (AnalyseSelections(*report_, parameters, tree, saysAll))
    QMClearError();  // A faulty one tells when it is evaluated.
  else if (saysAll)
    selection.ranges = tree.GetRoot();
  return selection;
}

ErrorCode DSReportAnalysis::GetTotallerInfo(Ref<DSTotallerInfo>& info, bool spill) {
  // A reference into the array, so that Create fills the entry itself and the next call with the
  // same `spill` finds it.
  Ref<DSTotallerInfo>& known = totallerInfos_[spill];
  if (!known) {
    DSDataSourceManager* sources = report_->GetDefinition().GetDocument()->GetDataSourceManager();
    const uint16_t first = sources ? sources->GetRangeStart(range_) : 0;
    if (auto e = DSTotallerInfo::Create(known, *report_, !coversDetails_, /*rollUp=*/true, first)) return e;
  }
  info = known;
  return 0;
}

}  // namespace vr
