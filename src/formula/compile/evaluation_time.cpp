// The second pass, over the typed tree: it lists what the formula uses, and with that finds whether it can be
// evaluated before records are read, while they are read, or only while they are printed. A formula that is
// bound to one of these times may use nothing that is known only later.
#include <algorithm>

#include "formula/compile/compiler.h"
#include "formula/variables/variable.h"

namespace vr {
namespace {

using N = FLNodeKind;
using P = FLProperties;

// A formula has these when one that it names has them. The others tell only of its own text.
constexpr bool P::*kInherited[] = {&P::UsesRecordData,    &P::UsesSummaries,      &P::NeedsPrintTime,
                                   &P::UsesRunningTotals, &P::UsesTotalPageCount, &P::UsesAlerts};

template <class List, class Item>
bool contains(const List& list, const Item* item) {
  return std::ranges::any_of(list, [&](const auto& listed) { return &*listed == item; });
}

}  // namespace

// ---- Properties

bool FLFormulaCompiler::isAlertFormula() const {
  return IsKind(FLFormulaKind::AlertCondition) || IsKind(FLFormulaKind::AlertMessage);
}

bool FLFormulaCompiler::SetProperty(bool P::*property) {
  compiled_.properties.*property = true;
  const bool beforeReading = evaluationTime_ == FLEvaluationTime::BeforeReadingRecords;
  const bool beforePrinting = beforeReading || evaluationTime_ == FLEvaluationTime::WhileReadingRecords;
  if (property == &P::UsesRecordData) return !beforeReading;
  if (property == &P::UsesSummaries || property == &P::UsesRunningTotals ||
      property == &P::UsesTotalPageCount)
    return !beforePrinting;
  // Alerts are raised while records are read or totalled, before anything is printed.
  if (property == &P::NeedsPrintTime || property == &P::UsesAlerts)
    return !beforePrinting && !isAlertFormula();
  return true;
}

bool FLFormulaCompiler::require(bool P::*property, ErrorCode refusal, const FLParseNode& at) {
  return SetProperty(property) || Fail(refusal, &at);
}

bool FLFormulaCompiler::RequirePrintTime(const FLParseNode& call) {
  return require(&P::NeedsPrintTime, error::functionEvaluatedLater, call);
}

bool FLFormulaCompiler::SetEvaluationTime(FLEvaluationTime time) {
  if (evaluationTime_ != FLEvaluationTime::None) return evaluationTime_ == time;
  evaluationTime_ = time;
  if (time == FLEvaluationTime::WhileReadingRecords) SetProperty(&P::UsesRecordData);
  if (time == FLEvaluationTime::WhilePrintingRecords) SetProperty(&P::NeedsPrintTime);
  return true;
}

// ---- The pass

bool FLFormulaCompiler::CheckEvaluationTime(FLNodePtr& root) {
  return FLWalkTree(root, [&](FLNodePtr& node) { return useNode(*node) ? FLWalk::Children : FLWalk::Stop; });
}

bool FLFormulaCompiler::useNode(const FLParseNode& node) {
  switch (node.kind) {
    case N::Field: return useField(node);
    case N::Variable: return useVariable(node);
    case N::PreviousValue:
    case N::NextValue:
    case N::PreviousIsNull:
    case N::NextIsNull:
      // A record has neighbours only while records are printed. Groups are selected before that.
      if (IsKind(FLFormulaKind::GroupSelection)) return Fail(error::functionEvaluatedLater, &node);
      return RequirePrintTime(node);
    case N::Alert:
      if (!contains(compiled_.alerts, &node.alert())) compiled_.alerts.emplace_back(&node.alert());
      return require(&P::UsesAlerts, error::functionEvaluatedLater, node);
    default: return true;
  }
}

// ---- Fields

bool FLFormulaCompiler::useField(const FLParseNode& node) {
  FLField& field = node.field();
  if (!contains(compiled_.fields, &field)) {
    compiled_.fields.push_back(&field);
    heldFields_.emplace_back(&field);
  }
  if (field.IsEvaluatedWhileReadingRecords() &&
      !require(&P::UsesRecordData, error::fieldEvaluatedLater, node))
    return false;
  if (isAlertFormula() && !checkFieldInAlert(node)) return false;

  if (FLFormula* named = field.AsFormula()) return useFormula(*named, node);
  if (field.IsSpecialVarField()) return useSpecialField(node);
  if (field.IsRunningTotalField()) return useRunningTotal(node);
  if (field.IsSummaryField())
    return require(&P::UsesSummaries, error::functionEvaluatedLater, node) &&
           useSummarizedField(field.GetSummarizedField(), node);
  if (field.IsGroupNameField())
    return field.DependsOnFormula(*formula_) ? Fail(error::formulaRefersToItself, &node)
                                             : RequirePrintTime(node);
  if (field.IsPromptingVarField()) SetProperty(&P::UsesParameters);
  return true;
}

// An alert is triggered for a whole group, so its fields must not change within that.
bool FLFormulaCompiler::checkFieldInAlert(const FLParseNode& node) {
  FLField& field = node.field();
  const bool ofRecord = field.IsEvaluatedWhileReadingRecords();
  if (!host_.IsFieldConstantOverGroup(field, *formula_, compiled_.fields))
    return Fail(ofRecord ? error::fieldNotConstantOverAlertGroup : error::previousFieldNotConstant, &node);
  return host_.IsFieldConstantForLevel(field, *formula_) ||
         Fail(ofRecord ? error::levelFieldNotConstant : error::otherFieldNotConstant, &node);
}

bool FLFormulaCompiler::useFormula(FLFormula& named, const FLParseNode& at) {
  for (bool P::*property : kInherited)
    if (named.GetCompiled().properties.*property && !require(property, error::formulaEvaluatedLater, at))
      return false;
  const bool precedesPrinting =
      IsKind(FLFormulaKind::GroupSelection) || IsKind(FLFormulaKind::AnonymousTyped) || isAlertFormula();
  if (precedesPrinting && named.GetField().IsEvaluatedWhilePrintingRecords())
    return Fail(error::formulaEvaluatedLater, &at);
  return true;
}

bool FLFormulaCompiler::useSummarizedField(FLField* field, const FLParseNode& at) {
  if (!field) return true;
  // Where a total may be used, this is never refused: records are known before their totals.
  if (field->IsEvaluatedWhileReadingRecords()) SetProperty(&P::UsesRecordData);
  return !field->AsFormula() || useFormula(*field->AsFormula(), at);
}

bool FLFormulaCompiler::useSpecialField(const FLParseNode& node) {
  const FLField& field = node.field();
  if (field.IsEvaluatedWhilePrintingRecords() && !RequirePrintTime(node)) return false;
  return !field.IsTotalPageCount() || require(&P::UsesTotalPageCount, error::functionEvaluatedLater, node);
}

bool FLFormulaCompiler::useRunningTotal(const FLParseNode& node) {
  const FLField& total = node.field();
  if (IsKind(FLFormulaKind::GroupSelection)) return Fail(error::fieldEvaluatedLater, &node);
  if (total.DependsOnFormula(*formula_)) return Fail(error::runningTotalNeedsFormula, &node);
  if (!total.GetSummarizedField()) return Fail(error::summaryNotResolved, &node);
  return require(&P::UsesRunningTotals, error::fieldEvaluatedLater, node) &&
         useSummarizedField(total.GetSummarizedField(), node);
}

// ---- Variables

bool FLFormulaCompiler::useVariable(const FLParseNode& node) {
  const auto& [name, scope] = node.variable();
  if (scope == FLScope::Shared && !require(&P::NeedsPrintTime, error::sharedVariableNotPrinting, node))
    return false;
  if (scope != FLScope::Local && isAlertFormula()) return Fail(error::alertVariableNotLocal, &node);

  FLFormulaVariableManager& manager = host_.GetVariableManager();
  FLFormulaVariable* variable = manager.FindVariable(name, scope, formula_);
  if (variable && variable->GetValueType() != node.type) {
    if (isUsedByOthers(*variable)) return Fail(error::variableTypeConflict, &node);
    manager.RemoveVariable(*std::exchange(variable, nullptr));
  }
  if (!variable) variable = &manager.AddVariable(name, node.type, scope, formula_);
  if (contains(heldVariables_, variable)) return true;

  heldVariables_.push_back(variable->shared_from_this());
  variable->AddDeclaration();
  compiled_.variables.push_back(heldVariables_.back());
  return true;
}

// Whether other formulas count on the variable. Those that are being compiled may have a reference from their
// last compile, which does not bind their new texts.
bool FLFormulaCompiler::isUsedByOthers(const FLFormulaVariable& variable) const {
  std::unordered_set<const FLFormula*> former;
  for (const FLFormulaCompiler* compiler = this; compiler; compiler = compiler->outer_) {
    if (contains(compiler->heldVariables_, &variable)) return true;
    if (contains(compiler->formula_->GetCompiled().variables, &variable)) former.insert(compiler->formula_);
  }
  return variable.GetReferenceCount() > former.size();
}

}  // namespace vr
