// What a chart of records shows (DetailChoice in chart_choice.h), and the summaries that are made for it.
#include <algorithm>

#include "designer/experts/chart/chart_choice.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

using ChartSummaryReference = FieldReferenceTo<RDSummaryFieldDefinition>;

// The summary is handed to the field manager, which owns it from then on, only after it has passed
// both checks. On an error the new field is destroyed and the caller's reference stays as it was.
ErrorCode makeObjectSummary(RDReportDefinition& report, const SummaryOperands& operands,
                            ChartSummaryReference& summary) {
  RDFieldManager& fields = report.GetFieldManager();
  auto made =
      std::make_unique<RDSummaryFieldDefinition>(&fields, SummaryLocation::AnalysisObject, nullptr, operands);
  // The type follows from the operands, so it is worked out before IsNumeric is asked.
  if (auto e = made->UpdateValueType()) return e;
  if (!made->IsNumeric())
    return QMSetError(error::gridConditionNotNumeric);  // A chart cannot draw the last city.
  summary.Set(static_cast<RDSummaryFieldDefinition*>(&fields.AdoptUnlisted(std::move(made))));
  return 0;
}

SummaryOperands proposedSummary(RDFieldDefinition& field) {
  return {&field, usualSummaryOf(field)};
}

}  // namespace

// A percentage takes three summaries: the part, the whole, and one that divides the first by the
// second. Part and whole start from the same operands but are separate fields. The caller's
// reference is set last, so a failure on the way leaves it alone.
ErrorCode makeChartSummary(RDReportDefinition& report, const SummaryOperands& operands, bool asPercentage,
                           ChartSummaryReference& summary) {
  if (!operands.field || !canSummarize(operands.operation, *operands.field))
    return QMSetError(error::notSupported);
  if (!asPercentage) return makeObjectSummary(report, operands, summary);
  ChartSummaryReference part, whole;
  if (auto e = makeObjectSummary(report, operands, part)) return e;
  if (auto e = makeObjectSummary(report, operands, whole)) return e;
  return makeObjectSummary(report, {part.get(), vrSTDPercentage, whole.get()}, summary);
}

// Plain gives the name of the field beneath the summary, for a value that is shown as it is.
std::string ChartValue::GetName(bool plain) const {
  if (!summary) return {};
  const RDFieldDefinition* field = plain ? summary->GetSummarizedField() : summary.get();
  return field ? field->GetFormulaName() : std::string();
}

bool ChartValue::CanShowAsItIs() const {
  const RDFieldDefinition* field = summary ? summary->GetSummarizedField() : nullptr;
  return field && field->IsNumeric();
}

// With a point for each record there is nothing to sum up, so the flag is ignored in that mode,
// though not cleared.
bool DetailChoice::Shows(const ChartValue& value) const {
  return mode != Mode::EachRecord && value.summarized;
}

// ---- Conditions

bool DetailChoice::TakesCondition(const RDFieldDefinition& field) const {
  return mode == Mode::OnChange && !field.IsSummaryField() && !field.IsRunningTotalField();
}

// A field that is already there is ignored. When the list is full, the new field replaces the last
// condition and its sorts: were the limit two, a third field would go to index 1.
void DetailChoice::AddCondition(RDFieldDefinition& field) {
  for (const ChartCondition& condition : conditions)
    if (condition.options.GetConditionField() == &field) return;
  if (conditions.size() < kMostConditions) conditions.emplace_back();
  ChartCondition& condition = conditions[std::min(conditions.size(), kMostConditions) - 1];
  condition = {RDGroupOptions(&field), {}};
}

// The condition ends up at index "to" and those between shift by one. From A B C, moving 0 to 2
// gives B C A, and moving 2 to 0 gives C A B.
void DetailChoice::MoveCondition(size_t from, size_t to) {
  if (from >= conditions.size() || to >= conditions.size()) return;
  const auto first = conditions.begin();
  if (from < to)
    std::rotate(first + ptrdiff_t(from), first + ptrdiff_t(from) + 1, first + ptrdiff_t(to) + 1);
  else
    std::rotate(first + ptrdiff_t(to), first + ptrdiff_t(from), first + ptrdiff_t(from) + 1);
}

