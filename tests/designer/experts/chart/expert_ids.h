// The dialogs of the Chart Expert and their controls, for scripts.
#pragma once
#include "text_ids.h"

namespace vr::chart_expert {

enum : uint16_t { kExpert = textId::chartExpert, kFields = 17435 };

}  // namespace vr::chart_expert
