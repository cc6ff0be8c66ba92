// What the formulas of a dictionary or a query see of it: its fields, with the values of the current record.
#pragma once
#include "formula/host.h"
#include "formula/variables/value_set.h"

namespace vr {

class DictFieldManagerBase;

class DictFormulaInterface final : public FLFormulaInterface {
 public:
  explicit DictFormulaInterface(DictFieldManagerBase&);  // The manager outlives it.

  FLVariableValueSet* GetRecordSourceState() override {
    return variables_.get();
  }  // Also: GetVariableValueSet.
  bool ForEachField(const std::function<bool(FLField&)>& visit) override;
  // A name that nothing has gives null, and no failure.
  ErrorCode LookupField(std::string_view name, FLField*&) override;
  // Only the document's fields and formulas have values. Also: GetCurrentValue.
  ErrorCode GetFieldData(FLField&, FLDataValue&) override;

  bool IsRecordDataOnly() override { return true; }  // Without a report, letter case counts.
  void* GetUserFunctionState() override { return context_; }  // Also: GetUserFunctionContext.
  void SetUserFunctionContext(void* context) { context_ = context; }

 private:
  DictFieldManagerBase& manager_;
  const Ref<FLVariableValueSet> variables_;
  void* context_ = nullptr;
};

}  // namespace vr
