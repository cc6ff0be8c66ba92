// The report's built-in values, the names of its groups, and expressions that the database computes.
//
//   120 { 113, type }
//   121 { 113, group kind, group number, text }
//   129 { 113, expression, valid, count, references }
#pragma once
#include "model/enums.h"
#include "platform/base/enum_size.h"
#include "report/fields/field_definition.h"
#include "report/fields/group_owner.h"
#include "report/fields/named_fields.h"

namespace vr {

class RDGroupOptions;

inline constexpr int32_t kSpecialVarTypes = enumSize<VRSpecialVarType>();

class RDSpecialVarFieldDefinition : public RDFieldDefinition {
 public:
  static constexpr FieldKind kKind = FieldKind::SpecialVar;
  explicit RDSpecialVarFieldDefinition(RDFieldManagerBase* owner = nullptr,
                                       VRSpecialVarType = vrSVTPrintDate);
  ~RDSpecialVarFieldDefinition() override;

  FieldKind GetStorageKind() const final { return kKind; }
  VRSpecialVarType GetSpecialType() const { return specialType_; }
  bool IsTotalPageCount() const final { return specialType_ == vrSVTTotalPageCount; }
  EvaluationLevel GetEvaluationLevel() const final;
  bool IsEqual(const QMObject*) const override;
  void AddUse() final;  // "Page N of M" counts the two fields that it is made of
  void ReleaseUse() final;
  void AddHold() final;
  void ReleaseHold() final;
  std::string GetFormulaName() const final;
  std::string GetShortName() const final { return GetFormulaName(); }
  std::string GetFormulaReference() const final;

  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;
  ErrorCode describeKind(QMTSLVStream&, uint8_t& flags) const override;
  ErrorCode transferType(FieldSink&);
  void takeValueType();
  std::vector<FieldReference> countParts(CountedAs) const;

  VRSpecialVarType specialType_;
  std::vector<FieldReference> usedParts_, heldParts_;
};

// How formulas name a group in a call: {Orders.Date}, "monthly". Empty when they cannot.
std::string groupArguments(const RDGroupOptions&);

// Ends with its last use, unless it is held.
class RDGroupNameFieldDefinition : public RDFieldDefinition {
 public:
  static constexpr FieldKind kKind = FieldKind::GroupName;
  explicit RDGroupNameFieldDefinition(RDFieldManagerBase* owner = nullptr, GroupOwner = GroupOwner::None,
                                      uint16_t number = 0);

  FieldKind GetStorageKind() const final { return kKind; }
  GroupOwner GetGroupKind() const { return groupKind_; }
  // Counts from 0. A cross-tab's group has the cross-tab's identifier in the high byte.
  uint16_t GetGroupNumber() const { return groupNumber_; }
  void SetGroup(GroupOwner kind, uint16_t number) {
    groupKind_ = kind;
    groupNumber_ = number;
  }
  const RDGroupOptions* FindGroup() const;  // null: it is gone, or not yet read
  RDFieldDefinition* GetConditionField() const;
  void SetAttachedField(RDFieldDefinition* field) { attached_.Set(field); }  // the group's name formula

  FieldType GetValueType() const final;
  EvaluationLevel GetEvaluationLevel() const final { return EvaluationLevel::WhilePrinting; }
  bool IsEqual(const QMObject*) const override;
  bool DependsOnFormula(FLFormula&) const final;
  void ReleaseUse() final;
  void ReleaseHold() final;
  std::string GetFormulaName() const final;
  std::string GetShortName() const final { return GetFormulaName(); }
  std::string GetFormulaReference() const final;
  FieldType GetNameAndValueType(std::string& name) const final;
  void EnumerateFields(FieldCollector&, FieldWalk) final;

  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;
  ErrorCode SerializeEx(QMArchive&) override;

  std::string storedText;  // It is only stored.

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;
  ErrorCode describeKind(QMTSLVStream&, uint8_t& flags) const override;
  ErrorCode transferGroup(FieldSink&);

  GroupOwner groupKind_;
  uint16_t groupNumber_;
  FieldReference attached_{nullptr, CountedAs::Nothing};
};

class RDSQLExpressionFieldDefinition : public RDFieldDefinition {
 public:
  static constexpr FieldKind kKind = FieldKind::SQLExpression;
  explicit RDSQLExpressionFieldDefinition(RDFieldManagerBase* owner = nullptr, std::string name = {});
  ~RDSQLExpressionFieldDefinition() override;

  FieldKind GetStorageKind() const final { return kKind; }
  EvaluationLevel GetEvaluationLevel() const final { return EvaluationLevel::WhileReading; }
  const std::string& GetExpressionText() const { return text_; }
  void SetExpressionText(std::string);
  ErrorCode Check();  // Does nothing while its owner is busy. Its error tells where the text is wrong.
  bool IsValid() const { return valid_; }
  uint32_t GetSerial() const { return serial_; }  // by which an error names it; never used again
  void SetValueType(FieldType);
  void SetLength(uint16_t);
  std::vector<RDFieldDefinition*> GetReferencedFields() const;
  bool DropReferencedFields();  // Answers false if it had none.

  void AddUse() final;
  void ReleaseUse() final;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode ResolveFieldReferences(std::span<const DeferredFieldReference>) override;
  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;

  bool changed = false;  // A field that it names has changed or gone. Only tests read it.

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;

  const uint32_t serial_;
  std::string text_;
  NamedFields named_{*this};
  bool valid_ = false;
};

}  // namespace vr
