// The pages of Format Cross-Tab for scripts.
#pragma once
#include "designer/fields/tree_ids.h"
#include "support/row_drags.h"

namespace vr::cross_tab_expert {

inline constexpr uint16_t kTree = kFieldTreeId;

}  // namespace vr::cross_tab_expert
