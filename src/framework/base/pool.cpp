// Blocks begin at a page and hold nothing but slots. Their headers lie elsewhere, and one map for the whole
// process leads from a page to the header of its block. A free slot holds the offset of the next free one.
//
// What comes back on another thread than the pool's waits, under a lock, until the pool looks for room.
#include "framework/base/pool.h"

#include <sanitizer/asan_interface.h>
#include <sys/mman.h>

#include <atomic>
#include <cstdlib>
#include <mutex>

namespace vr {
namespace {

constexpr int kPageBits = 12;
constexpr size_t kPageSize = 1 << kPageBits;
constexpr size_t kLargePageSize = 2 << 20;
constexpr uint32_t kNoSlot = UINT32_MAX;

struct FreeMemory {
  void operator()(void* p) const { free(p); }
};

template <class T>
struct Links {
  T *previous = nullptr, *next = nullptr;
};

template <class T, Links<T> T::*Own>
struct List {
  T* first = nullptr;
  void add(T& item) {
    item.*Own = {nullptr, first};
    if (first) (first->*Own).previous = &item;
    first = &item;
  }
  void remove(T& item) {
    auto [previous, next] = item.*Own;
    (previous ? (previous->*Own).next : first) = next;
    if (next) (next->*Own).previous = previous;
  }
};

struct Run;

struct Block {
  // What a release needs comes first.
  PoolCore* pool;
  char* slots;
  uint32_t bytes;
  uint32_t inUse = 0;
  uint32_t firstFree = kNoSlot;
  uint32_t neverUsed = 0;            // the slots from here on
  uint32_t firstReturned = kNoSlot;  // from other threads
  bool alone = false;                // one element, larger than the slots
  Links<Block> withRoom, all;
  Block* nextWithReturned = nullptr;
  Run* run = nullptr;
  Block* nextUnused = nullptr;  // while no pool has the block

  bool isFull() const { return firstFree == kNoSlot && neverUsed == bytes; }
  void push(uint32_t& first, void* slot) {
    memcpy(slot, &first, sizeof first);
    first = uint32_t(static_cast<char*>(slot) - slots);
  }
  char* pop(uint32_t& first) {
    char* slot = &slots[first];
    memcpy(&first, slot, sizeof first);
    return slot;
  }
};

// Blocks of equal size, taken from the heap in one piece.
struct Run {
  std::unique_ptr<char[], FreeMemory> memory;
  std::unique_ptr<Block[]> blocks;
  size_t bytes, pagesPerBlock;
  size_t blocksInUse = 0;
  Block* firstUnused = nullptr;
  Links<Run> withRoom;

  void push(Block& block) { block.nextUnused = std::exchange(firstUnused, &block); }
};

// Two levels for addresses of 48 bits. Leaves are never given back, so readers need no lock; of each only the
// parts that are touched take memory.
class PageMap {
 public:
  Block* find(const void* p) const {
    const uintptr_t page = uintptr_t(p) >> kPageBits;
    if (page >= kEntries * kEntries) return nullptr;
    Leaf* leaf = leaves_[page / kEntries].load(std::memory_order_acquire);
    return leaf ? std::atomic_ref(leaf->blocks[page % kEntries]).load(std::memory_order_acquire) : nullptr;
  }
  // False: the memory is full.
  bool set(const char* start, size_t pages, Block* block) {
    for (uintptr_t page = uintptr_t(start) >> kPageBits; pages; --pages, ++page) {
      Leaf* leaf = page < kEntries * kEntries ? leafAt(page / kEntries) : nullptr;
      if (!leaf) return false;
      std::atomic_ref(leaf->blocks[page % kEntries]).store(block, std::memory_order_release);
    }
    return true;
  }

 private:
  static constexpr size_t kEntries = 1 << 18;
  struct Leaf {
    Block* blocks[kEntries];
  };

  Leaf* leafAt(size_t index) {
    Leaf* leaf = leaves_[index].load(std::memory_order_acquire);
    if (leaf) return leaf;
    std::unique_ptr<Leaf, FreeMemory> made(static_cast<Leaf*>(calloc(1, sizeof(Leaf))));
    return leaves_[index].compare_exchange_strong(leaf, made.get()) ? made.release() : leaf;
  }

