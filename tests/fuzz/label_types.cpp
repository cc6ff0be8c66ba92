// Any file is read as a list of label types without harm.
#include "designer/experts/pages/label_types.h"

#include <cstdlib>

#include "report/bands/design_limits.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  for (const auto& [margins, label] : ReadMailingLabelTypes({reinterpret_cast<const char*>(data), size}))
    for (int32_t length : {margins.left, margins.right, margins.top, margins.bottom, label.width,
                           label.height, label.horizontalGap, label.verticalGap})
      if (length < 0 || length > kLongestDesignLength) abort();
  return 0;
}
