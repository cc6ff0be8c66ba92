// What dialogs say of summaries.
#pragma once
#include <string>

#include "report/fields/summary_field.h"

namespace vr {

// "Sum of Orders.Amount"; a summary of the report has its own name. Empty: there is no field.
std::string DescribeSummary(const SummaryOperands&);

}  // namespace vr
