#include "platform/draw/line_breaks.h"

#include <algorithm>

#include "platform/base/text.h"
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

TextSegment segmentOfCharacter(std::string_view text, size_t at) {
  if (const auto byte = uint8_t(text[at]); byte > ' ' && byte < 0x80) return {SegmentKind::Word, at + 1};
  if (text[at] == ' ') return {SegmentKind::Space, at + 1};
  if (text[at] == '\t') return {SegmentKind::Tab, at + 1};
  if (const size_t length = lineBreakLength(text.substr(at))) return {SegmentKind::LineBreak, at + length};
  const char32_t c = nextCharacter(text, at);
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
  return c >= kWideCharacters[0].first &&
         std::ranges::any_of(kWideCharacters, [c](CharacterRange r) { return c >= r.first && c <= r.last; });
}

size_t lineBreakLength(std::string_view text) {
  // U+008D is the soft return of old memo fields.
  constexpr std::string_view kBreaks[] = {"\r\n", "\n\r", "\xC2\x8D\n", "\r", "\n"};
  for (std::string_view lineBreak : kBreaks)
    if (text.starts_with(lineBreak)) return lineBreak.size();
  return 0;
}

TextSegments::TextSegments(std::string_view text) : text_(text), shaped_(needsShaping(text)) {}

TextSegment TextSegments::letterAt(size_t at) const {
  return shaped_ ? segmentOfCluster(text_, at) : segmentOfCharacter(text_, at);
}

TextSegment TextSegments::from(size_t start) const {
  TextSegment segment = letterAt(start);
  if (segment.kind == SegmentKind::Word || segment.kind == SegmentKind::Space)
    for (TextSegment next; segment.end < text_.size() && (next = letterAt(segment.end)).kind == segment.kind;)
      segment.end = next.end;
  return segment;
}

}  // namespace vr
