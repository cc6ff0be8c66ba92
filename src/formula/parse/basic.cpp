/*
 * Builds the tree of a Basic formula by recursive descent, looking one token ahead. ParseText
 * reads the statements and puts a read of the result variable after them. ParseStatement picks a
 * form by its first token, and the compound forms go back to ParseStatements for their bodies. A
 * body stops at a token that begins no statement, and the form that opened it then asks for its
 * own closing words. Declarations enter names in the lexer's table while the parse goes on, so a
 * name has to be declared above its first use.
 */
#include "formula/parse/basic.h"

namespace vr {
namespace {

using N = FLNodeKind;

FLNodePtr resultVariable(uint32_t start, uint32_t end) {
  return FLParseNode::CreateVariable({"Formula", FLScope::Local}, FLValueType::Untyped, start, end);
}

}  // namespace

FLBasicSyntaxParser::FLBasicSyntaxParser(FLFormulaInterface& host) : FLParser(host, FLSyntax::Basic) {
  // Comes before any word is read, so that the lexer gives Formula as a Variable token: Formula =
  // 1 is then an assignment, and Dim Formula a redeclaration. The positions play no part, as the
  // table keeps only name and type.
  Declare(*resultVariable(0, 0));
}

FLNodePtr FLBasicSyntaxParser::ParseText() {
  FLNodePtr statements = ParseStatements();
  // Text with only comments and empty lines has no node to take positions from, and gives no tree.
  if (!statements) return nullptr;
  FLNodePtr result = resultVariable(statements->start, statements->end);
  FLNodePtr whole = join(N::Sequence, std::move(statements), std::move(result));
  whole->type = FLValueType::Untyped;  // until its check finds the type of the result
  return whole;
}

// ---- Operands

FLNodePtr FLBasicSyntaxParser::ParsePrimary() {
  if (at(N::Variable)) return take();
  if (!at(N::OpenParenthesis)) return parseLiteralOrCall();
  const uint32_t start = take()->start;
  return closeParenthesis(start, ParseExpression());
}

FLNodePtr FLBasicSyntaxParser::ParsePostfix(FLNodePtr primary) {
  return ParseSubscripts(std::move(primary), N::OpenParenthesis, N::CloseParenthesis,
                         error::missingCloseParenthesis);
}

// ---- Lines

FLNodePtr FLBasicSyntaxParser::ParseStatements(bool singleLine) {
  // With singleLine the loop leaves the line end unread, so in If a Then x = 1 : y = 2 both
  // assignments belong to the branch. Either part handed to sequence may be null, since an empty
  // statement or a Rem gives no node.
  FLNodePtr statements = ParseStatement();
  while (accept(N::Colon) || (!singleLine && accept(N::LineEnd)))
    statements = sequence(std::move(statements), ParseStatement());
  return statements;
}

FLNodePtr FLBasicSyntaxParser::ParseStatement() {
  switch (token().kind) {
    case N::If: return nested([&] { return parseIf(); });
    case N::Select: return nested([&] { return parseSelect(); });
    case N::Do: return nested([&] { return parseDo(); });
    case N::While: return nested([&] { return ParseWhile(); });
    case N::For: return nested([&] { return ParseFor(); });
    case N::Exit: return ParseExit();
    case N::ReDim: return parseReDim();
    case N::Call:
    case N::FunctionName: return parseCall();
    case N::Let:
    case N::Variable: return parseAssignment();
    case N::Dim:
    case N::Local:
    case N::Global:
    case N::Shared: return ParseDeclaration();
    case N::Rem:
      // The remark is skipped by characters, not tokens, so a lone quote in it is no unclosed
      // string. NextToken then reads the line end, which ParseStatements needs as a separator.
      SkipLine();
      NextToken();
      return nullptr;
    // What ends a statement is left to the form around it.
    case N::Loop:
    case N::Else:
    case N::ElseIf:
    case N::End:
    case N::Wend:
    case N::Next:
    case N::Case:
    case N::LineEnd:
    case N::Colon:
    case N::EndOfText: return nullptr;
    // An undeclared name comes as an Identifier and ends here, so y = 1 without a declaration of y
    // is an error.
    default: return required(nullptr, error::statementExpected);
  }
}

// The lines below the head of a form.
FLNodePtr FLBasicSyntaxParser::parseBlock() {
  expect(N::LineEnd, error::newLineExpected);
  return ParseStatements();
}

// Every branch yields true, so that all of them have one type.
FLNodePtr FLBasicSyntaxParser::branchOf(FLNodePtr statements) const {
  // An empty branch still needs a node. It stands where the token that ended the branch starts.
  if (!statements) return constantTrue(token().start, token().start);
  // Takes the positions first, because the join moves the statements away.
  FLNodePtr truth = constantTrue(statements->start, statements->end);
  return join(N::Sequence, std::move(statements), std::move(truth));
}

// ---- Calls, assignments and declarations

FLNodePtr FLBasicSyntaxParser::parseCall() {
  accept(N::Call);
  return required(at(N::FunctionName) ? parseLiteralOrCall() : nullptr, error::functionNameExpected);
}

FLNodePtr FLBasicSyntaxParser::parseAssignment() {
  const uint32_t start = token().start;
  accept(N::Let);
  // The target is read as a variable with an optional index, not as an expression: the lexer has
  // one kind for every equals sign, and an expression could take it as a comparison.
  FLNodePtr target = requiredVariable();
  const bool indexed = accept(N::OpenParenthesis);
  if (indexed) {
    target =
        join(N::List, std::move(target), parseIndex(N::CloseParenthesis, error::missingCloseParenthesis));
    // Widens the target to its closing parenthesis: x(2) at the start of a text runs from 0 to 4.
    target->end = lastEnd();
  }
  expect(N::Equal, error::equalsSignExpected);
  FLNodePtr value = requiredExpression();
  return finish(indexed ? N::AssignElement : N::Assign, start, std::move(target), std::move(value));
}

// Items with commas between them, as statements. Each but the first starts at its comma.
FLNodePtr FLBasicSyntaxParser::parseItems(uint32_t start, auto parseItem) {
  // An error makes the token Invalid, which is no comma, so the loop below also ends after a
  // failed item.
  std::vector<FLNodePtr> items;
  items.push_back(parseItem(start));
  while (at(N::List)) items.push_back(parseItem(take()->start));
  return chain(N::Sequence, std::move(items));
}

FLNodePtr FLBasicSyntaxParser::ParseDeclaration() {
  const uint32_t first = token().start;
  // Holds a value because ParseStatement comes here only at one of the four scope words.
  const FLScope scope = *parseScope();
  return parseItems(first, [&](uint32_t start) { return parseDeclarator(scope, start); });
}

FLNodePtr FLBasicSyntaxParser::parseDeclarator(FLScope scope, uint32_t start) {
  // The lexer's table decides here: a new name is an Identifier, a declared one a Variable. Case
  // does not count, so Dim X after Dim x is a redeclaration.
  if (!at(N::Identifier))
    return required(nullptr, at(N::Variable) ? error::variableRedeclared : error::variableNameExpected);
  std::string name = take()->variable().name;

  const bool isArray = accept(N::OpenParenthesis);
  FLNodePtr size = isArray ? ParseExpression() : nullptr;
  if (isArray) expect(N::CloseParenthesis, error::missingCloseParenthesis);
  // Dim a(3) needs a type, while Dim a() may go without one and becomes an array of Untyped.
  if (size && !at(N::As)) ReportError(error::asClauseRequired);
  const FLValueType type = accept(N::As) ? parseType("String") : FLValueType::Untyped;

  FLNodePtr variable = FLParseNode::CreateVariable({std::move(name), scope},
                                                   isArray ? FLArrayType(type) : type, start, lastEnd());
  // Comes after the size, so an array's size cannot use its own name, and before the next item is
  // read, so that Dim a, a fails at the second a.
  Declare(*variable);
  if (!size) return variable;
  // A global or shared array keeps the elements that it has from other formulas.
  return finish(N::ReDimPreserve, start, std::move(variable), std::move(size));
}

FLNodePtr FLBasicSyntaxParser::parseReDim() {
  const uint32_t first = take()->start;
  // Read once for the whole list: in ReDim Preserve a(3), b(4) both arrays are preserved.
  const N kind = accept(N::ReDimPreserve) ? N::ReDimPreserve : N::ReDim;
  return parseItems(first, [&](uint32_t start) {
    FLNodePtr variable = requiredVariable();
    expect(N::OpenParenthesis, error::openParenthesisExpected);
    FLNodePtr size = parseIndex(N::CloseParenthesis, error::missingCloseParenthesis);
    return finish(kind, start, std::move(variable), std::move(size));
  });
}

// ---- Choices

FLParser::Branch FLBasicSyntaxParser::parseIfHead() {
  // Braces evaluate from left to right, so the last value is the place of Then, taken before
  // expectKeyword reads past it. The first token may be If or ElseIf.
  Branch branch{take()->start, requiredExpression(), token().start};
  expectKeyword(N::Then, "Then");
  return branch;
}

FLNodePtr FLBasicSyntaxParser::parseIf() {
  std::vector<Branch> branches;
  branches.push_back(parseIfHead());
  // What follows Then settles the form for all branches. The lexer drops a comment introduced by
  // an apostrophe, so such a comment after Then still leaves the form with lines below.
  const bool singleLine = !at(N::LineEnd);
  const auto parseBranch = [&] {
    return branchOf(singleLine ? ParseStatements(true) : parseBlock());
  };

  branches.back().body = parseBranch();
  while (!singleLine && at(N::ElseIf)) {
    branches.push_back(parseIfHead());
    branches.back().body = parseBranch();
  }
  // In If a Then If b Then x = 1 Else x = 2 the inner If gets here first and takes the Else.
  FLNodePtr otherwise = accept(N::Else) ? parseBranch() : nullptr;
  if (!singleLine) {
    expectKeyword(N::End, "End");
    expectKeyword(N::If, "If");
  }
  return makeIfChain(std::move(branches), std::move(otherwise));
}

FLNodePtr FLBasicSyntaxParser::parseSelect() {
  Selection selection = beginSelection();
  expectKeyword(N::Case, "Case");
  selection.selector = requiredExpression();
  expect(N::LineEnd, error::newLineExpected);
  while (accept(N::LineEnd)) continue;  // empty lines

  bool hasElse = false;
  while (at(N::Case)) {
    const uint32_t caseStart = take()->start;
    // Case Else has to be the last case: the loop ends here, and after its block only End Select
    // is accepted.
    if ((hasElse = accept(N::Else))) break;
    Branch branch{selection.cases.empty() ? selection.variable->start : caseStart};
    branch.condition = BuildCaseCondition(selection, branch.start, required(ParseExpressionList()));
    branch.body = branchOf(parseBlock());
    // The body is there even for a case without statements, as branchOf then supplies True.
    branch.pairStart = branch.body->start;
    selection.cases.push_back(std::move(branch));
  }
  endCases(selection);
  FLNodePtr otherwise = hasElse ? branchOf(parseBlock()) : nullptr;
  expectKeyword(N::End, "End");
  expectKeyword(N::Select, "Select");
  return finishSelection(std::move(selection), std::move(otherwise));
}

// ---- Loops

FLNodePtr FLBasicSyntaxParser::parseDo() {
  const uint32_t start = take()->start;
  // A line end right after Do means that the condition stands after Loop. The children keep the
  // order of the text: body and condition for DoLoop, condition and body for WhileLoop.
  if (at(N::LineEnd)) {
    FLNodePtr body = parseBlock();
    expectKeyword(N::Loop, "Loop");
    FLNodePtr condition = parseLoopCondition();
    return finish(N::DoLoop, start, std::move(body), std::move(condition));
  }
  FLNodePtr condition = parseLoopCondition();
  FLNodePtr body = parseBlock();
  expectKeyword(N::Loop, "Loop");
  return finish(N::WhileLoop, start, std::move(condition), std::move(body));
}

FLNodePtr FLBasicSyntaxParser::parseLoopCondition() {
  // Until becomes a negated While: Loop Until x > 3 goes on while Not (x > 3), so the loop nodes
  // need only one sense of condition.
  if (accept(N::Until)) return join(N::Not, requiredExpression(), nullptr);
  expectKeyword(N::While, "While");
  return requiredExpression();
}

FLNodePtr FLBasicSyntaxParser::ParseWhile() {
  const uint32_t start = take()->start;
  FLNodePtr condition = requiredExpression();
  FLNodePtr body = parseBlock();
  expectKeyword(N::Wend, "Wend");
  // Has the same children as the WhileLoop of Do While, but keeps a kind of its own.
  return finish(N::WendLoop, start, std::move(condition), std::move(body));
}

FLNodePtr FLBasicSyntaxParser::ParseFor() {
  const uint32_t start = take()->start;
  // A variable's token has the name as it was declared.
  const std::string counter = at(N::Variable) ? token().variable().name : "";
  FLNodePtr header = parseForHeader(N::Equal, error::equalsSignExpected, "To");
  FLNodePtr body = parseBlock();
  expectKeyword(N::Next, "Next");
  if (at(N::Variable) && token().variable().name != counter) ReportError(error::forNextNamesDiffer);
  accept(N::Variable);
  return finish(N::For, start, std::move(header), std::move(body));
}

}  // namespace vr
