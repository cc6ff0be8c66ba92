// The first pass over a parsed tree: every node gets its type, children before their parent.
#include <algorithm>

#include "formula/builtins/builtin.h"
#include "formula/compile/arguments.h"
#include "formula/compile/node_rules.h"
#include "framework/base/text.h"

namespace vr {
namespace {

using N = FLNodeKind;

// Operators are searched before statements. The answer points into their tables, which must
// outlive it.
const check::NodeRule* ruleOf(N kind) {
  for (const auto rules : {check::operatorRules(), check::statementRules()})
    if (const auto found = std::ranges::find(rules, kind, &check::NodeRule::kind); found != rules.end())
      return &*found;
  return nullptr;
}

bool isUntypedVariable(const FLParseNode& node) {
  return node.is(N::Variable) &&
         (node.type == FLValueType::Untyped || node.type == FLValueType::UntypedArray);
}

// Whether the node is IsNull of a memo or blob. Formulas can ask nothing else of them, for they have no type
// here.
bool isNullTestOfMemo(const FLParseNode& node) {
  return node.is(N::FunctionCall) && node.function().id == FLFunctionId::IsNull && node.right &&
         node.right->is(N::Field) && FLIsMemoOrBlob(node.right->field().GetValueType());
}

}  // namespace

bool FLFormulaCompiler::CheckTypes(FLNodePtr& root) {
  FLWalkTree(root, [&](FLNodePtr& node) {
    // All uses are listed before any check, so that TypeVariable can also type those further on in
    // the text.
    if (isUntypedVariable(*node)) untypedVariables_[lowerText(node->variable().name)].push_back(node.get());
    return FLWalk::Children;
  });
  // An IsNull of a memo is checked whole on the way down and its children are skipped, so the walk
  // does not check the memo field by itself.
  const auto enter = [&](FLNodePtr& slot) {
    if (!isNullTestOfMemo(*slot)) return FLWalk::Children;
    return CheckNode(slot) ? FLWalk::Skip : FLWalk::Stop;
  };
  const bool typed = FLWalkTree(root, enter, [&](FLNodePtr& slot) { return CheckNode(slot); });
  // The lists hold bare pointers into this tree, so they must not outlast the pass.
  untypedVariables_.clear();
  return typed || Fail(error::badParseTree, nullptr);  // counts only when a check failed without a word
}

// Takes the slot, since a check may put another node into it. The children have their types by
// now, except under an IsNull of a memo.
bool FLFormulaCompiler::CheckNode(FLNodePtr& slot) {
  FLParseNode& node = *slot;
  if (node.IsConstant()) {
    node.type = FLTypeOfValue(node.value());
    return true;
  }
  switch (node.kind) {
    case N::FunctionName:
    case N::List: node.type = FLValueType::NoValue; return true;
    // A variable's type comes with it or from TypeVariable, and a read got its own when it was
    // inserted.
    case N::Variable:
    case N::VariableRead: return true;
    case N::Field: return CheckFieldReference(node);
    case N::FunctionCall: return CheckFunctionCall(slot);
    default: break;
  }

  using check::Child;
  const check::NodeRule* rule = ruleOf(node.kind);
  if (!rule || (rule->left != Child::Optional && !node.left) ||
      (rule->right != Child::Optional && !node.right))
    return Fail(error::badParseTree, &node);
  // Reads go in before the rule's check, which then sees the value of a variable and not the
  // variable.
  if (rule->left == Child::Read) WrapVariableRead(node.left);
  if (rule->right == Child::Read) WrapVariableRead(node.right);
  return rule->check(*this, slot);
}

bool FLFormulaCompiler::CheckFunctionCall(FLNodePtr& call) {
  const FLBuiltin* function = FLFindBuiltin(call->function().id);
  if (!function) return Fail(error::badParseTree, call.get());
  if (function->sets) SetProperty(function->sets);
  return (function->check ? function->check : check::signature)(*this, *function, call);
}

// ---- Variables

void FLFormulaCompiler::WrapVariableRead(FLNodePtr& operand) {
  // In a sequence only the last statement is read, so the node goes above that one and not above
  // the whole.
  FLNodePtr& last = check::lastStatement(operand);
  if (last->is(N::Variable)) check::insertAbove(last, N::VariableRead, last->type);
}

void FLFormulaCompiler::TypeVariable(const FLParseNode& untyped, FLValueType type) {
  // Names are compared in lower case, so Total and total are one variable and get their type
  // together.
  for (FLParseNode* node : untypedVariables_[lowerText(untyped.variable().name)]) node->type = type;
}

// ---- Fields

bool FLFormulaCompiler::TypeAsFieldValue(FLParseNode& node, FieldType type, uint32_t length) {
  node.type = FLTypeOfField(type);
  if (node.type == FLValueType::None)
    return Fail(FLIsMemoOrBlob(type) ? error::blobOrMemoInFormula : error::badParseTree, &node);
  // A length counts the end too, so a field that tells 0 gets 1.
  if (node.type == FLValueType::String) node.length = std::max(length, 1u);
  return true;
}

bool FLFormulaCompiler::TypeFieldReference(FLParseNode& node) {
  if (!TypeAsFieldValue(node, node.field().GetValueType(), node.field().GetLength())) return false;
  TypeAsParameter(node);
  return node.type != FLValueType::None || Fail(error::badParseTree, &node);  // booleans have no ranges
}

void FLFormulaCompiler::TypeAsParameter(FLParseNode& node) {
  const FLField& field = node.field();
  // A String field that allows both becomes a range of strings and then an array of such ranges. A
  // type without ranges becomes None, which TypeFieldReference reports.
  if (field.AllowsRangeValues()) node.type = FLRangeType(node.type);
  if (field.AllowsMultipleValues()) node.type = FLArrayType(node.type);
}

}  // namespace vr
