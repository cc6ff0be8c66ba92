// The report expert and its pages, for scripts.
#pragma once
#include <cstdint>

namespace vr::report_expert {

// clang-format off
enum : uint16_t { kFieldTree = 16407 };
// clang-format on

}  // namespace vr::report_expert
