/*
 * Turns summaries of the report into designs, and decides which operations and percentages a field
 * offers. designOf and isShown both read a summary through chosenIn, which looks through a
 * percentage to the summary beneath it, so a summary in the report and one still being designed
 * are compared in the same terms.
 */
#include "designer/grouping/summary_design.h"

#include <algorithm>
#include <tuple>

#include "designer/sorting/summary_choices.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

struct ChosenSummary {
  RDFieldDefinition* field = nullptr;
  SummaryChoice choice;
};

// A percentage rests on the summary that it is a part of, and is chosen by that one's operation.
ChosenSummary chosenIn(const RDSummaryFieldDefinition& summary) {
  SummaryOperands operands = summary.GetOperands();
  // Belongs to the summary itself, so it is read before a percentage's operands are replaced by
  // those of its part.
  const bool acrossHierarchy = operands.hierarchical == vrSummaryAcrossHierarchy;
  std::optional<uint16_t> percentageOf;
  if (summary.IsPercentage()) {
    percentageOf = uint16_t(std::max<int16_t>(summary.GetPercentageBaseGroup(), 0));
    const auto* part = dynamic_cast<const RDSummaryFieldDefinition*>(operands.field);
    operands = part ? part->GetOperands() : SummaryOperands{};
  }
  return {operands.field,
          {operands.operation, operands.second, operands.parameter, acrossHierarchy, percentageOf}};
}

// isShown compares the choices by these members alone, so one that SummaryChoice gains must be
// added here. The tuple holds references and must not outlive `c`.
auto membersOf(const SummaryChoice& c) {
  return std::tie(c.operation, c.second, c.parameter, c.acrossHierarchy, c.percentageOf);
}

}  // namespace

SummaryDesign designOf(const RDSummaryFieldDefinition& summary) {
  const ChosenSummary chosen = chosenIn(summary);
  SummaryDesign design;
  design.field.Set(chosen.field);
  design.choice = chosen.choice;
  design.second.Set(const_cast<RDFieldDefinition*>(chosen.choice.second));
  design.ofChart = summary.GetLocationKind() == SummaryLocation::AnalysisObject;
  if (summary.GetAreaPair()) design.levels = {uint16_t(std::max<int16_t>(summary.GetGroupNumber(), 0))};
  return design;
}

std::vector<VRSummaryType> offeredSummaries(const RDFieldDefinition& field) {
  constexpr VRSummaryType kBeforeOthers[] = {vrSTSum, vrSTAverage, vrSTMaximum, vrSTMinimum, vrSTCount};
  std::vector<VRSummaryType> offered = GetSummaryOperations(field);
  // The key is the place in kBeforeOthers, or 5 for an operation that is not there. Count, such an
  // operation and Sum have the keys 4, 5 and 0, and become Sum, Count and the other one. The
  // stable sort keeps those with key 5 in their given order.
  std::ranges::stable_sort(offered, {}, [&](VRSummaryType operation) {
    return std::ranges::find(kBeforeOthers, operation) - std::begin(kBeforeOthers);
  });
  return offered;
}

bool canShowPercentage(const RDReportDefinition& report, const RDFieldDefinition& field,
                       VRSummaryType operation) {
  const SummaryKind& kind = summaryKindOf(operation);
  // A count is a number even where the field itself is text.
  const bool isNumber = kind.result == SummaryResult::Count || field.IsNumeric();
  return kind.hasPercentage && isNumber && !report.HasHierarchicalGroups();
}

bool isShown(const SummaryDesign& design, const RDAreaPair& pair) {
  const RDReportDefinition& report = *pair.GetReportDefinition();
  const RDFieldManager& fields = report.GetFieldManager();
  for (size_t i = 0; i < fields.CountSummariesWithoutCrossTab(); ++i) {
    const RDSummaryFieldDefinition& summary = *fields.GetSummaryWithoutCrossTab(i);
    if (summary.GetAreaPair() != &pair) continue;
    const ChosenSummary chosen = chosenIn(summary);
    if (chosen.field != design.field.get() || membersOf(chosen.choice) != membersOf(design.choice)) continue;
    const auto shows = [&](const auto& place) {
      return place->FindFieldObject(summary) != nullptr;
    };
    // The object may stand in any area pair, not only in the summary's own. An equal summary
    // without an object does not end the search, as another may have one.
    if (std::ranges::any_of(report.GetAreaPairs(), shows)) return true;
  }
  return false;
}

}  // namespace vr
