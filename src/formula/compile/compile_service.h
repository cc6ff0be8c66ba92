// How the report has its formulas compiled. An error is the thread's current one, with its place in the text.
#pragma once
#include "formula/host.h"

namespace vr {

class FLFormulaHolder {
 public:
  explicit FLFormulaHolder(FLFormulaInterface& host) : host_(host) {}
  virtual ~FLFormulaHolder() = default;
  void Initialize();  // marks all formulas of the host stale
  // The field that a text such as "Sum({orders.net}, {orders.region})" names; it is made when it is missing.
  ErrorCode ResolveFieldExpression(std::string_view text, FLFieldRef& field);

 protected:
  FLFormulaInterface& host_;
};

class FLFormulaCompileService : public FLFormulaHolder {
 public:
  using FLFormulaHolder::FLFormulaHolder;
  ErrorCode Compile(FLFormula&);  // The result may have any type.
  // These two fail if the result has another type; that of a condition must be a boolean.
  ErrorCode CompileWithValueType(FLFormula&, FieldType);
  ErrorCode CompileCondition(FLFormula&);
};

}  // namespace vr
