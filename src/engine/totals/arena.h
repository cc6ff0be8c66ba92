// The memory of a totaller's groups and summaries. It is cut from blocks, which all go back at once. No
// destructor runs then: nothing in an arena may own other memory or hold a counted reference.
#pragma once
#include <algorithm>
#include <cstddef>
#include <memory>
#include <span>
#include <vector>

#include "framework/base/ref.h"
#include "values/field_type.h"

namespace vr {

class DSTotallerArena : public RefCounted {
 public:
  static constexpr size_t kBlockSize = 8172;  // bytes: with what the allocator adds, two pages of memory
  // For an arena that mostly holds very little, blocks may begin small. They double.
  explicit DSTotallerArena(size_t firstBlockSize = kBlockSize) : nextBlockSize_(firstBlockSize) {}
  DSTotallerArena(const DSTotallerArena&) = delete;
  ~DSTotallerArena() override = default;

  template <class T, class... Arguments>
  T* Make(Arguments&&... arguments) {
    static_assert(std::is_trivially_destructible_v<T> && alignof(T) <= kAlignment);
    return new (Allocate(sizeof(T))) T(std::forward<Arguments>(arguments)...);
  }
  void* Allocate(size_t size);

  // Memory for what grows or is replaced. There is room up to the next power of two, and what is given back
  // is used again.
  void* Borrow(size_t size);
  void GiveBack(void*, size_t size);  // the size with which it was borrowed

  void Reuse();  // Gives everything back, but keeps a block for what comes next.
  size_t GetBlockCount() const { return blocks_.size(); }
  size_t GetSize() const { return size_; }  // bytes of all blocks

 private:
  static constexpr size_t kAlignment = 8;
  std::byte* addBlock(size_t size);

  std::vector<std::unique_ptr<std::byte[]>> blocks_;
  std::span<std::byte> openBlock_, room_;  // the room is what is left of it
  size_t nextBlockSize_, size_ = 0;
  std::vector<void*> givenBack_;  // for each power of two, a chain through the first bytes
};

// A growing array in an arena. A copy shares the items.
template <class T>
class ArenaArray {
 public:
  uint32_t size() const { return size_; }
  bool empty() const { return !size_; }
  T* begin() const { return items_; }
  T* end() const { return items_ + size_; }
  T& operator[](size_t i) const { return items_[i]; }
  T& back() const { return items_[size_ - 1]; }

  void append(DSTotallerArena& arena, T item) { insert(arena, size_, item); }
  void insert(DSTotallerArena& arena, size_t at, T item) {
    reserve(arena, size_ + size_t(1));
    std::copy_backward(begin() + at, end(), end() + 1);
    items_[at] = item;
    ++size_;
  }
  void erase(size_t at) {
    std::copy(begin() + at + 1, end(), begin() + at);
    --size_;
  }
  void resize(DSTotallerArena& arena, size_t count) {
    reserve(arena, count);
    if (count > size_) std::fill(end(), begin() + count, T{});
    size_ = uint32_t(count);
  }
  void truncate(size_t count) { size_ = uint32_t(count); }
  void release(DSTotallerArena& arena) {
    if (items_) arena.GiveBack(items_, capacity_ * sizeof(T));
    *this = {};
  }

 private:
  void reserve(DSTotallerArena& arena, size_t count) {
    static_assert(std::is_trivially_copyable_v<T>);
    if (count <= capacity_) return;
    const size_t capacity = std::max(count, size_t(2) * capacity_);
    if (capacity > UINT32_MAX) throw std::bad_alloc();
    auto* items = static_cast<T*>(arena.Borrow(capacity * sizeof(T)));
    std::copy(begin(), end(), items);
    if (items_) arena.GiveBack(items_, capacity_ * sizeof(T));
    items_ = items;
    capacity_ = uint32_t(capacity);
  }

  T* items_ = nullptr;
  uint32_t size_ = 0, capacity_ = 0;
};

// The bytes of a value, a text's with its 0. None for null, and for types whose bytes do not tell their end.
inline std::string_view bytesOfValue(FieldType type, const void* value) {
  if (!value) return {};
  auto* bytes = static_cast<const char*>(value);
  return {bytes, IsStringOrMemoType(type) ? std::strlen(bytes) + 1 : FixedSizeOf(type)};
}

// One value, or null. Short ones lie in the object itself, longer ones in an arena.
class ArenaValue {
 public:
  ArenaValue() = default;
  ArenaValue(DSTotallerArena&, std::string_view bytes);
  void release(DSTotallerArena&);

  const char* data() const { return !size_ ? nullptr : size_ <= sizeof near_ ? near_ : far_; }
  std::string_view bytes() const { return {data(), size_}; }

 private:
  union {
    char near_[8] = {};
    char* far_;
  };
  uint32_t size_ = 0;
};

}  // namespace vr
