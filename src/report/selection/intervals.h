// Intervals of one field's values, which are ordered as the formulas of its report order them.
#pragma once
#include <optional>
#include <vector>

#include "report/selection/field_value.h"

namespace vr {

struct Interval {
  std::optional<FieldValue> lower, upper;  // A missing bound is an open end.
};
using Intervals = std::vector<Interval>;

bool comparesLetterCase(const RDFieldDefinition&);

class IntervalAlgebra {
 public:
  explicit IntervalAlgebra(const RDFieldDefinition& field) : caseSensitive_(comparesLetterCase(field)) {}

  int Compare(const FieldValue&, const FieldValue&) const;  // -1, 0, 1
  bool Holds(const Intervals&, const FieldValue&) const;
  // The results are ordered by lower bounds; no interval is empty, and no two meet. Lists may have thousands
  // of values, so none of these compares each interval with each.
  Intervals Intersection(const Intervals&, const Intervals&) const;
  Intervals Difference(const Intervals& from, const Intervals& excluded) const;
  Intervals Merged(Intervals) const;

 private:
  using Bound = std::optional<FieldValue>;
  enum Side { Down = -1, Up = 1 };

  bool reachesFurther(const Bound&, const Bound& than, Side) const;
  bool isEmpty(const Interval&) const;
  Interval common(const Interval&, const Interval&) const;

  bool caseSensitive_;
};

}  // namespace vr
