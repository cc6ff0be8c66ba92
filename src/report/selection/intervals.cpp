/*
 * Does set arithmetic on the values of one field, held as lists of intervals. Merged brings a list
 * into order and joins what overlaps; Intersection walks two such lists side by side, and
 * Difference intersects with the complement of what is excluded. All of them rest on Compare,
 * which follows the comparison of formulas, and on reachesFurther, which ranks bounds including
 * open and exclusive ones.
 */
#include "report/selection/intervals.h"

#include <algorithm>

#include "formula/values/compare.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"

namespace vr {
namespace {

// The bound of what lies on its other side.
FieldValue beyond(FieldValue bound) {
  // Past an inclusive 5 the rest begins with an exclusive 5, so that no value is in both or in
  // neither.
  bound.inclusive = !bound.inclusive;
  return bound;
}

}  // namespace

bool comparesLetterCase(const RDFieldDefinition& field) {
  const RDReportDefinition* report = field.GetReportDefinition();
  return !report || !report->IsCaseInsensitiveCompare();
}

int IntervalAlgebra::Compare(const FieldValue& a, const FieldValue& b) const {
  const FLRunValue left = FLValueOfFieldData(a.type, a.bytes.data()),
                   right = FLValueOfFieldData(b.type, b.bytes.data());
  if (left.is(FLRunKind::Boolean)) return left.boolean() - right.boolean();
  auto holds = [&](FLComparison how) {
    return FLCompareValues(left, how, right, caseSensitive_).value_or(false);
  };
  // A comparison without an answer holds neither way, and the two values then count as equal.
  return holds(FLComparison::Less) ? -1 : holds(FLComparison::Greater);
}

bool IntervalAlgebra::reachesFurther(const Bound& bound, const Bound& than, Side side) const {
  if (!bound || !than) return than.has_value();  // Nothing reaches further than an open end.
  const int order = Compare(*bound, *than);
  // At the same value, an inclusive bound reaches further than an exclusive one, on either side.
  return order == 0 ? bound->inclusive && !than->inclusive : order == side;
}

// From 5 to 5 is empty unless both bounds are inclusive. Gaps between whole numbers are not seen:
// between 5 and 6, both exclusive, counts as not empty.
bool IntervalAlgebra::isEmpty(const Interval& one) const {
  if (!one.lower || !one.upper) return false;
  const int order = Compare(*one.lower, *one.upper);
  return order > 0 || (order == 0 && !(one.lower->inclusive && one.upper->inclusive));
}

// Takes the nearer bound on each side. 1 to 2 and 5 to 6 give 5 to 2, so the result must be tested
// with isEmpty.
Interval IntervalAlgebra::common(const Interval& a, const Interval& b) const {
  return {reachesFurther(a.lower, b.lower, Down) ? b.lower : a.lower,
          reachesFurther(a.upper, b.upper, Up) ? b.upper : a.upper};
}

// The value is taken as an interval from itself to itself. It must be inclusive, or that interval
// is empty and nothing holds it.
bool IntervalAlgebra::Holds(const Intervals& all, const FieldValue& value) const {
  return std::ranges::any_of(all, [&](const Interval& one) { return !isEmpty(common(one, {value, value})); });
}

Intervals IntervalAlgebra::Intersection(const Intervals& these, const Intervals& those) const {
  const Intervals left = Merged(these), right = Merged(those);
  Intervals result;
  // For 1–5, 8–9 against 4–8: 4–5 is found and the left side moves on, then 8–8 is found and the
  // right side ends.
  for (auto a = left.begin(), b = right.begin(); a != left.end() && b != right.end();) {
    if (Interval both = common(*a, *b); !isEmpty(both)) result.push_back(std::move(both));
    ++(reachesFurther(a->upper, b->upper, Up) ? b : a);  // The one that ends first meets no others.
  }
  return result;
}

Intervals IntervalAlgebra::Difference(const Intervals& from, const Intervals& excluded) const {
  Intervals outside(1);  // It begins with all values.
  for (const Interval& cut : Merged(excluded)) {
    // back() finds an interval here: only a cut without an upper bound adds none, and Merged lets
    // no other follow it.
    if (cut.lower)
      outside.back().upper = beyond(*cut.lower);
    else
      outside.clear();  // Only the first one can be open there.
    if (cut.upper) outside.push_back({beyond(*cut.upper), {}});
  }
  // Cuts that touch, as 1 to below 5 and 5 to 9, leave an empty interval between them, which
  // Intersection removes by merging.
  return Intersection(from, outside);
}

Intervals IntervalAlgebra::Merged(Intervals all) const {
  std::erase_if(all, [&](const Interval& one) { return isEmpty(one); });
  // Open ends come first, then lower bounds upwards, so each interval need only be compared with
  // the last one kept.
  std::ranges::stable_sort(all, [&](auto& a, auto& b) { return reachesFurther(a.lower, b.lower, Down); });
  Intervals merged;
  for (Interval& one : all) {
    // Intervals that touch without sharing a value stay apart.
    if (merged.empty() || isEmpty(common(merged.back(), one)))
      merged.push_back(std::move(one));
    else if (reachesFurther(one.upper, merged.back().upper, Up))
      merged.back().upper = std::move(one.upper);
  }
  return merged;
}

}  // namespace vr
