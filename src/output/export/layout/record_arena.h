// Holds the records of layout_api.h, and all that they point at, until the arena goes or is cleared.
#pragma once
#include <algorithm>
#include <cstring>
#include <memory>
#include <memory_resource>
#include <string_view>
#include <type_traits>
#include <vector>

#include "output/export/layout_api.h"

namespace vr {

class RecordArena {
 public:
  // Makes an empty record with its size.
  template <class T>
  T& Make() {
    static_assert(std::is_trivially_destructible_v<T>);
    T* record = new (memory_.allocate(sizeof(T), alignof(T))) T{};
    record->size = sizeof(T);
    return *record;
  }

  template <class T>
  T* Array(size_t count) {
    T* items = static_cast<T*>(memory_.allocate(count * sizeof(T), alignof(T)));
    std::uninitialized_value_construct_n(items, count);
    return items;
  }

  const char* Text(std::string_view text) {
    char* copy = static_cast<char*>(memory_.allocate(text.size() + 1, 1));
    std::memcpy(copy, text.data(), text.size());
    copy[text.size()] = 0;
    return copy;
  }
  const char* TextOrNull(std::string_view text) { return text.empty() ? nullptr : Text(text); }

  template <class T>
  ExportList<T> List(const std::vector<const T*>& items) {
    if (items.empty()) return {};
    const T** copy = Array<const T*>(items.size());
    std::ranges::copy(items, copy);
    return {uint32_t(items.size()), copy};
  }

  // Records may point into these values.
  void Keep(std::shared_ptr<const void> values) { kept_.push_back(std::move(values)); }

  void Clear() {
    memory_.release();
    kept_.clear();
  }

 private:
  std::pmr::monotonic_buffer_resource memory_;
  std::vector<std::shared_ptr<const void>> kept_;
};

}  // namespace vr
