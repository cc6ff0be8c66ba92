/*
 * Parses what the syntaxes have in common: expressions, and the pieces from which loops, ifs and
 * selects are put together. Parse starts the lexer and lets ParseText build the tree; the methods
 * then look at the current token, take it if it fits, and report an error if something needed is
 * missing. Optional pieces answer null, while required ones answer an Invalid node, so that join
 * can read positions without asking. Binary operators are parsed by climbing the levels of a
 * table. Selects are turned into a chain of ifs over a hidden variable.
 */
#include "formula/parse/parser.h"

#include <algorithm>

namespace vr {
namespace {

using N = FLNodeKind;

// The levels of operators, from the loosest to the tightest.
// clang-format off
enum Level : int {
  // The numbers must follow each other without gaps, since the parser adds or subtracts 1 to reach
  // the neighbouring level.
  kImp = 1, kEqv, kXor, kOr, kAnd, kEquality, kOrder, kConcat, kRange, kSum, kMod, kIntDivide, kProduct,
  kPrefix, kPower,
};
// clang-format on

struct Operator {
  N token;
  Level level;
  // For example, a >= b is stored as Not(Less(a, b)), so the tree has no GreaterOrEqual from here.
  N negates = N::Invalid;  // the tree has a Not over this one
};
// clang-format off
constexpr Operator kOperators[] = {
    {N::Imp, kImp}, {N::Eqv, kEqv}, {N::Xor, kXor}, {N::Or, kOr}, {N::And, kAnd},
    {N::Equal, kEquality}, {N::NotEqual, kEquality, N::Equal}, {N::StartsWith, kEquality},
    {N::Like, kEquality}, {N::Uda, kEquality}, {N::In, kEquality},
    {N::Less, kOrder}, {N::Greater, kOrder}, {N::GreaterOrEqual, kOrder, N::Less},
    {N::LessOrEqual, kOrder, N::Greater},
    {N::ConcatText, kConcat},
    {N::To, kRange}, {N::ToWithoutLower, kRange}, {N::ToWithoutUpper, kRange}, {N::ToWithoutBoth, kRange},
    {N::Add, kSum}, {N::Subtract, kSum}, {N::Mod, kMod}, {N::IntDivide, kIntDivide},
    {N::Multiply, kProduct}, {N::Divide, kProduct}, {N::Percent, kProduct},
    {N::Power, kPower},
};

struct Prefix {
  N token, node;
};
constexpr Prefix kPrefixes[] = {
    {N::Add, N::UnaryPlus}, {N::Subtract, N::UnaryMinus}, {N::ToCurrency, N::ToCurrency}, {N::Not, N::Not},
    {N::UpTo, N::UpTo},     {N::UpToWithoutUpper, N::UpToWithoutUpper},
    {N::UpFrom, N::UpFrom}, {N::UpFromWithoutLower, N::UpFromWithoutLower},
};
// After "is" a comparison makes the same node as a range word: "is <= 5" gives what "upTo 5"
// gives.
constexpr Prefix kAfterIs[] = {
    {N::LessOrEqual, N::UpTo},      {N::Less, N::UpToWithoutUpper},
    {N::GreaterOrEqual, N::UpFrom}, {N::Greater, N::UpFromWithoutLower},
};
// clang-format on

// Whether an operator takes no other one of its level beside it: a comparison or a range. The others group to
// the left.
constexpr bool standsAlone(Level level) {
  return level == kEquality || level == kOrder || level == kRange;
}

template <class Row, size_t count>
const Row* rowOf(const Row (&rows)[count], N token) {
  // A token without a row gives null, which is how the loop over operators ends.
  const Row* found = std::ranges::find(rows, token, &Row::token);
  return found == std::end(rows) ? nullptr : found;
}

}  // namespace

// The tree may be set even when an error is returned, so the caller must go by the code.
ErrorCode FLParser::Parse(std::string_view text, FLFormula* formula, FLNodePtr& tree) {
  tree = nullptr;
  return guarded([&] {
    Start(text, formula);
    tree = ParseText();
    // After an earlier error this reports again, without effect, because the first one holds.
    if (!at(N::EndOfText)) ReportError(error::textAfterFormula);
    return GetError();
  });
}

// ---- Tokens

bool FLParser::accept(FLNodeKind kind) {
  if (!at(kind)) return false;
  NextToken();
  return true;
}

void FLParser::expect(FLNodeKind kind, ErrorCode otherwise) {
  if (!accept(kind)) ReportError(otherwise);
}

void FLParser::expectKeyword(FLNodeKind kind, std::string_view word) {
  if (!accept(kind)) ReportError(error::missingKeyword, word);
}

// The substitute is empty text at the current token. It keeps join from meeting null after an
// error.
FLNodePtr FLParser::required(FLNodePtr node, ErrorCode otherwise) {
  if (node) return node;
  ReportError(otherwise);
  return FLParseNode::Create(N::Invalid, token().start, token().start);
}

FLNodePtr FLParser::requiredVariable() {
  return required(at(N::Variable) ? take() : nullptr, error::variableNameExpected);
}

// ---- Nodes

FLNodePtr FLParser::finish(FLNodeKind kind, uint32_t start, FLNodePtr left, FLNodePtr right) const {
  // Ends the node at the last token taken, so it must be called before anything beyond the
  // construct is read.
  return FLParseNode::Create(kind, start, lastEnd(), std::move(left), std::move(right));
}

FLNodePtr FLParser::join(FLNodeKind kind, FLNodePtr left, FLNodePtr right) {
  // Read before the children are moved away. The left one must exist; the right one may be null.
  const uint32_t start = left->start, end = (right ? right : left)->end;
  return FLParseNode::Create(kind, start, end, std::move(left), std::move(right));
}

// Works from the back, so that a, b, c become List(a, List(b, c)). One item comes back as it is,
// even null, but the vector must not be empty.
FLNodePtr FLParser::chain(FLNodeKind kind, std::vector<FLNodePtr> items) {
  FLNodePtr rest = std::move(items.back());
  for (items.pop_back(); !items.empty(); items.pop_back())
    rest = join(kind, std::move(items.back()), std::move(rest));
  return rest;
}

// Statements nest to the left, and one that is null leaves no node.
FLNodePtr FLParser::sequence(FLNodePtr earlier, FLNodePtr next) {
  if (earlier && next) return join(N::Sequence, std::move(earlier), std::move(next));
  return std::move(earlier ? earlier : next);
}

FLNodePtr FLParser::constantTrue(uint32_t start, uint32_t end) {
  return FLParseNode::CreateLiteral(FLRunValue::Boolean(true), start, end);
}

// ---- Expressions

FLNodePtr FLParser::ParseExpression() {
  return nested([&] { return parseLevel(kImp); });
}

// For an expression whose first operand the caller has already read, perhaps to see whether an
// assignment follows.
FLNodePtr FLParser::continueExpression(FLNodePtr primary) {
  return nested([&] { return parseOperators(ParsePostfix(std::move(primary)), kImp, kPower); });
}

// An operand, with all operators of that level and of the tighter ones.
FLNodePtr FLParser::parseLevel(int loosest) {
  // After a prefix no power may follow, because the prefix's operand has already taken it: -2 ^ 2
  // is UnaryMinus(Power(2, 2)). The right operand of a power is read one level above kPower, so it
  // can't begin with a prefix.
  if (loosest <= kPrefix)
    if (FLNodePtr prefixed = parsePrefixed()) return parseOperators(std::move(prefixed), loosest, kProduct);
  FLNodePtr primary = ParsePrimary();
  return primary ? parseOperators(ParsePostfix(std::move(primary)), loosest, kPower) : nullptr;
}

// Reads operators whose level lies between both limits, and leaves the first other token to the
// caller.
FLNodePtr FLParser::parseOperators(FLNodePtr left, int loosest, int tightest) {
  for (const Operator* op; (op = rowOf(kOperators, token().kind));) {
    if (op->level < loosest || op->level > tightest) break;
    NextToken();
    // One level tighter, so in a - b - c the right operand is b alone, and the loop makes
    // Subtract(Subtract(a, b), c). Powers group to the left in the same way. The level rises with
    // each of these calls, which bounds their depth.
    FLNodePtr right = required(parseLevel(op->level + 1));
    const bool negated = op->negates != N::Invalid;
    left = join(negated ? op->negates : op->token, std::move(left), std::move(right));
    if (negated) left = join(N::Not, std::move(left), nullptr);
    // A tighter operator that the right operand left unread is a second comparison or range: it ends this
    // one.
    tightest = op->level - standsAlone(op->level);
  }
  return left;
}

FLNodePtr FLParser::parsePrefixed() {
  const uint32_t start = token().start;
  const bool afterIs = accept(N::Is);
  const Prefix* prefix = afterIs ? rowOf(kAfterIs, token().kind) : rowOf(kPrefixes, token().kind);
  // Null means that no prefix stands here and nothing was read. After "is" that is too late, so
  // the missing comparison is an error.
  if (!prefix) return afterIs ? required(nullptr, error::comparisonOperatorExpected) : nullptr;
  NextToken();
  // Read at its own level, so prefixes may follow one another, and a power belongs to the operand.
  FLNodePtr operand = required(nested([&] { return parseLevel(kPrefix); }));
  return finish(prefix->node, start, std::move(operand));
}

FLNodePtr FLParser::ParseExpressionList() {
  std::vector<FLNodePtr> items;
  // Null if no expression begins here. Then the list is empty and the result is null, as for a
  // call with empty parentheses.
  items.push_back(ParseExpression());
  while (items[0] && accept(N::List)) items.push_back(requiredExpression());
  return chain(N::List, std::move(items));
}

FLNodePtr FLParser::parseIndex(FLNodeKind close, ErrorCode unclosed) {
  FLNodePtr index = requiredExpression();
  expect(close, unclosed);
  return index;
}

FLNodePtr FLParser::ParseSubscripts(FLNodePtr tree, FLNodeKind open, FLNodeKind close, ErrorCode unclosed) {
  while (accept(open)) {
    // Only the first index can belong to the variable: x[1][2] is Subscript(VariableSubscript(x,
    // 1), 2). Kind and start are read before the tree is moved.
    const N kind = tree->is(N::Variable) ? N::VariableSubscript : N::Subscript;
    const uint32_t start = tree->start;
    FLNodePtr index = parseIndex(close, unclosed);
    tree = finish(kind, start, std::move(tree), std::move(index));
  }
  return tree;
}

FLNodePtr FLParser::parseLiteralOrCall() {
  // Relies on the order of FLNodeKind, where the tokens from NumberLiteral to Field are complete
  // operands. FunctionName comes right after them.
  if (token().kind >= N::NumberLiteral && token().kind <= N::Field) return take();
  // A misspelt function, or one of a library that this machine lacks.
  if (at(N::Identifier) && isFollowedBy('(')) ReportError(error::functionNameExpected);
  if (!at(N::FunctionName)) return nullptr;
  const uint32_t start = token().start;
  // Without parentheses the arguments stay null, so f and f() make the same kind of node.
  FLNodePtr name = take(), arguments;
  if (accept(N::OpenParenthesis)) {
    arguments = ParseExpressionList();
    expect(N::CloseParenthesis, error::missingCloseParenthesis);
  }
  return finish(N::FunctionCall, start, std::move(name), std::move(arguments));
}

// Widens the inner node over its parentheses, so that a node joined from it also covers them: (a +
// b) * c begins at the parenthesis. The caller passes the position of the opening one.
FLNodePtr FLParser::closeParenthesis(uint32_t start, FLNodePtr inner) {
  expect(N::CloseParenthesis, error::missingCloseParenthesis);
  if (inner) {
    inner->start = start;
    inner->end = lastEnd();
  }
  return inner;
}

// ---- Declarations and loops

std::optional<FLScope> FLParser::parseScope() {
  if (accept(N::Shared)) return FLScope::Shared;
  if (accept(N::Global)) return FLScope::Global;
  if (accept(N::Local) || accept(N::Dim)) return FLScope::Local;
  return {};
}

// RangeWord and ArrayWord stand behind StringWord and so are not types by themselves.
bool FLParser::atTypeWord() const {
  return token().kind >= N::NumberWord && token().kind <= N::StringWord;
}

FLValueType FLParser::parseType(std::string_view example) {
  if (!atTypeWord()) {
    ReportError(error::missingVariableType, example);
    return FLValueType::None;
  }
  // The words stand in the order of their types.
  const auto type = FLValueType(int(FLValueType::Number) + int(token().kind) - int(N::NumberWord));
  // The type is computed from the token above, so the token may be left only now.
  NextToken();
  if (at(N::RangeWord) && type == FLValueType::Boolean) ReportError(error::booleanRangeNotAllowed);
  return accept(N::RangeWord) ? FLRangeType(type) : type;
}

FLNodePtr FLParser::parseForHeader(FLNodeKind assign, ErrorCode assignMissing, std::string_view to) {
  FLNodePtr counter = requiredVariable();
  expect(assign, assignMissing);
  std::vector<FLNodePtr> parts;
  // Read at kSum, which is tighter than kRange. In "1 to 10" a looser level would take the "to" as
  // a range operator, and the expected keyword would be missing.
  parts.push_back(join(N::ForAssign, std::move(counter), required(parseLevel(kSum))));
  expectKeyword(N::To, to);
  parts.push_back(required(parseLevel(kSum)));
  if (accept(N::Step)) parts.push_back(required(parseLevel(kSum)));
  return chain(N::List, std::move(parts));
}

// The current token must be the exit word, which is dropped except for its position.
FLNodePtr FLParser::parseExit(FLNodeKind whileWord, std::string_view word) {
  const uint32_t start = take()->start;
  if (accept(N::For)) return finish(N::ExitFor, start);
  expectKeyword(whileWord, word);
  return finish(N::ExitWhile, start);
}

// ---- Ifs and selects

FLNodePtr FLParser::makeIf(Branch branch, FLNodePtr otherwise) {
  FLNodePtr pair = join(N::ThenElse, std::move(branch.body), std::move(otherwise));
  // join begins a node at its left child, but these two begin earlier, at positions that the
  // branch has recorded.
  pair->start = branch.pairStart;
  FLNodePtr test = join(N::If, std::move(branch.condition), std::move(pair));
  test->start = branch.start;
  return test;
}

// Builds from the last branch outwards, so that each later if becomes the else part of the one
// before it. Without branches the result is the else part itself.
FLNodePtr FLParser::makeIfChain(std::vector<Branch> branches, FLNodePtr otherwise) {
  for (; !branches.empty(); branches.pop_back())
    otherwise = makeIf(std::move(branches.back()), std::move(otherwise));
  return otherwise;
}

// The counter gives each select its own variable, so a nested one doesn't overwrite the value of
// the outer one. Whether the declaration was the first is kept, since only then may endCases
// remove it.
FLParser::Selection FLParser::beginSelection() {
  FLNodePtr variable =
      FLParseNode::CreateVariable({"__selectExprVar" + std::to_string(++selections_), FLScope::Local},
                                  FLValueType::Untyped, token().start, token().end);
  const bool declared = Declare(*variable);
  NextToken();
  return {.variable = std::move(variable), .declared = declared};
}

FLNodePtr FLParser::BuildCaseCondition(Selection& selection, uint32_t start, FLNodePtr labels) {
  FLNodePtr tested = selection.variable->CopyLeaf();
  // Only the first condition assigns the selector, as in In(Assign(v, selector), labels); later
  // ones read v. So the selector is evaluated once. The caller must add each case to the selection
  // before asking for the next condition, because the selector is moved away here.
  if (selection.cases.empty()) tested = join(N::Assign, std::move(tested), std::move(selection.selector));
  FLNodePtr condition = join(N::In, std::move(tested), join(N::ArrayLiteral, std::move(labels), nullptr));
  condition->start = start;
  return condition;
}

// Without a case nothing assigns the hidden variable, so what follows must not find it.
void FLParser::endCases(const Selection& selection) {
  if (selection.cases.empty() && selection.declared) Undeclare(*selection.variable);
}

FLNodePtr FLParser::finishSelection(Selection selection, FLNodePtr otherwise) const {
  const uint32_t start = selection.variable->start;
  // The selector stays in the tree even without cases, and True stands in for a missing else part.
  if (selection.cases.empty())
    return finish(N::Sequence, start, std::move(selection.selector),
                  otherwise ? std::move(otherwise) : constantTrue(start, start));
  FLNodePtr top = makeIfChain(std::move(selection.cases), std::move(otherwise));
  // The chain ends at its last child, but the select reaches to the last token taken, such as a
  // closing word.
  top->end = lastEnd();
  return top;
}

}  // namespace vr
