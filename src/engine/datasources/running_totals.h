// The summaries behind a report's running totals.
#pragma once
#include <memory>

#include "framework/base/error.h"

namespace vr {

class RDFormattedReport;
class SharedValueArray;

// Before their first record. None when the report uses no running total.
ErrorCode createRunningTotals(const RDFormattedReport&, std::shared_ptr<SharedValueArray>&);

}  // namespace vr
