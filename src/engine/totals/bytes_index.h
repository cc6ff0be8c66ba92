// A hash table in an arena, from the bytes of values to numbers. Its user keeps the bytes.
#pragma once
#include <optional>

#include "engine/totals/arena.h"

namespace vr {

// The bytes of 4 to 7 as one number. Different bytes of one length give different numbers.
inline uint64_t wordOfBytes(std::string_view bytes) {
  return uint64_t(valueAs<uint32_t>(bytes.data())) << 32 |
         valueAs<uint32_t>(bytes.data() + bytes.size() - sizeof(uint32_t));
}

// Keys are short, so these two need no loop over their bytes: the last 8 bytes are read as one number, though
// it may overlap the one before. The constants only mix bits. No hash is ever stored.
inline uint32_t hashOfBytes(std::string_view bytes, uint64_t hash = 0) {
  auto mix = [&](uint64_t word) {
    const auto product =
        static_cast<unsigned __int128>(hash ^ word ^ 0x243F6A8885A308D3) * 0x9E3779B97F4A7C15;
    hash = uint64_t(product) ^ uint64_t(product >> 64);
  };
  uint64_t rest = bytes.size();
  if (bytes.size() >= sizeof(uint64_t)) {
    const char* last = bytes.data() + bytes.size() - sizeof(uint64_t);
    for (const char* at = bytes.data(); at < last; at += sizeof(uint64_t)) mix(valueAs<uint64_t>(at));
    mix(valueAs<uint64_t>(last));
  } else if (bytes.size() >= sizeof(uint32_t)) {
    mix(wordOfBytes(bytes));
  } else {
    for (char c : bytes) rest = rest << 8 | uint8_t(c);
  }
  mix(rest);
  return uint32_t(hash ^ hash >> 32);
}

inline bool sameBytes(std::string_view a, std::string_view b) {
  if (a.size() != b.size()) return false;
  if (a.empty()) return true;
  if (a.size() < sizeof(uint32_t) || a.size() > 2 * sizeof(uint64_t)) return a == b;
  if (a.size() < sizeof(uint64_t)) return wordOfBytes(a) == wordOfBytes(b);
  const size_t last = a.size() - sizeof(uint64_t);
  return valueAs<uint64_t>(a.data()) == valueAs<uint64_t>(b.data()) &&
         valueAs<uint64_t>(a.data() + last) == valueAs<uint64_t>(b.data() + last);
}

class BytesIndex {
 public:
  template <class Matches>
  std::optional<uint32_t> find(uint32_t hash, Matches&& matches) const {
    if (cells_.empty()) return {};
    for (uint32_t at = hash; const uint32_t taken = cell(at).numberPlusOne; ++at)
      if (cell(at).hash == hash && matches(taken - 1)) return taken - 1;
    return {};
  }
  void add(DSTotallerArena& arena, uint32_t hash, uint32_t number) {
    if (count_ >= cells_.size() / 2) grow(arena);
    put({hash, number + 1});
    ++count_;
  }
  void release(DSTotallerArena& arena) {
    cells_.release(arena);
    count_ = 0;
  }

 private:
  struct Cell {
    uint32_t hash, numberPlusOne;  // 0: the cell is free
  };
  Cell& cell(uint32_t at) const { return cells_[at & (cells_.size() - 1)]; }
  void put(Cell entry) {
    uint32_t at = entry.hash;
    while (cell(at).numberPlusOne) ++at;
    cell(at) = entry;
  }
  void grow(DSTotallerArena& arena) {
    ArenaArray<Cell> other;
    other.resize(arena, std::max(size_t(2) * cells_.size(), size_t(4)));
    std::swap(cells_, other);
    for (Cell entry : other)
      if (entry.numberPlusOne) put(entry);
    other.release(arena);
  }

  ArenaArray<Cell> cells_;  // a power of two, at most half of them taken
  uint32_t count_ = 0;
};

}  // namespace vr
