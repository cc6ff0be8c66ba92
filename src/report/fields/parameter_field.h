// A value that the report asks for before it runs. What the user answers lies with the data source.
//
//   122 { 113, sequence number, prompt, ... }
#pragma once
#include "model/enums.h"
#include "report/fields/field_definition.h"

namespace vr {

struct ParameterLimits {
  bool enabled = false;
  double minimum = 0, maximum = 0;  // Plain numbers, no hundredths. For a string they limit its length.
  int32_t minimumDate = kNoDate, maximumDate = kNoDate;
  int32_t minimumTime = kNoTime, maximumTime = kNoTime;
  DateTime minimumDateTime, maximumDateTime;
  bool operator==(const ParameterLimits&) const = default;
};

struct ParameterDefault {
  ValueBytes value;
  std::string description;
  bool operator==(const ParameterDefault&) const = default;
};

// All about a parameter but its name and its type.
struct ParameterSettings {
  std::string prompt;
  ParameterLimits limits;
  std::string editMask;
  std::vector<ParameterDefault> defaults;
  VRParameterFieldType parameterType = vrReportParameter;
  bool nullAllowed = true;
  int32_t optionWord = 0;  // of a database's parameter; 1: nobody is asked for its value
  int16_t optionFlag = 0;  // kMadeForLink (report/objects/subreport_links.h), or 0
  std::string linkedFieldName;  // the formula name of the field whose values are offered
  bool disallowEditing = false;
  bool multipleValues = false, discreteValues = true, rangeValues = false, discreteAndRangeValues = false;
  bool placeInGroup = false;  // booleans are asked for in groups
  uint16_t groupNumber = 0;
  bool exclusiveGroup = true;
  bool showDescriptionOnly = false, sortOnDescription = false;
  VRParameterPicklistSortMethod sortMethod = vrNoSort;
  std::string creationName;  // Renaming leaves it as it is. Empty means the present name.

  VRDiscreteOrRangeKind GetDiscreteOrRangeKind() const;
  bool operator==(const ParameterSettings&) const = default;
};

// What an embedded description holds after its kind.
struct ParameterDescription {
  std::string name;
  uint16_t sequenceNumber = 0;
  FieldType type = FieldType::String;
  ParameterSettings settings;

  ErrorCode Serialize(QMArchive&);  // Writes or reads, as the archive does.
};

bool isPasswordMask(std::string_view editMask);

class RDPromptingVarFieldDefinition : public RDFieldDefinition {
 public:
  static constexpr FieldKind kKind = FieldKind::Parameter;
  // Makes an empty field, to be filled by reading.
  explicit RDPromptingVarFieldDefinition(RDFieldManagerBase* owner = nullptr);
  RDPromptingVarFieldDefinition(RDFieldManagerBase* owner, std::string name, FieldType,
                                ParameterSettings = {});
  RDPromptingVarFieldDefinition(const RDPromptingVarFieldDefinition& other, RDFieldManagerBase* owner);

  FieldKind GetStorageKind() const final { return kKind; }
  EvaluationLevel GetEvaluationLevel() const final { return EvaluationLevel::BeforeReading; }
  uint16_t GetSequenceNumber() const { return sequenceNumber_; }  // no other parameter of the report has it
  const ParameterSettings& settings() const { return settings_; }
  bool IsFromDatabase() const { return settings_.parameterType != vrReportParameter; }
  const std::string& GetDatabaseParameterName() const;
  bool AllowsMultipleValues() const final { return settings_.multipleValues; }
  bool AllowsDiscreteValues() const final { return settings_.discreteValues; }
  bool AllowsRangeValues() const final { return settings_.rangeValues; }
  VRDiscreteOrRangeKind GetDiscreteOrRangeKind() const { return settings_.GetDiscreteOrRangeKind(); }
  bool IsAskedInGroup() const { return GetValueType() == FieldType::Boolean && settings_.placeInGroup; }

  void SetValueType(FieldType);  // A new type drops the default values and the linked field.
  void SetDatabaseParameterName(std::string name) { settings_.creationName = std::move(name); }
  void SetPrompt(std::string prompt) { settings_.prompt = std::move(prompt); }
  void SetLimits(const ParameterLimits& limits) { settings_.limits = limits; }
  bool SetEditMask(std::string);  // Answers false unless the parameter is a string.
  void SetParameterType(VRParameterFieldType type) { settings_.parameterType = type; }
  void SetNullAllowed(bool allowed) { settings_.nullAllowed = allowed; }
  void SetOptionWord(int32_t word) { settings_.optionWord = word; }
  void SetOptionFlag(int16_t flag) { settings_.optionFlag = flag; }
  void SetLinkedFieldName(std::string name) { settings_.linkedFieldName = std::move(name); }
  void SetDisallowEditing(bool disallow) { settings_.disallowEditing = disallow; }
  void SetEnableShowDescriptionOnly(bool only) { settings_.showDescriptionOnly = only; }
  // With `apply`, a new order also sorts the default values that are there.
  void SetPicklistSortMethod(VRParameterPicklistSortMethod, bool onDescription, bool apply);
  // The following setters send HintParameterOptionsChanged.
  void SetEnableMultipleValues(bool);
  void SetDiscreteOrRangeKind(VRDiscreteOrRangeKind);
  void SetPlaceInGroup(bool);
  void SetGroupNumber(uint16_t);
  void SetEnableExclusiveGroup(bool);

  // ---- Default values. False and null: there is none of that index.
  const ValueBytes* GetNthDefaultValue(size_t) const;
  bool SetNthDefaultValue(size_t, ValueBytes);  // a null value deletes the entry
  void AddDefaultValue(ValueBytes, std::string description = {});
  bool DeleteNthDefaultValue(size_t);
  void ClearDefaultValues() { settings_.defaults.clear(); }
  bool GetNthValueDescription(size_t, std::string&) const;
  bool SetNthValueDescription(size_t, std::string);

  std::string GetFormulaName() const final;  // a name that begins with "&" gets no "?"
  std::string GetShortName() const final { return GetFormulaName(); }

  ErrorCode ResolveFieldReferences(std::span<const DeferredFieldReference>) override;
  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  ErrorCode SerializeEx(QMArchive&) override;

  int32_t stateWord = 1;  // 0: each run takes the value that the database has. Copied, not stored.

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;
  void takeStored(uint16_t sequenceNumber, FieldType, ParameterSettings);
  void takeSequenceNumber(uint16_t stored);
  void takeValueType(FieldType);
  void allowOnlyOneValue();
  template <class T>
  void setOption(T ParameterSettings::*, T value);

  uint16_t sequenceNumber_ = 0;
  ParameterSettings settings_;
};

}  // namespace vr
