// The operators whose instruction depends on the types of their operands, after the checker's conversions:
// + - * / \ mod % = < > in like startsWith uda, the sign, and subscripts.
//
// The parser makes <>, <= and >= of =, > and < with a Not above them. "uda" selects records by a user-defined
// attribute of the field's value, such as a cube's member can have. Only the data source knows it.
//
// VariableSubscript takes the value of its variable only after the index, whose evaluation may change it.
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
