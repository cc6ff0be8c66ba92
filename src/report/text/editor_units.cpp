#include "report/text/editor_units.h"

#include "report/text/line_runs.h"

namespace vr {

constexpr int32_t kFixedOne = 0x10000;

int32_t EditorUnits::characterSpacing(int32_t twips) {
  return toTwips(int64_t(twips) * kFixedOne / kTwipsPerPoint);  // which only keeps the points within 32 bits
}

int32_t EditorUnits::characterSpacingInTwips(int32_t points) {
  return MulDiv(points, kTwipsPerPoint, kFixedOne);
}

}  // namespace vr
