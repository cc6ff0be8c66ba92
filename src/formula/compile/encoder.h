// Turns a checked tree into byte code.
#pragma once
#include "formula/parse/node.h"

namespace vr {

class FLEncoder {
 public:
  explicit FLEncoder(FLFormulaInterface& host) : host_(host) {}
  // No tree gives no code. Its variables stand in the host's manager already. A Variable is read wherever its
  // value is needed, with or without a VariableRead above it.
  ErrorCode Encode(FLFormula&, const FLParseNode* tree, std::shared_ptr<const FLCode>& code);

 private:
  FLFormulaInterface& host_;
};

}  // namespace vr