  std::atomic<Leaf*> leaves_[kEntries] = {};
};
constinit PageMap pageMap;

// The heap is slow to find single pages, so all pools draw their blocks from runs. Once much is needed, each
// run is a large page of the kernel: the first touch of one takes little longer than that of a small page.
class BlockStore {
 public:
  Block* take(PoolCore& pool, size_t bytes) {
    if (bytes >= kNoSlot) return nullptr;
    const size_t pages = (bytes + kPageSize - 1) / kPageSize;
    std::lock_guard lock(mutex_);
    auto& withRoom = runsFor(pages).withRoom;
    if (!withRoom.first && !addRun(pages)) return nullptr;
    Run& run = *withRoom.first;
    Block& block = *run.firstUnused;
    run.firstUnused = block.nextUnused;
    ++run.blocksInUse;
    if (!run.firstUnused) withRoom.remove(run);
    block = {.pool = &pool,
             .slots = &run.memory[size_t(&block - run.blocks.get()) * pages * kPageSize],
             .bytes = uint32_t(bytes),
             .run = &run};
    if (pageMap.set(block.slots, pages, &block)) return &block;
    release(block);
    return nullptr;
  }

  void giveBack(Block& block) {
    std::lock_guard lock(mutex_);
    release(block);
  }

 private:
  static constexpr size_t kRunPages = 64;
  static constexpr size_t kMostInSmallPages = 512 << 10;
  // The runs with blocks of one size. Larger blocks have a run each, which has room only for a moment.
  struct Runs {
    List<Run, &Run::withRoom> withRoom;
    size_t bytes = 0;
  };
  Runs& runsFor(size_t pages) { return runs_[std::min(pages, kRunPages)]; }

  bool addRun(size_t pages) {
    const bool large = pages < kRunPages && runsFor(pages).bytes >= kMostInSmallPages;
    // When the memory is nearly full, there may still be room for a small run.
    return (large && addRun(pages, kLargePageSize, true)) ||
           addRun(pages, std::max(pages, kRunPages) * kPageSize, false);
  }

  bool addRun(size_t pages, size_t bytes, bool large) {
    const size_t count = bytes / kPageSize / pages;
    std::unique_ptr<Run> run(new (std::nothrow) Run{{}, {}, bytes, pages});
    if (!run) return false;
    run->memory.reset(static_cast<char*>(aligned_alloc(large ? kLargePageSize : kPageSize, bytes)));
    run->blocks.reset(new (std::nothrow) Block[count]);
    if (!run->memory || !run->blocks) return false;
    if (large) madvise(run->memory.get(), bytes, MADV_HUGEPAGE);  // where it fails, small pages serve as well
    for (size_t i = count; i--;) run->push(run->blocks[i]);
    Runs& runs = runsFor(pages);
    runs.bytes += bytes;
    runs.withRoom.add(*run.release());
    return true;
  }

  // An empty run stays while no other one of its kind has room.
  void release(Block& block) {
    Run& run = *block.run;
    Runs& runs = runsFor(run.pagesPerBlock);
    pageMap.set(block.slots, run.pagesPerBlock, nullptr);
    if (!run.firstUnused) runs.withRoom.add(run);
    run.push(block);
    const bool spare = run.withRoom.previous || run.withRoom.next || run.pagesPerBlock >= kRunPages;
    if (--run.blocksInUse || !spare) return;
    const std::unique_ptr<Run> owned(&run);
    runs.withRoom.remove(run);
    runs.bytes -= run.bytes;
  }

  std::mutex mutex_;
  Runs runs_[kRunPages + 1];
};
constinit BlockStore blockStore;

const void* thisThread() {
  return __builtin_thread_pointer();
}

}  // namespace

class PoolCore {
 public:
  PoolCore(size_t elementSize, uint32_t countPerBlock)
      : slotSize_(std::max(elementSize, sizeof kNoSlot)),
        blockBytes_(slotSize_ * std::max(countPerBlock, 2u)) {}  // one slot a block would save nothing

  // The pool's thread is the one that used it last.
  PoolCore& claim() {
    if (!isClaimed()) thread_.store(thisThread(), std::memory_order_relaxed);
    return *this;
  }
  bool isClaimed() const { return thread_.load(std::memory_order_relaxed) == thisThread(); }
  size_t blockCount() const { return blockCount_; }

  void* alloc(size_t size) {
    if (size > slotSize_) return allocAlone(size);
    if (!withRoom_.first && !makeRoom()) return nullptr;
    Block& block = *withRoom_.first;
    char* slot = block.firstFree != kNoSlot
                     ? block.pop(block.firstFree)
                     : &block.slots[std::exchange(block.neverUsed, block.neverUsed + uint32_t(slotSize_))];
    ++block.inUse;
    if (block.isFull()) withRoom_.remove(block);
    ASAN_UNPOISON_MEMORY_REGION(slot, slotSize_);
    return memset(slot, 0, slotSize_);
  }

