// The numbers of Rnd: a multiplicative generator whose output is shuffled through a table.
#pragma once
#include <array>
#include <cstdint>

namespace vr {

class FLRandom {
 public:
  double Seed(double seed);  // Also draws the first number.
  double Next();             // the first time, it is seeded from the clock
  double Last() const;

 private:
  int32_t state_ = 0;  // 0: not seeded
  std::array<int32_t, 32> table_{};
};

}  // namespace vr
