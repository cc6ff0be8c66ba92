// How numbers are written: as the regional settings have it.
#pragma once
#include <string>

#include "charts/interface/chart_attributes_api.h"

namespace vr::chartEngine {

// An automatic format has as many decimals as numbers that are `step` apart need, and up to 10 digits without
// a step.
std::string formatNumber(double, const ChartNumberFormat&, double step = 0);
void initNumberFormat(ChartNumberFormat&);  // makes it automatic, with the user's currency sign

}  // namespace vr::chartEngine
