// The summaries behind a report's running totals.
#pragma once
#include <memory>

#include "framework/base/error.h"

namespace vr {

class RDFormattedReport;
class SharedValueArray;

// Makes the totals as they are before the first record; none if the report uses no running total.
ErrorCode createRunningTotals(const RDFormattedReport&, std::shared_ptr<SharedValueArray>&);

}  // namespace vr
