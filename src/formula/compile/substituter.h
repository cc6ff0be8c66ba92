// Evaluates the parts of a checked tree whose values are known while compiling, and puts literals in their
// places.
#pragma once
#include "formula/parse/node.h"

namespace vr {

class FLValueSubstituter {
 public:
  explicit FLValueSubstituter(FLFormulaInterface& host) : host_(host) {}
  // A part that fails whatever the fields hold, such as 1 / 0, is an error of the formula.
  ErrorCode Run(FLFormula&, FLNodePtr& tree);

 private:
  FLFormulaInterface& host_;
};

}  // namespace vr
