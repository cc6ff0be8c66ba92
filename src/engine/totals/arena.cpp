/*
 * Cuts memory from blocks and recycles what is given back. Borrow first looks in the chain for its
 * power of two and turns to Allocate only if that is empty; GiveBack puts memory at the head of
 * the same chain.
 */
#include "engine/totals/arena.h"

#include <bit>

namespace vr {
namespace {

// Answers the exponent: 8 gives 3, 9 gives 4. Nothing counts as smaller than a pointer, since the
// link of a chain must fit into it.
size_t powerOfTwoFor(size_t size) {
  return std::bit_width(std::max(size, sizeof(void*)) - 1);
}

}  // namespace

std::byte* DSTotallerArena::addBlock(size_t size) {
  std::byte* const block = blocks_.emplace_back(std::make_unique_for_overwrite<std::byte[]>(size)).get();
  size_ += size;
  return block;
}

void* DSTotallerArena::Allocate(size_t size) {
  size = (std::max<size_t>(size, 1) + kAlignment - 1) / kAlignment * kAlignment;
  if (size > room_.size()) {
    if (size > nextBlockSize_ / 2) return addBlock(size);  // the rest of the open block stays in use
    room_ = openBlock_ = {addBlock(nextBlockSize_), nextBlockSize_};
    nextBlockSize_ = std::min(2 * nextBlockSize_, kBlockSize);
  }
  return std::exchange(room_, room_.subspan(size)).data();
}

void* DSTotallerArena::Borrow(size_t size) {
  const size_t power = powerOfTwoFor(size);
  if (power >= givenBack_.size()) givenBack_.resize(power + 1);
  void*& first = givenBack_[power];
  return first ? std::exchange(first, valueAs<void*>(first)) : Allocate(size_t(1) << power);
}

void DSTotallerArena::GiveBack(void* memory, size_t size) {
  void*& first = givenBack_[powerOfTwoFor(size)];
  std::memcpy(memory, &first, sizeof first);
  first = memory;
}

// The chains must be cleared too, as they may lead into blocks freed here. The next block size
// stays as grown.
void DSTotallerArena::Reuse() {
  std::erase_if(blocks_, [&](auto& block) { return block.get() != openBlock_.data(); });
  size_ = openBlock_.size();
  givenBack_.clear();
  room_ = openBlock_;
}

ArenaValue::ArenaValue(DSTotallerArena& arena, std::string_view bytes) : size_(uint32_t(bytes.size())) {
  char* to = size_ <= sizeof near_ ? near_ : far_ = static_cast<char*>(arena.Borrow(size_));
  bytes.copy(to, size_);
}

void ArenaValue::release(DSTotallerArena& arena) {
  // Only above 8 bytes does the union hold a pointer.
  if (size_ > sizeof near_) arena.GiveBack(far_, size_);
  *this = {};
}

}  // namespace vr
