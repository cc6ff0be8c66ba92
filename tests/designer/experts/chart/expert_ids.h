// The dialogs of the Chart Expert and their controls, for scripts.
#pragma once
#include "text_ids.h"

namespace vr::chart_expert {

// clang-format off
enum : uint16_t { kExpert = textId::chartExpert, kData = 16736, kPlace = 17424, kFooter = 17389, kAdvanced = 17455,
                  kGroup = 17454 };
enum : uint16_t { kRecords = 22001, kFields = 17435, kMode = 17418, kConditions = 17393, kAddCondition = 17397,
                  kRemoveCondition = 17398, kTopN = 17404, kOrder = 17526, kValues = 17402, kAddValue = 17399,
                  kRemoveValue = 17400, kRemoveAll = 17401, kAsItIs = 17273, kSetOperation = 17530 };
// clang-format on
enum : uint16_t { kGroups = 16755, kCrossTab = 16753, kCube = 16754 };

}  // namespace vr::chart_expert
