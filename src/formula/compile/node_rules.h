// How each kind of node gets its type, once its children have theirs.
#pragma once
#include <span>

#include "formula/compile/type_rules.h"

namespace vr::check {

// Which children must be there; those that are read as values get a VariableRead.
enum class Child { Optional, Needed, Read };

struct NodeRule {
  FLNodeKind kind;
  Child left, right;
  bool (*check)(FLFormulaCompiler&, FLNodePtr& slot);  // it may replace the node
};

std::span<const NodeRule> operatorRules();
std::span<const NodeRule> statementRules();

}  // namespace vr::check
