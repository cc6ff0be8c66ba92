/*
 * Checks the text functions on UTF-8 strings: cutting and replacing, searching, wildcards, white
 * space, format detection and ordering by region. Most tests are tables of input and expected
 * result run through one loop. Some functions count in characters and others in bytes, so the
 * samples mix characters of one, two and three bytes, where the two differ. The last test compares
 * random texts in three ways that must agree.
 */
#include "framework/base/text.h"

#include <random>

#include "support/region.h"

using namespace vr;
using namespace vr::QMString;

namespace {
constexpr size_t npos = std::string_view::npos;

int signOf(int order) {
  return (order > 0) - (order < 0);
}
// Turns a function that edits in place into one that returns the result, so that edits fit into
// the tables; the text is taken by value and the caller's stays as it was.
template <class Change>
std::string changed(std::string text, Change change) {
  change(text);
  return text;
}
}  // namespace

TEST_CASE("Positions and counts are characters") {
  const std::string text = "日本aé";
  // Four characters in 3 + 3 + 1 + 2 = 9 bytes.
  CHECK(GetLength(text) == 4);
  CHECK(CharAt(text, 1) == U'本');
  CHECK(CharAt(text, 4) == 0);
  // Counts are clamped: negative ones give nothing, and too large ones reach to the end, even
  // INT32_MAX from position 3. Setting a character at position 4, just behind the last, appends
  // it, while position 5 changes nothing.
  struct {
    std::string got, expected;
  } cases[] = {
      {Left(text, 2), "日本"},
      {Left(text, -1), ""},
      {Right(text, 2), "aé"},
      {Right(text, 9), text},
      {Right(text, INT32_MIN), ""},
      {Mid(text, 1, 2), "本a"},
      {Mid(text, 3, INT32_MAX), "é"},
      {MidToEnd(text, 9), ""},
      {changed(text, [](auto& t) { SetCharAt(t, 0, 'x'); }), "x本aé"},
      {changed(text, [](auto& t) { SetCharAt(t, 4, U'€'); }), "日本aé€"},
      {changed(text, [](auto& t) { SetCharAt(t, 5, 'x'); }), text},
      {changed(text, [](auto& t) { DeleteCharAt(t, 1); }), "日aé"},
      {changed(text, [](auto& t) { DeleteCharAt(t, 4); }), text},
      {changed(text, [](auto& t) { DeleteChars(t, 3, 4); }), "日é"},
      {changed(text, [](auto& t) { DeleteChars(t, 4, npos); }), "日"},  // never half a character
      {changed(text, MakeUpper), "日本AÉ"},
      {changed("ÀB", MakeLower), "àb"},
      {changed("a--b---", [](auto& t) { CHECK(Replace(t, "--", "-") == 2); }), "a-b--"},
      {changed("ab", [](auto& t) { CHECK(Replace(t, "", "-") == 0); }), "ab"},
      {std::string(cutText(text, 5)), "日"},
  };
  // DeleteChars and cutText count bytes. Deleting 4 bytes from byte 3 removes 本 and a; byte 4 lies
  // inside 本, so that cut starts at its first byte. Five bytes have room for 日 but not for all of
  // 本.
  for (auto& c : cases) CHECK(c.got == c.expected);

  char buffer[6];
  // The terminator takes one of the six bytes, and the five left hold only one character of three
  // bytes.
  CHECK(QMStrCpyN(buffer, text, sizeof buffer) == std::string("日"));
  CHECK(QMStrCpyN(buffer, text, 0) == nullptr);
}

TEST_CASE("Searches answer character positions") {
  const std::string text = "日a本a É";
  // 本 starts at byte 4 but is at position 2. Ignoring case does not ignore accents, so "e" does
  // not find É, and an empty text sought at the end is not found.
  struct {
    int32_t got, expected;
  } cases[] = {
      {FindChar(text, 'a'), 1},         {ReverseFind(text, 'a'), 3},  {FindChar(text, 'x'), kNotFound},
      {Find(text, "本a"), 2},           {FindFrom(text, "a", 2), 3},  {FindFrom(text, "", 7), kNotFound},
      {FindOneOf(text, "É本"), 2},      {FindNoCase(text, "A é"), 3}, {FindNoCase(text, "e"), kNotFound},
      {FindOneOf("é", "è"), kNotFound},  // they share a byte
  };
  for (auto& c : cases) CHECK(c.got == c.expected);
}

