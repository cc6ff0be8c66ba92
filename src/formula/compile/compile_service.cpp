#include "formula/compile/compile_service.h"

#include "formula/compile/compiler.h"
#include "formula/compile/field_expression.h"

namespace vr {

void FLFormulaHolder::Initialize() {
  host_.ForEachField([](FLField& field) {
    if (FLFormula* formula = field.AsFormula()) formula->MarkStale();
    return true;
  });
}

ErrorCode FLFormulaHolder::ResolveFieldExpression(std::string_view text, FLFieldRef& field) {
  return FLFieldExpressionCompiler(host_).ResolveFieldExpression(text, field);
}

ErrorCode FLFormulaCompileService::Compile(FLFormula& formula) {
  return FLFormulaCompiler(host_, &formula).Compile();
}

ErrorCode FLFormulaCompileService::CompileWithValueType(FLFormula& formula, FieldType type) {
  return FLFormulaCompiler(host_, &formula).CompileWithValueType(type);
}

ErrorCode FLFormulaCompileService::CompileCondition(FLFormula& formula) {
  return FLFormulaCompiler(host_, &formula).CompileCondition();
}

}  // namespace vr
