// What a seed decides; the same on every machine.
#pragma once
#include <cstdint>
#include <random>

namespace vr {

class Chance {
 public:
  explicit Chance(uint32_t seed) : random_(seed) {}
  uint32_t below(size_t limit) { return uint32_t(random_() % limit); }
  bool oneIn(uint32_t times) { return !below(times); }
  template <class T, size_t n>
  const T& any(const T (&list)[n]) {
    return list[below(n)];
  }
  // For something that comes in addition: all else stays as it is without that, and so fixed seeds go on
  // trying what they were chosen for. A mere copy would decide alike what follows.
  Chance apart() const { return Chance(Chance(*this).below(UINT32_MAX)); }

 private:
  std::mt19937 random_;
};

}  // namespace vr
