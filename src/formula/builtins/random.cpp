/*
 * Gives pseudo-random numbers below 1. Seed fills the 32 slots that Next draws from, and each
 * number drawn is also the state that picks the slot for the following one.
 */
#include "formula/builtins/random.h"

#include <algorithm>
#include <cmath>
#include <ctime>

namespace vr {
namespace {

constexpr int64_t kMultiplier = 16807, kModulus = 2147483647;
constexpr int32_t kStatesPerSlot = 67108864;  // 2^31 states for 32 slots
constexpr int kWarmUpSteps = 8;
// 1 / kModulus, and a number that is below 1 as a float too.
constexpr double kOutputScale = 4.656612875245797e-10, kLargestOutput = 0.99999988;

int32_t step(int64_t state) {
  // The 64-bit state keeps the product, at most about 3.6e13, from overflowing.
  return int32_t(state % kModulus * kMultiplier % kModulus);
}

}  // namespace

double FLRandom::Seed(double seed) {
  const double size = std::abs(seed);
  state_ = size >= 1 && size < kModulus ? int32_t(size) : 1;
  for (int i = 0; i < kWarmUpSteps; ++i) state_ = step(state_);
  for (auto slot = table_.rbegin(); slot != table_.rend(); ++slot) *slot = state_ = step(state_);
  return Next();
}

double FLRandom::Next() {
  if (!state_) Seed(step(std::time(nullptr)));
  int32_t& slot = table_[size_t(state_ / kStatesPerSlot)];
  const int32_t drawn = slot;
  // Must come before state_ changes: the refill follows the previous number, not the one just
  // drawn.
  slot = step(state_);
  state_ = drawn;
  return Last();
}

double FLRandom::Last() const {
  return std::min(state_ * kOutputScale, kLargestOutput);
}

}  // namespace vr
