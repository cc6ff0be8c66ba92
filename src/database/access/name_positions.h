// Finds an element of a list by its exact name, without going through the list each time. The list may change
// behind its back: a remembered position is checked before it is believed.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace vr {

class NamePositions {
 public:
  NamePositions() = default;
  NamePositions(const NamePositions&) {}  // A copy learns the names when it is asked.
  NamePositions& operator=(const NamePositions&) { return *this; }

  // `nameAt` gives the name at each position below `count`.
  template <class NameAt>
  std::optional<size_t> Find(std::string_view name, size_t count, const NameAt& nameAt) {
    const auto known = positions_.find(std::hash<std::string_view>()(name));
    if (known != positions_.end() && known->second < count && nameAt(known->second) == name)
      return known->second;

    size_t position = 0;
    while (position < count && nameAt(position) != name) ++position;
    if (position == count) return {};
    positions_.clear();
    for (size_t i = 0; i < count; ++i) positions_.emplace(std::hash<std::string_view>()(nameAt(i)), i);
    return position;
  }

 private:
  std::unordered_map<size_t, size_t> positions_;  // The key is the hash of a name.
};

}  // namespace vr
