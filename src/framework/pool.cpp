// Blocks begin at a page and hold nothing but slots. Their headers lie elsewhere, and one map for the whole
// process leads from a page to the header of its block. A free slot holds the offset of the next free one.
//
// What comes back on another thread than the pool's waits, under a lock, until the pool looks for room.
#include "framework/pool.h"

#include <sanitizer/asan_interface.h>

#include <atomic>
#include <cstdlib>
#include <mutex>

namespace vr {
namespace {

constexpr int kPageBits = 12;
constexpr size_t kPageSize = 1 << kPageBits;
constexpr uint32_t kNoSlot = UINT32_MAX;

struct FreeMemory {
  void operator()(void* p) const { free(p); }
};

struct Block;
struct Links {
  Block *previous = nullptr, *next = nullptr;
};

struct Block {
  // What a release needs comes first.
  PoolCore* pool;
  std::unique_ptr<char[], FreeMemory> slots;
  uint32_t bytes;
  uint32_t inUse = 0;
  uint32_t firstFree = kNoSlot;
  uint32_t neverUsed = 0;  // the slots from here on
  bool alone = false;      // one element, larger than the slots
  Links withRoom, all;
  uint32_t firstReturned = kNoSlot;  // from other threads
  Block* nextWithReturned = nullptr;

  bool isFull() const { return firstFree == kNoSlot && neverUsed == bytes; }
  void push(uint32_t& first, void* slot) {
    memcpy(slot, &first, sizeof first);
    first = uint32_t(static_cast<char*>(slot) - slots.get());
  }
  char* pop(uint32_t& first) {
    char* slot = &slots[first];
    memcpy(&first, slot, sizeof first);
    return slot;
  }
};

template <Links Block::*Own>
struct BlockList {
  Block* first = nullptr;
  void add(Block& block) {
    block.*Own = {nullptr, first};
    if (first) (first->*Own).previous = &block;
    first = &block;
  }
  void remove(Block& block) {
    auto [previous, next] = block.*Own;
    (previous ? (previous->*Own).next : first) = next;
    if (next) (next->*Own).previous = previous;
  }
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
  bool enter(Block& block) { return set(block, &block); }  // false: the memory is full
  void remove(const Block& block) { set(block, nullptr); }

 private:
  static constexpr size_t kEntries = 1 << 18;
  struct Leaf {
    Block* blocks[kEntries];
  };

  bool set(const Block& block, Block* value) {
    const uintptr_t start = uintptr_t(block.slots.get());
    for (uintptr_t page = start >> kPageBits; page <= (start + block.bytes - 1) >> kPageBits; ++page) {
      Leaf* leaf = page < kEntries * kEntries ? leafAt(page / kEntries) : nullptr;
      if (!leaf) return false;
      std::atomic_ref(leaf->blocks[page % kEntries]).store(value, std::memory_order_release);
    }
    return true;
  }
  Leaf* leafAt(size_t index) {
    Leaf* leaf = leaves_[index].load(std::memory_order_acquire);
    if (leaf) return leaf;
    std::unique_ptr<Leaf, FreeMemory> made(static_cast<Leaf*>(calloc(1, sizeof(Leaf))));
    return leaves_[index].compare_exchange_strong(leaf, made.get()) ? made.release() : leaf;
  }

  std::atomic<Leaf*> leaves_[kEntries] = {};
};
constinit PageMap pageMap;

const void* thisThread() {
  return __builtin_thread_pointer();
}

}  // namespace

class PoolCore {
 public:
  PoolCore(size_t elementSize, uint32_t countPerBlock)
      : slotSize_(std::max(elementSize, sizeof kNoSlot)),
        blockBytes_(slotSize_ * std::max(countPerBlock, 2u)) {}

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

  // From now on it keeps itself, as long as it has live elements.
  void abandon(std::shared_ptr<PoolCore> self) {
    std::lock_guard lock(mutex_);
    thread_.store(nullptr, std::memory_order_relaxed);
    collectAndTrim();
    if (blockCount_) abandoned_ = std::move(self);
  }

 private:
  Block* addBlock(size_t bytes) {
    void* slots;
    if (bytes >= kNoSlot || posix_memalign(&slots, kPageSize, bytes)) return nullptr;
    std::unique_ptr<char[], FreeMemory> memory(static_cast<char*>(slots));
    std::unique_ptr<Block> block(new (std::nothrow) Block{this, std::move(memory), uint32_t(bytes)});
    if (!block) return nullptr;
    if (!pageMap.enter(*block)) {
      pageMap.remove(*block);
      return nullptr;
    }
    all_.add(*block);
    ++blockCount_;
    return block.release();
  }

  void drop(Block& block) {
    std::unique_ptr<Block> owned(&block);
    if (!block.isFull()) withRoom_.remove(block);
    all_.remove(block);
    --blockCount_;
    pageMap.remove(block);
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
    return memset(block->slots.get(), 0, size);
  }

  // These two need the lock.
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
  BlockList<&Block::withRoom> withRoom_;
  BlockList<&Block::all> all_;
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
  // The rest of a block's last page may be anybody's.
  if (block && block->pool == core_.get() && p < block->slots.get() + block->bytes)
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
