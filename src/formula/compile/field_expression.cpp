/*
 * Parses a text as a formula and type checks it, then accepts the result only if a single field is
 * left at the root. Calls are handed to FLReplaceCallByField, which can put a field in their
 * place; the other permitted kinds take the base class's path.
 */
#include "formula/compile/field_expression.h"

#include "formula/compile/summaries.h"
#include "formula/parse/formula_object.h"

namespace vr {

ErrorCode FLFieldExpressionCompiler::ResolveFieldExpression(std::string_view text, FLFieldRef& field) {
  field = {};
  FLNodePtr tree;
  if (auto e = FLCallFormulaObject(host()).Parse(text, tree)) return e;
  if (!CheckTypes(tree)) return GetError();
  // An empty tree is refused here too, with no node to point at.
  if (tree && tree->is(FLNodeKind::Field))
    field = FLFieldRef(&tree->field());
  else
    Fail(error::fieldRequired, tree.get());
  return GetError();
}

bool FLFieldExpressionCompiler::CheckNode(FLNodePtr& slot) {
  switch (slot->kind) {
    case FLNodeKind::NumberLiteral:
    case FLNodeKind::StringLiteral:
    case FLNodeKind::Field:
    case FLNodeKind::FunctionName:
    case FLNodeKind::List:
    case FLNodeKind::FunctionCall: return FLFormulaCompiler::CheckNode(slot);
    default: return Fail(error::badParseTree, slot.get());
  }
}

// Memos and blobs are fields too, though no formula can read them.
bool FLFieldExpressionCompiler::TypeFieldReference(FLParseNode& node) {
  // The base class gets only the types that a formula can read.
  if (!FLIsMemoOrBlob(node.field().GetValueType())) return FLFormulaCompiler::TypeFieldReference(node);
  node.type = FLValueType::String;
  node.length = kFLAnyTextLength;
  TypeAsParameter(node);
  return true;
}

bool FLFieldExpressionCompiler::CheckFunctionCall(FLNodePtr& call) {
  return FLReplaceCallByField(*this, call);
}

}  // namespace vr