  // The only block stays, so that a pool that swings between one element and none does not call the heap.
  void release(Block& block, void* slot) {
    if (block.isFull()) withRoom_.add(block);
    block.push(block.firstFree, slot);
    ASAN_POISON_MEMORY_REGION(static_cast<char*>(slot) + sizeof kNoSlot, slotSize_ - sizeof kNoSlot);
    if (!--block.inUse && (blockCount_ > 1 || block.alone)) drop(block);
  }

  void releaseFromElsewhere(Block& block, void* slot) {
    std::shared_ptr<PoolCore> last;  // goes after the lock
    std::lock_guard lock(mutex_);
    if (block.firstReturned == kNoSlot) block.nextWithReturned = std::exchange(withReturned_, &block);
    block.push(block.firstReturned, slot);
    if (!abandoned_) return;
    collectAndTrim();
    if (!blockCount_) last = std::move(abandoned_);
  }

  void freeIfUnused() {
    std::lock_guard lock(mutex_);
    collectAndTrim();
  }

  void freeAll() {
    std::lock_guard lock(mutex_);
    withReturned_ = nullptr;
    while (all_.first) drop(*all_.first);
  }

  // The pool's owner goes. From now on the core keeps itself, as long as it has live elements.
  void abandon(std::shared_ptr<PoolCore> self) {
    std::lock_guard lock(mutex_);
    thread_.store(nullptr, std::memory_order_relaxed);
    collectAndTrim();
    if (blockCount_) abandoned_ = std::move(self);
  }

 private:
  Block* addBlock(size_t bytes) {
    Block* block = blockStore.take(*this, bytes);
    if (!block) return nullptr;
    all_.add(*block);
    ++blockCount_;
    return block;
  }

  void drop(Block& block) {
    if (!block.isFull()) withRoom_.remove(block);
    all_.remove(block);
    --blockCount_;
    ASAN_UNPOISON_MEMORY_REGION(block.slots, block.bytes);
    blockStore.giveBack(block);
  }

  bool makeRoom() {
    {
      std::lock_guard lock(mutex_);
      collect();
    }
    if (withRoom_.first) return true;
    Block* block = addBlock(blockBytes_);
    if (block) withRoom_.add(*block);
    return block;
  }

  void* allocAlone(size_t size) {
    Block* block = addBlock(size);
    if (!block) return nullptr;
    block->inUse = 1;
    block->neverUsed = block->bytes;
    block->alone = true;
    return memset(block->slots, 0, size);
  }

  // The caller of the next two functions holds the lock.
  void collect() {
    while (Block* block = withReturned_) {
      withReturned_ = block->nextWithReturned;
      for (uint32_t next = std::exchange(block->firstReturned, kNoSlot); next != kNoSlot;)
        release(*block, block->pop(next));  // the last one may take the block with it
    }
  }
  void collectAndTrim() {
    collect();
    if (withRoom_.first && !withRoom_.first->inUse) drop(*withRoom_.first);
  }

  const size_t slotSize_, blockBytes_;
  std::atomic<const void*> thread_ = nullptr;
  List<Block, &Block::withRoom> withRoom_;
  List<Block, &Block::all> all_;
  size_t blockCount_ = 0;

  std::mutex mutex_;
  Block* withReturned_ = nullptr;
  std::shared_ptr<PoolCore> abandoned_;
};

QMFixedAlloc::QMFixedAlloc(size_t elementSize, uint32_t countPerBlock)
    : core_(std::make_shared<PoolCore>(elementSize, countPerBlock)) {}

QMFixedAlloc::~QMFixedAlloc() {
  core_->abandon(core_);
}

void* QMFixedAlloc::Alloc(size_t size) {
  return core_->claim().alloc(size);
}

void QMFixedAlloc::Free(void* p) {
  Block* block = pageMap.find(p);
  if (block && block->pool == core_.get() && p < block->slots + block->bytes)
    core_->claim().release(*block, p);
}

void QMFixedAlloc::FreeAnywhere(void* p) {
  Block* block = pageMap.find(p);
  if (!block) return;
  PoolCore& pool = *block->pool;
  pool.isClaimed() ? pool.release(*block, p) : pool.releaseFromElsewhere(*block, p);
}

void QMFixedAlloc::FreeIfUnused() {
  core_->claim().freeIfUnused();
}

void QMFixedAlloc::FreeAll() {
  core_->claim().freeAll();
}

size_t QMFixedAlloc::GetBlockCount() const {
  return core_->blockCount();
}

}  // namespace vr
