// The operators whose instruction depends on the types of their operands, after the checker's conversions:
// + - * / \ mod % = < > in like startsWith uda, the sign, and subscripts.
#pragma once
#include "formula/parse/node.h"
#include "formula/run/code.h"

namespace vr {

struct FLOperatorRow {
  FLNodeKind op;
  FLValueType left, right;  // None on the right of UnaryMinus
  FLValueType result;
  FLOpcode code;
};
// Answers null if there is no such operator.
const FLOperatorRow* FLFindOperator(FLNodeKind op, FLValueType left, FLValueType right);

}  // namespace vr
