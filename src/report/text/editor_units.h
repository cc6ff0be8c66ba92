// The editor's document has character spacing in points (16.16).
#pragma once
#include <cstdint>

namespace vr {

struct EditorUnits {
  static int32_t characterSpacing(int32_t twips);
  static int32_t characterSpacingInTwips(int32_t points);  // 16.16
};

}  // namespace vr
