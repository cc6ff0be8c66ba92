// The values of a grid of members. The facts are read once; they are added up by their keys, and rolled up to
// the members above.
#pragma once
#include <optional>
#include <span>
#include <vector>

#include "plugins/olap/common/cube/definition.h"
#include "plugins/olap/common/cube/members.h"

namespace vr::cube {

struct ChosenMembers {
  uint32_t dimension = 0;
  std::vector<MemberIndex> members;  // In any order.
};

// A dimension stands in one of the lists at most; all others are not restricted.
struct CellRequest {
  std::vector<ChosenMembers> shown;  // There is a cell for each combination of these.
  std::vector<ChosenMembers>
      sliced;  // Only facts under one of the members count. Of the measures, the first is taken.
};

// What has been added up for one measure.
struct Total {
  double value = 0;
  double lost = 0;  // What rounding took from the sum.
  int64_t count = 0;

  void add(Operation, double more, int64_t moreCount);
  void add(Operation, const Total&);
  std::optional<double> result(Operation) const;
};

// Totals by the number of their cell; only cells with facts take memory.
class CellTable {
 public:
  explicit CellTable(size_t measures = 1) : measures_(measures), slots_(kFirstSlots) {}
  Total* at(uint64_t cell);                // As many as there are measures; new ones are empty.
  const Total* find(uint64_t cell) const;  // Null when the cell has no facts.
  size_t size() const { return cells_.size(); }
  uint64_t cell(size_t i) const { return cells_[i]; }
  const Total* totals(size_t i) const { return &totals_[i * measures_]; }

 private:
  static constexpr size_t kFirstSlots = 64;  // The count of slots is always a power of two.
  size_t slotOf(uint64_t cell) const;
  void grow();

  size_t measures_;
  std::vector<uint32_t> slots_;  // The cell's place in the lists, from 1.
  std::vector<uint64_t> cells_;
  std::vector<Total> totals_;
};

class CellValues {
 public:
  // The value at these members, one for each shown dimension in the order of the request. Empty when the cell
  // has no facts, or when a member was not asked for.
  std::optional<double> find(std::span<const MemberIndex>) const;
  // The same for several members of one dimension together, none of which lies under another one. They take
  // the place of the member that is given for that dimension.
  std::optional<double> findTogether(std::span<const MemberIndex>, size_t place,
                                     std::span<const MemberIndex> together) const;

 private:
  friend class ValueReader;
  struct Found {
    const Total* total = nullptr;  // Null when the cell has no facts.
    Operation operation = Operation::Sum;
  };
  Found totalOf(std::span<const MemberIndex>) const;
  struct ShownDimension {
    uint32_t dimension = 0;
    std::vector<uint32_t> ranks;  // Of each member among those that were asked for.
    uint64_t stride = 0;          // 0 for the measures, which are no part of a cell's number.
  };
  std::vector<ShownDimension> shown_;
  std::vector<Operation> operations_;
  CellTable cells_;
};

}  // namespace vr::cube
