/*
 * Translates between the engine's number of a group condition, which depends on the type of the
 * condition field, and the value that clients use, which does not. One table for a kind of type
 * serves both directions: a search gives the number, an index gives the value. The functions that
 * change options keep a condition and a sort order from contradicting each other, and carry a
 * condition over to a new field by its meaning rather than by its number.
 */
#include "automation/structure/group_conditions.h"

#include "report/fields/field_definition.h"
#include "report/objects/group_options.h"

namespace vr {
namespace {

// The conditions of each type in the order of the engine's numbers, which count from 0.
// Dates have the first eight of kDateTime, times the rest.
std::span<const VRGroupCondition> conditionsOf(FieldType type) {
  // Because times start at the ninth entry, vrGCByHour is 10 for a date with time but 2 for a
  // time.
  static constexpr VRGroupCondition kDateTime[] = {
      vrGCDaily,        vrGCWeekly,   vrGCBiweekly, vrGCSemimonthly, vrGCMonthly, vrGCQuarterly,
      vrGCSemiAnnually, vrGCAnnually, vrGCBySecond, vrGCByMinute,    vrGCByHour,  vrGCByAMPM};
  static constexpr VRGroupCondition kBoolean[] = {vrGCAnyValue, vrGCToYes,     vrGCToNo,    vrGCEveryYes,
                                                  vrGCEveryNo,  vrGCNextIsYes, vrGCNextIsNo};
  static constexpr VRGroupCondition kPlain[] = {vrGCAnyValue};
  switch (type) {
    case FieldType::Date: return std::span(kDateTime).first(8);
    case FieldType::Time: return std::span(kDateTime).subspan(8);
    case FieldType::DateTime: return kDateTime;
    case FieldType::Boolean: return kBoolean;
    default: return kPlain;
  }
}

}  // namespace

Result<int32_t> numberOfGroupCondition(FieldType type, VRGroupCondition condition) {
  // Without this check, conditionsOf would give such types the plain list and vrGCAnyValue would
  // pass.
  if (IsMemoType(type) || IsBinaryType(type) || type > FieldType::DateTime) return E_INVALIDARG;
  const auto conditions = conditionsOf(type);
  const auto found = std::ranges::find(conditions, condition);
  if (found == conditions.end()) return QMSetError(error::invalidGroupCondition);
  return int32_t(found - conditions.begin());
}

VRGroupCondition groupConditionOf(const RDGroupOptions& options) {
  const RDFieldDefinition* field = options.GetConditionField();
  const auto conditions = conditionsOf(field ? field->GetValueType() : FieldType::String);
  const auto condition = size_t(options.GetCondition());
  // The cast makes a negative number huge, so one comparison covers both ends.
  return condition < conditions.size() ? conditions[condition] : vrGCAnyValue;
}

void takeCondition(RDGroupOptions& options, int32_t condition) {
  options.SetCondition(condition);
  if (options.NeedsOriginalOrder()) options.SetSortDirection(vrOriginalOrder);
}

void takeOrder(RDGroupOptions& options, VRSortDirection order) {
  if (order != vrOriginalOrder && options.NeedsOriginalOrder()) options.SetCondition(0);
  options.SetSortDirection(order);
}

// Each type counts its conditions anew.
Status setConditionField(RDGroupOptions& options, RDFieldDefinition& field) {
  if (!field.CanBeGrouped()) return E_INVALIDARG;
  // Must come before the new field is set, since the old number can be read only with the old
  // field's type.
  const Result<int32_t> kept = numberOfGroupCondition(field.GetValueType(), groupConditionOf(options));
  options.SetConditionField(&field);
  options.SetCondition(kept.status ? 0 : kept.value);
  return {};
}

}  // namespace vr
