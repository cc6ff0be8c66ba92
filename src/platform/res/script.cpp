/*
 * Splits the text of a resource script into lines and tokens and reports faults with file and
 * line. Lines keeps one line read ahead, so callers can test its indentation before they take it;
 * the Line they get then hands out its tokens from left to right. Both work on views into the
 * script's bytes, so the Script must outlive them, and textOf() copies a text out of them.
 */
#include "platform/res/script.h"

#include <algorithm>
#include <charconv>

#include "platform/base/ascii.h"
#include "platform/base/error.h"

namespace vr {
namespace {

constexpr std::string_view kBlanks = " \t\r";

void skipBlanks(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
}

Token readToken(std::string_view& from, const Place& place) {
  skipBlanks(from);
  // A "#" starts a comment where a token could start; within a word, as in a#b, it belongs to the
  // word. The comment stays unread, so further calls give End again.
  if (from.empty() || from[0] == '#') return {};
  Token token;
  size_t end = 1;
  if (from[0] != '"') {
    token.kind = Token::Word;
    // A parenthesis is a token by itself even without blanks around it: a(b) gives a, (, b and ).
    if (from[0] != '(' && from[0] != ')') end = std::min(from.find_first_of(" \t\r\"()"), from.size());
    token.chars = from.substr(0, end);
  } else {
    token.kind = Token::Text;
    for (; end < from.size() && from[end] != '"'; ++end)
      if (from[end] == '\\') {
        token.escaped = true;
        // Skips the escaped character, so that \" does not close the text. A backslash at the very
        // end moves end past the size, which counts as a missing quote below.
        ++end;
      }
    if (end >= from.size()) fail(place, "the text lacks its closing quote");
    token.chars = from.substr(1, end - 1);
    ++end;
    token.own = end < from.size() && from[end] == '!';
    end += token.own;
  }
  from.remove_prefix(end);
  return token;
}

}  // namespace

std::string nameOf(const Place& place) {
  return place.script->name + ":" + std::to_string(place.line);
}
void fail(const Place& place, const std::string& what) {
  throw CResourceException(nameOf(place) + ": " + what);
}

std::string textOf(const Token& token, const Place& place) {
  if (!token.escaped) return std::string(token.chars);
  std::string text;
  for (size_t i = 0; i < token.chars.size(); ++i) {
    char c = token.chars[i];
    // readToken() accepts no text that stops in the middle of an escape, so a character follows
    // the backslash here.
    if (c == '\\') switch (c = token.chars[++i]) {
        case 'n': c = '\n'; break;
        case 'r': c = '\r'; break;
        case 't': c = '\t'; break;
        case '\\':
        case '"': break;
        default: fail(place, "the text has an unknown \"\\\"; there are \\n \\r \\t \\\" \\\\");
      }
    text += c;
  }
  return text;
}

bool readNumber(std::string_view word, uint32_t& number, uint32_t limit) {
  // Comparing end refuses words such as 12x, and error reports an overflow. A number above the
  // limit is refused too, but has been stored by then.
  auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  return !word.empty() && error == std::errc() && end == word.data() + word.size() && number <= limit;
}

bool isLetterOrDigit(char c) {
  return isAsciiLetter(c) || isAsciiDigit(c);
}
bool isName(std::string_view word) {
  return !word.empty() && isAsciiLetter(word[0]) && std::ranges::all_of(word, isLetterOrDigit);
}
bool readId(std::string_view word, uint32_t& id) {
  const size_t sign = word.find('=');
  return sign == word.npos ? readNumber(word, id)
                           : sign && std::ranges::all_of(word.substr(0, sign), isLetterOrDigit) &&
                                 readNumber(word.substr(sign + 1), id);
}

Token Line::peek() const {
  std::string_view copy = rest;
  return readToken(copy, place);
}
Token Line::take() {
  return readToken(rest, place);
}
bool Line::takeWord(std::string_view word) {
  Token next = peek();
  if (next.kind != Token::Word || next.chars != word) return false;
  take();
  return true;
}
uint16_t Line::takeId() {
  Token token = take();
  uint32_t id = 0;
  if (token.kind != Token::Word || !readId(token.chars, id))
    fail(place, "an id from 0 to 65535 is missing here");
  return uint16_t(id);
}
std::string Line::takeText(bool* own) {
  if (peek().kind != Token::Text) fail(place, "a text in quotes is missing here");
  std::string text;
  while (peek().kind == Token::Text) {
    Token token = take();
    text += textOf(token, place);
    // Adds to *own without resetting it, so the caller must set it first. One marked part marks
    // the whole text.
    if (own) *own |= token.own;
  }
  return text;
}
void Line::mustEnd() const {
  Token token = peek();
  if (token.kind != Token::End) fail(place, "\"" + std::string(token.chars) + "\" does not belong here");
}

Line Lines::take() {
  Line line = next_;
  advance();
  return line;
}

void Lines::advance() {
  next_.start = nullptr;
  while (!text_.empty()) {
    size_t length = std::min(text_.find('\n'), text_.size());
    std::string_view line = text_.substr(0, length);
    text_.remove_prefix(std::min(length + 1, text_.size()));
    // Counted before blank lines and comments are skipped, so that messages name the line of the
    // file.
    ++next_.place.line;
    size_t i = 0;
    int indent = 0;
    // A tab leads to the next multiple of 8: two blanks and a tab give 8, a tab and a blank give
    // 9.
    for (; i < line.size() && (line[i] == ' ' || line[i] == '\t'); ++i)
      indent = line[i] == ' ' ? indent + 1 : (indent / 8 + 1) * 8;
    if (i == line.size() || line[i] == '#' || line[i] == '\r') continue;
    next_.indent = indent;
    next_.start = line.data();
    next_.rest = line.substr(i);
    return;
  }
}

}  // namespace vr
