#include "formula/parse/vantrel.h"

namespace vr {

using N = FLNodeKind;

// ---- Statements

FLNodePtr FLVantrelSyntaxParser::ParseStatements() {
  FLNodePtr statements = ParseStatement();
  while (accept(N::Sequence)) statements = sequence(std::move(statements), ParseStatement());
  return statements;
}

FLNodePtr FLVantrelSyntaxParser::ParseStatement() {
  switch (token().kind) {
    case N::Do: return nested([&] { return parseDo(); });
    case N::While: return nested([&] { return ParseWhile(); });
    case N::For: return nested([&] { return ParseFor(); });
    case N::Exit: return ParseExit();
    default: return ParseExpression();
  }
}

FLNodePtr FLVantrelSyntaxParser::parseDo() {
  const uint32_t start = take()->start;
  FLNodePtr body = requiredStatement();
  expectKeyword(N::While, "while");
  FLNodePtr condition = requiredExpression();
  return finish(N::DoLoop, start, std::move(body), std::move(condition));
}

FLNodePtr FLVantrelSyntaxParser::ParseWhile() {
  const uint32_t start = take()->start;
  FLNodePtr condition = requiredExpression();
  expectKeyword(N::Do, "do");
  FLNodePtr body = requiredStatement();
  return finish(N::WhileLoop, start, std::move(condition), std::move(body));
}

FLNodePtr FLVantrelSyntaxParser::ParseFor() {
  const uint32_t start = take()->start;
  FLNodePtr header = parseForHeader(N::Assign, error::assignmentExpected, "to");
  expectKeyword(N::Do, "do");
  FLNodePtr body = requiredStatement();
  return finish(N::For, start, std::move(header), std::move(body));
}

// ---- Operands

FLNodePtr FLVantrelSyntaxParser::ParsePostfix(FLNodePtr primary) {
  return ParseSubscripts(std::move(primary), N::OpenBracket, N::CloseBracket, error::missingCloseBracket);
}

FLNodePtr FLVantrelSyntaxParser::ParsePrimary() {
  if (FLNodePtr simple = parseLiteralOrCall()) return simple;
  switch (token().kind) {
    case N::OpenParenthesis: {
      const uint32_t start = take()->start;
      return closeParenthesis(start, ParseStatements());
    }
    case N::Variable: return parseVariableUse();
    case N::OpenBracket: return parseArray();
    case N::If: return parseIf();
    case N::Select: return parseSelect();
    case N::ReDim: return parseReDim();
    default: return ParseDeclaration();
  }
}

FLNodePtr FLVantrelSyntaxParser::parseVariableUse() {
  const uint32_t start = token().start;
  FLNodePtr target = take();
  const bool indexed = accept(N::OpenBracket);
  if (indexed) {
    FLNodePtr index = parseIndex(N::CloseBracket, error::missingCloseBracket);
    target =
        finish(at(N::Assign) ? N::List : N::VariableSubscript, start, std::move(target), std::move(index));
  }
  if (!accept(N::Assign)) return target;
  return join(indexed ? N::AssignElement : N::Assign, std::move(target), requiredExpression());
}

FLNodePtr FLVantrelSyntaxParser::parseArray() {
  const uint32_t start = take()->start;
  FLNodePtr elements = required(ParseExpressionList());
  expect(N::CloseBracket, error::missingCloseBracket);
  return finish(N::ArrayLiteral, start, std::move(elements));
}

// An "else if" does not nest, however long the chain is.
FLNodePtr FLVantrelSyntaxParser::parseIf() {
  std::vector<Branch> branches;
  bool hasElse;
  do {
    Branch& branch = branches.emplace_back(Branch{take()->start, requiredExpression(), token().start});
    expectKeyword(N::Then, "then");
    branch.body = requiredStatement();
    hasElse = accept(N::Else);
  } while (hasElse && at(N::If));

  FLNodePtr otherwise = hasElse ? requiredStatement() : nullptr;
  // Each later if is the first operand of the expression that stands behind an "else".
  for (; branches.size() > 1; branches.pop_back())
    otherwise = continueExpression(makeIf(std::move(branches.back()), std::move(otherwise)));
  return makeIf(std::move(branches[0]), std::move(otherwise));
}

FLNodePtr FLVantrelSyntaxParser::parseSelect() {
  Selection selection = beginSelection();
  selection.selector = requiredExpression();
  while (at(N::Case)) {
    const uint32_t caseStart = take()->start;
    Branch branch{selection.cases.empty() ? selection.variable->start : caseStart};
    branch.condition = BuildCaseCondition(selection, branch.start, required(ParseExpressionList()));
    branch.pairStart = token().start;
    expect(N::Colon, error::colonExpected);
    branch.body = requiredStatement();
    selection.cases.push_back(std::move(branch));
  }
  endCases(selection);
  FLNodePtr otherwise;
  if (accept(N::Default)) {
    expect(N::Colon, error::colonExpected);
    otherwise = requiredStatement();
  }
  return finishSelection(std::move(selection), std::move(otherwise));
}

FLNodePtr FLVantrelSyntaxParser::parseReDim() {
  const uint32_t start = take()->start;
  const N kind = accept(N::ReDimPreserve) ? N::ReDimPreserve : N::ReDim;
  FLNodePtr variable = requiredVariable();
  expect(N::OpenBracket, error::openBracketExpected);
  FLNodePtr size = parseIndex(N::CloseBracket, error::missingCloseBracket);
  return finish(kind, start, std::move(variable), std::move(size));
}

FLNodePtr FLVantrelSyntaxParser::ParseDeclaration() {
  const uint32_t start = token().start;
  const auto scope = parseScope();
  if (!scope && !atTypeWord()) return nullptr;
  FLValueType type = parseType("numberVar");
  if (accept(N::ArrayWord)) type = FLArrayType(type);

  if (at(N::Variable) && token().type != type) ReportError(error::variableTypeRedeclared);
  if (!at(N::Variable) && !at(N::Identifier)) return required(nullptr, error::variableNameExpected);
  FLNodePtr variable = FLParseNode::CreateVariable({token().variable().name, scope.value_or(FLScope::Global)},
                                                   type, start, token().end);
  Declare(*variable);
  NextToken();
  if (!accept(N::Assign)) return variable;
  return join(N::Assign, std::move(variable), requiredExpression());
}

}  // namespace vr
