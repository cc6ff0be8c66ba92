#include "engine/analysis/run.h"

#include "engine/analysis/deferred_formulas.h"
#include "engine/analysis/reading_order.h"
#include "engine/analysis/reading_selection.h"
#include "engine/analysis/record_columns.h"
#include "engine/analysis/value_formulas.h"
#include "report/bands/areas.h"
#include "report/definition/formatted_report.h"
#include "report/document/report_document.h"
#include "report/fields/field_walk.h"
#include "report/fields/formula_field.h"
#include "report/fields/used_fields.h"

namespace vr {

bool CompareTexts(const FieldCollector& fields) {
  return std::ranges::any_of(fields, &RDFieldDefinition::IsStringSensitive);
}

bool RestsOnTextOrder(RDFieldDefinition* field) {
  if (!field || field->GetValueType() == FieldType::String) return field;
  FieldCollector fields;  // It also collects the field itself.
  field->EnumerateFields(fields, {.throughSummaries = true});
  return CompareTexts(fields);
}

// A formula says only when it is compiled which fields it uses.
ErrorCode DSReportAnalysis::compileFormulas() {
  bool anyCompiled = false;
  for (RDFieldDefinition* field : std::vector(fieldsInUse(FieldKind::Formula))) {
    RDFormulaFieldDefinition* formula = AsValueFormula(field);
    if (!formula || formula->IsCompiled()) continue;
    if (auto e = formula->Compile()) return QMSetError(error::formulaCheckFailed, e);
    anyCompiled = true;
  }
  return anyCompiled ? report_->Build(report_->GetRange()) : ErrorCode();
}

ErrorCode DSReportAnalysis::Analyse(const AnalysisRequest& request) {
  for (const RDGroupAreaPair* group : report_->GetGroupPairs())
    if (!group->GetGroupOptions().GetConditionField()) return QMSetError(error::groupWithoutField);
  report_->GetDefinition().GetDocument()->UsePrintDate();

  selectionTexts_ = nullptr;
  Run run{.changes = unapplied_};
  const StringCompare text = report_->GetDefinition().GetStringCompare();
  run.comparesOtherwise = std::exchange(text_, text) != text;
  const ErrorCode failure = guarded([&] { return compareAll(run, request); });
  if (failure) {
    unapplied_ = run.changes;  // The items have been renewed, so the next run would not find these.
    return QMSetError(error::reportCheckFailed, failure);
  }
  unapplied_ = {};
  if (!run.changes.IsEmpty()) totallerInfos_ = {};
  changes_ = run.changes;
  runBefore_ = std::exchange(run_, nextRunNumber());
  return 0;
}

ErrorCode DSReportAnalysis::compareAll(Run& run, const AnalysisRequest& request) {
  if (auto e = compileFormulas()) {
    if (!request.keepRecords) return e;
    QMClearError();  // The records are only saved, until somebody corrects the formula.
  }
  // Nobody may have asked for the result before the first records are read, as those of a subreport.
  if (run_ == runBefore_ && !recordSelection_)
    renewSelection(report_->GetRecordSelectionFormula(), recordSelection_);
  // For a save in the older format (`direct`) no formula waits, and those that order groups are there too:
  // the records are to have all values. But all formulas are evaluated with one that is new to them. Where
  // the selection counts records, the numbers of those that it has left out would be missing then.
  deferred_.clear();
  const bool keepsNumbers = request.direct && SelectsByVariables(*report_);
  if (keepsNumbers) report_->GetUsedFields()->RemoveGroupOrderAndGridFields();
  if (!request.direct || keepsNumbers) deferred_ = FindDeferredFormulas(*report_);

  if (auto e = compareFormulas(run)) return QMSetError(error::formulaCheckFailed, e);
  unstoredFormulas_.clear();
  compareGroupSorts(run);
  if (auto e = compareSummaries(run)) return e;
  compareGroupSelection(run);
  compareGroups(run);
  compareCrossTabs(run);
  if (auto e = compareAnalysisObjects(run)) return e;
  compareColumns(run);
  compareTables(run);
  compareFilter(run);
  compareAlerts(run);
  // A file may not say where its records have the values of a summary. Then they cannot be totalled again,
  // and the tables are read.
  if (run.changes.HasAnyOf(kChangesOfTotals) &&
      std::ranges::any_of(summaries_, [](auto& item) { return item->isPlaceUnknown; }))
    run.changes.Add(Change::ReadFields);
  // With ReadFields, data sources drop records that are laid out otherwise. Those in this layout stay.
  const bool hasFormer = takeFormerColumns(request.keepRecords);
  if (hasFormer || request.keepRecords)
    run.changes.Add(Change::ReadFields);
  else if (run.changes.HasAnyOf({Change::ReadFields, Change::BeforeReadingFields, Change::Tables}))
    if (auto e = layOutRecord()) return QMSetError(error::queryNotOpened, e);
  measureColumns();
  if (auto e = layOutSpecialFields()) return e;
  compareRunningTotals(run);
  numberValues();
  compareSortKeys(run);
  if (run.changes.Has(Change::SortKeys))
    for (const auto& item : analysisObjects_)
      if (auto e = item->DiscardDetails()) return e;
  ofTextOrder_ = run.textOrder;
  if (!IsAnalysisCurrent() && (run.changes.Has(Change::SortKeys) || run.changes.HasAnyOf(kChangesOfTotals)))
    run.changes.Add(FollowTextOrder());

  needsRecordOrder_ = vr::NeedsRecordOrder(*this);
  return 0;
}

// Records from an older release or another region were sorted and grouped by another order of texts. It does
// as long as nothing has to be compared or totalled with it.
Changes DSReportAnalysis::FollowTextOrder() {
  textOrder_.region = TextOrder::kMixedRegions;  // Some may be saved before they are sorted anew.
  return ofTextOrder_;
}

// Formulas whose places are too small for them are placed anew: an older release took fewer bytes for a
// character.
void DSReportAnalysis::findFormulasWithoutRoom() {
  auto check = [&](EvaluationLevel level, uint16_t end, Change change) {
    std::vector<DSFormulaAssociationItem*> items;
    for (const auto& item : formulas_[size_t(level)])
      if (item->GetTarget()) items.push_back(item.get());
    std::ranges::sort(items, {}, &DSFieldAssociationItem::recordOffset);
    if (!items.empty()) measureFormulas(items, items[0]->recordOffset);
    for (size_t i = 0; i < items.size(); ++i)
      if (!PlaceOf(*items[i]).fits(i + 1 < items.size() ? items[i + 1]->recordOffset : end))
        unapplied_.Add(change);
  };
  check(EvaluationLevel::BeforeReading, layout_.beforeReadingLength, Change::BeforeReadingFormulas);
  check(EvaluationLevel::WhileReading, layout_.whileReadingLength, Change::WhileReadingFormulas);
  if (!groupNumbers_.empty() && !groupNumbers_.back().fits(layout_.whileReadingLength))
    unapplied_.Add(Change::WhileReadingFormulas);
}

// Call it once all items are loaded. Columns that lie outside their record answer error::fileIntegrityError.
ErrorCode DSReportAnalysis::finishLoading() {
  columns_->tables = tableNames_;
  columns_->ofCubes = shownOfCubes();
  measureColumns();
  const size_t constants = size_t(layout_.constantLength) + layout_.specialLength;
  auto lies = [&](const auto& item) {
    return !item->GetTarget() || PlaceOf(*item).fits(item->beforeReading ? constants : layout_.recordLength);
  };
  if (!std::ranges::all_of(databaseFields_, lies) || !std::ranges::all_of(sqlExpressions_, lies))
    return QMSetError(error::fileIntegrityError);
  placeGroupNumbers(size_t(std::ranges::count(
      groups_, vrOriginalOrder, [](auto& group) { return group->GetOptions().GetSortDirection(); })));
  findFormulasWithoutRoom();
  findGroupsWithoutOthers();
  // The report may have been saved with records that it had read for other groups than it has now.
  for (const auto& group : groups_) AddMembers(group->GetOptions(), report_->GetDefinition(), *members_);
  numberValues();
  return 0;
}

}  // namespace vr
