// The dialogs of the Chart Expert and their controls, for scripts.
#pragma once
#include "text_ids.h"

namespace vr::chart_expert {

// clang-format off
enum : uint16_t { kExpert = textId::chartExpert, kData = 16736, kPlace = 17424, kFooter = 17389, kAdvanced = 17455,
                  kGroup = 17454 };
enum : uint16_t { kFields = 17435 };
// clang-format on

}  // namespace vr::chart_expert
