/*
 * Turns the ranges of a read into conditions on numbers and tests raw rows against them. The
 * constructor takes over the ranges it can apply and clears appliesAll_ when it meets another. A
 * row must meet each condition, but within one condition a single interval is enough. Range ends
 * and row values take the same way through valueInFormulas, so that they compare as amounts of one
 * kind.
 */
#include "plugins/database/common/xbase/row_filter.h"

#include <algorithm>
#include <cmath>

#include "framework/base/decimal.h"

namespace vr::xbase {
namespace {

// An end is either absent or long enough for its type, because valueOfEnd reads the bytes as a
// slot without looking at their count.
bool canApplyRange(const RangeDescription& range) {
  auto isEnd = [&](const std::vector<uint8_t>& end) {
    return end.empty() || end.size() >= FixedSizeOf(range.type);
  };
  return isOrderedAsNumber(range.type) && range.pattern == PatternKind::None && !range.pairs.empty() &&
         std::ranges::all_of(range.pairs,
                             [&](const auto& pair) { return isEnd(pair.lower) && isEnd(pair.upper); });
}

// The same number for all that formulas take for one amount. Whole numbers stay what they are.
double valueInFormulas(FieldType type, const char* slot) {
  return amountInFormulas(orderedValue(type, slot));
}

double valueOfEnd(FieldType type, const std::vector<uint8_t>& end, double open) {
  return end.empty() ? open : valueInFormulas(type, reinterpret_cast<const char*>(end.data()));
}

}  // namespace

RowFilter::RowFilter(Table& table, std::span<const RangeDescription> ranges) {
  for (const RangeDescription& range : ranges) {
    if (!canApplyRange(range)) {
      appliesAll_ = false;
      continue;
    }
    Condition condition{FieldReader(table, range.fieldName, range.type, FixedSizeOf(range.type)),
                        range.positive};
    for (const RangeDescription::Pair& pair : range.pairs) {
      // A pair without ends stands for null, not for every number.
      if (pair.lower.empty() && pair.upper.empty())
        condition.testsNull = true;
      else
        condition.intervals.push_back({valueOfEnd(range.type, pair.lower, -INFINITY),
                                       valueOfEnd(range.type, pair.upper, INFINITY), pair.lowerInclusive,
                                       pair.upperInclusive});
    }
    conditions_.push_back(std::move(condition));
  }
}

bool RowFilter::isInRanges(const char* row) const {
  return std::ranges::all_of(conditions_, [&](const Condition& condition) { return holds(condition, row); });
}

bool RowFilter::holds(const Condition& condition, const char* row) const {
  char slot[sizeof(double)] = {};
  // A null fails a negative condition, whatever its pairs are.
  if (!condition.field.write(row, slot)) return condition.positive && condition.testsNull;
  const double value = valueInFormulas(condition.field.type(), slot);
  const bool isInside = std::ranges::any_of(condition.intervals, [&](const Interval& interval) {
    return (interval.lowerInclusive ? value >= interval.lower : value > interval.lower) &&
           (interval.upperInclusive ? value <= interval.upper : value < interval.upper);
  });
  // With the interval 1 to 5, a 3 passes the positive condition and a 7 the negative one. Without
  // intervals isInside is false, so a negative condition on null alone lets each number pass.
  return isInside == condition.positive;
}

}  // namespace vr::xbase
