/*
 * Cuts a text into segments between which a line may end. TextSegments::from() starts with one
 * letter or cluster and adds the next while both belong to words or both are spaces, or, where one
 * is wide, while staysTogether() binds them. The binding goes by ICU's line break classes: what
 * may not end a line holds on to its successor, and what may not begin one to its predecessor. The
 * end of one segment serves as the start of the next.
 */
#include "platform/draw/line_breaks.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "platform/base/text.h"
#include "platform/draw/letters_together.h"
#include "platform/draw/scripts.h"

namespace vr {
namespace {

struct CharacterRange {
  char32_t first, last;
};
constexpr CharacterRange kWideCharacters[] = {
    {0x1100, 0x115F}, {0x2E80, 0x303E}, {0x3041, 0xA4CF},   {0xA960, 0xA97F},
    {0xAC00, 0xD7A3}, {0xF900, 0xFAFF}, {0xFE10, 0xFE19},   {0xFE30, 0xFE6F},
    {0xFF01, 0xFF60}, {0xFFE0, 0xFFE6}, {0x20000, 0x3FFFD},
};

bool mayBeginLine(char32_t c) {
  constexpr int32_t kClosing[] = {U_LB_CLOSE_PUNCTUATION,
                                  U_LB_CLOSE_PARENTHESIS,
                                  U_LB_EXCLAMATION,
                                  U_LB_INFIX_NUMERIC,
                                  U_LB_BREAK_SYMBOLS,
                                  U_LB_NONSTARTER,
                                  U_LB_INSEPARABLE,
                                  U_LB_POSTFIX_NUMERIC,
                                  U_LB_CONDITIONAL_JAPANESE_STARTER,
                                  U_LB_BREAK_AFTER,
                                  U_LB_HYPHEN,
                                  U_LB_COMBINING_MARK};
  const int32_t lineBreak = u_getIntPropertyValue(UChar32(c), UCHAR_LINE_BREAK);
  // Only an opening quote may begin a line, and only a closing one may end it. A straight quote
  // shows no side, so it is bound both ways.
  if (lineBreak == U_LB_QUOTATION) return u_charType(UChar32(c)) == U_INITIAL_PUNCTUATION;
  return std::ranges::find(kClosing, lineBreak) == std::end(kClosing);
}

bool mayEndLine(char32_t c) {
  const int32_t lineBreak = u_getIntPropertyValue(UChar32(c), UCHAR_LINE_BREAK);
  if (lineBreak == U_LB_QUOTATION) return u_charType(UChar32(c)) == U_FINAL_PUNCTUATION;
  return lineBreak != U_LB_OPEN_PUNCTUATION && lineBreak != U_LB_PREFIX_NUMERIC;
}

bool isLetter(SegmentKind kind) {
  return kind == SegmentKind::Word || kind == SegmentKind::Wide;
}

TextSegment segmentOfCharacter(std::string_view text, size_t at) {
  if (const auto byte = uint8_t(text[at]); byte > ' ' && byte < 0x80) return {SegmentKind::Word, at + 1};
  if (text[at] == ' ') return {SegmentKind::Space, at + 1};
  if (text[at] == '\t') return {SegmentKind::Tab, at + 1};
  if (const size_t length = lineBreakLength(text.substr(at))) return {SegmentKind::LineBreak, at + length};
  const char32_t c = nextCharacter(text, at);
  // U+3000 lies in the wide range 0x2E80 to 0x303E, so the test for a space must come first.
  // nextCharacter() has moved `at` behind the character, which makes it the end.
  return {isTextSpace(c)      ? SegmentKind::Space
          : breaksAnywhere(c) ? SegmentKind::Wide
                              : SegmentKind::Word,
          at};
}

// A blank that carries a mark is no white space.
TextSegment segmentOfCluster(std::string_view text, size_t at) {
  const TextSegment base = segmentOfCharacter(text, at);
  const size_t end = clusterEnd(text, at);
  if (end <= base.end) return base;
  return {base.kind == SegmentKind::Space ? SegmentKind::Word : base.kind, end};
}

}  // namespace

bool isTextSpace(char32_t c) {
  return c == ' ' || c == '\t' || c == U'\u00A0' || c == U'\u3000';
}

bool breaksAnywhere(char32_t c) {
  // The first range has the lowest start, so Latin, Greek and Cyrillic skip the search. A range
  // added to the table must keep it so.
  return c >= kWideCharacters[0].first &&
         std::ranges::any_of(kWideCharacters, [c](CharacterRange r) { return c >= r.first && c <= r.last; });
}

bool staysTogether(char32_t before, char32_t next) {
  return (breaksAnywhere(before) || breaksAnywhere(next)) && !(mayEndLine(before) && mayBeginLine(next));
}

bool staysTogether(std::string_view before, std::string_view next) {
  // The x makes an empty piece count as a letter of a word, so that no break is allowed between it
  // and a word.
  if (before.empty()) before = "x";
  if (next.empty()) next = "x";
  size_t last = characterStart(before, before.size() - 1), first = 0;
  const SegmentKind kind = segmentOfCharacter(before, last).kind, nextKind = segmentOfCluster(next, 0).kind;
  if (kind == SegmentKind::Word && nextKind == SegmentKind::Word) return true;
  return isLetter(kind) && isLetter(nextKind) &&
         staysTogether(nextCharacter(before, last), nextCharacter(next, first));
}

size_t lineBreakLength(std::string_view text) {
  // U+008D is the soft return of old memo fields.
  constexpr std::string_view kBreaks[] = {"\r\n", "\n\r", "\xC2\x8D\n", "\r", "\n"};
  // The longer breaks come before the single characters; otherwise "\r\n" would count as two
  // breaks.
  for (std::string_view lineBreak : kBreaks)
    if (text.starts_with(lineBreak)) return lineBreak.size();
  return 0;
}

size_t cutBehindHyphen(std::string_view word, size_t fitting) {
  // For "well-known" with room for 7 bytes the hyphen is at 4, and 5 bytes stay. A hyphen at 0 is
  // ignored, as the cut would leave nothing else on the line.
  const size_t hyphen = word.substr(0, fitting).find_last_of("-/");
  return hyphen == std::string_view::npos || !hyphen ? fitting : hyphen + 1;
}

TextSegments::TextSegments(std::string_view text) : text_(text), shaped_(needsShaping(text)) {}

TextSegment TextSegments::letterAt(size_t at) const {
  return shaped_ ? segmentOfCluster(text_, at) : segmentOfCharacter(text_, at);
}

TextSegment TextSegments::from(size_t start) const {
  using enum SegmentKind;
  TextSegment segment = letterAt(start);
  for (SegmentKind last = segment.kind; segment.end < text_.size();) {
    const TextSegment next = letterAt(segment.end);
    // In "「ab" the bracket is wide and may not end a line, so "a" joins it. From there word
    // follows word, and the whole segment becomes a Word.
    const bool goesOn =
        last == Wide || next.kind == Wide
            ? staysTogether(text_.substr(start, segment.end - start), text_.substr(segment.end))
            : last == next.kind && (last == Word || last == Space);
    if (!goesOn) break;
    if (next.kind == Word) segment.kind = Word;
    last = next.kind;
    segment.end = next.end;
  }
  return segment;
}

}  // namespace vr
