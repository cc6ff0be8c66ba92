// What saved data are made of, and how a record is addressed.
#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vr {

// Two numberings: the first stands in page images, the second tells temporary files apart. MemoEntry2 and
// MemoData2 are the memos of formula records.
enum class RecordKind : uint16_t {
  Index = 1,
  Record,
  MemoEntry,
  MemoData,
  Formula,
  MemoEntry2,
  MemoData2,
  ViewOrder
};
enum class StoreKind : uint32_t { Other, Record, Index, Formula, MemoData, Totals, ViewOrder, Filter };

using RecordBytes = std::vector<std::byte>;
// The slots of one page in order. Empty means the order in which they lie.
using SlotOrder = std::vector<uint16_t>;

struct PageSlot {  // also the bytes of an entry of the sort index
  uint16_t page = 0, slot = 0;
  bool operator==(const PageSlot&) const = default;
};
inline constexpr uint32_t kMostPages = 0xFFFF;  // counts of pages are stored in 16 bits

}  // namespace vr
