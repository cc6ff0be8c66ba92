// Fields that sum up others: summaries of a group or the report, and running totals.
#pragma once
#include "automation/fields/field_proxy.h"
#include "automation/served/field_argument.h"
#include "report/bands/areas.h"
#include "report/fields/running_total.h"
#include "report/fields/summary_field.h"
#include "served/IRunningTotalFieldDefinition.h"
#include "served/ISummaryFieldDefinition.h"

namespace vr {

// What clients can do with summaries and with running totals.
class RDSummaryFieldDefinitionBaseProxy : public RDFieldDefinitionProxy {
 public:
  explicit RDSummaryFieldDefinitionBaseProxy(QMObjectWithProxy& object) : RDFieldDefinitionProxy(object) {}

  RDFieldDefinition* SummarizedField() const { return summary().GetSummarizedField(); }
  // Where the operation has no result for the field, its usual one takes over: texts are counted.
  Status SetSummarizedField(Ready, const FieldArgument&);
  RDFieldDefinition* SecondarySummarizedField() const { return summary().GetSecondarySummarizedField(); }
  Status SetSecondarySummarizedField(Ready, const FieldArgument&);
  int32_t SummaryOperationParameter() const { return summary().GetOperationParameter(); }
  Status SetSummaryOperationParameter(Ready, int32_t);  // the low 16 bits
  VRSummaryType SummaryType() const { return summary().GetSummaryOperation(); }
  Status SetSummaryType(Ready, VRSummaryType);  // Does nothing without a summarized field.
  VRHierarchicalSummaryType HierarchicalSummaryType() const { return summary().GetHierarchicalSummaryType(); }
  Status SetHierarchicalSummaryType(Ready, VRHierarchicalSummaryType);

 protected:
  // A field that rests on this one would never have a value: E_INVALIDARG. Nor can a group's total take one
  // that only pages know.
  Status checkOperand(RDFieldDefinition&) const;
  void changed() const;

 private:
  // Formulas that name the summary as it was find or make another one. It ends if nothing else uses it.
  Status change(const std::function<void(RDSummaryFieldDefinitionBase&)>&);
  RDSummaryFieldDefinitionBase& summary() const {
    return static_cast<RDSummaryFieldDefinitionBase&>(field());
  }
};

class RDSummaryFieldDefinitionProxy
    : public Faces<RDSummaryFieldDefinitionProxy,
                   ProxyOf<RDSummaryFieldDefinition, RDSummaryFieldDefinitionBaseProxy>,
                   ISummaryFieldDefinition, IFieldDefinition> {
 public:
  using Faces::Faces;
  RDArea* HeaderArea() const;  // This and the next are null for the summary of a cross-tab.
  RDArea* FooterArea() const;
  bool ForCrossTab() const { return object().GetLocationKind() == SummaryLocation::CrossTab; }
};

// A running total's two conditions are alike: which records count, and when the total starts anew. What
// another kind of condition would have is error::runningTotalConditionMismatch.
class RDRunningTotalFieldDefinitionProxy
    : public Faces<RDRunningTotalFieldDefinitionProxy,
                   ProxyOf<RDRunningTotalFieldDefinition, RDSummaryFieldDefinitionBaseProxy>,
                   IRunningTotalFieldDefinition, IFieldDefinition> {
 public:
  using Faces::Faces;
  const std::string& RunningTotalFieldName() const { return object().GetName(); }

  VRRunningTotalCondition EvaluateCondition() const { return evaluate().GetConditionKind(); }
  VRRunningTotalCondition ResetCondition() const { return reset().GetConditionKind(); }
  void SetNoEvaluateCondition(Ready) { setNone(evaluate()); }
  void SetNoResetCondition(Ready) { setNone(reset()); }

  Result<int16_t> EvaluateGroupNumber() const { return groupNumber(evaluate()); }  // from 1
  Result<int16_t> ResetGroupNumber() const { return groupNumber(reset()); }
  Status SetEvaluateGroupNumber(Ready, int16_t number) { return setGroupNumber(evaluate(), number); }
  Status SetResetGroupNumber(Ready, int16_t number) { return setGroupNumber(reset(), number); }

  Result<RDFieldDefinition*> EvaluateConditionField() const { return conditionField(evaluate()); }
  Result<RDFieldDefinition*> ResetConditionField() const { return conditionField(reset()); }
  Status SetEvaluateConditionField(Ready, const FieldArgument& field) { return setField(evaluate(), field); }
  Status SetResetConditionField(Ready, const FieldArgument& field) { return setField(reset(), field); }

  Result<std::string> EvaluateConditionFormula() const { return formulaText(evaluate()); }
  Result<std::string> ResetConditionFormula() const { return formulaText(reset()); }
  Status SetEvaluateConditionFormula(Ready, std::string text) { return setFormula(evaluate(), text); }
  Status SetResetConditionFormula(Ready, std::string text) { return setFormula(reset(), text); }

 private:
  using Condition = RDRunningTotalCondition;
  Condition& evaluate() const { return object().GetEvaluateCondition(); }
  Condition& reset() const { return object().GetResetCondition(); }

  Result<int16_t> groupNumber(const Condition&) const;
  Result<RDFieldDefinition*> conditionField(const Condition&) const;
  Result<std::string> formulaText(const Condition&) const;
  void setNone(Condition&);
  Status setGroupNumber(Condition&, int16_t);
  Status setField(Condition&, const FieldArgument&);
  Status setFormula(Condition&, const std::string&);
  void start(Condition&, VRRunningTotalCondition);
};

}  // namespace vr
