// A formula computes no summaries, group names or special values: the report finds or makes a field for such
// a call, and the call becomes a reference to it.
//
//   Sum(field [, group])                       a group is:  field [, "condition"]
//   Correlation(field, field [, group])
//   NthLargest(number, field [, group])
//   PercentOfSum(field [, group [, group of the total]])
//   GroupName(group)
//   PageNumber
#pragma once
#include "formula/builtins/builtin.h"
#include "formula/compile/type_rules.h"

namespace vr {

// A failure has its reason as its cause. error::badParseTree for the calls of all other functions.
bool FLReplaceCallByField(FLFormulaCompiler&, FLNodePtr& call);

namespace check {

inline constexpr Requirement kNumericField{kAmounts, {}, error::numericFieldRequired};
inline constexpr Requirement kScalarField{kScalars, {}, error::fieldRequired};
bool RequireField(FLFormulaCompiler&, const FLParseNode&, const Requirement&);

// The percentile, or the rank, in front of the field: a whole literal that the function can take.
bool RequireRank(FLFormulaCompiler&, const FLParseNode&, FLFunctionId);

}  // namespace check
}  // namespace vr
