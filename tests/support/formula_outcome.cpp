#include "support/formula_outcome.h"

#include <stdexcept>

#include "formula/compile/compiler.h"
#include "formula/compile/encoder.h"
#include "formula/parse/formula_object.h"
#include "framework/base/number_text.h"

namespace vr {

ErrorCode runExpression(TestFormula& formula, FLRunValue& value) {
  FLFormulaInterface& host = formula.host;
  FLNodePtr tree;
  if (auto e = FLFormulaObject(host).Parse(formula, tree)) return e;
  if (!tree) throw std::runtime_error("an expression is missing");
  FLFormulaCompiler compiler(host, &formula);
  if (!compiler.CheckTypes(tree) || !compiler.CheckEvaluationTime(tree)) return compiler.GetError();
  std::shared_ptr<const FLCode> code;
  if (auto e = FLEncoder(host).Encode(formula, tree.get(), code)) return e;
  std::vector<FLRunValue> values;
  if (auto e = host.GetEvaluatorHolder().RunCode(formula, *code, host.IsRecordDataOnly(), 0, values))
    return e;
  value = values.empty() ? FLRunValue() : values[0];
  return 0;
}

std::string outcomeOf(TestFormula& formula, const FLSources& sources) {
  if ((!formula.IsCompiled() && formula.Compile()) || formula.evaluate(sources))
    return QMGetCurrentError()->GetMessage();
  const FLRunValue& result = formula.GetResult();
  if (result.isNumeric()) return formatNumber(result.amount(), 12, false);
  if (result.is(FLRunKind::Boolean)) return result.boolean() ? "true" : "false";
  if (result.is(FLRunKind::String)) return std::string(result.text());
  return result ? "a date or time" : "null";
}

}  // namespace vr
