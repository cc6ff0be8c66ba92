#include "engine/analysis/reading_order.h"

#include <algorithm>

#include "engine/analysis/report_analysis.h"
#include "engine/totals/totaller_info.h"
#include "formula/ufl/definition.h"
#include "formula/ufl/libraries.h"
#include "formula/variables/variable.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/formatted_report.h"
#include "report/fields/formula_field.h"
#include "report/fields/summary_field.h"
#include "report/fields/used_fields.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

bool carriesVariableToPrinting(const RDFormulaFieldDefinition* formula) {
  return formula && std::ranges::any_of(formula->GetCompiled().variables, [](const auto& variable) {
           return variable->GetScope() != FLScope::Local && variable->IsUsedWhilePrinting();
         });
}

bool callsFunctionWithState(const RDFieldDefinition* field) {
  const auto* formula = static_cast<const RDFormulaFieldDefinition*>(field);
  return formula->IsUsed() && std::ranges::any_of(formula->GetCompiled().userFunctions, [](uint16_t index) {
           const FLUserFunctionDef* function = FLUserFunctionLibraries::GetFunction(index);
           return function && function->keepsState;
         });
}

bool evaluatesOutOfOrder(const std::unique_ptr<DSFormulaAssociationItem>& item) {
  const RDFormulaFieldDefinition* formula = item->GetField();
  return formula && formula->GetFormulaKind() == FLFormulaKind::Named && carriesVariableToPrinting(formula);
}

// A footer comes behind all records of its group, and knows the totals of that and of the groups within.
uint16_t levelNeededEarly(const RDFormattedReport& report, const RDSection& section,
                          const RDSummaryFieldDefinition& summary) {
  const uint16_t shownAt = LevelOf(report, *section.GetAreaPair());
  const int16_t level = summary.GetGroupNumber();  // A grid has none, and totals where it stands.
  if (!section.IsHeader() && (level < 0 || shownAt <= level)) return kNoIndex;
  return level < 0 ? shownAt : std::min<uint16_t>(level, shownAt);
}

}  // namespace

bool NeedsRecordOrder(const DSReportAnalysis& analysis) {
  const RDFormattedReport& report = analysis.GetFormattedReport();
  return !report.GetGroupSortFields().empty() ||
         std::ranges::any_of(report.GetAreaPairs(), &RDAreaPair::UsesHierarchicalGrouping) ||
         carriesVariableToPrinting(report.GetRecordSelectionFormula()) ||
         std::ranges::any_of(analysis.GetFormulas(EvaluationLevel::BeforeReading), evaluatesOutOfOrder) ||
         std::ranges::any_of(analysis.GetFormulas(EvaluationLevel::WhileReading), evaluatesOutOfOrder) ||
         std::ranges::any_of(report.GetUsedFields()->GetFields(FieldKind::Formula), callsFunctionWithState);
}

uint16_t ComputeSummaryLevel(const DSReportAnalysis& analysis) {
  const RDFormattedReport& report = analysis.GetFormattedReport();
  const bool readsWithin = std::ranges::any_of(
      report.GetSubreportObjects(), [](const RDSubreportObject* object) { return !object->IsOnDemand(); });
  if (readsWithin || report.HasPercentageSummary()) return 0;

  uint16_t outermost = kNoIndex;
  const auto forEachSummary = [](const FieldCollector& fields, auto levelOf) {
    for (const RDFieldDefinition* field : fields)
      if (const auto* summary = dynamic_cast<const RDSummaryFieldDefinition*>(field)) levelOf(*summary);
  };
  for (const RDSection* section : report.GetSections()) {
    FieldCollector shown;
    section->VisitUsedFields(shown, {.formatFormulas = true});
    forEachSummary(shown, [&](const RDSummaryFieldDefinition& summary) {
      outermost = std::min(outermost, levelNeededEarly(report, *section, summary));
    });
  }
  if (RDFormulaFieldDefinition* groupSelection = report.GetDefinition().GetGroupSelectionFormula()) {
    FieldCollector used;
    groupSelection->EnumerateFields(used, {});
    forEachSummary(used, [&](const RDSummaryFieldDefinition& summary) {
      outermost = std::min(outermost, uint16_t(std::max<int16_t>(summary.GetGroupNumber(), 0)));
    });
  }
  return outermost;
}

}  // namespace vr
