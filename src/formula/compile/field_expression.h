// Finds the field that a text names: one in braces, a summary, a group name or a special field.
#pragma once
#include "formula/compile/compiler.h"

namespace vr {

class FLFieldExpressionCompiler final : public FLFormulaCompiler {
 public:
  explicit FLFieldExpressionCompiler(FLFormulaInterface& host) : FLFormulaCompiler(host, nullptr) {}
  ErrorCode ResolveFieldExpression(std::string_view text, FLFieldRef& field);  // Call it only once.

 private:
  bool CheckNode(FLNodePtr& slot) override;
  bool TypeFieldReference(FLParseNode&) override;
  bool CheckFunctionCall(FLNodePtr& call) override;
};

}  // namespace vr
