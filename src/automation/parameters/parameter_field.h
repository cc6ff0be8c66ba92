// A parameter of the report, as clients set it up and answer it. Positions count from 1.
#pragma once
#include "automation/fields/field_proxy.h"
#include "model/IParameterValue.h"
#include "report/definition/change.h"
#include "report/fields/parameter_field.h"
#include "report/sources/prompting_value.h"
#include "served/IParameterFieldDefinition.h"

namespace vr {

enum class LimitEnd;

// A setting as one line: where it lies, how it is set, and what the report is told when it has changed.
template <auto Member, auto Setter>
struct ParameterSetting {
  static constexpr Need readNeed = Need::Object, need = Need::Ready;
  ChangeCode told = ChangeParameterEdited;

  template <class Body>
  auto get(Body& body) const {
    return body.object().settings().*Member;
  }
  template <class Body, class Value>
  Status put(Body& body, Value value) const {
    if (get(body) == value) return {};
    (body.object().*Setter)(value);
    body.tellChange(told);
    return {};
  }
};

class RDPromptingVarFieldDefinitionProxy
    : public Faces<RDPromptingVarFieldDefinitionProxy, FieldProxyOf<RDPromptingVarFieldDefinition>,
                   IParameterFieldDefinition, IFieldDefinition> {
  using Field = RDPromptingVarFieldDefinition;
  using Settings = ParameterSettings;

 public:
  using Faces::Faces;
  void tellChange(ChangeCode);

  const std::string& ParameterFieldName() const { return object().GetName(); }
  std::string ReportName() const;  // The name of the subreport; empty for a main report.
  const std::string& Prompt() const { return object().settings().prompt; }
  Status SetPrompt(std::string);
  VRParameterFieldType ParameterType() const { return object().settings().parameterType; }
  const std::string& EditMask() const { return object().settings().editMask; }
  void SetEditMask(Ready, std::string);  // Only texts take a mask. For others it stays empty.

  static constexpr ParameterSetting<&Settings::disallowEditing, &Field::SetDisallowEditing> DisallowEditing{};
  static constexpr ParameterSetting<&Settings::nullAllowed, &Field::SetNullAllowed> EnableNullValue{};
  static constexpr ParameterSetting<&Settings::multipleValues, &Field::SetEnableMultipleValues>
      EnableMultipleValues{};
  static constexpr ParameterSetting<&Settings::placeInGroup, &Field::SetPlaceInGroup> PlaceInGroup{};
  static constexpr ParameterSetting<&Settings::exclusiveGroup, &Field::SetEnableExclusiveGroup>
      EnableExclusiveGroup{};
  static constexpr ParameterSetting<&Settings::showDescriptionOnly, &Field::SetEnableShowDescriptionOnly>
      EnableShowDescriptionOnly{ChangeParameterOptions};
  int16_t GroupNumber() const { return int16_t(object().settings().groupNumber); }
  Status SetGroupNumber(Ready, int16_t);
  VRDiscreteOrRangeKind DiscreteOrRangeKind() const { return object().GetDiscreteOrRangeKind(); }
  Status SetDiscreteOrRangeKind(Ready, VRDiscreteOrRangeKind);  // Another kind drops the current values.

  // ---- Limits. Default values beyond them go, but for those of dates and times.
  bool EnableRangeLimit() const { return object().settings().limits.enabled; }
  Status SetEnableRangeLimit(Ready, bool);
  Variant MinimumValue() const;
  Status SetMinimumValue(Ready, const VARIANT&);
  Variant MaximumValue() const;
  Status SetMaximumValue(Ready, const VARIANT&);

  // ---- Default values
  bool IsDefaultValueSet() const { return NumberOfDefaultValues() > 0; }
  Variant DefaultValue() const { return defaultValue(0); }
  // `type` is a VRFieldValueType, which becomes that of the parameter. Without it, the parameter's type
  // stays. SetCurrentValue does the same.
  Status SetDefaultValue(Ready, const VARIANT& value, const VARIANT& type);
  int16_t NumberOfDefaultValues() const { return int16_t(object().settings().defaults.size()); }
  Result<Variant> GetNthDefaultValue(int16_t) const;
  Status SetNthDefaultValue(Ready, int16_t, const VARIANT&);  // The position behind the last appends.
  Status AddDefaultValue(Ready, const VARIANT&);
  Status DeleteNthDefaultValue(Ready, int16_t);
  Result<std::string> NthValueDescription(int16_t) const;
  Status SetNthValueDescription(Ready, int16_t, std::string);
  VRParameterPicklistSortMethod PicklistSortMethod() const { return object().settings().sortMethod; }
  Status SetPicklistSortMethod(Ready, VRParameterPicklistSortMethod);
  bool EnableSortBasedOnDesc() const { return object().settings().sortOnDescription; }
  void SetEnableSortBasedOnDesc(Ready, bool);

  // ---- What the next run takes
  bool NeedsCurrentValue() const;
  bool IsCurrentValueSet() const;
  Variant CurrentValue() const;  // empty for a range
  Status SetCurrentValue(Ready, const VARIANT& value, const VARIANT& type);
  int16_t NumberOfCurrentValues() const;
  int16_t NumberOfCurrentRanges() const;
  Result<Variant> GetNthCurrentValue(int16_t) const;
  Status GetNthCurrentRange(int16_t, VARIANT& start, VARIANT& end, VRRangeInfo&) const;
  Status AddCurrentValue(Ready, const VARIANT&);
  Status AddCurrentRange(Ready, const VARIANT& start, const VARIANT& end, VRRangeInfo);
  void ClearCurrentValueAndRange(Ready);
  // Puts these values in the place of all others, as a viewer does with each of its requests: the report is
  // not told, and keeps the pages that it has for them. If one does not fit, all stay as they were.
  Status TakeCurrentValues(std::span<const ComPtr<IParameterValue>>);

 private:
  Result<ValueBytes> newValue(const VARIANT&) const;
  Result<DSPromptingVarValue::Range> newRange(const VARIANT& start, const VARIANT& end, VRRangeInfo) const;
  Variant defaultValue(size_t) const;
  bool isDefaultPosition(int32_t position) const {
    return position >= 1 && position <= NumberOfDefaultValues();
  }
  Status setDefault(size_t, FieldType, const VARIANT&);
  Status setLimit(const VARIANT&, LimitEnd);
  Result<FieldType> typeFrom(const VARIANT&) const;
  Result<ValueBytes> valueFrom(const VARIANT&, FieldType) const;
  bool isLinked() const;
};

}  // namespace vr
