/*
 * Compares formula values by reducing each pair to one ordering, which holds then tests against
 * the comparison asked for. Scalars are ordered by orderOf and texts by orderOfTexts, while Like
 * and StartsWith go straight to the text functions. A range is first turned into Ends, which put
 * the lower bound first, so that the range functions can look at the end that matters for the side
 * asked about. FLIsSameValue stands apart: it compares the stored content directly, without
 * trimming texts or passing amounts through amountInFormulas.
 */
#include "formula/values/compare.h"

#include <algorithm>
#include <compare>

#include "framework/base/decimal.h"
#include "framework/base/text.h"
#include "platform/base/text.h"

namespace vr {
namespace {

using Order = std::partial_ordering;

// Goes back one character at a time. A last byte of visible ASCII ends the loop at once; another
// is traced to the start of its character, so that a white space of several bytes is removed
// whole. A text of nothing but white space becomes empty.
std::string_view withoutTrailingSpace(std::string_view text) {
  while (!text.empty()) {
    if (text.back() > ' ' && text.back() < 0x7F) break;
    const size_t last = characterStart(text, text.size() - 1);
    if (!QMIsAllWhiteSpace(text.substr(last))) break;
    text = text.substr(0, last);
  }
  return text;
}

[[gnu::noinline]] Order orderOfTexts(std::string_view left, std::string_view right, bool caseSensitive) {
  left = withoutTrailingSpace(left);
  right = withoutTrailingSpace(right);
  return (caseSensitive ? QMStrCmp(left, right) : QMStrCmpI(left, right)) <=> 0;
}

// Orders two scalars of one kind.
[[gnu::always_inline]] inline Order orderOf(const FLRunValue& left, const FLRunValue& right,
                                            bool caseSensitive) {
  // scaled lifts an Integer to hundredths, so the Integer 3 equals the Number held as 300.
  if (left.isNumeric()) return amountInFormulas(left.scaled()) <=> amountInFormulas(right.scaled());
  if (left.is(FLRunKind::String)) return orderOfTexts(left.text(), right.text(), caseSensitive);
  // The name of a group of days, or of longer periods, has no time: it is where its first day begins.
  if (left.is(FLRunKind::DateTime) && left.day() == right.day())
    return std::max(left.seconds(), 0) <=> std::max(right.seconds(), 0);
  // DateTimes of different days are ordered by the day alone, since integer reads the lower half
  // of the body.
  return left.integer() <=> right.integer();
}

// An unordered result, as from NaN, passes none of these tests. Comparisons without a case of
// their own are tested as Equal.
bool holds(Order order, FLComparison comparison) {
  switch (comparison) {
    case FLComparison::Less: return order < 0;
    case FLComparison::Greater: return order > 0;
    case FLComparison::GreaterOrEqual: return order >= 0;
    case FLComparison::LessOrEqual: return order <= 0;
    default: return order == 0;
  }
}

bool areOfOneKind(const FLRunValue& left, const FLRunValue& right) {
  return left.kind() == right.kind() || (left.isNumeric() && right.isNumeric());
}

// Points into the range it was made from, which must outlive it. Where present is false, the bound
// is a default value that must not be compared.
struct End {
  const FLRunValue* bound;
  bool present, included;
};

// The ends of a range, the lower one first.
struct Ends {
  End lower, upper;

