// The dialogs of the Chart Expert and their controls, for scripts.
#pragma once
#include "designer/fields/tree_ids.h"
#include "text_ids.h"

namespace vr::chart_expert {

inline constexpr uint16_t kExpert = textId::chartExpert, kFields = kChartFieldTreeId;

}  // namespace vr::chart_expert
