/*
 * Joins, negates and tests what conditions say about the values of one field. One table gives for
 * each kind its negation, the layout of its values and whether these are wanted or left out, and a
 * set is read through its row there. To combine two sets, helpers bring both into a common form, a
 * list, intervals or patterns, and write the result back under a kind that fits. They are tried in
 * turn, and one that fails leaves the set untouched for the next. If all fail, the set turns into
 * Formula unless the caller wants it kept.
 */
#include "report/selection/selection_ranges.h"

#include <algorithm>

#include "formula/values/compare.h"
#include "platform/base/enum_size.h"
#include "report/fields/field_definition.h"
#include "report/selection/intervals.h"

namespace vr {
namespace {

using enum RangeKind;
using Bound = SelectionRangeSet::Bound;

// How the values of a kind lie in its list.
enum class Shape : uint8_t { None, Value, Upper, Lower, List, Pair, Pairs, Truth, NullTest };

// Rows are found by the number of the kind, so they must stand in the order of RangeKind.
struct KindRow {
  // Kinds without a counterpart negate to Formula, so negating twice does not bring IsNull back.
  RangeKind negation;
  Shape shape;
  // False where the values say what is left out: NotEqual 5 holds the 5.
  bool positive = true;
  PatternKind pattern = PatternKind::None;
};
constexpr KindRow kKinds[] = {
    {Formula, Shape::None},                                         // Any
    {NotEqual, Shape::Value},                                       // Equal
    {Equal, Shape::Value, false},                                   // NotEqual
    {GreaterOrEqual, Shape::Upper},                                 // Less
    {LessOrEqual, Shape::Lower},                                    // Greater
    {Greater, Shape::Upper},                                        // LessOrEqual
    {Less, Shape::Lower},                                           // GreaterOrEqual
    {NotBetween, Shape::Pair},                                      // Between
    {Between, Shape::Pair, false},                                  // NotBetween
    {NotOneOf, Shape::List},                                        // OneOf
    {OneOf, Shape::List, false},                                    // NotOneOf
    {NotInIntervals, Shape::Pairs},                                 // InIntervals
    {InIntervals, Shape::Pairs, false},                             // NotInIntervals
    {NotInPeriod, Shape::None},                                     // InPeriod
    {InPeriod, Shape::None},                                        // NotInPeriod
    {False, Shape::Truth},                                          // True
    {True, Shape::Truth},                                           // False
    {NotLike, Shape::Value, true, PatternKind::Like},               // Like
    {Like, Shape::Value, false, PatternKind::Like},                 // NotLike
    {LikeNone, Shape::Pairs, true, PatternKind::Like},              // LikeAny
    {LikeAny, Shape::Pairs, false, PatternKind::Like},              // LikeNone
    {NotStartsWith, Shape::Value, true, PatternKind::StartsWith},   // StartsWith
    {StartsWith, Shape::Value, false, PatternKind::StartsWith},     // NotStartsWith
    {StartsWithNone, Shape::Pairs, true, PatternKind::StartsWith},  // StartsWithAny
    {StartsWithAny, Shape::Pairs, false, PatternKind::StartsWith},  // StartsWithNone
    {Formula, Shape::None},                                         // Formula
    {NotAttribute, Shape::Value, true, PatternKind::Attribute},     // Attribute
    {Attribute, Shape::Value, false, PatternKind::Attribute},       // NotAttribute
    {AttributeNone, Shape::Pairs, true, PatternKind::Attribute},    // AttributeAny
    {AttributeAny, Shape::Pairs, false, PatternKind::Attribute},    // AttributeNone
    {Formula, Shape::NullTest},                                     // IsNull
    {Formula, Shape::NullTest, false},                              // IsNotNull
};
// Catches a missing or an extra row, but not two rows in the wrong order.
static_assert(std::size(kKinds) == enumSize<RangeKind>());

// A number outside of the enumeration gets the row of Formula; a negative one does too, as size_t
// makes it huge.
const KindRow& rowOf(RangeKind kind) {
  return kKinds[size_t(kind) < std::size(kKinds) ? size_t(kind) : size_t(Formula)];
}

// The way back from a row to its kind: Like, Pairs and false give LikeNone. Callers must pass a
// real pattern, since PatternKind::None would hit whichever plain row comes first.
RangeKind kindOfPatterns(PatternKind pattern, Shape shape, bool positive) {
  const auto row = std::ranges::find_if(kKinds, [&](const KindRow& one) {
    return one.pattern == pattern && one.shape == shape && one.positive == positive;
  });
  return RangeKind(row - kKinds);
}

bool isAmong(RangeKind kind, std::initializer_list<RangeKind> kinds) {
  return std::ranges::find(kinds, kind) != kinds.end();
}

bool includesItsBound(RangeKind kind) {
  return kind != Less && kind != Greater;
}

// ---- As intervals

// Nothing for other kinds than Equal to NotInIntervals, and where a value is formula text or missing.
std::optional<Intervals> intervalsOf(const SelectionRangeSet& set) {
  if (set.kind < Equal || set.kind > NotInIntervals || !set.field) return {};
  const Shape shape = rowOf(set.kind).shape;
  const bool paired = shape == Shape::Pair || shape == Shape::Pairs;
  if (paired && set.values.size() % 2) return {};
  Intervals intervals;
  for (size_t i = 0; i < set.values.size(); ++i) {
    Bound value = set.values[i];
    // A missing value is an open end in a pair, but a comparison such as Less cannot do without
    // its one value.
    if (value ? value->expression || value->bytes.IsNull() || value->type != set.field->GetValueType()
              : !paired)
      return {};
    if (paired) {
      if (i % 2) intervals.push_back({set.values[i - 1], std::move(value)});
      continue;
    }
    // For single values the kind decides, not the stored flag. Less 5 runs from an open end up to
    // 5 without it, and OneOf 3, 7 gives 3 to 3 and 7 to 7. For a negative kind these are the
    // values left out, which the caller has to mind.
    value->inclusive = includesItsBound(set.kind);
    intervals.push_back({shape == Shape::Upper ? Bound() : value, shape == Shape::Lower ? Bound() : value});
  }
  return intervals;
}

// The kind must be one whose values lie in pairs, since two bounds are written for each interval.
void setIntervals(SelectionRangeSet& set, RangeKind kind, Intervals intervals) {
  set.kind = kind;
  set.values.clear();
  for (Interval& one : intervals) {
    set.values.push_back(std::move(one.lower));
    set.values.push_back(std::move(one.upper));
  }
}

// Two negative sets exclude the values of both. A positive set loses what a negative one excludes. Times are
// left out, because a period of a day may go beyond midnight.
bool intersectIntervals(SelectionRangeSet& set, const SelectionRangeSet& other) {
  auto own = intervalsOf(set), theirs = intervalsOf(other);
  if (!own || !theirs || set.field->GetValueType() == FieldType::Time) return false;
  const IntervalAlgebra algebra(*set.field);
  // Greater 3 with LessOrEqual 8 gives Between, without 3 and with 8. Between 1 and 10 with
  // NotEqual 5 gives two intervals that both stop short of 5.
  const bool positive = set.IsPositive() || other.IsPositive();
  Intervals result;
  if (!positive) {
    result = std::move(*own);
    result.insert(result.end(), theirs->begin(), theirs->end());
  } else if (set.IsPositive() == other.IsPositive()) {
    result = algebra.Intersection(*own, *theirs);
  } else {
    result = set.IsPositive() ? algebra.Difference(*own, *theirs) : algebra.Difference(*theirs, *own);
  }
  result = algebra.Merged(std::move(result));
  // An empty result becomes InIntervals without values, which admits nothing if it is positive.
  const RangeKind kind = result.size() == 1 ? Between : InIntervals;
  setIntervals(set, positive ? kind : rowOf(kind).negation, std::move(result));
  return true;
}

// Plain values stay a list: Equal 3 and OneOf 5, 7 become OneOf 3, 5, 7. With a range among them
// all become pairs, so Equal 3 and Between 5 and 9 are held as 3, 3, 5, 9. Neither way removes
// duplicates or merges what overlaps.
bool uniteLists(SelectionRangeSet& set, const SelectionRangeSet& other) {
  if (isAmong(set.kind, {Equal, OneOf}) && isAmong(other.kind, {Equal, OneOf})) {
    const std::vector<Bound> more = other.values;  // it may be the same set
    set.kind = OneOf;
    set.values.insert(set.values.end(), more.begin(), more.end());
    return true;
  }
  for (RangeKind kind : {set.kind, other.kind})
    if (!isAmong(kind, {Equal, OneOf, Between, InIntervals})) return false;
  auto own = intervalsOf(set), theirs = intervalsOf(other);
  if (!own || !theirs) return false;
  own->insert(own->end(), theirs->begin(), theirs->end());
  setIntervals(set, InIntervals, std::move(*own));
  return true;
}

// Below one value or above another: all but what lies between them.
bool uniteOpenEnds(SelectionRangeSet& set, const SelectionRangeSet& other) {
  auto below = intervalsOf(set), above = intervalsOf(other);
  Shape first = rowOf(set.kind).shape, second = rowOf(other.kind).shape;
  if (first == Shape::Lower) {
    std::swap(below, above);
    std::swap(first, second);
  }
  // Each comparison has one bound, and intervalsOf has refused a missing one, so both can be
  // dereferenced below.
  if (first != Shape::Upper || second != Shape::Lower || !below || !above || below->size() != 1 ||
      above->size() != 1)
    return false;
  const Interval between{below->front().upper, above->front().lower};
  // With Less 7 or Greater 3 the ends are the wrong way round: nothing lies between them that
  // could be left out.
  const int order = IntervalAlgebra(*set.field).Compare(*between.lower, *between.upper);
  if (order > 0 || (order == 0 && includesItsBound(set.kind))) return false;
  setIntervals(set, NotBetween, {between});
  // Less 3 or Greater 7 admits neither 3 nor 7, so the gap must include both. With LessOrEqual 3
  // the gap begins just after 3.
  set.FlipInclusiveFlags();
  return true;
}

// ---- As patterns

std::vector<FieldValue> patternsOf(const SelectionRangeSet& set) {
  const bool paired = rowOf(set.kind).shape == Shape::Pairs;
  std::vector<FieldValue> patterns;
  // Under a kind for one pattern, neighbours with equal bytes count once, so a pattern held twice
  // is one and two different ones are two. In pairs the first value stands for both.
  for (size_t i = 0; i < set.values.size(); i += paired ? 2 : 1)
    if (const Bound& one = set.values[i];
        one && (paired || patterns.empty() || patterns.back().bytes != one->bytes))
      patterns.push_back(*one);
  return patterns;
}

// Patterns that are wanted add up in a union, those that are not in an intersection.
bool joinPatterns(SelectionRangeSet& set, const SelectionRangeSet& other, bool positive) {
  const PatternKind pattern = set.GetPatternKind();
  // The set may have the pair form already, but the other one must be of the kind for one pattern.
  // Like and Like become LikeAny, which can take a further Like.
  if (pattern == PatternKind::None || set.IsPositive() != positive ||
      other.kind != kindOfPatterns(pattern, Shape::Value, positive))
    return false;
  Intervals pairs;
  for (const auto& patterns : {patternsOf(set), patternsOf(other)})
    for (const FieldValue& one : patterns) pairs.push_back({one, one});
  setIntervals(set, kindOfPatterns(pattern, Shape::Pairs, positive), std::move(pairs));
  return true;
}

// ---- Of two sets

// The lower, the better a set serves to look records up.
constexpr int kWidest = 5;
// Ranks run from 0 for Equal to 3 for InIntervals, then 4 for wanted patterns. Comparisons with
// one bound, negative kinds and the rest share kWidest.
int narrownessOf(RangeKind kind) {
  constexpr RangeKind kOrder[] = {Equal, OneOf, Between, InIntervals};
  if (auto found = std::ranges::find(kOrder, kind); found != std::end(kOrder)) return int(found - kOrder);
  return isAmong(kind, {Like, LikeAny, StartsWith, StartsWithAny}) ? kWidest - 1 : kWidest;
}

// A set made without a field takes over the other's, so it can start a chain of joins.
bool takeField(SelectionRangeSet& set, const SelectionRangeSet& other) {
  if (!set.field) set.field = other.field;
  return set.field == other.field;
}

// Always false, so that it can end a chain of attempts. Formula keeps the field but drops the
// values.
bool giveUp(SelectionRangeSet& set, bool keep) {
  if (!keep) set = SelectionRangeSet(set.field, Formula);
  return false;
}

}  // namespace

// Two bounds without a pattern make Between or NotBetween even if they are equal. With one bound
// its flag picks the kind: an upper 8 gives LessOrEqual if included, else Less. A pattern needs
// both bounds, so its kind then holds two values.
std::optional<SelectionRangeSet> SelectionRangeSet::AddFieldRanges(RDFieldDefinition& field, Bound lower,
                                                                   Bound upper, bool positive,
                                                                   PatternKind pattern) {
  SelectionRangeSet set(&field);
  if (lower && upper && pattern != PatternKind::None)
    set.kind = kindOfPatterns(pattern, Shape::Value, positive);
  else if (lower && upper)
    set.kind = positive ? Between : NotBetween;
  else if (!positive || pattern != PatternKind::None || (!lower && !upper))
    return {};
  else if (upper)
    set.kind = upper->inclusive ? LessOrEqual : Less;
  else
    set.kind = lower->inclusive ? GreaterOrEqual : Greater;
  if (lower) set.values.push_back(std::move(lower));
  if (upper) set.values.push_back(std::move(upper));
  return set;
}

// The values stay, since a negative kind lists what its positive one admits. Only comparisons with
// one bound need another flag: Less 5 leaves out the 5, so GreaterOrEqual 5 has to include it.
void SelectionRangeSet::Negate() {
  kind = rowOf(kind).negation;
  if (kind >= Less && kind <= GreaterOrEqual && !values.empty() && values[0])
    values[0]->inclusive = includesItsBound(kind);
}

void SelectionRangeSet::FlipInclusiveFlags() {
  for (Bound& value : values)
    if (value) value->inclusive = !value->inclusive;
}

bool SelectionRangeSet::Intersect(const SelectionRangeSet& other, RangeIntersecting how) {
  if (!takeField(*this, other)) return false;
  // Any restricts nothing, so the other set is the whole result. Where the narrower set is
  // preferred, dropping the wider one can only admit more records, which a set may do.
  if (kind == Any || (how.preferNarrower && narrownessOf(other.kind) < narrownessOf(kind))) {
    *this = other;
    return true;
  }
  if (how.preferNarrower && narrownessOf(kind) < kWidest) return true;
  return joinPatterns(*this, other, /*positive=*/false) || intersectIntervals(*this, other) ||
         giveUp(*this, how.keepOnFailure);
}

bool SelectionRangeSet::Union(const SelectionRangeSet& other, bool keepOnFailure) {
  if (!takeField(*this, other)) return false;
  // Any marks a set to which nothing has been added yet. Read as all values, it would swallow
  // whatever is united with it.
  if (kind == Any) {
    *this = other;
    return true;
  }
  return uniteLists(*this, other) || uniteOpenEnds(*this, other) ||
         joinPatterns(*this, other, /*positive=*/true) || giveUp(*this, keepOnFailure);
}

// ---- What it holds

bool SelectionRangeSet::IsPositive() const {
  return rowOf(kind).positive;
}

PatternKind SelectionRangeSet::GetPatternKind() const {
  return rowOf(kind).pattern;
}

size_t SelectionRangeSet::GetElementCount() const {
  switch (rowOf(kind).shape) {
    case Shape::None: return 0;
    case Shape::List: return values.size();
    case Shape::Pairs: return values.size() / 2;
    // Also one where a kind for one pattern holds several; GetElements goes by patternsOf for
    // those.
    default: return 1;
  }
}

// The index counts stored values, not elements, so in a list of pairs element 2 starts at 4. An
// open end gives empty bytes and clears `inclusive`.
ValueBytes SelectionRangeSet::GetValue(size_t index, bool& inclusive) const {
  const Shape shape = rowOf(kind).shape;
  inclusive = true;
  if (shape == Shape::None || shape == Shape::NullTest) return {};
  if (shape == Shape::Truth) return ValueBytes::Of(uint16_t(kind == True));
  const bool there = index < values.size() && values[index];
  inclusive = there && values[index]->inclusive;
  return there ? values[index]->bytes : ValueBytes();
}

std::vector<RangeElement> SelectionRangeSet::GetElements() const {
  std::vector<RangeElement> elements;
  if (GetPatternKind() != PatternKind::None) {
    for (const FieldValue& one : patternsOf(*this))
      elements.push_back({one.bytes, one.bytes, one.inclusive, one.inclusive});
    return elements;
  }
  const Shape shape = rowOf(kind).shape;
  const bool paired = shape == Shape::Pair || shape == Shape::Pairs;
  for (size_t i = 0; i < GetElementCount(); ++i) {
    RangeElement& one = elements.emplace_back();
    // A comparison leaves its other end empty, thus open. Equal and lists read the same value for
    // both ends.
    if (shape != Shape::Upper) one.lower = GetValue(paired ? 2 * i : i, one.lowerInclusive);
    if (shape != Shape::Lower) one.upper = GetValue(paired ? 2 * i + 1 : i, one.upperInclusive);
  }
  return elements;
}

// The order of the tests matters. Sets that cannot be judged admit everything, null included,
// before null is looked at. After the null tests all other kinds refuse null, negative ones too,
// as NotEqual does in a database.
bool SelectionRangeSet::Admits(const void* value) const {
  const KindRow& row = rowOf(kind);
  if (!field || row.shape == Shape::None || row.pattern == PatternKind::Attribute) return true;
  if (row.shape == Shape::NullTest) return !value == row.positive;
  if (!value) return false;
  if (row.shape == Shape::Truth) return (valueAs<uint16_t>(value) != 0) == (kind == True);
  if (row.pattern != PatternKind::None) {
    const auto how = row.pattern == PatternKind::Like ? FLComparison::Like : FLComparison::StartsWith;
    return row.positive == std::ranges::any_of(patternsOf(*this), [&](const FieldValue& one) {
             return FLCompareStrings(valueText(value), how, valueText(one.bytes.data()),
                                     comparesLetterCase(*field));
           });
  }
  const auto intervals = intervalsOf(*this);
  if (!intervals) return true;
  const FieldValue point = MakeFieldValue(*field, ValueBytes::Copy(field->GetValueType(), value), true);
  // NotEqual 5 holds the interval 5 to 5. For 5 this compares false with true and refuses it; for
  // 6 it compares false with false and admits it.
  return row.positive == IntervalAlgebra(*field).Holds(*intervals, point);
}

// Only ranges of the same field are compared. Both must have one.
bool SelectionRangeSet::Includes(const SelectionRangeSet& other) const {
  if (field != other.field) return false;
  // Null is all that IsNotNull refuses, so it includes any set that refuses null too.
  if (kind == IsNotNull) return !other.Admits(nullptr);
  const auto these = intervalsOf(*this), those = intervalsOf(other);
  // Periods of a day may go beyond midnight.
  if (!these || !those || other.field->GetValueType() == FieldType::Time) return false;
  const IntervalAlgebra algebra(*other.field);
  const auto lies = [&](const Intervals& some, const Intervals& within) {
    return algebra.Difference(some, within).empty();
  };
  if (IsPositive()) return other.IsPositive() && lies(*those, *these);
  // NotEqual 5 includes Between 6 and 9, which keeps clear of the 5. NotBetween 3 and 4 includes
  // NotBetween 1 and 9, which leaves out at least as much.
  return other.IsPositive() ? algebra.Intersection(*these, *those).empty() : lies(*these, *those);
}

}  // namespace vr
