/*
 * Chooses the parser for a text and runs it. Each call makes a new parser, so names declared in
 * one formula are unknown in the next, and only the host is shared.
 */
#include "formula/parse/formula_object.h"

#include "formula/parse/basic.h"
#include "formula/parse/vantrel.h"

namespace vr {
namespace {

using N = FLNodeKind;

// Has the tokens of the Vantrel syntax, but neither operators nor statements.
class FLCallExpressionParser final : public FLParser {
 public:
  explicit FLCallExpressionParser(FLFormulaInterface& host) : FLParser(host, FLSyntax::Vantrel) {}

 private:
  FLNodePtr ParseText() override {
    // Empty text is no error and gives no tree.
    if (at(N::EndOfText)) return nullptr;
    if (!at(N::FunctionName)) return ParsePrimary();
    const uint32_t start = token().start;
    FLNodePtr name = take(), arguments;
    if (accept(N::OpenParenthesis)) {
      // Empty parentheses, like none at all, leave the arguments null.
      if (!at(N::CloseParenthesis)) arguments = parseLiterals();
      expect(N::CloseParenthesis, error::missingCloseParenthesis);
    }
    return finish(N::FunctionCall, start, std::move(name), std::move(arguments));
  }

  FLNodePtr parseLiterals() {
    std::vector<FLNodePtr> literals;
    do literals.push_back(ParsePrimary());
    while (accept(N::List));
    return chain(N::List, std::move(literals));
  }

  FLNodePtr ParsePrimary() override {
    // Neither -1 nor a call passes here, so calls cannot be nested.
    return required(at(N::NumberLiteral) || at(N::StringLiteral) || at(N::Field) ? take() : nullptr);
  }
  FLNodePtr ParsePostfix(FLNodePtr primary) override { return primary; }
};

}  // namespace

ErrorCode FLFormulaObject::Parse(FLFormula& formula, FLNodePtr& tree) {
  const std::string& text = formula.GetFormulaText();
  if (formula.GetSyntax() == FLSyntax::Basic) return FLBasicSyntaxParser(host_).Parse(text, &formula, tree);
  return FLVantrelSyntaxParser(host_).Parse(text, &formula, tree);
}

ErrorCode FLCallFormulaObject::Parse(std::string_view text, FLNodePtr& tree) {
  // There is no formula behind such a text, so errors are reported with a null one.
  return FLCallExpressionParser(host_).Parse(text, nullptr, tree);
}

}  // namespace vr
