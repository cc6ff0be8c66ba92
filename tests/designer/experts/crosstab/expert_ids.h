// The pages of Format Cross-Tab for scripts.
#pragma once
#include "support/row_drags.h"

namespace vr::cross_tab_expert {

// clang-format off
enum : uint16_t { kTree = 16407 };
// clang-format on

}  // namespace vr::cross_tab_expert
