// Compiles one formula: parses it, gives every node its type, finds what it uses and when it can be
// evaluated, folds what is constant, estimates the length of a text, and encodes. Steps answer false after
// Fail.
#pragma once
#include <unordered_map>
#include <unordered_set>

#include "formula/error.h"
#include "formula/parse/node.h"

namespace vr {

enum class FLEvaluationTime { None, BeforeReadingRecords, WhileReadingRecords, WhilePrintingRecords };

class FLFormulaCompiler {
 public:
  // The parent compiles a formula that names this one.
  FLFormulaCompiler(FLFormulaInterface& host, FLFormula* formula, const FLFormulaCompiler* parent = nullptr);
  virtual ~FLFormulaCompiler();  // variables that it made, and that no formula took, leave their manager

  // Call one of these, once. Success hands the formula its FLCompiled; a failure marks it stale.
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
  bool IsKind(FLFormulaKind kind) const { return formula_ && formula_->GetFormulaKind() == kind; }
  // Until the tree has its type, these answer what the formula must have, or else what it had.
  FieldType GetResultType() const { return compiled_.type; }
  uint32_t GetResultLength() const { return compiled_.length; }

  bool Fail(ErrorCode code, const FLParseNode* at, ErrorCode cause = 0) {
    return error_.Fail(code, formula_, at ? at->start : 0, {}, cause);
  }
  // False, without an error of its own, when the formula may not have it: it is evaluated too early for that.
  bool SetProperty(bool FLProperties::*);
  // Answers false in the same way if the formula has another time already.
  bool SetEvaluationTime(FLEvaluationTime);
  bool RequirePrintTime(const FLParseNode& call);  // fails when it is refused
  void UseUserFunction(uint16_t index);            // notes that the formula calls it
  // Puts a VariableRead above a variable whose value is needed.
  void WrapVariableRead(FLNodePtr& operand);
  void TypeVariable(const FLParseNode& untyped, FLValueType);  // wherever it stands in the formula
  bool TypeAsFieldValue(FLParseNode&, FieldType, uint32_t length);
  bool CheckFieldReference(FLParseNode&);  // compiles a formula that it names, if need be

 protected:
  // The children have their types already.
  virtual bool CheckNode(FLNodePtr& slot);
  virtual bool TypeFieldReference(FLParseNode&);
  virtual bool CheckFunctionCall(FLNodePtr& call);
  void TypeAsParameter(FLParseNode& field);  // a range or an array, if the field holds such

  FLFirstError error_;

 private:
  // ---- compiler.cpp
  ErrorCode compile(FieldType, uint32_t length, ErrorCode otherType);
  bool CompileTree();
  bool takeResultType(const FLParseNode& root);
  bool estimateResultLength(FLNodePtr& root);
  bool passes(ErrorCode reported);
  bool checkReferencedFormula(FLFormula&, const FLParseNode& reference);
  bool isBeingCompiled(const FLFormula&) const;
  bool leadsToCircle(FLFormula&);
  ErrorCode compileReferenced(FLFormula&);
  void releaseHolds();

  // ---- evaluation_time.cpp
  bool isAlertFormula() const;
  bool require(bool FLProperties::*, ErrorCode refusal, const FLParseNode& at);
  bool useNode(const FLParseNode&);
  bool useField(const FLParseNode&);
  bool checkFieldInAlert(const FLParseNode&);
  bool useFormula(FLFormula&, const FLParseNode& at);
  bool useSummarizedField(FLField*, const FLParseNode& at);
  bool useSpecialField(const FLParseNode&);
  bool useRunningTotal(const FLParseNode&);
  bool useVariable(const FLParseNode&);
  bool isUsedByOthers(const FLFormulaVariable&) const;

  FLFormulaInterface& host_;
  FLFormula* formula_;
  const FLFormulaCompiler* parent_;
  const FLFormulaCompiler* outer_ = nullptr;  // The compile that was under way when this one began.
  uint32_t depth_ = 0;  // How many compiles are under way around this one.
  FLEvaluationTime evaluationTime_ = FLEvaluationTime::None;
  FLCompiled compiled_;

  // What the lists name must last until the formula has counted it, also when its node is folded away.
  std::vector<FLFieldRef> heldFields_;
  std::vector<std::shared_ptr<FLFormulaVariable>> heldVariables_;

  std::unordered_map<std::string, std::vector<FLParseNode*>> untypedVariables_;  // by name, in lower case
  std::unordered_set<const FLFormula*> searchedForCircles_;  // none of them leads back to this formula
  // The formulas that failed to compile while this one was compiled, with their errors.
  std::unordered_map<const FLFormula*, QMErrorInfoPtr> failedMeanwhile_;
};

}  // namespace vr
