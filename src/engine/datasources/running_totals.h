// The summaries behind a report's running totals.
#pragma once
#include <memory>
#include <span>

#include "framework/base/error.h"

namespace vr {

class RDFieldDefinition;
class SharedValueArray;

// Makes the totals of these fields as they are before the first record; none if no field is used.
ErrorCode createRunningTotals(std::span<RDFieldDefinition* const>, std::shared_ptr<SharedValueArray>&);

}  // namespace vr
