// The currency of a report's amounts. It is stored with the format of each amount, and nowhere else.
#pragma once
#include <optional>

#include "values/format_values.h"

namespace vr {

class RDReportDefinition;

// How amounts are written that have no format of their own: as the first shown one that follows the system,
// but with the reader's separators. Nothing if that is what the reader has anyway.
std::optional<RDNumericFieldFormatInstance> CurrencyFormatOf(const RDReportDefinition&);

}  // namespace vr
