/*
 * Checks the fixed-size allocator: when blocks are fetched and given back, which slot is handed
 * out next, and that elements may be released on other threads or after the pool has ended. Blocks
 * are counted through GetBlockCount, and contents are checked by filling elements with known
 * bytes.
 */
#include "framework/base/pool.h"

#include <random>
#include <thread>

#include "framework/base/object.h"

using namespace vr;

static std::vector<char*> take(QMFixedAlloc& pool, size_t size, size_t count) {
  std::vector<char*> slots(count);
  for (char*& slot : slots) slot = static_cast<char*>(pool.Alloc(size));
  return slots;
}

TEST_CASE("Pools: blocks come when they are needed and go when they are empty") {
  const struct {
    size_t size, slot;
    uint32_t count;
  } cases[] = {{2, 4, 2038}, {6, 6, 679}, {24, 24, 169}, {256, 256, 15}};
  for (auto& c : cases) {
    REQUIRE(QMFixedAlloc::CountFor(c.size) == c.count);
    QMFixedAlloc pool(c.size, c.count);
    CHECK(pool.GetBlockCount() == 0);
    auto slots = take(pool, c.size, c.count);
    // Slots lie side by side in one block: for size 2 the last of 2038 starts 2037 * 4 = 8148
    // bytes behind the first.
    CHECK(slots.back() == slots[0] + (c.count - 1) * c.slot);
    CHECK(pool.GetBlockCount() == 1);
    void* another = pool.Alloc(c.size);
    CHECK(pool.GetBlockCount() == 2);
    for (char* slot : slots) pool.Free(slot);
    // The first block has all its slots back and can go, while the second still holds one element.
    pool.FreeIfUnused();
    CHECK(pool.GetBlockCount() == 1);
    pool.Free(another);
    // Free keeps the last block although it is empty; FreeIfUnused then gives it back.
    CHECK(pool.GetBlockCount() == 1);
    pool.FreeIfUnused();
    CHECK(pool.GetBlockCount() == 0);
  }
  CHECK(QMFixedAlloc::CountForRecords(1021) == 8);
  CHECK(QMFixedAlloc::CountForRecords(1022) == 64);
}

TEST_CASE("Pools: the last slot that came back goes out first, and strangers are ignored") {
  QMFixedAlloc pool(16, 10), other(16, 10);
  auto slots = take(pool, 16, 10);
  auto onHeap = std::make_unique<char[]>(16);
  // None of these is a slot of this pool: null, a slot of another pool, heap memory, the pool
  // object itself and the address just behind its last slot.
  void* strangers[] = {nullptr, other.Alloc(16), onHeap.get(), &pool, slots[9] + 16};
  pool.Free(slots[3]);
  pool.Free(slots[7]);
  for (void* stranger : strangers) pool.Free(stranger);
  CHECK(take(pool, 16, 2) == std::vector{slots[7], slots[3]});

  // A request far above the element size gets a block of its own, which goes as soon as it is
  // freed.
  void* large = memset(pool.Alloc(10'000), 1, 10'000);
  CHECK(pool.GetBlockCount() == 2);
  pool.Free(large);
  CHECK(pool.GetBlockCount() == 1);
  // FreeAll takes the block back although slots are still handed out; they must not be used
  // afterwards.
  pool.FreeAll();
  other.FreeAll();
  CHECK(pool.GetBlockCount() == 0);
}

TEST_CASE("Pools: elements start as zeros and keep their bytes, in any order of release") {
  constexpr size_t kSize = 1000;
  QMFixedAlloc pool(kSize, QMFixedAlloc::CountForRecords(kSize));
  std::vector<char*> live(500);
  std::minstd_rand random;
  for (int round = 0; round < 20'000; ++round) {
    const size_t i = random() % live.size();
    const bool fresh = !live[i];
    if (fresh) live[i] = static_cast<char*>(pool.Alloc(kSize));
    // A new element must be all zeros even if its slot was filled before. A kept one must still
    // hold the low byte of its index, such as 44 for index 300.
    REQUIRE(std::count(live[i], live[i] + kSize, fresh ? 0 : char(i)) == kSize);
    if (fresh)
      memset(live[i], char(i), kSize);
    else
      pool.Free(std::exchange(live[i], nullptr));
  }
  // Many entries are null by now, which Free ignores.
  for (char* slot : live) pool.Free(slot);
  CHECK(pool.GetBlockCount() == 1);
}

TEST_CASE("Pools: elements come back on other threads, while the pool works and after it is gone") {
  auto pool = std::make_unique<QMFixedAlloc>(8, 100);
  auto releaseElsewhere = [&] {
    std::vector<std::jthread> threads;
    std::vector<char*> slots = take(*pool, 8, 40'000);
    for (size_t first = 0; first < 4; ++first)
      threads.emplace_back([=] {
        // Each thread works on its own copy of the slot list, since the original ends with the
        // lambda, and returns every fourth slot. All 8 bytes are overwritten first, so the release
        // cannot depend on anything stored in the element.
        for (size_t i = first; i < slots.size(); i += 4) QMFixedAlloc::FreeAnywhere(memset(slots[i], 1, 8));
      });
    return threads;
  };
  auto threads = releaseElsewhere();
  for (int round = 0; round < 100; ++round)
    for (char* slot : take(*pool, 8, 300)) QMFixedAlloc::FreeAnywhere(slot);
  // Clearing joins the threads, so every slot has been returned before the blocks are counted.
  threads.clear();
  pool->FreeIfUnused();
  CHECK(pool->GetBlockCount() == 0);

  threads = releaseElsewhere();
  // Ends the pool while threads may still be returning slots, so the memory has to last until they
  // are done. They are joined when the test ends.
  pool = nullptr;
}

TEST_CASE("Pools: objects outlive the thread that made them, and derived ones may be larger") {
  struct Small : QMObject, Pooled<Small> {
    int number = 7;
  };
  struct Large : Small {
    char more[5000] = {1};
  };
  const bool before = engineThreadSafe.exchange(true);
  std::vector<std::unique_ptr<Small>> objects;
  std::jthread([&] {
    // Every hundredth object is a Large, which asks the allocator meant for Small for over 5000
    // bytes. All are deleted on the main thread after their maker has ended.
    for (int i = 0; i < 1000; ++i) objects.emplace_back(i % 100 ? new Small : new Large);
  }).join();
  engineThreadSafe = before;
  CHECK(std::all_of(objects.begin(), objects.end(), [](auto& object) { return object->number == 7; }));
}