  Ends(const FLRunValue& range, bool caseSensitive)
      : lower{&range.lower(), range.hasLower(), (range.flags() & RangeLowerIncluded) != 0},
        upper{&range.upper(), range.hasUpper(), (range.flags() & RangeUpperIncluded) != 0} {
    // Each end takes its included mark along: 10 included to 1 excluded becomes 1 excluded to 10
    // included.
    if (lower.present && upper.present && orderOf(*lower.bound, *upper.bound, caseSensitive) > 0)
      std::swap(lower, upper);
  }
};

// Whether the value lies outside an end, on that side.
bool isBeyond(const FLRunValue& value, End end, FLComparison side, bool caseSensitive) {
  // A missing end has no outside. If an end of 5 is not included, the value 5 itself lies beyond
  // it.
  if (!end.present) return false;
  const Order order = orderOf(value, *end.bound, caseSensitive);
  return holds(order, side) || (order == 0 && !end.included);
}

// Whether one end reaches further to that side than another.
bool reachesFurther(End end, End other, FLComparison side, bool caseSensitive) {
  // A missing end reaches without limit, so it goes further than a present one, but not further
  // than another missing one.
  if (!end.present || !other.present) return other.present;
  const Order order = orderOf(*end.bound, *other.bound, caseSensitive);
  return order == 0 ? end.included && !other.included : holds(order, side);
}

bool areEqual(End a, End b, bool caseSensitive) {
  return a.present == b.present && a.included == b.included &&
         (!a.present || orderOf(*a.bound, *b.bound, caseSensitive) == 0);
}

// Less and Greater can both hold: 1 to 5 is less than 2 to 3 because 1 < 2, and greater because 5
// > 3.
bool compareRanges(Ends left, FLComparison comparison, Ends right, bool caseSensitive) {
  switch (comparison) {
    case FLComparison::Less: return reachesFurther(left.lower, right.lower, comparison, caseSensitive);
    case FLComparison::Greater: return reachesFurther(left.upper, right.upper, comparison, caseSensitive);
    default:
      return areEqual(left.lower, right.lower, caseSensitive) &&
             areEqual(left.upper, right.upper, caseSensitive);
  }
}

}  // namespace

bool FLCompareStrings(std::string_view left, FLComparison comparison, std::string_view right,
                      bool caseSensitive) {
  switch (comparison) {
    case FLComparison::Always: return true;
    case FLComparison::Like: return QMMatchWildcard(left, right, caseSensitive);
    case FLComparison::StartsWith: return QMStrStartsWith(left, right, caseSensitive);
    // Trailing white space is dropped on this path; the pattern and prefix tests above get both
    // texts as they are.
    default: return holds(orderOfTexts(left, right, caseSensitive), comparison);
  }
}

std::optional<bool> FLCompareValues(const FLRunValue& left, FLComparison comparison, const FLRunValue& right,
                                    bool caseSensitive) {
  if (!areOfOneKind(left, right)) return {};
  switch (left.kind()) {
    case FLRunKind::None:
    case FLRunKind::Array:
    case FLRunKind::Reference: return {};
    case FLRunKind::String: return FLCompareStrings(left.text(), comparison, right.text(), caseSensitive);
    case FLRunKind::Boolean:
      if (comparison != FLComparison::Equal) return {};
      return left.boolean() == right.boolean();
    case FLRunKind::Range:
      // Looks at the lower bounds alone, so even a missing one must hold a value of the range's
      // type.
      if (!areOfOneKind(left.lower(), right.lower())) return {};
      return compareRanges({left, caseSensitive}, comparison, {right, caseSensitive}, caseSensitive);
    default: return holds(orderOf(left, right, caseSensitive), comparison);
  }
}

bool FLIsSameValue(const FLRunValue& a, const FLRunValue& b) {
  // The Integer 1 and the Number 1 differ here, although FLCompareValues finds them equal.
  if (a.kind() != b.kind() || a.flags() != b.flags()) return false;
  switch (a.kind()) {
    case FLRunKind::None: return true;
    case FLRunKind::String: return a.text() == b.text();
    case FLRunKind::Range:
    case FLRunKind::Array: return std::ranges::equal(a.items(), b.items(), FLIsSameValue);
    case FLRunKind::DateTime: return a.when() == b.when();
    default: return a.isNumeric() ? a.scaled() == b.scaled() : a.integer() == b.integer();
  }
}

bool FLCompareWithRange(const FLRunValue& value, FLComparison comparison, const FLRunValue& range,
                        bool caseSensitive) {
  const Ends ends(range, caseSensitive);
  switch (comparison) {
    case FLComparison::Less: return isBeyond(value, ends.lower, comparison, caseSensitive);
    case FLComparison::Greater: return isBeyond(value, ends.upper, comparison, caseSensitive);
    // Inside means beyond neither end, so a range with both ends missing contains any value.
    default:
      return !isBeyond(value, ends.lower, FLComparison::Less, caseSensitive) &&
             !isBeyond(value, ends.upper, FLComparison::Greater, caseSensitive);
  }
}

FLRunValue FLNormalizeRange(const FLRunValue& range, bool caseSensitive) {
  const auto [lower, upper] = Ends(range, caseSensitive);
  // Unless the ends were swapped, the range itself goes back and shares its block. A swap needs
  // both bounds present, so the new flags have no missing ends to carry over.
  if (lower.bound == &range.lower()) return range;
  const auto flags = uint8_t(lower.included * RangeLowerIncluded | upper.included * RangeUpperIncluded);
  return FLRunValue::Range(*lower.bound, *upper.bound, flags);
}

}  // namespace vr
