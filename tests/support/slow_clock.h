// While it lives, each look at the clock takes the library so much longer. As on a machine that has other
// work, messages are then served every few records.
#pragma once
#include <cstdint>

namespace vr {

class SlowClock {
 public:
  explicit SlowClock(uint32_t millisecondsALook);
  ~SlowClock();
  SlowClock(const SlowClock&) = delete;
};

}  // namespace vr
