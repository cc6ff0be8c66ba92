// Cuts the text of a formula into tokens, one at a time. A token is a node without children.
//
// Only the first error counts, and it ends the reading: from then on every token is Invalid. So a parser need
// not ask after each step whether it may go on; none of its loops does.
#pragma once
#include <unordered_map>

#include "formula/error.h"
#include "formula/parse/node.h"

namespace vr {

// The characters of a text, then one line end, then zeros. CR, LF, and a pair of the two are one '\n'.
class FLSourceReader {
 public:
  explicit FLSourceReader(std::string_view text = {}) : text_(text.substr(0, text.find('\0'))) { ReadChar(); }

  char32_t current() const { return current_; }
  char32_t lookahead() const { return FLSourceReader(*this).ReadChar(); }
  uint32_t position() const { return position_; }  // the byte at which the current one begins
  bool atEnd() const { return atEnd_; }            // the current one is not in the text
  char32_t ReadChar();                             // makes the next one current

 private:
  std::string_view text_;
  uint32_t position_ = 0;
  size_t next_ = 0;
  char32_t current_ = 0;
  bool atEnd_ = false;
};

class FLLexer {
 public:
  FLLexer(FLFormulaInterface& host, FLSyntax syntax) : host_(host), syntax_(syntax) {}

  // The text must outlive the reading. The formula is named in errors, and may be null.
  void Start(std::string_view text, FLFormula*);
  void NextToken();
  void SkipLine();  // the next token is the line's end
  const FLParseNode& token() const { return token_; }
  bool at(FLNodeKind kind) const { return token_.kind == kind; }

  void ReportError(ErrorCode code, std::string_view text = {}) { failAt(token_.start, code, text); }
  ErrorCode GetError() const { return error_.code; }

  // From here on the name is a Variable. Of several declarations the first holds; only it answers true.
  bool Declare(const FLParseNode& variable);
  void Undeclare(const FLParseNode& variable);

 protected:
  FLNodePtr take();                              // the token, as a node; the next one is read
  uint32_t lastEnd() const { return lastEnd_; }  // Where the token before the current one ends.
  bool isFollowedBy(char32_t) const;             // Whether the character comes next, perhaps after blanks.

 private:
  struct Declared {
    FLVariableName name;
    FLValueType type;
  };

  bool isBasic() const { return syntax_ == FLSyntax::Basic; }
  void failAt(uint32_t position, ErrorCode, std::string_view text = {});

  void SkipBlanks();
  bool skipContinuation();
  bool atComment() const;

  void readToken();
  void readSymbol();
  void readNumber();
  void readWord();
  void readString();
  void readDateTime();
  void readField();
  std::optional<std::string> readEnclosed(char32_t close, ErrorCode tooLong, ErrorCode unclosed);

  bool LookupKeyword(std::string_view word);
  bool LookupFunction(std::string_view word);
  void lookUpVariable(std::string word);

  FLFormulaInterface& host_;
  const FLSyntax syntax_;
  FLFormula* formula_ = nullptr;
  FLSourceReader reader_;
  FLParseNode token_;
  uint32_t lastEnd_ = 0;
  FLFirstError error_;
  std::unordered_map<std::string, Declared> declared_;  // by their names in lower case
};

}  // namespace vr
