/*
 * Cuts a formula's text into tokens, one at a time as the parser asks. FLSourceReader gives the
 * characters and makes all line ends alike, and FLLexer picks a reading method by the first
 * character of each token. Words are looked up as keywords, truth values, functions and declared
 * variables, in that order. The parser fills the table of variables through Declare, so the kind
 * of a word depends on what was parsed before it. An error stops the flow of tokens.
 */
#include "formula/parse/lexer.h"

#include <cmath>

#include "formula/parse/names.h"
#include "framework/base/decimal.h"
#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "platform/base/ascii.h"
#include "platform/base/text.h"
#include "values/date_text.h"

namespace vr {
namespace {

using N = FLNodeKind;

constexpr size_t kMaxFormulaLength = 65535;  // characters

struct Symbol {
  char32_t first, second;  // 0: it has one character
  N kind;
  bool inBasic = true;
};
// Symbols of two characters come first.
// clang-format off
constexpr Symbol kSymbols[] = {
    {':', '=', N::Assign, false},    {'<', '=', N::LessOrEqual},       {'<', '>', N::NotEqual},
    {'>', '=', N::GreaterOrEqual},   {'<', 0, N::Less},                {'>', 0, N::Greater},
    {'=', 0, N::Equal},              {'+', 0, N::Add},                 {'-', 0, N::Subtract},
    {'*', 0, N::Multiply},           {'/', 0, N::Divide},              {'\\', 0, N::IntDivide},
    {'^', 0, N::Power},              {'&', 0, N::ConcatText},          {',', 0, N::List},
    {'(', 0, N::OpenParenthesis},    {')', 0, N::CloseParenthesis},    {':', 0, N::Colon},
    {'[', 0, N::OpenBracket, false}, {']', 0, N::CloseBracket, false}, {';', 0, N::Sequence, false},
    {'$', 0, N::ToCurrency, false},  {'%', 0, N::Percent, false},      {'\n', 0, N::LineEnd},
};
// clang-format on

bool isBlank(char32_t c) {
  return c == ' ' || c == '\t';
}
bool endsLine(char32_t c) {
  return c == '\n' || !c;
}
bool continuesWord(char32_t c) {  // IsCharAlphaNumeric does not take raised digits, but names may have them.
  return c == '_' || IsCharAlphaNumeric(c) || c == U'¹' || c == U'²' || c == U'³';
}

}  // namespace

char32_t FLSourceReader::ReadChar() {
  position_ = uint32_t(next_);
  // The end of the text first counts as a line end and then as 0, on every later call too. So the
  // last line of a Basic formula ends like the others, and x = 1 gives a LineEnd before its
  // EndOfText.
  if (next_ == text_.size()) return current_ = std::exchange(atEnd_, true) ? 0 : '\n';
  current_ = nextCharacter(text_, next_);
  if (current_ != '\r' && current_ != '\n') return current_;
  // Takes a pair of unlike characters, in either order, as one line end. Two equal ones remain
  // two, which keeps empty lines.
  if (text_.substr(next_).starts_with(current_ == '\r' ? '\n' : '\r')) ++next_;
  return current_ = '\n';
}

// ---- For the parsers

void FLLexer::Start(std::string_view text, FLFormula* formula) {
  formula_ = formula;
  // A text never has more characters than bytes, so counting is needed only when the bytes exceed
  // the limit: 65536 bytes of two-byte characters are 32768 characters and pass.
  if (text.size() > kMaxFormulaLength && characterCount(text) > kMaxFormulaLength)
    return failAt(0, error::formulaTooLong);
  reader_ = FLSourceReader(text);
  NextToken();
}

void FLLexer::NextToken() {
  // After an error the token stays Invalid, so the parser's loops find nothing to accept and come
  // to their end.
  if (error_.code) return;
  lastEnd_ = token_.end;
  // Several comments may follow each other where line ends are blanks. In Basic SkipLine stops
  // before the line end, which then becomes a token.
  for (SkipBlanks(); atComment(); SkipBlanks()) SkipLine();
  token_ = {};
  token_.start = reader_.position();
  readToken();
  // The reader stands on the first character after the token, so the end is exclusive and leaves
  // out blanks that follow.
  token_.end = reader_.position();
}

FLNodePtr FLLexer::take() {
  // Copies first, since NextToken overwrites the token.
  FLNodePtr node = token_.CopyLeaf();
  NextToken();
  return node;
}

bool FLLexer::isFollowedBy(char32_t c) const {
  // Works on a copy, so the lexer does not move. Only blanks are passed over, not line ends.
  FLSourceReader ahead = reader_;
  while (isBlank(ahead.current())) ahead.ReadChar();
  return ahead.current() == c;
}

void FLLexer::failAt(uint32_t position, ErrorCode code, std::string_view text) {
  if (error_.Report(code, formula_, position, text)) token_.kind = N::Invalid;
}

bool FLLexer::Declare(const FLParseNode& variable) {
  const FLVariableName& name = variable.variable();
  // The key is in lower case, while the value keeps the spelling of the declaration. A second
  // declaration changes nothing and yields false.
  return declared_.try_emplace(lowerText(name.name), Declared{name, variable.type}).second;
}

void FLLexer::Undeclare(const FLParseNode& variable) {
  declared_.erase(lowerText(variable.variable().name));
}

// ---- What stands between tokens

void FLLexer::SkipBlanks() {
  while (isBlank(reader_.current()) || (reader_.current() == '\n' && !isBasic()))
    if (!isBasic() || !skipContinuation()) reader_.ReadChar();
}

// In Basic a line goes on in the next one when it ends in a blank and an underscore.
bool FLLexer::skipContinuation() {
  // Tries the continuation on a copy, so that in a _b, where it fails, the underscore still begins
  // a name. With two blanks before the underscore the first try fails, SkipBlanks takes one blank,
  // and the second try succeeds.
  FLSourceReader ahead = reader_;
  if (ahead.ReadChar() != '_') return false;
  while (isBlank(ahead.ReadChar())) continue;
  // The line end supplied after the last character has no next line, so it continues nothing.
  if (ahead.current() != '\n' || ahead.atEnd()) return false;
  ahead.ReadChar();
  reader_ = ahead;
  return true;
}

bool FLLexer::atComment() const {
  return isBasic() ? reader_.current() == '\'' : reader_.current() == '/' && reader_.lookahead() == '/';
}

// In Basic a comment too goes on in the next line when its own ends in a blank and an underscore.
void FLLexer::SkipLine() {
  while (!endsLine(reader_.current()))
    if (isBasic() && isBlank(reader_.current()))
      SkipBlanks();
    else
      reader_.ReadChar();
}

// ---- Tokens

void FLLexer::readToken() {
  const char32_t c = reader_.current();
  // In Basic NextToken has already skipped an apostrophe as a comment, so strings in single quotes
  // occur only in the other syntax.
  if (c == '"' || c == '\'') return readString();
  if (c == '#') return readDateTime();
  if (c == '{') return readField();
  if (isAsciiDigit(c) || (c == '.' && isAsciiDigit(reader_.lookahead()))) return readNumber();
  if (c == '_' || IsCharAlpha(c)) return readWord();
  if (c) return readSymbol();
  token_.kind = N::EndOfText;
}

// Any other character stays unread, as an Invalid token: the grammar says what it expected there.
void FLLexer::readSymbol() {
  for (const Symbol& symbol : kSymbols) {
    // In Basic := is passed over and gives a Colon and an Equal.
    if (symbol.first != reader_.current() || (isBasic() && !symbol.inBasic)) continue;
    if (symbol.second && symbol.second != reader_.lookahead()) continue;
    token_.kind = symbol.kind;
    reader_.ReadChar();
    if (symbol.second) reader_.ReadChar();
    return;
  }
}

void FLLexer::readNumber() {
  std::string text;
  for (; isAsciiDigit(reader_.current()); reader_.ReadChar()) text += char(reader_.current());
  if (reader_.current() == '.') {
    text += '.';
    // The first ReadChar moves past the point, so 5. is a number too, and 1.2.3 gives 1.2 and then
    // .3.
    for (; isAsciiDigit(reader_.ReadChar());) text += char(reader_.current());
  }
  // A failed conversion becomes infinite, so that one test covers it and an overflow.
  const double scaled = parseHundredths(text).value_or(HUGE_VAL);
  if (!std::isfinite(scaled)) return ReportError(error::tooManyDigits);
  token_.SetLiteral(FLRunValue::Number(scaled));
}

// Stops at the closing character. Within the text a doubled one stands for itself, except in a field's name.
std::optional<std::string> FLLexer::readEnclosed(char32_t close, ErrorCode tooLong, ErrorCode unclosed) {
  std::string text;
  for (uint32_t count = 0;; ++count) {
    const char32_t c = reader_.ReadChar();
    // Starts on the opening character and leaves the closing one to the caller. In "a""b" the
    // first inner quote sees another after it, so the text is a"b. This test comes before that of
    // the length, so a text of exactly kFLMaxTextLength characters passes.
    if (c == close && (close == '}' || reader_.lookahead() != close)) return text;
    if (endsLine(c) || count == kFLMaxTextLength) {
      failAt(reader_.position(), endsLine(c) ? unclosed : tooLong);
      return {};
    }
    appendCharacter(text, c);
    if (c == close) reader_.ReadChar();
  }
}

void FLLexer::readString() {
  const char32_t quote = reader_.current();
  const auto text = readEnclosed(quote, error::stringTooLong,
                                 quote == '"' ? error::missingDoubleQuote : error::missingSingleQuote);
  if (!text) return;
  token_.SetLiteral(FLRunValue::String(*text));
  reader_.ReadChar();
}

void FLLexer::readDateTime() {
  const auto text = readEnclosed('#', error::dateTimeLiteralTooLong, error::missingDateTimeHash);
  if (!text) return;
  // A literal means the same moment in every region, unlike the text in CDate("...").
  const auto when = FLParseDateTime(*text, FLDateTextMode::DateAndTime, LOCALE_ENGLISH_US);
  if (!when) return ReportError(error::dateTimeLiteralNotUnderstood);
  token_.SetLiteral(FLRunValue::DateTime(*when));
  reader_.ReadChar();
}

void FLLexer::readField() {
  auto name = readEnclosed('}', error::fieldNameTooLong, error::missingFieldBrace);
  if (!name) return;
  FLField* field = nullptr;
  const auto isKnown = [&] {
    return !host_.LookupField(*name, field) && field;
  };
  // A column may have braces in its own name: "Share {net}", "a}b".
  const FLSourceReader firstEnd = reader_;
  // Tries the shortest name first and extends it to the next brace while the host does not know
  // it. For {Share {net}} it asks for "Share {net" and then for "Share {net}". At a line end or
  // past the length limit it gives up and goes back to the first closing brace.
  while (!isKnown()) {
    *name += '}';
    while (reader_.ReadChar() != '}') {
      if (endsLine(reader_.current()) || name->size() > kFLMaxTextLength) {
        reader_ = firstEnd;
        return ReportError(error::unknownFieldName);
      }
      appendCharacter(*name, reader_.current());
    }
  }
  token_.kind = N::Field;
  token_.data = FLFieldRef(field);
  reader_.ReadChar();
}

// ---- Words

void FLLexer::readWord() {
  std::string word;
  for (uint32_t count = 0; continuesWord(reader_.current()); ++count, reader_.ReadChar()) {
    // Digits may continue a word but not begin one, as readToken sends those to readNumber.
    if (count == kFLMaxTextLength) return failAt(reader_.position(), error::nameTooLong);
    appendCharacter(word, reader_.current());
  }
  // The order gives keywords, truth values and functions precedence, so such a word never arrives
  // as an Identifier and cannot be declared as a variable.
  if (LookupKeyword(word)) return;
  if (const auto truth = FLLookupBoolean(word)) return token_.SetLiteral(FLRunValue::Boolean(*truth));
  if (!LookupFunction(word)) lookUpVariable(std::move(word));
}

bool FLLexer::LookupKeyword(std::string_view word) {
  const auto keyword = FLLookupKeyword(word, syntax_);
  if (keyword) token_.kind = *keyword;
  return keyword.has_value();
}

bool FLLexer::LookupFunction(std::string_view word) {
  const auto function = FLLookupFunction(word, syntax_);
  if (!function) return false;
  token_.kind = N::FunctionName;
  token_.data = *function;
  return true;
}

void FLLexer::lookUpVariable(std::string word) {
  // Found in any case, the variable takes its declared spelling, scope and type into the token,
  // which lets the parser compare names directly. An unknown word keeps the spelling of the text,
  // which a declaration then takes over.
  if (const auto found = declared_.find(lowerText(word)); found != declared_.end()) {
    token_.kind = N::Variable;
    token_.type = found->second.type;
    token_.data = found->second.name;
  } else {
    token_.kind = N::Identifier;
    token_.data = FLVariableName{std::move(word)};
  }
}

}  // namespace vr
