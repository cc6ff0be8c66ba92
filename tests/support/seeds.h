// What a random test does for each of its seeds. It has a few fixed ones; VR_SEEDS=FIRST-LAST brings others,
// as many as one likes. Each of those is told before it is tried, and a test may tell its steps too.
#pragma once
#include <cstdint>
#include <functional>
#include <vector>

namespace vr {

bool areSeedsAsked();
std::vector<uint32_t> seedsUpTo(uint32_t last);  // from 1
void forEachSeed(std::vector<uint32_t> fixed, const std::function<void(uint32_t seed)>& check);

}  // namespace vr
