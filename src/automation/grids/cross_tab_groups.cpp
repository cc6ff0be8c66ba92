/*
 * Serves the row and column groups of a cross-tab to clients, one at a time and as a list. Setters
 * of a group mostly work on a copy of its options and pass it to change, which records the edit,
 * stores the options and has crossTabChanged lay everything out anew. A group is known only by
 * axis and position and is looked up on each use, so after a deletion the same object may stand
 * for the next group or for none.
 */
#include "automation/grids/cross_tab_groups.h"

#include "automation/grids/cross_tab_changes.h"
#include "automation/structure/group_conditions.h"
#include "automation/structure/specified_groups.h"
#include "framework/document/running_command.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"

namespace vr {

// ---- One group

RDCrossTabGroup& CMCrossTabGroup::group() const {
  // Clients' position 1 is index 0. A position past the end finds no group and throws.
  RDGridGroup* group = about<RDCrossTabObject>().GetDefinition().GetGroup(axis_, size_t(position_ - 1));
  if (!group) throw COleException(DISP_E_BADINDEX);
  return static_cast<RDCrossTabGroup&>(*group);
}

void CMCrossTabGroup::change(const RDGroupOptions& options) {
  auto& crossTab = about<RDCrossTabObject>();
  RecordChange();
  {
    const RunningCommand steps(*document());  // The label hears of the field's type, and then of its name.
    group().SetGroupOptions(options);
    crossTab.GetDefinition().Renumber(axis_);  // The label may show another field's groups.
  }
  crossTabChanged(crossTab);
}

// Clients cannot ask for a cross-tab's records as they come. That order is there for a condition, and ends
// with it.
static void leaveOriginalOrder(const RDGroupOptions& before, RDGroupOptions& changed) {
  if (before.NeedsOriginalOrder() && !changed.NeedsOriginalOrder())
    changed.SetSortDirection(vrAscendingOrder);
}

Status CMCrossTabGroup::SetField(Ready, const FieldArgument& field) {
  RDGroupOptions changed = options();
  if (auto s = setConditionField(changed, *field)) return s;
  leaveOriginalOrder(options(), changed);
  change(changed);
  return {};
}

// Booleans and moments are the types with a choice of conditions. A group without a field counts
// as text and so has none.
static bool hasConditions(const RDGroupOptions& options) {
  const RDFieldDefinition* field = options.GetConditionField();
  const FieldType type = field ? field->GetValueType() : FieldType::String;
  return type == FieldType::Boolean || IsMomentType(type);
}

VRGroupCondition CMCrossTabGroup::Condition() const {
  return hasConditions(options()) ? groupConditionOf(options()) : VRGroupCondition();
}

Status CMCrossTabGroup::SetCondition(Ready, VRGroupCondition condition) {
  RDGroupOptions changed = options();
  int32_t number = 0;
  if (hasConditions(changed)) {
    const Result<int32_t> known =
        numberOfGroupCondition(changed.GetConditionField()->GetValueType(), condition);
    if (known.status) return E_INVALIDARG;
    number = known.value;
  }
  // For fields without conditions number is still 0 here, whatever the client passed, and the call
  // succeeds.
  takeCondition(changed, number);
  leaveOriginalOrder(options(), changed);
  change(changed);
  return {};
}

Status CMCrossTabGroup::SetSortDirection(Ready, VRSortDirection direction) {
  RDGroupOptions changed = options();
  // Tested before the range, so that setting the present order again succeeds, even one that could
  // not be chosen.
  if (direction == changed.GetSortDirection()) return {};
  if (direction != vrAscendingOrder && direction != vrDescendingOrder && direction != vrSpecifiedOrder)
    return E_INVALIDARG;
  takeOrder(changed, direction);
  change(changed);
  return {};
}

void CMCrossTabGroup::SetBackColor(Ready, uint32_t colour) {
  if (colour == BackColor()) return;
  RecordChange();
  // The colour lies outside the group options, so it is written directly and the report is told
  // here instead of through change.
  group().colour = Color(colour);
  crossTabChanged(about<RDCrossTabObject>());
}

void CMCrossTabGroup::setFlag(size_t flag, bool on) {
  RDGroupOptions changed = options();
  // exchange writes the new flag into the copy and answers the old one, so a flag that already had
  // this value records nothing.
  if (std::exchange(changed.groupFlags[flag], on) != on) change(changed);
}

Result<Variant> CMCrossTabGroup::SpecifiedGroups() const {
  return specifiedGroupsOf(options());
}

Status CMCrossTabGroup::SetSpecifiedGroups(Ready, const VARIANT& array) {
  RDGroupOptions changed = options();
  if (auto s = setSpecifiedGroups(changed, array)) return s;
  change(changed);
  return {};
}

// ---- The list

int32_t CMCrossTabGroups::Count() const {
  return int32_t(crossTab().GetDefinition().GetGroupCount(axis_));
}

Result<Kept<CMCrossTabGroup>> CMCrossTabGroups::Item(int32_t index) {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  return makeKept<CMCrossTabGroup>(crossTab(), axis_, index);
}

Result<Kept<CMCrossTabGroup>> CMCrossTabGroups::Add(Ready, const FieldArgument& field) {
  if (!field->CanBeGrouped()) return E_INVALIDARG;
  RecordChange();
  if (auto e = crossTab().GetDefinition().AddGroup(axis_, *field)) return e;
  crossTabChanged(crossTab());
  // The new group is expected at the end of its axis, so its position equals the new count.
  return Item(Count());
}

Status CMCrossTabGroups::Delete(Ready, int32_t index) {
  if (index < 1 || index > Count()) return DISP_E_BADINDEX;
  RecordChange();
  // The definition counts from 0, but its first row or column is the grand total.
  crossTab().GetDefinition().Delete(axis_, size_t(index));
  crossTabChanged(crossTab());
  return {};
}

}  // namespace vr
