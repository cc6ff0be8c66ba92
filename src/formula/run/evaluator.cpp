/*
 * Runs a formula's compiled code in a frame and hands on what the run leaves: as the formula's
 * result, as a truth value, or as a list of values. Each frame takes the evaluator's room for its
 * depth and raises the depth, so that an evaluation started from within gets the next room. Frames
 * must therefore end in the reverse order of their making, which local variables ensure.
 */
#include "formula/run/evaluator.h"

#include "formula/run/frame.h"
#include "formula/variables/value_set.h"
#include "framework/base/text.h"

namespace vr {
namespace {

// Stores a result in the type and the length of the formula's field.
bool StoreResult(FLFrame& frame, FLRunValue result) {
  const FLCompiled& compiled = frame.formula.GetCompiled();
  // Numbers and currency amounts may stand for each other: the scaled amount stays as it is, and
  // the field's type decides the kind.
  if (result.isNumeric() && IsNumericType(compiled.type)) {
    const bool currency = compiled.type == FieldType::Currency;
    result = FLRunValue::Exact(result.scaled(), currency ? FLRunKind::Currency : FLRunKind::Number);
  } else if (FLTypeRowOf(FLTypeOfValue(result)).fieldType != compiled.type) {
    return frame.Fail(error::badFormulaInstruction);
  } else if (result.is(FLRunKind::String) && result.length() >= compiled.length) {
    // The length counts one place more than the text may fill: at 10, a text of 9 stays and one of
    // 10 is cut to 9.
    result = FLRunValue::String(QMString::Left(result.text(), int32_t(compiled.length) - 1));
  }
  frame.formula.SetResult(std::move(result));
  return true;
}

}  // namespace

FLEvaluator::FLEvaluator(FLFormulaInterface& host) : host_(host) {}
FLEvaluator::~FLEvaluator() = default;

// The code is shared while it runs: reading a field may compile the formula again. "flatten" takes the whole
// interpreter into the function, for most formulas are short and run once for each record.
[[gnu::flatten]] ErrorCode FLEvaluator::Evaluate(FLFormula& formula, bool caseSensitive,
                                                 const FLSources& sources) {
  if (const auto code = formula.GetCompiled().code) {
    FLFrame frame(*this, formula, *code, caseSensitive, sources);
    // StoreResult can fail as well, so the error is asked for after it.
    if (frame.Run() && !frame.values().empty() && StoreResult(frame, std::move(frame.values()[0]))) return 0;
    if (frame.error.code) return frame.error.code;
  }
  formula.SetResult({});
  return 0;
}

[[gnu::flatten]] ErrorCode FLEvaluator::EvaluateCondition(FLFormula& formula, bool caseSensitive,
                                                          bool& result) {
  const auto code = formula.GetCompiled().code;
  result = !code;
  if (!code) return 0;
  const FLSources none;
  FLFrame frame(*this, formula, *code, caseSensitive, none);
  result = frame.Run() && (frame.values().empty() || frame.values()[0].boolean());
  return frame.error.code;
}

ErrorCode FLEvaluator::RunCode(FLFormula& formula, const FLCode& code, bool caseSensitive, uint32_t position,
                               std::vector<FLRunValue>& values) {
  values.clear();
  if (code.bytes.empty()) return 0;
  const FLSources none;
  FLFrame frame(*this, formula, code, caseSensitive, none, position);
  if (frame.Run()) values.assign(frame.values().begin(), frame.values().end());
  return frame.error.code;
}

// ---- Frames

FLEvaluator::Room& FLFrame::enter(FLEvaluator& evaluator) {
  // Frames hold references to their rooms. These stay valid when the vector grows, since it holds
  // pointers.
  if (evaluator.depth_ == evaluator.rooms_.size())
    evaluator.rooms_.push_back(std::make_unique<FLEvaluator::Room>());
  return *evaluator.rooms_[evaluator.depth_];
}

FLFrame::FLFrame(FLEvaluator& evaluator, FLFormula& formula, const FLCode& code, bool caseSensitive,
                 const FLSources& sources, uint32_t position)
    : FLEvaluation{evaluator.host_, formula, sources, evaluator.random_, caseSensitive, position},
      evaluator_(evaluator),
      code_(code),
      room_(enter(evaluator)),
      top_(room_.stack) {
  if (room_.locals.size() < code.variables.size()) room_.locals.resize(code.variables.size());
  // Raised only now, since enter() has used the depth as the index of this frame's room: the
  // outermost gets room 0.
  ++evaluator.depth_;
}

FLFrame::~FLFrame() {
  // The next frame at this depth takes over the room, and must find free places without blocks and
  // variables without values.
  drop(values().size());
  std::fill_n(room_.locals.begin(), code_.variables.size(), FLRunValue());
  --evaluator_.depth_;
}

}  // namespace vr
