/*
 * Walks through texts segment by segment and compares the pieces, and the kind of each, with what
 * is expected.
 */
#include "platform/draw/line_breaks.h"

using namespace vr;

// A run of blanks is one segment, but each tab stands alone. "\r\n" and "\n\r" are one break,
// "\r\r" two. Closing signs stay with what precedes them and opening ones with what follows, so no
// line begins or ends badly.
TEST_CASE("a text is broken at spaces, tabs, line breaks and wide characters") {
  const struct {
    std::string_view text, segments, kinds;  // w word, W wide, s space, t tab, b line break
  } cases[] = {
      {"two  words", "two|  |words|", "wsw"},
      {"a\t\tb", "a|\t|\t|b|", "wttw"},
      {"a\r\nb\n\rc\r\rd", "a|\r\n|b|\n\r|c|\r|\r|d|", "wbwbwbbw"},
      {"10\u00A0€\u3000x", "10|\u00A0|€|\u3000|x|", "wswsw"},
      {"in 日本x", "in| |日|本|x|", "wsWWw"},
      {"a \u0301b か\u3099", "a \u0301b| |か\u3099|", "wsW"},  // a blank with a mark is no space
      {"日本、語。", "日|本、|語。|", "WWW"},
      {"「東京」へ", "「東|京」|へ|", "WWW"},
      {"きょうコーヒー", "きょ|う|コー|ヒー|", "WWWW"},
      {"日本(Tokyo)です", "日|本|(Tokyo)|で|す|", "WWwWW"},
      {"OK。「OK」次", "OK。|「OK」|次|", "wwW"},
      {"한국어, “영어”", "한|국|어,| |“영|어”|", "WWwsww"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    std::string found, kinds;
    const TextSegments segments(c.text);
    // Each segment starts at the end of the former, so the pieces cover the text without gaps;
    // every end must lie beyond at for the loop to finish.
    for (size_t at = 0; at < c.text.size();) {
      const TextSegment segment = segments.from(at);
      found.append(c.text.substr(at, segment.end - at)) += '|';
      // The letters stand in the order of the kind's values, from 0 for a word to 4 for a line
      // break.
      kinds += "wWstb"[size_t(segment.kind)];
      at = segment.end;
    }
    CHECK(found == c.segments);
    CHECK(kinds == c.kinds);
  }
}
