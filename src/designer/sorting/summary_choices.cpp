/*
 * Words summaries for dialogs and works out which operations a field allows. What an operation
 * takes besides its field (nothing, a second field or a number) comes from summaryKindOf, which
 * the description, the check and the question all follow. Nothing is kept between calls.
 */
#include "designer/sorting/summary_choices.h"

#include "framework/app/message.h"
#include "platform/base/enum_size.h"
#include "report/fields/summary_kinds.h"
#include "text_ids.h"

namespace vr {

std::string DescribeSummary(const SummaryOperands& summary) {
  if (!summary.field || !isSummaryOperation(summary.operation)) return {};
  const std::string name = summary.field->GetFormulaName();
  if (summary.field->IsSummaryField()) return name;
  // These texts stand in the order of VRSummaryType.
  const uint32_t text = textId::summaryNames + uint32_t(summary.operation);
  std::optional<std::string> description;
  switch (summaryKindOf(summary.operation).argument) {
    case SummaryArgument::OnlyField: description = QMFormatMessage(text, name); break;
    case SummaryArgument::SecondField:
      // A missing second field leaves its place in the text empty; the summary is still described.
      description = QMFormatMessage(text, name, summary.second ? summary.second->GetFormulaName() : "");
      break;
    case SummaryArgument::Parameter: description = QMFormatMessage(text, summary.parameter, name); break;
  }
  return description.value_or("");
}

std::vector<VRSummaryType> GetSummaryOperations(const RDFieldDefinition& field) {
  std::vector<VRSummaryType> operations;
  // The list keeps the order of the enum's values, so that order also decides which operation is
  // proposed.
  for (size_t i = 0; i < enumSize<VRSummaryType>(); ++i)
    if (const auto operation = VRSummaryType(i);
        operation != vrSTDPercentage && canSummarize(operation, field))
      operations.push_back(operation);
  return operations;
}

bool IsPossible(const SummaryOperands& summary) {
  // The field must not be null here, unlike in DescribeSummary.
  return canSummarize(summary.operation, *summary.field) &&
         (!summaryKindOf(summary.operation).hasSecondField() ||
          (summary.second && summary.second->IsNumeric()));
}

SummaryQuestion GetSummaryQuestion(VRSummaryType operation) {
  switch (summaryKindOf(operation).argument) {
    case SummaryArgument::OnlyField: return {0};
    case SummaryArgument::SecondField: return {textId::withLabel};
    case SummaryArgument::Parameter: break;
  }
  // Only operations with a number get here. A percentile may be 0 and starts at 50; the others
  // count from 1.
  return operation == vrSTDPercentile ? SummaryQuestion{textId::percentileLabel, 0, 50}
                                      : SummaryQuestion{textId::nthLabel, 1, 1};
}

}  // namespace vr
