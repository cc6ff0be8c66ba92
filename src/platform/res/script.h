// Reads resource scripts line by line and word by word. A line belongs to the nearest line above it that is
// indented less.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace vr {

struct Script {
  std::string name;  // its file, as errors name it
  std::string bytes;
};
struct Place {  // a line of a script, for messages
  const Script* script = nullptr;
  uint32_t line = 0;
};
std::string nameOf(const Place&);  // "alerts.res:12"
[[noreturn]] void fail(const Place&, const std::string& what);

struct Token {
  enum Kind : uint8_t { End, Word, Text };
  Kind kind = End;
  bool own = false;        // a text with "!" behind it
  bool escaped = false;    // a text that holds "\"
  std::string_view chars;  // a text's as they stand in the script, without the quotes
};
std::string textOf(const Token&, const Place&);
bool readNumber(std::string_view, uint32_t& number, uint32_t limit = 0xFFFF);
bool isLetterOrDigit(char);
bool isName(std::string_view);                // letters, and digits behind them
bool readId(std::string_view, uint32_t& id);  // "17706", or "name=17706": the name is for programs

struct Line {
  Place place;
  int indent = 0;
  const char* start = nullptr;
  std::string_view rest;  // still unread

  Token peek() const;
  Token take();
  bool ended() const { return peek().kind == Token::End; }
  bool takeWord(std::string_view);  // only if it comes next
  uint16_t takeId();
  std::string takeText(bool* own = nullptr);  // with the texts behind it, which continue it
  void mustEnd() const;
};

// The lines of a script, or of a part of it, without blank ones and comments.
class Lines {
 public:
  // `start` is the line before the text's first.
  Lines(Place start, std::string_view text) : next_{start}, text_(text) { advance(); }
  bool ended() const { return !next_.start; }
  bool below(int indent) const { return next_.start && next_.indent > indent; }
  const Line& peek() const { return next_; }
  Line take();

 private:
  void advance();
  Line next_;              // no start: there is none
  std::string_view text_;  // The script behind next_.
};

}  // namespace vr
