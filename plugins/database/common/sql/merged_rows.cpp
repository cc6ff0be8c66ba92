/*
 * Merges sorted results by holding the current row of each part and handing out the earliest. The
 * parts stand in reverse order, so a call takes the last one, advances it and puts it back where
 * its new row belongs. The parts must be sorted as compareCells orders their keys, or the merged
 * rows are not in order.
 */
#include "plugins/database/common/sql/merged_rows.h"

#include <algorithm>

namespace vr::sql {
namespace {

// Nulls come first in SQLite, then numbers, texts and blobs.
int rankOf(const Cell& cell) {
  switch (cell.kind) {
    case CellKind::Null: return 0;
    case CellKind::Text: return 2;
    case CellKind::Bytes: return 3;
    default: return 1;
  }
}

template <class Value>
int compareValues(const Value& a, const Value& b) {
  return (a > b) - (a < b);
}

int compareCells(const Cell& a, const Cell& b) {
  const int rank = rankOf(a);
  if (const int difference = rank - rankOf(b)) return difference;
  if (rank == 0) return 0;
  if (rank > 1) return a.bytes.compare(b.bytes);
  if (a.kind == CellKind::Decimal && b.kind == CellKind::Decimal) return compareValues(a.integer, b.integer);
  // A long double holds each integer and each real exactly.
  const auto numberOf = [](const Cell& cell) {
    return cell.kind == CellKind::Decimal ? static_cast<long double>(cell.integer) : cell.real;
  };
  return compareValues(numberOf(a), numberOf(b));
}

}  // namespace

MergedRows::MergedRows(std::vector<std::unique_ptr<Rows>> parts, std::vector<bool> descending)
    : descending_(std::move(descending)) {
  // No part has a row before the first `next`, so they stand in the order given. The number keeps
  // that order for rows with equal keys.
  for (std::unique_ptr<Rows>& rows : parts) parts_.push_back({std::move(rows), parts_.size()});
}

const Cell* MergedRows::next() {
  if (!std::exchange(hasBegun_, true)) {
    for (Part& part : std::exchange(parts_, {})) moveOn(std::move(part));
  } else {
    // The part moves on only now, so the row handed out before is left alone until this call.
    // There must be a part: after a null, `next` may not be called again.
    Part last = std::move(parts_.back());
    parts_.pop_back();
    moveOn(std::move(last));
  }
  return parts_.empty() ? nullptr : parts_.back().row + descending_.size();
}

bool MergedRows::isThereWithin(std::chrono::milliseconds time) {
  return !hasBegun_ || parts_.empty() || parts_.back().rows->isThereWithin(time);
}

void MergedRows::workElsewhere() {
  for (Part& part : parts_) part.rows->workElsewhere();
}

// A part that has come to its end is dropped.
void MergedRows::moveOn(Part part) {
  part.row = part.rows->next();
  if (!part.row) return;
  // With rows 9, 5, 2 in the list, a new 4 passes 2, stops at 5 and goes in behind it: 9, 5, 4, 2.
  // A row that comes after all others goes to the front.
  const auto later = std::ranges::find_if(parts_.rbegin(), parts_.rend(),
                                          [&](const Part& other) { return isBefore(part, other); });
  parts_.insert(later.base(), std::move(part));
}

bool MergedRows::isBefore(const Part& a, const Part& b) const {
  // The first key that differs decides. For a descending key, 5 against 3 gives order 1, and 5
  // comes first; nulls then come last.
  for (size_t key = 0; key < descending_.size(); ++key)
    if (const int order = compareCells(a.row[key], b.row[key])) return (order < 0) != descending_[key];
  return a.number < b.number;
}

}  // namespace vr::sql
