// Compiles one formula: parses it, gives every node its type, finds what it uses and when it can be
// evaluated, folds what is constant, estimates the length of a text, and encodes. Steps answer false after
// Fail.
#pragma once
#include "formula/error.h"
#include "formula/parse/node.h"

namespace vr {

enum class FLEvaluationTime { None, BeforeReadingRecords, WhileReadingRecords, WhilePrintingRecords };

class FLFormulaCompiler {
 public:
  // The parent compiles a formula that names this one.
  FLFormulaCompiler(FLFormulaInterface& host, FLFormula* formula, const FLFormulaCompiler* parent = nullptr);
  virtual ~FLFormulaCompiler();  // variables that it made, and that no formula took, leave their manager

  // One of them, once. Success hands the formula its FLCompiled; a failure marks it stale.
  ErrorCode Compile();
  ErrorCode CompileWithValueType(FieldType);
  ErrorCode CompileCondition();

  // ---- The two passes over a parsed tree, after which it can be encoded, whatever its type is.
  bool CheckTypes(FLNodePtr& root);
  bool CheckEvaluationTime(FLNodePtr& root);
  ErrorCode GetError() const { return error_.code; }

  // ---- For the checks of operators and functions
  FLFormulaInterface& host() const { return host_; }
  FLFormula* formula() const { return formula_; }
  bool Fail(ErrorCode code, const FLParseNode* at, ErrorCode cause = 0) {
    return error_.Fail(code, formula_, at ? at->start : 0, {}, cause);
  }
  // False, without an error of its own, when the formula may not have it: it is evaluated too early for that.
  bool SetProperty(bool FLProperties::*);
  void UseUserFunction(uint16_t index);
  void WrapVariableRead(FLNodePtr& operand);

 private:
  FLFormulaInterface& host_;
  FLFormula* formula_;
  const FLFormulaCompiler* parent_;
  FLFirstError error_;
  FLEvaluationTime evaluationTime_ = FLEvaluationTime::None;
  FLCompiled compiled_;
};

}  // namespace vr
