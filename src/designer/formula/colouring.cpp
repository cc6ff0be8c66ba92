/*
 * Splits one line of a formula into coloured spans, from left to right and without looking at
 * other lines. What a line needs to know of the one before comes in as a FormulaLineStart, and the
 * answer has to be handed to the next line. So a change in one line can alter the colours of those
 * below it.
 */
#include "designer/formula/colouring.h"

#include <algorithm>
#include <utility>

#include "formula/host.h"
#include "framework/base/text.h"
#include "platform/base/ascii.h"

namespace vr {
namespace {

using Kind = FormulaTextKind;
using Start = FormulaLineStart;

bool isBlank(char c) {
  return c == ' ' || c == '\t';
}
bool isWordCharacter(char c) {  // All that is not ASCII counts as letters.
  return c == '_' || isAsciiDigit(c) || isAsciiLetter(c) || (c & 0x80);
}

// Where the mark stands that makes the next line go on with this one: an underscore behind a blank.
size_t continuationMark(std::string_view line) {
  // Blanks behind the underscore do no harm, but a line of nothing but an underscore has no mark.
  const size_t last = line.find_last_not_of(" \t");
  return last != line.npos && last > 0 && line[last] == '_' && isBlank(line[last - 1]) ? last : line.npos;
}

// The character that ends what begins with this one; 0 for others.
char closingOf(char c, const FormulaVocabulary& vocabulary) {
  if (c == '{') return vocabulary.ignoreFieldBraces ? 0 : '}';
  return c == '"' || c == '\'' || c == '#' ? c : 0;
}

// Within a text a doubled quote stands for itself.
size_t findClosing(std::string_view line, size_t from, char close) {
  // In "a""b", searched from 1, the quote at 2 is followed by another, so the search goes on at 4
  // and answers 5. Braces are never doubled.
  size_t at = line.find(close, from);
  while (close != '}' && at != line.npos && line.substr(at + 1).starts_with(close))
    at = line.find(close, at + 2);
  return at;
}

}  // namespace

std::unordered_set<std::string> KeywordSet(std::string_view list) {
  std::unordered_set<std::string> words;
  // The last word has no blank behind it: end is npos, and the bound makes the step remove just
  // what is left. Blanks in a row give an end of 0, which adds no word.
  for (size_t end; !list.empty(); list.remove_prefix(std::min(end, list.size() - 1) + 1)) {
    end = list.find(' ');
    if (end) words.insert(upperText(list.substr(0, end)));
  }
  return words;
}

Start ColourFormulaLine(std::string_view line, const FormulaVocabulary& vocabulary, Start start,
                        std::vector<FormulaTextSpan>& spans) {
  const bool isBasic = vocabulary.syntax == FLSyntax::Basic;
  const size_t mark = isBasic ? continuationMark(line) : line.npos;
  const bool goesOn = mark != line.npos;
  const auto comment = [&](size_t from) {
    if (from < line.size()) spans.push_back({from, line.size() - from, Kind::Comment});
    return goesOn ? Start::Comment : Start::Statement;
  };
  // A continued comment takes the whole line, and passes on to the next if this one has a mark
  // too.
  if (start == Start::Comment) return comment(0);

  // Without the mark, which would otherwise be read as a word.
  const std::string_view code = line.substr(0, mark);
  bool beginsStatement = start == Start::Statement;
  bool inUnfinishedField = false;  // which hides keywords, but neither texts nor comments
  for (size_t at = 0, end; at < code.size(); at = end) {
    end = at + 1;
    const char c = code[at];
    if (isBlank(c)) continue;
    // Asked before closingOf, so in Basic an apostrophe never opens a text. One within double
    // quotes is not seen here, since the loop jumps over finished texts.
    if (isBasic ? c == '\'' : code.substr(at).starts_with("//")) return comment(at);

    const bool wasBeginning = std::exchange(beginsStatement, c == ':');
    if (const char close = closingOf(c, vocabulary)) {
      const size_t closing = findClosing(code, end, close);
      if (closing == code.npos) {
        // Only the opening character is passed over; what follows is read as code.
        inUnfinishedField |= c == '{';
        continue;
      }
      // What stands between two # gets no span but is skipped, so no keyword is coloured in it. An
      // empty text gets none either.
      if (c == '{')
        spans.push_back({at, closing - at, Kind::Field});
      else if (c != '#' && closing > end)
        spans.push_back({end, closing - end, Kind::String});
      end = closing + 1;
    } else if (isWordCharacter(c) && !isAsciiDigit(c)) {
      while (end < code.size() && isWordCharacter(code[end])) ++end;
      const std::string word = upperText(code.substr(at, end - at));
      if (isBasic && wasBeginning && word == "REM") return comment(at);
      // Behind these words a new statement begins, so REM after THEN opens a comment, as it does
      // after a colon.
      beginsStatement = isBasic && (word == "THEN" || word == "ELSE");
      if (!inUnfinishedField && vocabulary.keywords.contains(word))
        spans.push_back({at, end - at, Kind::Keyword});
    }
  }
  // A line that ends in "THEN _" answers Statement, so that REM is still found at the start of the
  // next.
  return goesOn && !beginsStatement ? Start::WithinStatement : Start::Statement;
}

}  // namespace vr
