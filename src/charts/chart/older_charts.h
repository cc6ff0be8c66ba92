// What charts of all older reports store alike.
#pragma once
#include <optional>

#include "charts/chart/chart_style_settings.h"

namespace vr {

// Answers none for a number that no older report has.
std::optional<ChartTypes> chartTypesOfOlderReport(uint16_t stored);

inline constexpr uint16_t kOneLevel = 0xFFFF;  // stored as the second level of data that have only one

// A number next to 0 is a bound that was never set; the axis keeps its own. Answers whether one was set.
bool takeOlderBounds(ChartValueAxis&, double minimum, double maximum);

}  // namespace vr
