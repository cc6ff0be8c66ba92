// What a selection says about one field. A set may admit more records than the selection does, never fewer.
#pragma once
#include <optional>
#include <vector>

#include "report/selection/field_value.h"
#include "values/pattern_kind.h"

namespace vr {

// clang-format off
enum class RangeKind : int32_t {
  Any, Equal, NotEqual, Less, Greater, LessOrEqual, GreaterOrEqual, Between, NotBetween, OneOf, NotOneOf,
  InIntervals = 11, NotInIntervals, InPeriod, NotInPeriod, True, False,
  Like = 17, NotLike, LikeAny, LikeNone, StartsWith, NotStartsWith, StartsWithAny, StartsWithNone,
  Formula = 25,  // The condition cannot be expressed as ranges.
  Attribute, NotAttribute, AttributeAny, AttributeNone, IsNull, IsNotNull,
};
// clang-format on

struct ColumnRanges;
struct NamedFieldRanges;
struct SelectionItem;

// One element of a set. An end without a value is open.
struct RangeElement {
  ValueBytes lower, upper;
  bool lowerInclusive = false, upperInclusive = false;
};

struct RangeIntersecting {
  bool preferNarrower = false;  // Takes the one set that looks records up better, not what both admit.
  bool keepOnFailure = false;
};

class SelectionRangeSet {
 public:
  explicit SelectionRangeSet(RDFieldDefinition* field = nullptr, RangeKind kind = RangeKind::Any)
      : field(field), kind(kind) {}

  RDFieldDefinition* field;
  RangeKind kind;
  // Intervals are pairs of bounds, where a missing bound is an open end. The analysis holds each pattern
  // twice, as a pair; the select expert holds one or more single patterns under the kinds for one.
  using Bound = std::optional<FieldValue>;
  std::vector<Bound> values;

  // Answers nothing, and clears `analysable`, for an item that is no condition on one field.
  static std::optional<SelectionRangeSet> FromFormula(const SelectionItem&, bool& analysable);
  // Makes the set of one comparison. Answers nothing without a bound, and for a negative comparison without
  // both bounds.
  static std::optional<SelectionRangeSet> AddFieldRanges(RDFieldDefinition&, Bound lower, Bound upper,
                                                         bool positive, PatternKind = PatternKind::None);

  void Negate();
  void FlipInclusiveFlags();  // For what lies outside of a range: its bounds belong to one of the two.
  // Intersect and Union answer whether the result can be expressed as ranges. If not, the set becomes
  // RangeKind::Formula, or with `keepOnFailure` stays as it was.
  bool Intersect(const SelectionRangeSet&, RangeIntersecting);
  bool Union(const SelectionRangeSet&, bool keepOnFailure);
  size_t GetElementCount() const;
  bool IsPositive() const;
  ValueBytes GetValue(size_t index, bool& inclusive) const;
  PatternKind GetPatternKind() const;
  std::vector<RangeElement> GetElements() const;
  // Whether a record with this value, or with null, may be selected. Also true where the set cannot tell.
  bool Admits(const void* value) const;
  // Whether it admits all that the other one does. False also where nobody can tell.
  bool Includes(const SelectionRangeSet& other) const;

  // The set in the forms for the database (push_down.h); nothing for a set without elements, and for a field
  // that the database does not know. Servers get the second; only tests ask for the first.
  std::optional<ColumnRanges> FromObjectList() const;
  std::optional<NamedFieldRanges> FromFieldList() const;
};

}  // namespace vr
