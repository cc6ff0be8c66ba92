// Texts that come again and again, each with what has been made of it, in memory that is limited.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vr::sql {

// Each text lies beside what was made of it, and is found through a flat hash table. So a look-up touches
// memory in two places only.
class KnownTexts {
 public:
  // What was made of the text, if it is known. It holds until the next addition.
  std::optional<std::string_view> find(std::string_view text) const {
    const Entry& entry = entries_[placeOf(text)];
    if (!entry.isUsed) return {};
    return std::string_view(bytes_).substr(entry.start + entry.textSize, entry.madeSize);
  }

  // Adds a text that is not known yet. Answers false when there is no room for it.
  bool add(std::string_view text, std::string_view made = {}) {
    // The first text is taken whatever its size, so that whoever empties a full one can always go on.
    if (count_ > 0 &&
        bytes_.size() + text.size() + made.size() + entries_.size() * sizeof(Entry) > kMostBytes)
      return false;
    if (2 * ++count_ > entries_.size()) grow();
    entries_[placeOf(text)] = {uint32_t(bytes_.size()), uint32_t(text.size()), uint32_t(made.size()),
                               /*isUsed=*/true};
    bytes_.append(text).append(made);
    return true;
  }

 private:
  static constexpr size_t kMostBytes = 8 << 20, kFirstEntries = 64;
  struct Entry {
    uint32_t start = 0, textSize = 0, madeSize = 0;
    bool isUsed = false;
  };
  std::string_view textOf(const Entry& entry) const { return {bytes_.data() + entry.start, entry.textSize}; }

  // The place of a text's entry, or the unused one that it would get.
  size_t placeOf(std::string_view text) const {
    for (size_t at = std::hash<std::string_view>()(text);; ++at) {
      const Entry& entry = entries_[at & (entries_.size() - 1)];
      if (!entry.isUsed || textOf(entry) == text) return at & (entries_.size() - 1);
    }
  }

  void grow() {
    for (const Entry& entry : std::exchange(entries_, std::vector<Entry>(2 * entries_.size())))
      if (entry.isUsed) entries_[placeOf(textOf(entry))] = entry;
  }

  std::vector<Entry> entries_ = std::vector<Entry>(kFirstEntries);  // A power of two, at most half used.
  size_t count_ = 0;
  std::string bytes_;
};

}  // namespace vr::sql
