// Searching by halves where there is no container, only positions and a test.
#pragma once
#include <cstdint>

namespace vr {

// The first position in [first, end) for which the test fails, else `end`. The test holds for all before it.
template <class Test>
uint32_t firstFailing(uint32_t first, uint32_t end, Test test) {
  while (first < end) {
    const uint32_t middle = first + (end - first) / 2;
    if (test(middle))
      first = middle + 1;
    else
      end = middle;
  }
  return first;
}

}  // namespace vr
