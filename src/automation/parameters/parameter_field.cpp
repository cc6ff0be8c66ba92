/*
 * Checks what a client sets on a parameter, passes it on to the field object and, for most
 * setters, tells the report which kind of change it was. Default values lie in the field's own
 * settings, while current values lie in the parameters of a job and are reached through
 * FindCurrentValues and the functions beside it. A client's value passes through typeFrom and
 * valueFrom, or through newValue or newRange, before anything is stored, so one refused there
 * changes nothing. Client positions count from 1 and become indexes from 0 here.
 */
#include "automation/parameters/parameter_field.h"

#include <variant>

#include "automation/fields/field_values.h"
#include "automation/parameters/current_values.h"
#include "automation/parameters/given_value.h"
#include "framework/base/variant.h"
#include "platform/base/enum_value.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_links.h"

namespace vr {

// Setters call this after the field has changed. Those that find the old value already in place
// return before it, so that setting the same value again is no change.
void RDPromptingVarFieldDefinitionProxy::tellChange(ChangeCode code) {
  RecordChange();
  document()->GetReportDefinition()->Changed(code);
}

std::string RDPromptingVarFieldDefinitionProxy::ReportName() const {
  return document()->IsSubreport() ? document()->GetReportName() : "";
}

// The prompt of a database parameter cannot be set here. The check comes before the write, so a
// refused call leaves the old text.
Status RDPromptingVarFieldDefinitionProxy::SetPrompt(std::string prompt) {
  if (object().IsFromDatabase()) return QMSetError(error::notReportParameter);
  object().SetPrompt(std::move(prompt));
  tellChange(ChangeParameterEdited);
  return {};
}

void RDPromptingVarFieldDefinitionProxy::SetEditMask(Ready, std::string mask) {
  // The field's setter answers whether it took the mask, and the report hears of nothing when it
  // did not.
  if (mask != EditMask() && object().SetEditMask(std::move(mask))) tellChange(ChangeParameterEdited);
}

Status RDPromptingVarFieldDefinitionProxy::SetGroupNumber(Ready, int16_t number) {
  // The field holds an unsigned number, in which -1 would become 65535.
  if (number < 0) return E_INVALIDARG;
  object().SetGroupNumber(uint16_t(number));
  // The number is recorded and the report marked as modified, but no change code goes out as it
  // would through tellChange.
  RecordChange();
  document()->GetReportDefinition()->MarkModified();
  return {};
}

Status RDPromptingVarFieldDefinitionProxy::SetDiscreteOrRangeKind(Ready, VRDiscreteOrRangeKind kind) {
  if (!isKnownValue(kind)) return E_INVALIDARG;
  if (kind == DiscreteOrRangeKind()) return {};
  // Single values do not fit a range parameter, nor ranges a discrete one, so values of the old
  // kind must go. Clearing comes first because it can throw, and the kind is then still the old
  // one.
  ClearCurrentValues(object());
  object().SetDiscreteOrRangeKind(kind);
  tellChange(ChangeParameterEdited);
  return {};
}

// ---- Limits

Status RDPromptingVarFieldDefinitionProxy::SetEnableRangeLimit(Ready, bool enable) {
  if (object().IsFromDatabase()) return QMSetError(error::notReportParameter);
  if (enable == EnableRangeLimit()) return {};
  // SetLimits takes the whole set, so the flag is changed in a copy that keeps the stored minimum
  // and maximum.
  ParameterLimits limits = object().settings().limits;
  limits.enabled = enable;
  object().SetLimits(limits);
  tellChange(ChangeParameterEdited);
  return {};
}

Variant RDPromptingVarFieldDefinitionProxy::MinimumValue() const {
  return LimitOf(object().settings().limits, object().GetValueType(), LimitEnd::Minimum);
}
Variant RDPromptingVarFieldDefinitionProxy::MaximumValue() const {
  return LimitOf(object().settings().limits, object().GetValueType(), LimitEnd::Maximum);
}
Status RDPromptingVarFieldDefinitionProxy::SetMinimumValue(Ready, const VARIANT& value) {
  return setLimit(value, LimitEnd::Minimum);
}
Status RDPromptingVarFieldDefinitionProxy::SetMaximumValue(Ready, const VARIANT& value) {
  return setLimit(value, LimitEnd::Maximum);
}

// Sets one end and then removes the default values that no longer fit. All checks run on a copy of
// the limits, so a refusal leaves both limits and defaults alone.
Status RDPromptingVarFieldDefinitionProxy::setLimit(const VARIANT& value, LimitEnd end) {
  const FieldType type = object().GetValueType();
  ParameterLimits limits = object().settings().limits;
  if (auto s = SetLimit(limits, type, end, value)) return s;
  // Giving a limit to a report parameter also switches its limits on. For a database parameter the
  // flag is stored as it was.
  if (!object().IsFromDatabase()) limits.enabled = true;
  object().SetLimits(limits);

  if (type != FieldType::Date && type != FieldType::Time) {
    limits.enabled = true;  // only here, so that the check below is made for database parameters too
    // Runs from the back, since a deletion moves the later values down. With defaults 5, 20 and 30
    // and a new maximum of 10, it deletes index 2, then index 1, and keeps index 0. An empty list
    // ends the loop at once.
    for (size_t i = object().settings().defaults.size(); i-- > 0;)
      if (!IsWithinLimits(type, object().settings().defaults[i].value, limits))
        object().DeleteNthDefaultValue(i);
  }
  tellChange(ChangeParameterEdited);
  return {};
}

// ---- Values

// The type that a client names; without one, the parameter's own.
Result<FieldType> RDPromptingVarFieldDefinitionProxy::typeFrom(const VARIANT& given) const {
  // Callers in this class pass an empty Variant to get the parameter's own type. That type is
  // checked too, so a field of a type that no parameter can ask for is refused here.
  if (!IsVariantInteger(given, /*allowMissing=*/true)) return DISP_E_TYPEMISMATCH;
  const FieldType type = isMissing(given) ? object().GetValueType()
                                          : FromAutomationValueType(VRFieldValueType(VariantToLong(given)));
  if (!isParameterType(type)) return DISP_E_TYPEMISMATCH;
  return type;
}

Result<ValueBytes> RDPromptingVarFieldDefinitionProxy::valueFrom(const VARIANT& given, FieldType type) const {
  Result<ValueBytes> value = ParameterValueFrom(given, type);
  // Limits are looked up for `type`, which may differ from the parameter's present type. A failed
  // conversion keeps its own error and is not measured.
  if (!value.status && !IsWithinLimits(type, value.value, object().settings().limits))
    return QMSetError(error::parameterOutOfRange);
  return value;
}

// ---- Default values

Variant RDPromptingVarFieldDefinitionProxy::defaultValue(size_t index) const {
  // An index behind the last value gives a null pointer, which happens for DefaultValue when there
  // are no defaults.
  const ValueBytes* value = object().GetNthDefaultValue(index);
  return ValueToVariant(object().GetValueType(), value ? value->data() : nullptr);
}

// A refused value leaves the type as it is, and with it the other default values.
Status RDPromptingVarFieldDefinitionProxy::setDefault(size_t index, FieldType type, const VARIANT& given) {
  auto [status, value] = valueFrom(given, type);
  if (status) return status;
  // The type is set before the list is measured, so the test below sees the defaults as they are
  // after the change. An index that is no longer in the list then appends.
  object().SetValueType(type);
  if (index < object().settings().defaults.size())
    object().SetNthDefaultValue(index, std::move(value));
  else
    object().AddDefaultValue(std::move(value));
  tellChange(ChangeParameterEdited);
  return {};
}

Status RDPromptingVarFieldDefinitionProxy::SetDefaultValue(Ready, const VARIANT& value, const VARIANT& type) {
  const auto [status, known] = typeFrom(type);
  // Index 0 replaces the first default value, or adds one when there are none.
  return status ? status : setDefault(0, known, value);
}

Result<Variant> RDPromptingVarFieldDefinitionProxy::GetNthDefaultValue(int16_t position) const {
  if (!isDefaultPosition(position)) return DISP_E_BADINDEX;
  return defaultValue(size_t(position) - 1);
}

Status RDPromptingVarFieldDefinitionProxy::SetNthDefaultValue(Ready ready, int16_t position,
                                                              const VARIANT& value) {
  // With 3 default values, position 4 appends and position 5 is DISP_E_BADINDEX. With none,
  // position 1 appends.
  if (position == NumberOfDefaultValues() + 1) return AddDefaultValue(ready, value);
  if (!isDefaultPosition(position)) return DISP_E_BADINDEX;
  const auto [status, type] = typeFrom(Variant());
  return status ? status : setDefault(size_t(position) - 1, type, value);
}

Status RDPromptingVarFieldDefinitionProxy::AddDefaultValue(Ready, const VARIANT& value) {
  const auto [status, type] = typeFrom(Variant());
  // The index just behind the last value makes setDefault append.
  return status ? status : setDefault(object().settings().defaults.size(), type, value);
}

Status RDPromptingVarFieldDefinitionProxy::DeleteNthDefaultValue(Ready, int16_t position) {
  if (!isDefaultPosition(position)) return DISP_E_BADINDEX;
  object().DeleteNthDefaultValue(size_t(position) - 1);
  tellChange(ChangeParameterEdited);
  return {};
}

Result<std::string> RDPromptingVarFieldDefinitionProxy::NthValueDescription(int16_t position) const {
  // This check must come first, as the index below is used on the list without another one.
  if (!isDefaultPosition(position)) return DISP_E_BADINDEX;
  return object().settings().defaults[size_t(position) - 1].description;
}

Status RDPromptingVarFieldDefinitionProxy::SetNthValueDescription(Ready, int16_t position, std::string text) {
  if (!isDefaultPosition(position)) return DISP_E_BADINDEX;
  object().SetNthValueDescription(size_t(position) - 1, std::move(text));
  tellChange(ChangeParameterOptions);
  return {};
}

Status RDPromptingVarFieldDefinitionProxy::SetPicklistSortMethod(Ready,
                                                                 VRParameterPicklistSortMethod method) {
  if (!isKnownValue(method)) return E_INVALIDARG;
  if (method == PicklistSortMethod()) return {};
  // The field takes the method and the description flag together, so each of the two setters
  // passes the other's present value along.
  object().SetPicklistSortMethod(method, EnableSortBasedOnDesc(), /*apply=*/true);
  tellChange(ChangeParameterOptions);
  return {};
}

void RDPromptingVarFieldDefinitionProxy::SetEnableSortBasedOnDesc(Ready, bool enable) {
  if (enable == EnableSortBasedOnDesc()) return;
  object().SetPicklistSortMethod(PicklistSortMethod(), enable, /*apply=*/true);
  tellChange(ChangeParameterOptions);
}

// ---- Current values

// The main report then supplies the values.
bool RDPromptingVarFieldDefinitionProxy::isLinked() const {
  // A main report has no parent definition, so its parameters count as not linked.
  const RDReportDefinition* parent = document()->GetReportDefinition()->GetParentDefinition();
  const RDSubreportPromptingVarLinkObject* links =
      parent ? FindSubreportLinks(*parent, *document()) : nullptr;
  return links && links->FindLink(object().GetSequenceNumber());
}

bool RDPromptingVarFieldDefinitionProxy::NeedsCurrentValue() const {
  // These tests come first, so for an unused or linked parameter no current values are looked up,
  // which could throw.
  if (!object().IsUsed() || isLinked()) return false;
  const DSPromptingVarValue* values = FindCurrentValues(object());
  // A null is an answer too. A parameter with the value 5 or with a null needs nothing more, while
  // one without any values does.
  return !IsCurrentValueSet() && !(values && values->IsNullValue());
}

bool RDPromptingVarFieldDefinitionProxy::IsCurrentValueSet() const {
  const DSPromptingVarValue* values = FindCurrentValues(object());
  return values && (values->GetDiscreteCount() || values->GetRangeCount());
}

Variant RDPromptingVarFieldDefinitionProxy::CurrentValue() const {
  const DSPromptingVarValue* values = FindCurrentValues(object());
  // Shows just the first single value; further ones are read with GetNthCurrentValue.
  return ValueToVariant(object().GetValueType(), values ? values->GetDiscreteValue(0) : nullptr);
}

Status RDPromptingVarFieldDefinitionProxy::SetCurrentValue(Ready, const VARIANT& given,
                                                           const VARIANT& givenType) {
  const auto [refused, type] = typeFrom(givenType);
  if (refused) return refused;
  const auto [status, value] = valueFrom(given, type);
  if (status) return status;
  // The type changes after both checks and before the value is stored, because new values are made
  // from the field and should find it with the type that the bytes have.
  object().SetValueType(type);
  GiveCurrentValue(object(), value, Giving::Replace);
  tellChange(ChangeParameterEdited);
  return {};
}

int16_t RDPromptingVarFieldDefinitionProxy::NumberOfCurrentValues() const {
  // Ranges are not counted here, so a parameter that has just ranges answers 0.
  const DSPromptingVarValue* values = FindCurrentValues(object());
  return values ? int16_t(values->GetDiscreteCount()) : 0;
}

int16_t RDPromptingVarFieldDefinitionProxy::NumberOfCurrentRanges() const {
  const DSPromptingVarValue* values = FindCurrentValues(object());
  return values ? int16_t(values->GetRangeCount()) : 0;
}

Result<Variant> RDPromptingVarFieldDefinitionProxy::GetNthCurrentValue(int16_t position) const {
  if (position < 1 || position > NumberOfCurrentValues()) return DISP_E_BADINDEX;
  // The position check vouches for the pointer: without current values the count is 0, and each
  // position has been refused.
  return ValueToVariant(object().GetValueType(),
                        FindCurrentValues(object())->GetDiscreteValue(size_t(position) - 1));
}

Status RDPromptingVarFieldDefinitionProxy::GetNthCurrentRange(int16_t position, VARIANT& start, VARIANT& end,
                                                              VRRangeInfo& info) const {
  // Both are made empty before the first return, so a client can clear them even when the position
  // is wrong. `info` is not written in that case.
  VariantInit(&start);
  VariantInit(&end);
  if (position < 1 || position > NumberOfCurrentRanges()) return DISP_E_BADINDEX;
  const DSPromptingVarValue::Range& range = *FindCurrentValues(object())->GetRange(size_t(position) - 1);
  info = VRRangeInfo(range.info);
  if (auto s = hand(ValueToVariant(object().GetValueType(), range.start.data()), &start)) return s;
  return hand(ValueToVariant(object().GetValueType(), range.end.data()), &end);
}

// The errors here and in newRange speak of the given value: "Parameter field value is not range."
Result<ValueBytes> RDPromptingVarFieldDefinitionProxy::newValue(const VARIANT& given) const {
  // A parameter that takes both kinds passes here and in newRange.
  if (DiscreteOrRangeKind() == vrRangeValue) return QMSetError(error::parameterNotRange);
  const auto [refused, type] = typeFrom(Variant());
  if (refused) return refused;
  return valueFrom(given, type);
}

// An open end is stored as the other one.
Result<DSPromptingVarValue::Range> RDPromptingVarFieldDefinitionProxy::newRange(const VARIANT& givenStart,
                                                                                const VARIANT& givenEnd,
                                                                                VRRangeInfo info) const {
  const auto both = [&](int32_t a, int32_t b) {
    // Tests for two flags that contradict each other, not for either one alone.
    return (info & a) && (info & b);
  };
  if (DiscreteOrRangeKind() == vrDiscreteValue) return QMSetError(error::parameterNotDiscrete);
  // This holds for open ranges too: the bound that is not used must still come in a variant of the
  // same type as the other.
  if (givenStart.vt != givenEnd.vt) return DISP_E_TYPEMISMATCH;
  // 15 is the sum of the four flags. A missing bound cannot be included, and only one may be missing.
  if (info < 0 || info > 15 || both(vrRangeNoLowerBound, vrRangeIncludeLowerBound) ||
      both(vrRangeNoUpperBound, vrRangeIncludeUpperBound) || both(vrRangeNoLowerBound, vrRangeNoUpperBound))
    return E_INVALIDARG;

  const auto [refused, type] = typeFrom(Variant());
  if (refused) return refused;
  // With no lower bound and an end of 10, start and end both become 10, and the flags alone say
  // that the range is open. CheckRange then finds the order right and tests the limits against the
  // one bound that was given.
  auto [startStatus, start] = ParameterValueFrom(info & vrRangeNoLowerBound ? givenEnd : givenStart, type);
  if (startStatus) return startStatus;
  auto [endStatus, end] = ParameterValueFrom(info & vrRangeNoUpperBound ? givenStart : givenEnd, type);
  if (endStatus) return endStatus;
  if (auto s = CheckRange(type, start, end, object().settings().limits)) return s;
  return DSPromptingVarValue::Range{std::move(start), std::move(end), uint8_t(info)};
}

Status RDPromptingVarFieldDefinitionProxy::AddCurrentValue(Ready, const VARIANT& given) {
  const auto [refused, value] = newValue(given);
  if (refused) return refused;
  GiveCurrentValue(object(), value, Giving::Add);
  tellChange(ChangeParameterEdited);
  return {};
}

Status RDPromptingVarFieldDefinitionProxy::AddCurrentRange(Ready, const VARIANT& start, const VARIANT& end,
                                                           VRRangeInfo info) {
  const auto [refused, range] = newRange(start, end, info);
  if (refused) return refused;
  // The qualifier is needed, since the member of the same name hides the free function.
  vr::AddCurrentRange(object(), range);
  tellChange(ChangeParameterEdited);
  return {};
}

Status RDPromptingVarFieldDefinitionProxy::TakeCurrentValues(std::span<const ComPtr<IParameterValue>> given) {
  // Everything is converted and checked into this list before the old values are cleared, so a
  // value refused by newValue or newRange leaves them in place.
  std::vector<std::variant<ValueBytes, DSPromptingVarValue::Range>> taken;
  for (const ComPtr<IParameterValue>& one : given) {
    Variant start, end;
    VARIANT_BOOL isRange = VARIANT_FALSE;
    VRRangeInfo info{};
    refuse(one->get_StartValue(start.out()));
    refuse(one->get_EndValue(end.out()));
    refuse(one->get_RangeValue(&isRange));
    refuse(one->get_rangeInfo(&info));
    // Serves both kinds of result: it keeps the checked value, or passes on the status that ends
    // the call.
    const auto take = [&](auto checked) {
      if (!checked.status) taken.emplace_back(std::move(checked.value));
      return checked.status;
    };
    // For a single value the start alone counts, and the end that was read is not used.
    if (auto s = isRange ? take(newRange(start, end, info)) : take(newValue(start))) return s;
  }
  // From here on values are written. An empty list ends with the parameter cleared.
  ClearCurrentValues(object());
  for (const auto& one : taken) {
    // Each one is added to those before it, except that a null replaces them.
    if (auto* value = std::get_if<ValueBytes>(&one))
      GiveCurrentValue(object(), *value, Giving::Add);
    else
      vr::AddCurrentRange(object(), std::get<DSPromptingVarValue::Range>(one));
  }
  return {};
}

void RDPromptingVarFieldDefinitionProxy::ClearCurrentValueAndRange(Ready) {
  // Single values and ranges both go. The default values, limits and type stay as they are.
  ClearCurrentValues(object());
}

}  // namespace vr
