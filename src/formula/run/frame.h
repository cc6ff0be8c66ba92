// One evaluation under way: its stack, its local variables, and the instructions that work on them.
// Operations answer whether the evaluation goes on.
//
// The kinds of operands are not looked at: the compiler has checked them. What comes from outside the code,
// from fields and into variables, is.
#pragma once
#include "formula/builtins/call.h"
#include "formula/run/code.h"
#include "formula/values/compare.h"

namespace vr {

struct FLEvaluator::Room {
  FLRunValue stack[kStackSize];
  std::vector<FLRunValue> locals;  // by the index of the variable in the code
};

class FLFrame : public FLEvaluation {
 public:
  FLFrame(FLEvaluator&, FLFormula&, const FLCode&, bool caseSensitive, const FLSources&,
          uint32_t position = 0);
  ~FLFrame();
  FLFrame(const FLFrame&) = delete;

  bool Run();  // to the end of the code
  std::span<FLRunValue> values() { return {room_.stack, top_}; }

 private:
  enum class Record { Previous, Current, Next };

  // ---- The stack. Places above its top hold no blocks (values/run_value.h), so a push may overwrite them.
  FLRunValue& top(size_t below = 0) { return top_[-1 - ptrdiff_t(below)]; }
  size_t freePlaces() const { return size_t(std::end(room_.stack) - top_); }
  bool PushValue(FLRunValue value) {
    if (!freePlaces()) return Fail(error::formulaTooComplex);
    new (top_++) FLRunValue(std::move(value));
    return true;
  }
  FLRunValue pop() { return std::move(*--top_); }
  void drop(size_t count) {
    while (count--) pop();
  }
  bool replace(size_t operands, FLRunValue result) {  // There must be at least one operand.
    drop(operands - 1);
    top() = std::move(result);
    return true;
  }

  // ---- interpreter.cpp
  bool Step(FLOpcode, const uint8_t*& operands);
  bool MakeRange(uint8_t flags);
  bool MakeArray(size_t count);
  bool CallFunction(FLCallOperand);

  // ---- operators.cpp. Each takes its two operands from the stack.
  bool SetTopNumber(double scaled, FLRunKind);
  bool divideWholeNumbers(FLRunKind);
  bool modulo(FLRunKind);
  bool addDays(int sign);
  bool addSeconds(int sign);
  bool addDaysToDateTime(int sign);
  bool subtractDates();
  bool subtractTimes();
  bool subtractDateTimes();
  bool concatStrings();
  bool concatAsTexts();
  bool concatArrays();
  bool compare(FLComparison);
  // `places` is how many the candidates take on the stack.
  bool compareWithAny(FLComparison, std::span<const FLRunValue> candidates, size_t places);
  bool compareWithElements(FLComparison comparison) { return compareWithAny(comparison, top().items(), 1); }
  bool containsText();

  // ---- subscripts.cpp. The index lies on top, and below it what it selects from.
  std::optional<uint32_t> elementIndex(const FLRunValue& index, const FLRunValue& array);  // from 0
  bool selectFromText();
  bool selectFromArray();

  // ---- variables.cpp
  FLValueType typeOf(const FLRunValue& reference) const {
    return code_.variables[size_t(reference.integer())].type;
  }
  bool isLocal(const FLRunValue& reference) const {
    return code_.variables[size_t(reference.integer())].isLocal;
  }
  FLRunValue& placeOf(const FLRunValue& reference) {
    const auto index = size_t(reference.integer());
    return isLocal(reference) ? room_.locals[index] : placeInSet(*code_.variables[index].variable);
  }
  FLRunValue& placeInSet(FLFormulaVariable&);
  FLRunValue valueOf(const FLRunValue& reference);  // A variable without a value gives its type's default.
  bool store(const FLRunValue& reference, FLRunValue& place, const FLRunValue& value, FLValueType);
  bool loadVariable();
  bool loadSubscripted();
  bool assign();
  bool assignElement();
  bool reDim(bool preserve);

  // ---- report_values.cpp
  inline FLField* fieldOf(const FLCode::Field&);  // Answers null after a failure.
  inline bool readData(const FLDataValue&, const void*& data);
  inline bool readField(const FLCode::Field&, Record, FLDataValue&);
  bool readField(const FLCode::Field&, Record, FLFormulaInterface::Values&, FLFormulaInterface::RangeFlags&);
  inline bool PushFieldData(FieldType, const FLDataValue&);
  bool pushField(const FLCode::Field&, Record);
  bool pushFieldList(const FLCode::Field&, Record);
  bool pushIsNull(const FLCode::Field&, Record);
  bool evaluateNested(FLFormula*, const FLSources&, FLRunValue& result);
  bool isTriggered(const FLAlert&, bool& triggered);
  bool pushIsTriggered(const FLAlert&);
  bool pushAlertMessage(const FLAlert&);

  static FLEvaluator::Room& enter(FLEvaluator&);

  FLEvaluator& evaluator_;
  const FLCode& code_;
  FLEvaluator::Room& room_;
  FLRunValue* top_;                         // the first free place
  FLVariableValueSet* valueSet_ = nullptr;  // fetched on first use
};

}  // namespace vr
