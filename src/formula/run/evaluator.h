// Runs compiled formulas for one host. An evaluation may start another, as that of an alert's condition; each
// has a frame of its own. An error is the thread's current one, with its formula.
#pragma once
#include "formula/builtins/random.h"
#include "formula/host.h"

namespace vr {

// What a formula that formats may ask for.
struct FLSources {
  FLRunValue defaultAttribute;               // a number, a boolean or a text
  DSDataValue* currentFieldValue = nullptr;  // It has the type of the formula's GetCurrentFieldValueSource.
  const FLNamedValues* grid = nullptr;
};

class FLEvaluator {
 public:
  static constexpr size_t kStackSize = 1010;  // values: an array of kFLMaxArrayItems, and some beside it
  static constexpr uint32_t kMaxLoopPasses = 30000;  // All loops of an evaluation count together.

  explicit FLEvaluator(FLFormulaInterface& host);
  ~FLEvaluator();

  // The result goes into the formula. It is null without code, after a field without a value, and after a
  // function that failed without a message; an error leaves the last one.
  ErrorCode Evaluate(FLFormula&, bool caseSensitive, const FLSources& = {});
  // True without code, false after a field without a value.
  ErrorCode EvaluateCondition(FLFormula&, bool caseSensitive, bool& result);
  // Gives all that the code leaves on the stack; nothing after a field without a value. Errors name the
  // position.
  ErrorCode RunCode(FLFormula&, const FLCode&, bool caseSensitive, uint32_t position,
                    std::vector<FLRunValue>& values);

 private:
  friend class FLFrame;
  struct Room;
  FLFormulaInterface& host_;
  std::vector<std::unique_ptr<Room>> rooms_;  // for the values of frames: one for each depth ever reached
  size_t depth_ = 0;
  Ref<FLVariableValueSet> ownValues_;  // for a host that has none
  FLRandom random_;
};

// Holds an evaluator, which is made on first use.
class FLEvaluatorHolder {
 public:
  explicit FLEvaluatorHolder(FLFormulaInterface& host) : host_(host) {}
  FLEvaluator& GetEvaluator() {
    if (!evaluator_) evaluator_ = std::make_unique<FLEvaluator>(host_);
    return *evaluator_;
  }
  ErrorCode Evaluate(FLFormula& formula, bool caseSensitive, const FLSources& sources = {}) {
    return GetEvaluator().Evaluate(formula, caseSensitive, sources);
  }
  ErrorCode EvaluateCondition(FLFormula& formula, bool caseSensitive, bool& result) {
    return GetEvaluator().EvaluateCondition(formula, caseSensitive, result);
  }
  ErrorCode RunCode(FLFormula& formula, const FLCode& code, bool caseSensitive, uint32_t position,
                    std::vector<FLRunValue>& values) {
    return GetEvaluator().RunCode(formula, code, caseSensitive, position, values);
  }

 private:
  FLFormulaInterface& host_;
  std::unique_ptr<FLEvaluator> evaluator_;
};

}  // namespace vr