TEST_CASE("Words are found as the region compares them") {
  struct {
    const char *text, *sought;
    bool caseSensitive, wholeWord;
    // A byte offset, unlike the positions above: "Grüße " takes 8 bytes because ü and ß take two
    // each.
    size_t byte;
  } cases[] = {
      {"Grüße GRÜN", "grün", false, false, 8},
      {"Grüße GRÜN", "grün", true, false, npos},
      {"cats cat", "cat", true, true, 5},
      {"écat cat2", "cat", true, true, 6},  // a digit ends a word
      {"caté", "cat", true, true, npos},
      {"ca", "cat", false, false, npos},
      {"", "", true, false, 0},
      {"xⱥ", "Ⱥ", false, false, 1},  // three bytes and two
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    // For whole words, the "cat" in "cats" and the one behind é are passed over because a letter
    // touches them. The text matched may differ in length from the one sought, so its end cannot
    // be computed from the sought text's bytes.
    CHECK(QMStrFindLocale(c.text, c.sought, {.caseSensitive = c.caseSensitive, .wholeWord = c.wholeWord}) ==
          c.byte);
  }
  CHECK(QMStrStartsWith("Ärger", "äR", false));
  CHECK_FALSE(QMStrStartsWith("Ärger", "äR", true));
  // The common part matches, but a prefix longer than the text cannot.
  CHECK_FALSE(QMStrStartsWith("Ä", "Är", false));
  CHECK(QMStrEndsWith("café", "FÉ", false));
  CHECK_FALSE(QMStrEndsWith("café", "fe", false));
  CHECK_FALSE(QMStrEndsWith("é", "fé", true));
}

TEST_CASE("Wildcards cover the whole text") {
  // A backslash makes the star behind it an ordinary character, and at the end of the pattern it
  // stands for itself. A question mark takes one whole character, so two of them cover 日本.
  struct {
    const char *text, *pattern;
    bool caseSensitive, matches;
  } cases[] = {
      {"report.rpt", "*.RPT", false, true},
      {"report.rpt", "*.RPT", true, false},
      {"a*b", "a\\*b", true, true},
      {"axb", "a\\*b", true, false},
      {"日本", "??", true, true},
      {"日本", "???", true, false},
      {"", "**", true, true},
      {"", "?", true, false},
      {"abcabd", "*ab?", true, true},
      {"abc", "ab", true, false},
      {"a", "a\\*", true, false},
      {"a\\", "a\\", true, true},
      {"ÉTÉ", "é*é", false, true},
  };
  for (auto& c : cases) {
    CAPTURE(c.pattern);
    // A star may have to take more later: in "abcabd" the first "ab" leaves "abd" uncovered, so
    // the star grows to "abc" and "ab?" matches the rest.
    CHECK(QMMatchWildcard(c.text, c.pattern, c.caseSensitive) == c.matches);
  }
  // Trying every star again would never end.
  CHECK_FALSE(QMMatchWildcard(std::string(2000, 'a'), "*a*a*a*a*a*a*a*a*a*a*b", true));
}

TEST_CASE("White space and line breaks are characters, not bytes") {
  CHECK(changed(" \t\u00A0a b\u3000 ", Trim) == "a b");
  CHECK(changed("voilà", Trim) == "voilà");  // à ends with the byte A0
  // Only the blank goes; the line break before it stays and protects what is in front.
  CHECK(changed(" a\n ", TrimRightSpaces) == " a\n");
  CHECK(changed(" \t", TrimLeftSpaces).empty());
  CHECK(QMIsAllWhiteSpace(""));
  CHECK_FALSE(QMIsAllWhiteSpace(" à"));
  // A carriage return and a line feed form one break in either order, but two returns are two
  // breaks. U+008D takes two bytes and counts only together with the line feed, which makes 3; the
  // bare byte 8D is not that character.
  struct {
    const char* rest;
    size_t length;
  } cases[] = {{"\r\nx", 2},    {"\n\r", 2},    {"\r\r", 1},   {"\n", 1},
               {"\u008D\n", 3}, {"\u008Dx", 0}, {"\x8D\n", 0}, {"", 0}};
  for (auto& c : cases) CHECK(QMLineBreakLength(c.rest) == c.length);
}

