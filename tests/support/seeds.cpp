/*
 * Runs a check once for each seed: the caller's own seeds, or the range in VR_SEEDS, which
 * replaces them when set.
 */
#include "support/seeds.h"

#include <doctest/doctest.h>

#include <cstdio>
#include <cstdlib>
#include <numeric>

namespace vr {
namespace {

// Both ends belong to the range, so 3 and 5 give 3, 4, 5. The ends must be in order, as the
// unsigned difference would otherwise wrap.
std::vector<uint32_t> seedsBetween(uint32_t first, uint32_t last) {
  REQUIRE(first <= last);
  std::vector<uint32_t> seeds(last - first + 1);
  std::iota(seeds.begin(), seeds.end(), first);
  return seeds;
}

}  // namespace

bool areSeedsAsked() {
  return getenv("VR_SEEDS");
}

std::vector<uint32_t> seedsUpTo(uint32_t last) {
  return seedsBetween(1, last);
}

void forEachSeed(std::vector<uint32_t> seeds, const std::function<void(uint32_t)>& check) {
  if (const char* asked = getenv("VR_SEEDS")) {
    uint32_t first = 0, last = 0;
    REQUIRE(sscanf(asked, "%u-%u", &first, &last) == 2);
    seeds = seedsBetween(first, last);
  }
  for (const uint32_t seed : seeds) {
    CAPTURE(seed);
    if (areSeedsAsked()) fprintf(stderr, "seed %u\n", seed);
    check(seed);
  }
}

}  // namespace vr
