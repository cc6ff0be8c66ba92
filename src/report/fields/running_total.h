// A summary that grows record by record: one condition says which records count, another when it starts anew.
//
//   128 { 126, evaluate condition, reset condition }
//   condition   kind, then: nothing | a field | a group number from 1 | a formula
#pragma once
#include <array>

#include "report/fields/running_totals.h"
#include "report/fields/summary_field.h"

namespace vr {

// Several running totals may share one.
class RDRunningTotalCondition : public QMObjectWithDependencies, public RefCounted {
 public:
  explicit RDRunningTotalCondition(VRRunningTotalCondition = vrRTEvalNoCondition);
  ~RDRunningTotalCondition() override;

  VRRunningTotalCondition GetConditionKind() const { return kind_; }
  RDFieldDefinition* GetConditionField() const { return field_.get(); }
  RDAreaPair* GetGroupArea() const { return group_; }
  uint16_t GetGroupNumber() const;  // from 1
  RDFormulaFieldDefinition* GetConditionFormula() const;

  // Drops what the kind does not need. Answers false if nothing changed.
  bool SetConditionKind(VRRunningTotalCondition);
  bool SetConditionField(RDFieldDefinition*);
  void SetConditionFormula(RDFormulaFieldDefinition*);
  void SetGroupArea(RDAreaPair*);
  // For use while the areas are not loaded yet.
  void SetGroupNumber(uint16_t number) { groupNumber_ = number; }

  bool IsEqual(const QMObject*) const override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode WriteEmbeddedDescription(QMArchive&) const;

 private:
  VRRunningTotalCondition kind_;
  FieldReference field_{this};
  uint16_t groupNumber_ = 0;
  RDAreaPair* group_ = nullptr;
  FormulaReference formula_{this};
};

class RDRunningTotalFieldDefinition : public RDSummaryFieldDefinitionBase, public RunningTotal {
 public:
  static constexpr FieldKind kKind = FieldKind::RunningTotal;
  // Makes an empty field, to be filled by reading.
  explicit RDRunningTotalFieldDefinition(RDFieldManagerBase* owner = nullptr);
  RDRunningTotalFieldDefinition(RDFieldManagerBase* owner, const SummaryOperands&, std::string name,
                                Ref<RDRunningTotalCondition> evaluate, Ref<RDRunningTotalCondition> reset);
  ~RDRunningTotalFieldDefinition() override;

  FieldKind GetStorageKind() const final { return kKind; }
  RDRunningTotalCondition& GetEvaluateCondition() const { return *evaluate_; }
  RDRunningTotalCondition& GetResetCondition() const { return *reset_; }
  Condition CountsWhen() const final;
  Condition ResetsWhen() const final;
  ErrorCode AttachConditions();  // Call it once the areas are loaded.

  void SetSummarizedField(RDFieldDefinition*) override;
  bool HasLostField() const { return hasLostField_; }  // What it summed has gone, and nothing took its place.
  void SetSummaryOperation(VRSummaryType, bool update) override;
  FieldType GetNameAndValueType(std::string& name) const final;
  bool IsStringSensitive() const final;
  bool DependsOnFormula(FLFormula&) const final;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  void EnumerateFields(FieldCollector&, FieldWalk) final;

  ErrorCode WriteEmbeddedDescription(QMArchive&) const override;

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;
  std::vector<RDFieldDefinition*> operandFields() const override;
  std::array<RDRunningTotalCondition*, 2> conditions() const { return {evaluate_.get(), reset_.get()}; }

  Ref<RDRunningTotalCondition> evaluate_, reset_;  // never null
  bool hasLostField_ = false;
};

}  // namespace vr
