// Tells which rows of a table lie within the ranges of a read.
#pragma once
#include <span>

#include "plugins/database/common/xbase/field_reader.h"

namespace vr::xbase {

class RowFilter {
 public:
  RowFilter() = default;
  // Ranges on texts are left to the engine, because their order is the user's. A null lies in no range: where
  // a report reads nulls as a value, such as 0, the engine asks for no range that has this value.
  RowFilter(Table&, std::span<const RangeDescription>);

  bool appliesAll() const { return appliesAll_; }  // None of the ranges is left to the engine.
  bool hasRanges() const { return !conditions_.empty(); }
  bool isInRanges(const char* row) const;

 private:
  struct Interval {
    double lower, upper;
    bool lowerInclusive, upperInclusive;
  };
  struct Condition {
    FieldReader field;
    bool positive;
    bool testsNull = false;
    std::vector<Interval> intervals;
  };
  bool holds(const Condition&, const char* row) const;

  std::vector<Condition> conditions_;
  bool appliesAll_ = true;
};

}  // namespace vr::xbase
