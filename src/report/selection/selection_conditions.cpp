// From a condition that the analysis found to the values of its field that meet it.
#include "database/access/report_options.h"
#include "formula/values/compare.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/selection/intervals.h"
#include "report/selection/selection_analysis.h"
#include "report/selection/selection_ranges.h"

namespace vr {
namespace {

using Item = SelectionItem;
using MaybeSet = std::optional<SelectionRangeSet>;

// The interval for a range, whose bounds may be the wrong way round, or for one value. One that is open at
// both ends is no condition for a database.
std::optional<Interval> intervalFor(const RDFieldDefinition& field, FLRunValue range) {
  if (range.is(FLRunKind::Array)) return {};
  FLConvertToRange(range);
  if (!range.hasLower() && !range.hasUpper()) return {};
  range = FLNormalizeRange(range, comparesLetterCase(field));
  Interval interval;
  if (range.hasLower())
    interval.lower =
        MakeFieldValue(field, BytesForField(field, range.lower()), range.flags() & RangeLowerIncluded);
  if (range.hasUpper())
    interval.upper =
        MakeFieldValue(field, BytesForField(field, range.upper()), range.flags() & RangeUpperIncluded);
  for (const auto& bound : {interval.lower, interval.upper})
    if (bound && bound->bytes.IsNull()) return {};
  return interval;
}

// What is less than a range lies below its lower end. If the range does not include that bound, the bound
// itself is less too.
MaybeSet setOfOrder(const Item& item) {
  auto interval = intervalFor(*item.field, item.constant);
  if (!interval) return {};
  const bool less = item.kind == Item::Less;
  auto bound = less ? interval->lower : interval->upper;
  if (bound) bound->inclusive = bound->inclusive == item.negated;
  return less != item.negated ? SelectionRangeSet::AddFieldRanges(*item.field, {}, bound, /*positive=*/true)
                              : SelectionRangeSet::AddFieldRanges(*item.field, bound, {}, /*positive=*/true);
}

MaybeSet setOfMatch(const Item& item, PatternKind pattern, RangeKind ofArray) {
  if (!item.constant.is(FLRunKind::Array)) {
    const auto interval = intervalFor(*item.field, item.constant);
    if (!interval) return {};
    return SelectionRangeSet::AddFieldRanges(*item.field, interval->lower, interval->upper, !item.negated,
                                             pattern);
  }
  SelectionRangeSet set(item.field, ofArray);
  for (const FLRunValue& element : item.constant.items()) {
    const auto interval = intervalFor(*item.field, element);
    if (!interval) return {};
    set.values.insert(set.values.end(), {interval->lower, interval->upper});
  }
  if (set.values.empty()) return {};
  if (item.negated) set.Negate();
  return set;
}

MaybeSet setOf(const Item& item) {
  switch (item.kind) {
    case Item::Decided:
      if (!item.field || item.IsNeverTrue()) return {};
      return SelectionRangeSet(item.field, RangeKind::IsNotNull);
    case Item::Field: return setOf({Item::Equal, item.field, FLRunValue::Boolean(!item.negated)});
    case Item::IsNull:
      return SelectionRangeSet(item.field, item.negated ? RangeKind::IsNotNull : RangeKind::IsNull);
    case Item::Less:
    case Item::Greater: return setOfOrder(item);
    case Item::Equal: return setOfMatch(item, PatternKind::None, RangeKind::InIntervals);
    case Item::Like: return setOfMatch(item, PatternKind::Like, RangeKind::LikeAny);
    case Item::StartsWith: return setOfMatch(item, PatternKind::StartsWith, RangeKind::StartsWithAny);
    case Item::Attribute: return setOfMatch(item, PatternKind::Attribute, RangeKind::AttributeAny);
    default: return {};
  }
}

// A report may read null as its type's default value. The database does not, and would hold such records
// back.
bool losesConvertedNulls(const SelectionRangeSet& set) {
  const RDReportDefinition* report = set.field->GetReportDefinition();
  if (!report || !report->GetDatabaseOptions().convertNullFieldToDefault || set.Admits(nullptr)) return false;
  constexpr uint64_t kZero = 0;
  const FLRunValue zero = FLValueOfFieldData(set.field->GetValueType(), &kZero);
  return set.Admits(&kZero) || set.Admits(FLDefaultValue(FLTypeOfValue(zero)).data());
}

}  // namespace

MaybeSet SelectionRangeSet::FromFormula(const SelectionItem& item, bool& analysable) {
  if (MaybeSet set = setOf(item); set && !losesConvertedNulls(*set)) return set;
  analysable = false;
  return {};
}

}  // namespace vr
