/*
 * Keeps a prompted parameter's settings consistent while its type, options and default values
 * change. A change of type or a password mask passes through the same option setters that callers
 * use, so dependents hear of what it alters. Those setters send a hint if the value really
 * differs, whereas edits to the default values send none. Sequence numbers come from one counter
 * shared by all reports, which reading a stored number can push forward.
 */
#include "report/fields/parameter_field.h"

#include <algorithm>
#include <atomic>

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/pick_list_order.h"
#include "text_ids.h"

namespace vr {
namespace {

// Wider than the numbers that it gives: until it has passed the last of them, each one is new.
std::atomic<uint64_t> sequenceCounter = 0;

// The first 65536 numbers, 0 to 65535, go out without a search. After that the low 16 bits repeat,
// 65536 becoming 0, so the report is asked whether the number is taken and the next one is tried.
// The limit on the tries ends the loop even if every number is in use. Without a report there is
// no search.
uint16_t nextSequenceNumber(const RDFieldManager* report) {
  uint64_t number = sequenceCounter++;
  if (number > UINT16_MAX && report)
    for (uint32_t tried = 0; tried < UINT16_MAX && report->FindParameterFieldById(uint16_t(number)); ++tried)
      number = sequenceCounter++;
  return uint16_t(number);
}

}  // namespace

// Beside a single "*", the mask may be the word "Password" or its counterpart in the resources,
// compared by their field name keys. The test for an empty mask keeps it from matching if the
// resource text is empty.
bool isPasswordMask(std::string_view mask) {
  const std::string key = fieldNameKey(mask);
  return mask == "*" || key == fieldNameKey("Password") ||
         (!mask.empty() && key == fieldNameKey(resourceText(textId::passwordWord)));
}

// No report is searched for this number; takeSequenceNumber replaces it with a stored one.
RDPromptingVarFieldDefinition::RDPromptingVarFieldDefinition(RDFieldManagerBase* owner)
    : RDFieldDefinition(owner), sequenceNumber_(nextSequenceNumber(nullptr)) {}

RDPromptingVarFieldDefinition::RDPromptingVarFieldDefinition(RDFieldManagerBase* owner, std::string name,
                                                             FieldType type, ParameterSettings settings)
    : RDFieldDefinition(owner),
      sequenceNumber_(nextSequenceNumber(GetFieldManager())),
      settings_(std::move(settings)) {
  // Must come before the next line, which moves the name away.
  if (settings_.creationName.empty()) settings_.creationName = name;
  setFirstName(std::move(name));
  takeValueType(type);
  // Brings the three flags to the combination that SetDiscreteOrRangeKind writes for both kinds,
  // so that comparing them there finds no false difference.
  if (settings_.discreteAndRangeValues) {
    settings_.discreteValues = false;
    settings_.rangeValues = true;
  }
  if (type == FieldType::Boolean) allowOnlyOneValue();
}

// The copy draws a number of its own, as it may join the report of the original. The type is set
// directly, since SetValueType would drop the default values just copied.
RDPromptingVarFieldDefinition::RDPromptingVarFieldDefinition(const RDPromptingVarFieldDefinition& other,
                                                             RDFieldManagerBase* owner)
    : RDFieldDefinition(owner),
      stateWord(other.stateWord),
      sequenceNumber_(nextSequenceNumber(GetFieldManager())),
      settings_(other.settings_) {
  setFirstName(other.GetName());
  SetTypeAndLength(other.GetValueType(), uint16_t(other.GetLength()));
  SetColumnHeading(other.GetColumnHeading());
  flagWord = other.flagWord;
}

void RDPromptingVarFieldDefinition::takeSequenceNumber(uint16_t stored) {
  sequenceNumber_ = stored;
  // Moves the counter past the stored number but never back: with the counter at 10, a stored 41
  // makes it 42, while a counter at 50 stays. A failed exchange reloads `next`, so the comparison
  // is repeated against what another thread has set.
  uint64_t next = sequenceCounter;
  while (next <= stored && !sequenceCounter.compare_exchange_weak(next, stored + 1u)) continue;
}

std::string RDPromptingVarFieldDefinition::GetFormulaName() const {
  return GetName().starts_with('&') ? GetName() : RDFieldDefinition::GetFormulaName();
}

// ---- The type and its options

void RDPromptingVarFieldDefinition::takeValueType(FieldType type) {
  SetTypeAndLength(type, type == FieldType::String ? kFLAnyTextLength : FixedSizeOf(type));
}

const std::string& RDPromptingVarFieldDefinition::GetDatabaseParameterName() const {
  return settings_.creationName.empty() ? GetName() : settings_.creationName;
}

// The same type returns early and keeps the default values. Otherwise they go first, because their
// bytes belong to the old type. The type is announced last, when the options already suit it.
void RDPromptingVarFieldDefinition::SetValueType(FieldType type) {
  const FieldType before = GetValueType();
  if (type == before) return;
  ClearDefaultValues();
  settings_.linkedFieldName.clear();
  takeValueType(type);
  if (type == FieldType::Boolean) allowOnlyOneValue();
  // Groups are for booleans, so the three group settings return to their initial values.
  if (before == FieldType::Boolean) {
    SetPlaceInGroup(false);
    SetGroupNumber(0);
    SetEnableExclusiveGroup(true);
  }
  announceValueType(before);
}

// An empty mask is accepted for every type and removes the present one. Doing so doesn't bring
// back multiple values or ranges that a password mask has switched off.
bool RDPromptingVarFieldDefinition::SetEditMask(std::string mask) {
  if (!mask.empty() && GetValueType() != FieldType::String) return false;
  settings_.editMask = std::move(mask);
  if (isPasswordMask(settings_.editMask)) allowOnlyOneValue();
  return true;
}

void RDPromptingVarFieldDefinition::allowOnlyOneValue() {
  SetEnableMultipleValues(false);
  SetDiscreteOrRangeKind(vrDiscreteValue);
}

// The exchange stores the new value and yields the old one for the comparison, so setting group
// number 3 where it is already 3 stays silent.
template <class T>
void RDPromptingVarFieldDefinition::setOption(T ParameterSettings::*option, T value) {
  if (std::exchange(settings_.*option, value) != value) NotifyDependents(HintParameterOptionsChanged);
}

void RDPromptingVarFieldDefinition::SetEnableMultipleValues(bool enable) {
  setOption(&ParameterSettings::multipleValues, enable);
}
void RDPromptingVarFieldDefinition::SetPlaceInGroup(bool place) {
  setOption(&ParameterSettings::placeInGroup, place);
}
void RDPromptingVarFieldDefinition::SetGroupNumber(uint16_t number) {
  setOption(&ParameterSettings::groupNumber, number);
}
void RDPromptingVarFieldDefinition::SetEnableExclusiveGroup(bool enable) {
  setOption(&ParameterSettings::exclusiveGroup, enable);
}

VRDiscreteOrRangeKind ParameterSettings::GetDiscreteOrRangeKind() const {
  // Tested first, because rangeValues is true in this case as well.
  if (discreteAndRangeValues) return vrDiscreteAndRangeValue;
  return discreteValues ? vrDiscreteValue : vrRangeValue;
}

void RDPromptingVarFieldDefinition::SetDiscreteOrRangeKind(VRDiscreteOrRangeKind kind) {
  // A tuple of references: assigning to it below writes all three flags, and dependents get one
  // hint instead of up to three. Both kinds together give false, true, true; ranges alone give
  // false, true, false.
  auto flags = std::tie(settings_.discreteValues, settings_.rangeValues, settings_.discreteAndRangeValues);
  const std::tuple wanted{kind == vrDiscreteValue, kind != vrDiscreteValue, kind == vrDiscreteAndRangeValue};
  if (flags == wanted) return;
  flags = wanted;
  NotifyDependents(HintParameterOptionsChanged);
}

// ---- Default values

void RDPromptingVarFieldDefinition::SetPicklistSortMethod(VRParameterPicklistSortMethod method,
                                                          bool onDescription, bool apply) {
  // Compared before the settings are overwritten, or no change would ever be seen.
  const bool changes = method != settings_.sortMethod || onDescription != settings_.sortOnDescription;
  settings_.sortMethod = method;
  settings_.sortOnDescription = onDescription;
  if (!apply || !changes) return;
  const RDReportDefinition* report = GetReportDefinition();
  const PickListOrder order{GetValueType(), method, onDescription,
                            report ? report->GetStringCompare() : QMStrCmp};
  // The old entries are moved out before Merge runs, so it fills an empty list.
  order.Merge(settings_.defaults, std::exchange(settings_.defaults, {}));
}

// Null may also mean that the entry exists but holds a null value, which AddDefaultValue lets in.
const ValueBytes* RDPromptingVarFieldDefinition::GetNthDefaultValue(size_t index) const {
  if (index >= settings_.defaults.size()) return nullptr;
  const ValueBytes& value = settings_.defaults[index].value;
  return value.IsNull() ? nullptr : &value;
}

// Replacing a value keeps the entry's description; a null value removes both.
bool RDPromptingVarFieldDefinition::SetNthDefaultValue(size_t index, ValueBytes value) {
  if (value.IsNull()) return DeleteNthDefaultValue(index);
  if (index >= settings_.defaults.size()) return false;
  settings_.defaults[index].value = std::move(value);
  return true;
}

// Appends at the end, whatever the sort method, and doesn't look for duplicates.
void RDPromptingVarFieldDefinition::AddDefaultValue(ValueBytes value, std::string description) {
  settings_.defaults.push_back({std::move(value), std::move(description)});
}

// Later entries move down by one: after deleting index 1 of three, the former index 2 is 1. A loop
// that deletes should run from the end.
bool RDPromptingVarFieldDefinition::DeleteNthDefaultValue(size_t index) {
  if (index >= settings_.defaults.size()) return false;
  settings_.defaults.erase(settings_.defaults.begin() + ptrdiff_t(index));
  return true;
}

bool RDPromptingVarFieldDefinition::GetNthValueDescription(size_t index, std::string& description) const {
  const bool exists = index < settings_.defaults.size();
  // Cleared for a missing index too, so the caller's old text doesn't remain.
  description = exists ? settings_.defaults[index].description : std::string();
  return exists;
}

bool RDPromptingVarFieldDefinition::SetNthValueDescription(size_t index, std::string description) {
  if (index >= settings_.defaults.size()) return false;
  settings_.defaults[index].description = std::move(description);
  return true;
}

}  // namespace vr