// ---- Values

bool DetailChoice::TakesValue(const RDFieldDefinition& field) const {
  if (mode == Mode::EachRecord) return field.IsNumeric();
  return mode != Mode::AllRecords || !field.IsRunningTotalField();
}

// Numbers that are only known while printing are shown as they are.
ErrorCode DetailChoice::AddValue(RDReportDefinition& report, RDFieldDefinition& field) {
  const FieldReference use(nullptr, &field);  // It compiles a formula.
  const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(&field);
  SummaryOperands operands = summary ? summary->GetOperands() : proposedSummary(field);
  const bool percentage = summary && summary->IsPercentage();
  // A percentage has its part as its field, as makeChartSummary builds it. Going back to the
  // part's operands keeps the new one from being a percentage of a summary.
  if (const auto* part = dynamic_cast<const RDSummaryFieldDefinition*>(operands.field); percentage && part)
    operands = part->GetOperands();
  ChartValue value;
  if (auto e = makeChartSummary(report, operands, percentage, value.summary)) return e;
  // CanShowAsItIs reads the summary, so that must be made by now. The flag is false just for a
  // numeric field that is no summary, is evaluated while printing, and is added outside
  // AllRecords.
  value.summarized = mode == Mode::AllRecords || summary || !value.CanShowAsItIs() ||
                     !field.IsEvaluatedWhilePrintingRecords();
  values.push_back(std::move(value));
  return 0;
}

// Sorts name a value by its index, so they are mended here, also in the conditions put aside,
// which may come back. Removing value 1 from sorts on 0, 1 and 2 leaves sorts on 0 and 1, the
// latter being the old 2.
void DetailChoice::RemoveValue(size_t i) {
  if (i >= values.size()) return;
  values.erase(values.begin() + ptrdiff_t(i));
  for (auto* list : {&conditions, &conditionsAside})
    for (ChartCondition& condition : *list) {
      std::erase_if(condition.sorts, [&](const ChartCondition::Sort& sort) { return sort.value == i; });
      for (ChartCondition::Sort& sort : condition.sorts)
        if (sort.value > i) --sort.value;
    }
}

void DetailChoice::ClearValues() {
  while (!values.empty()) RemoveValue(values.size() - 1);
}

ErrorCode DetailChoice::ChangeMode(RDReportDefinition& report, Mode wanted) {
  // The new mode is set first, because TakesValue below judges by it.
  mode = wanted;
  if (mode == Mode::OnChange) {
    if (conditions.empty()) conditions = std::exchange(conditionsAside, {});
    return 0;
  }
  // Between the two modes without conditions the list is empty already, and the test keeps that
  // from wiping those put aside.
  if (!conditions.empty()) conditionsAside = std::exchange(conditions, {});
  // Going backwards keeps the remaining indices valid when RemoveValue takes one out.
  for (size_t i = values.size(); i--;) {
    ChartValue& value = values[i];
    RDFieldDefinition* field = value.summary ? value.summary->GetSummarizedField() : nullptr;
    // A summary of a summary shows what that one summarizes.
    while (auto* inner = dynamic_cast<RDSummaryFieldDefinition*>(field)) field = inner->GetSummarizedField();
    if (!field || !TakesValue(*field)) {
      RemoveValue(i);
      continue;
    }
    // A summary that lay on another one is replaced by the usual summary of the innermost field.
    // An error ends the loop with the mode changed and the lower indices not yet visited.
    if (field != value.summary->GetSummarizedField())
      if (auto e = makeChartSummary(report, proposedSummary(*field), false, value.summary)) return e;
    if (mode == Mode::AllRecords) value.summarized = true;
  }
  return 0;
}

}  // namespace vr
