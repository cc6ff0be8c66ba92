// Expressions, and the forms that are alike in both syntaxes. A parser reads one text.
//
// Each Parse... answers the tree of what it read; none means that nothing of the kind stands there, and the
// caller decides whether something must. A node spans its tokens.
#pragma once
#include "formula/parse/lexer.h"
#include "platform/system/stack.h"

namespace vr {

class FLParser : protected FLLexer {
 public:
  using FLLexer::FLLexer;
  virtual ~FLParser() = default;

  // The formula is named in errors, and may be null. After an error the tree is unfinished.
  ErrorCode Parse(std::string_view text, FLFormula*, FLNodePtr& tree);

 protected:
  virtual FLNodePtr ParseText() = 0;
  virtual FLNodePtr ParsePrimary() = 0;
  virtual FLNodePtr ParsePostfix(FLNodePtr primary) = 0;  // its subscripts

  // ---- Tokens
  bool accept(FLNodeKind);  // Reads the token if it is of that kind.
  void expect(FLNodeKind, ErrorCode otherwise);
  void expectKeyword(FLNodeKind, std::string_view word);
  // Reports what is missing, and gives an Invalid node in its place.
  FLNodePtr required(FLNodePtr, ErrorCode otherwise = error::expressionExpected);
  FLNodePtr requiredVariable();

  // ---- Nodes. The first ends with the last token that was read, the second spans its children.
  FLNodePtr finish(FLNodeKind, uint32_t start, FLNodePtr left = {}, FLNodePtr right = {}) const;
  static FLNodePtr join(FLNodeKind, FLNodePtr left, FLNodePtr right);
  static FLNodePtr chain(FLNodeKind, std::vector<FLNodePtr> items);  // leans to the right; at least one item
  static FLNodePtr sequence(FLNodePtr earlier, FLNodePtr next);      // each may be none
  static FLNodePtr constantTrue(uint32_t start, uint32_t end);

  // ---- Expressions
  FLNodePtr ParseExpression();
  FLNodePtr ParseExpressionList();
  FLNodePtr ParseSubscripts(FLNodePtr primary, FLNodeKind open, FLNodeKind close, ErrorCode unclosed);
  FLNodePtr continueExpression(FLNodePtr primary);  // The primary has been read already.
  FLNodePtr requiredExpression() { return required(ParseExpression()); }
  FLNodePtr parseIndex(FLNodeKind close, ErrorCode unclosed);  // Begins behind the opening bracket.
  FLNodePtr parseLiteralOrCall();
  FLNodePtr closeParenthesis(uint32_t start, FLNodePtr inner);

  // Wraps whatever may contain its own kind, so that no text fills the stack.
  FLNodePtr nested(auto parse) {
    if (depth_ > kFLMaxNesting || isStackNearlyFull()) return required(nullptr, error::formulaTooComplex);
    ++depth_;
    FLNodePtr node = parse();
    --depth_;
    return node;
  }

  // ---- Parts of statements
  std::optional<FLScope> parseScope();
  FLValueType parseType(std::string_view example);  // with its "range"
  bool atTypeWord() const;
  // Counter, bounds and step of a for loop.
  FLNodePtr parseForHeader(FLNodeKind assign, ErrorCode assignMissing, std::string_view to);
  FLNodePtr parseExit(FLNodeKind whileWord, std::string_view word);

  // One test of a chain of else-ifs or of cases.
  struct Branch {
    uint32_t start;  // Where the If node begins.
    FLNodePtr condition;
    uint32_t pairStart;  // Where the ThenElse node begins.
    FLNodePtr body;
  };
  static FLNodePtr makeIf(Branch, FLNodePtr otherwise);
  static FLNodePtr makeIfChain(std::vector<Branch>, FLNodePtr otherwise);

  // A select is a chain of ifs. The first stores the selector in a hidden variable, the others read that.
  struct Selection {
    FLNodePtr variable, selector;
    bool declared;  // False if the formula has a variable of that name itself.
    std::vector<Branch> cases;
  };
  Selection beginSelection();  // reads the word "select"
  FLNodePtr BuildCaseCondition(Selection&, uint32_t start, FLNodePtr labels);
  void endCases(const Selection&);
  FLNodePtr finishSelection(Selection, FLNodePtr otherwise) const;

 private:
  FLNodePtr parseLevel(int loosest);
  FLNodePtr parseOperators(FLNodePtr left, int loosest, int tightest);
  FLNodePtr parsePrefixed();

  uint32_t depth_ = 0, selections_ = 0;
};

}  // namespace vr
