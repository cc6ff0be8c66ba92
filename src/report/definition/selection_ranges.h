// What a selection says about one field. A set may admit more records than the selection does, never fewer.
#pragma once
#include <optional>
#include <vector>

#include "engine/field_value.h"

namespace vr {

// clang-format off
enum class RangeKind : int32_t {
  Any, Equal, NotEqual, Less, Greater, LessOrEqual, GreaterOrEqual, Between, NotBetween, OneOf, NotOneOf,
  InIntervals = 11, NotInIntervals, InPeriod, NotInPeriod, True, False,
  Like = 17, NotLike, LikeAny, LikeNone, StartsWith, NotStartsWith, StartsWithAny, StartsWithNone,
  Formula = 25,  // cannot be said this way
  Attribute, NotAttribute, AttributeAny, AttributeNone, IsNull, IsNotNull,
};
// clang-format on

class SelectionRangeSet {
 public:
  explicit SelectionRangeSet(RDFieldDefinition* field = nullptr, RangeKind kind = RangeKind::Any)
      : field(field), kind(kind) {}

  RDFieldDefinition* field;
  RangeKind kind;
  std::vector<std::optional<FieldValue>> values;  // intervals are pairs; none is an open end

  void Negate();
  void FlipInclusiveFlags();
  // Both answer whether the result can be said; if not it is RangeKind::Formula, or stays as it was.
  bool Intersect(const SelectionRangeSet&, bool preferNarrower, bool keepOnFailure);
  bool Union(const SelectionRangeSet&, bool keepOnFailure);
  size_t GetElementCount() const;
  bool IsPositive() const;
  ValueBytes GetValue(size_t index, bool& inclusive) const;
};

}  // namespace vr