TEST_CASE("Pasted text tells its format") {
  // Brackets alone do not make Html: a blank, an at sign behind the name or nothing at all between
  // them leaves the text plain. The start of a comment is enough, even without its end.
  struct {
    const char* text;
    TextFormat format;
  } cases[] = {{"{\\rtf1 x}", TextFormat::RichText},
               {"{<b>}", TextFormat::Plain},
               {"<b>x</b>", TextFormat::Html},
               {"a <!-- b", TextFormat::Html},
               {"<>", TextFormat::Plain},
               {"a <> b", TextFormat::Plain},
               {"a > b < c", TextFormat::Plain},
               {"", TextFormat::Plain},
               {"Ann <ann@example.org>", TextFormat::Plain},
               {"a < b > c", TextFormat::Plain},
               {"<!DOCTYPE html><p>", TextFormat::Html},
               {"x<br/>y", TextFormat::Html},
               {"see <a href=\"x\">", TextFormat::Html}};
  for (auto& c : cases) {
    CAPTURE(c.text);
    CHECK(QMDetectTextFormat(c.text) == c.format);
  }
}

TEST_CASE("Texts are ordered as the region's dictionary does") {
  struct {
    const char *region, *a, *b;
    // Only the sign of a comparison is defined here, so the results go through signOf.
    int withCase, withoutCase;
  } cases[] = {
      {"en_US", "apple", "Banana", -1, -1},
      {"en_US", "apple", "Apple", -1, 0},
      {"en_US", "", "a", -1, -1},
      {"en_US", "co-op", "cook", 1, 1},  // the hyphen counts last
      {"en_US", "coop", "co-op", -1, -1},
      {"de_DE", "ä", "z", -1, -1},
      {"sv_SE", "ä", "z", 1, 1},
      {"sv_SE", "a\u030A", "z", 1, 1},
      {"cs_CZ", "chata", "dub", 1, 1},
      {"da_DK", "aarhus", "odense", 1, 1},
      {"cs_CZ", "ch", "cz", 1, 1},
      {"hu_HU", "dzs", "dzt", 1, 1},
  };
  for (auto& c : cases) {
    CAPTURE(c.region);
    CAPTURE(c.a);
    // The comparisons take no region as an argument, so this must be in place before they run.
    UserRegion region(c.region);
    // Several letters can sort as one: Czech "ch" comes after h, so "chata" follows "dub"; Danish
    // "aa" sorts behind z, and Hungarian "dzs" is a letter after "dz". The ring U+030A behind an a
    // makes the Swedish å.
    CHECK(signOf(QMStrCmp(c.a, c.b)) == c.withCase);
    CHECK(signOf(QMStrCmpI(c.a, c.b)) == c.withoutCase);
  }
}

TEST_CASE("Comparisons, sort keys and sort prefixes agree in every region") {
  // Chosen to meet in awkward ways: letters that join into one, such as c and h or d, z and s,
  // combining marks without a base, punctuation, control characters and other scripts.
  const char* pieces[] = {"a", "A",      "c",      "C",    "h", "d", "z", "s", "l",  "y",      "i", "I",
                          "v", "w",      "1",      "9",    " ", "-", "'", ".", "_",  "ä",      "é", "ß",
                          "ž", "\u030A", "\u030C", "\x01", "·", "я", "ก", "เ", "\t", "aaaaaaa"};
  for (const char* name : {"en_US", "sv_SE", "cs_CZ", "da_DK", "hu_HU", "hr_HR", "lt_LT", "tr_TR", "th_TH",
                           "fr_CA", "ru_RU", "ja_JP"}) {
    UserRegion region(name);
    // The fixed seed gives each region the same texts, so a failure can be repeated.
    std::mt19937 random(1);
    auto tail = [&] {
      std::string text;
      for (auto count = random() % 4; count--;) text += pieces[random() % std::size(pieces)];
      return text;
    };
    int decided = 0;
    std::string contradiction;
    for (int i = 0; i < 4000; ++i) {
      // The shared beginning makes many pairs differ only late in the text.
      std::string head = tail(), a = head + tail(), b = head + tail();
      uint64_t first = QMStrSortPrefix(a), second = QMStrSortPrefix(b);
      decided += first != second;
      for (uint32_t flags : {0u, uint32_t(NORM_IGNORECASE)}) {
        int order = signOf(flags ? QMStrCmpI(a, b) : QMStrCmp(a, b));
        int byKeys = signOf(sortKey(0, flags, a).compare(sortKey(0, flags, b)));
        // Different prefixes must decide the order in both modes, so texts that differ only in
        // case need the same prefix: ignoring case gives 0, which neither -1 nor 1 equals. Equal
        // prefixes leave the order open.
        if (order != byKeys || (first != second && order != (first < second ? -1 : 1)))
          contradiction = a + " | " + b;
      }
    }
    CAPTURE(name);
    CHECK(contradiction == "");
    // A prefix that was the same for every text would never contradict anything, so more than half
    // of the pairs must be told apart by it.
    CHECK(decided > 2000);
  }
}
