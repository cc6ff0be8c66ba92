// Pools against the heap.
#include "framework/base/pool.h"

#include <cstring>
#include <memory>
#include <numeric>
#include <random>
#include <vector>

#include "compare.h"

using namespace vr;

// Allocates a million blocks, with six sizes taking turns, and then frees them all, once in the
// order of allocation and once shuffled. Block i belongs to pool i % kKinds, so its index alone
// leads back to the right pool and size, whatever the order of freeing.
int main() {
  keepFreedMemory();
  constexpr size_t kObjects = 1'000'000, kSizes[] = {8, 16, 32, 64, 128, 256}, kKinds = std::size(kSizes);
  std::vector<std::unique_ptr<QMFixedAlloc>> pools;
  for (size_t size : kSizes)
    pools.push_back(std::make_unique<QMFixedAlloc>(size, QMFixedAlloc::CountFor(size)));
  std::vector<void*> objects(kObjects);
  std::vector<uint32_t> order(kObjects);
  std::iota(order.begin(), order.end(), 0);
  void* (*volatile fill)(void*, int, size_t) = memset;  // or the compiler makes one calloc of the two
  for (const char* bench : {"pool_runs", "pool_random"}) {
    compare(
        bench, "malloc",
        [&] {
          for (size_t i = 0; i < kObjects; ++i) objects[i] = pools[i % kKinds]->Alloc(kSizes[i % kKinds]);
          for (uint32_t i : order) pools[i % kKinds]->Free(objects[i]);
        },
        [&] {
          for (size_t i = 0; i < kObjects; ++i)
            objects[i] = fill(malloc(kSizes[i % kKinds]), 0, kSizes[i % kKinds]);
          for (uint32_t i : order) free(objects[i]);
        });
    // Runs after the first comparison and outside its timing, so only pool_random frees in mixed
    // order.
    std::shuffle(order.begin(), order.end(), std::minstd_rand());
  }
}
