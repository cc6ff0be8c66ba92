/*
 * Checks the decoder from UTF-8 to UTF-16 on valid, malformed and cut-off input. Each row gives
 * the bytes and the room in the target, and expects the units written, the result and the number
 * of bytes consumed.
 */
#include "framework/base/utf8.h"

using namespace vr;
using enum Utf8Result;

TEST_CASE("The lenient decoder makes something of any bytes") {
  struct {
    std::string source;
    // Counted in UTF-16 units, so a character beyond U+FFFF needs 2.
    size_t room;
    std::u16string target;
    Utf8Result result;
    ptrdiff_t consumed;
  } cases[] = {
      {"", 0, u"", Converted, 0},
      {"a\xC3\xA9\xE2\x82\xAC", 3, u"aé€", Converted, 6},
      {"\xF0\x9F\x98\x80", 2, {0xD83D, 0xDE00}, Converted, 4},
      {"\x80", 1, {0x80}, Converted, 1},                    // a continuation stands for itself
      {"\xC0\x80", 1, {0}, Converted, 2},                   // overlong
      {"\xFC\x80\x80\x80\x81\x81", 1, u"A", Converted, 6},  // as long as can be
      {"\xC3\x41", 2, u"\uFFFDA", Converted, 2},            // only the bad byte changes
      {"\xFCll", 3, u"\uFFFDll", Converted, 3},             // also near the end
      {"\xED\xA0\x80", 1, {0xD800}, Converted, 3},          // half a pair
      {"\xF8\x88\x80\x80\x80", 1, {0xFFFD}, Converted, 5},  // beyond the last character
      {"\xFF\xBF\xBF\xBF\xBF\xBF", 1, {0xFFFD}, Converted, 6},
      {"ab\xE2\x82", 4, u"ab", SourceEndsInCharacter, 2},
      {"ab", 1, u"a", TargetFull, 1},
      {"a\xF0\x9F\x98\x80", 2, u"a", TargetFull, 1},
  };
  for (auto& c : cases) {
    INFO(c.source);
    std::vector<char16_t> units(c.room);
    const char* source = c.source.data();
    char16_t* target = units.data();
    // Moves source and target along. When it stops early, both stay before the character that did
    // not fit: with room for 2, the pair behind "a" is not begun, and 1 byte is consumed.
    CHECK(Utf8ToUtf16(source, source + c.source.size(), target, target + c.room) == c.result);
    CHECK(source - c.source.data() == c.consumed);
    // The extra parentheses hand CHECK a plain bool, so it need not print the strings.
    CHECK((std::u16string(units.data(), target) == c.target));
  }
}
