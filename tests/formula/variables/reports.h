// Reports that run formulas on value sets of their own.
#pragma once
#include <doctest/doctest.h>

#include "formula/variables/value_set.h"
#include "support/formula_host.h"

namespace vr {

// A host with its own value set. Given a main report it acts as a subreport and hands out that
// report's variables and values; without one it answers null, which marks it as the main report.
class ReportWithValues : public TestHost {
 public:
  explicit ReportWithValues(ReportWithValues* main = nullptr) : main_(main) { valueSet = values.get(); }

  FLFormulaVariableManager* GetMainReportVariableManager() override {
    return main_ ? &main_->GetVariableManager() : nullptr;
  }
  FLVariableValueSet* GetMainReportValueSet() override { return main_ ? main_->values.get() : nullptr; }

  TestFormula& compile(std::string text) {
    TestFormula& formula = addFormula(std::move(text));
    // Compile and evaluate answer an error or nothing, hence the negation; a failure ends the
    // test.
    REQUIRE(!formula.Compile());
    return formula;
  }
  FLRunValue run(std::string text) {
    TestFormula& formula = compile(std::move(text));
    REQUIRE(!formula.evaluate());
    return formula.GetResult();
  }
  FLFormulaVariable& variable(std::string_view name, FLScope scope = FLScope::Global) {
    FLFormulaVariable* found = GetVariableManager().FindVariable(name, scope, nullptr);
    REQUIRE(found);
    return *found;
  }

  Ref<FLVariableValueSet> values = makeRef<FLVariableValueSet>(this);

 private:
  // Not owned, so the main report has to outlive its subreports.
  ReportWithValues* main_;
};

}  // namespace vr
