// The types of statements. Each has a value: loops and exits are true.
#include "formula/compile/node_rules.h"

namespace vr::check {
namespace {

using enum FLValueType;
using N = FLNodeKind;

// The right part gives the type, so a chain of statements has the type of its last one.
bool sequence(FLFormulaCompiler&, FLNodePtr& slot) {
  return gives(*slot, slot->right->type);
}

bool arrayLiteral(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  return CheckArrayItems(compiler, *slot, slot->left, *slot);
}

// ---- Assignments

bool checkTarget(FLFormulaCompiler& compiler, const FLParseNode& target) {
  // Only a variable can be assigned to. The formula's properties record what it may change outside
  // itself: a global variable sets the first property alone, a shared one sets both.
  if (!target.is(N::Variable)) return compiler.Fail(error::variableRequired, &target);
  const FLScope scope = target.variable().scope;
  if (scope != FLScope::Local) compiler.SetProperty(&FLProperties::AssignsGlobalOrShared);
  if (scope == FLScope::Shared) compiler.SetProperty(&FLProperties::AssignsShared);
  return true;
}

bool assignment(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  const FLParseNode& target = *lastStatement(slot->left);
  if (!checkTarget(compiler, target)) return false;
  // An untyped variable takes its type from the value assigned. This must come before
  // CheckAssignable, which compares the value with the type that the target has by then.
  if (target.type == Untyped)
    compiler.TypeVariable(target, slot->right->type);
  else if (target.type == UntypedArray)
    compiler.TypeVariable(target, FLArrayType(slot->right->type));
  return CheckAssignable(compiler, *slot, target.type);
}

bool elementAssignment(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  const FLParseNode& array = *slot->left->left;
  FLNodePtr& index = slot->left->right;
  // The index lies one level below the children that the rule table describes, so its read is
  // wrapped here. The reference to the slot makes the later RequireNumber see the wrapped node.
  compiler.WrapVariableRead(index);
  if (!checkTarget(compiler, array)) return false;
  if (!FLIsArray(array.type)) return compiler.Fail(error::arrayVariableRequired, &array);
  // The value is measured against one element: for a NumberArray it must be assignable to Number.
  return RequireNumber(compiler, *index) && CheckAssignable(compiler, *slot, FLArrayElementType(array.type));
}

bool reDim(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  const FLParseNode& array = *slot->left;
  if (!FLIsArray(array.type)) return compiler.Fail(error::arrayRequired, &array);
  return checkTarget(compiler, array) && RequireNumber(compiler, *slot->right) && gives(*slot, array.type);
}

// ---- Choices

bool choice(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  // The right child is the ThenElse node, whose type branches() has settled for both parts.
  return RequireBoolean(compiler, *slot->left) && gives(*slot, slot->right->type);
}

bool branches(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  FLParseNode& pair = *slot;
  if (!pair.right) {  // without an else part: it gives the default value
    // Only a scalar type gets a default here. The literal made for it is empty in the text and
    // stands at the end of the pair.
    if (!FLIsScalar(pair.left->type)) return compiler.Fail(error::missingElse, &pair);
    pair.right = FLParseNode::CreateLiteral(FLDefaultValue(pair.left->type), pair.end, pair.end);
  } else if (AreRelated(pair.left->type, pair.right->type)) {
    // One range among the branches makes both ranges: with a Number and a NumberRange, the Number
    // is converted before the two are widened to a common type.
    const bool ranges = FLHasRanges(pair.left->type) || FLHasRanges(pair.right->type);
    if ((ranges && !ConvertBoth(compiler, pair, ConvertToRange)) || !WidenBoth(compiler, pair)) return false;
  }

  // Read only now, since the conversions above may have changed it.
  const FLValueType type = pair.left->type;
  if (!FLIsScalar(FLElementType(type))) return compiler.Fail(error::badParseTree, pair.left.get());
  // An array beside a single value of its element type, such as NumberArray and Number, gets an
  // error of its own, placed at the array.
  if (FLArrayElementType(type) == pair.right->type)
    return compiler.Fail(error::arrayNotSubscripted, pair.left.get());
  return RequireType(compiler, *pair.right, type) && gives(pair, type);
}

// ---- Loops

bool whileLoop(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  return RequireBoolean(compiler, *slot->left) && gives(*slot, Boolean);
}

bool doLoop(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  // Here the condition is the right child, as it stands behind the body.
  return RequireBoolean(compiler, *slot->right) && gives(*slot, Boolean);
}

bool exitLoop(FLFormulaCompiler&, FLNodePtr& slot) {
  return gives(*slot, Boolean);
}

bool counterAssignment(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  const FLParseNode &counter = *slot->left, &start = *slot->right;
  if (!checkTarget(compiler, counter)) return false;
  // An untyped counter takes the type of its start value first, so a text as start makes it a
  // String and the next check refuses it.
  if (counter.type == Untyped) compiler.TypeVariable(counter, start.type);
  return RequireNumber(compiler, counter) && RequireNumber(compiler, start) && gives(*slot, Number);
}

bool forLoop(FLFormulaCompiler& compiler, FLNodePtr& slot) {
  FLNodePtr& endAndStep = slot->left->right;
  // For 1 to 10 the slot holds just the 10. It becomes a list of 10 and the literal 1, so what
  // follows finds two values in either case.
  if (!endAndStep->is(N::List)) {  // without a step: it is 1
    insertAbove(endAndStep, N::List, NoValue);
    const uint32_t at = endAndStep->end;
    endAndStep->right = FLParseNode::CreateLiteral(FLRunValue::Number(FLValueScale(1)), at, at);
  }
  // These slots too are out of the rule table's reach, so each read is wrapped before its type is
  // checked.
  for (FLNodePtr* value : FLSplitList(endAndStep)) {
    compiler.WrapVariableRead(*value);
    if (!RequireNumber(compiler, **value)) return false;
  }
  return gives(*slot, Boolean);
}

using enum Child;
// clang-format off
constexpr NodeRule kRules[] = {
    {N::Sequence,      Needed,   Needed,   sequence},
    {N::ArrayLiteral,  Optional, Optional, arrayLiteral},
    {N::Assign,        Needed,   Read,     assignment},
    {N::AssignElement, Needed,   Read,     elementAssignment},
    {N::ReDim,         Needed,   Read,     reDim},
    {N::ReDimPreserve, Needed,   Read,     reDim},
    {N::If,            Read,     Needed,   choice},
    {N::ThenElse,      Needed,   Optional, branches},
    {N::WhileLoop,     Read,     Optional, whileLoop},
    {N::WendLoop,      Read,     Optional, whileLoop},
    {N::DoLoop,        Optional, Read,     doLoop},
    {N::ExitWhile,     Optional, Optional, exitLoop},
    {N::ExitFor,       Optional, Optional, exitLoop},
    {N::ForAssign,     Needed,   Read,     counterAssignment},
    {N::For,           Needed,   Optional, forLoop},
};
// clang-format on

}  // namespace

std::span<const NodeRule> statementRules() {
  return kRules;
}

}  // namespace vr::check
