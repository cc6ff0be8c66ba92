// The report expert and its pages, for scripts.
#pragma once
#include "designer/fields/tree_ids.h"

namespace vr::report_expert {

inline constexpr uint16_t kFieldTree = kFieldTreeId;

}  // namespace vr::report_expert
