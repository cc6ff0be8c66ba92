// What dialogs say of summaries, and what they offer.
#pragma once
#include <string>
#include <vector>

#include "report/fields/summary_field.h"

namespace vr {

// "Sum of Orders.Amount"; a summary of the report has its own name. Empty: there is no field.
std::string DescribeSummary(const SummaryOperands&);

// All operations by which the field can be summarized, but no percentages. The first one is proposed.
std::vector<VRSummaryType> GetSummaryOperations(const RDFieldDefinition&);
// False once a formula that is summarized, or the second one, has lost the type that the operation needs.
bool IsPossible(const SummaryOperands&);

// What is asked for besides the field: a second one, or a number up to kMostParameter.
struct SummaryQuestion {
  uint32_t label;  // 0: nothing
  uint16_t least = 0, proposed = 0;
};
inline constexpr uint16_t kMostParameter = 100;
SummaryQuestion GetSummaryQuestion(VRSummaryType);

}  // namespace vr
