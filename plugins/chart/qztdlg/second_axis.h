// The types of charts that can have a second data axis. Each has a subtype for every SecondAxis.
#pragma once
#include "charts/interface/chart_attributes_api.h"

namespace vr::chartDialogs {

enum class SecondAxis : uint8_t { None, Shared, Apart };  // apart: each axis has its own half of the chart

bool canHaveSecondAxis(ChartTypeCode);
SecondAxis secondAxisOf(ChartTypeCode);
ChartTypeCode withSecondAxis(ChartTypeCode, SecondAxis);  // Others stay as they are.

}  // namespace vr::chartDialogs
