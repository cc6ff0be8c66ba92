/*
 * Tests the text model without layout or a document: paragraphs of styled runs, addressed by
 * character offsets. Most tests build a TestText, change it through typing, pasting, restyling or
 * exchange, and compare a written form of its runs and paragraph formats. The rest ask where a
 * caret may stand and what a double click selects, and follow the count of places that show an
 * embed until its element is given back.
 */
#include "plugins/text/vrpaig80/text.h"

#include "platform/base/text.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::textEngine;

namespace {

const StyleRef kPlain = sharedStyle(CharacterStyle{.face = "Serif"});
const ParagraphStyleRef kLeft = sharedStyle(ParagraphStyle{}),
                        kCentred = sharedStyle(ParagraphStyle{.justification = EngineJustification::Centre});

struct TestText : Text {
  explicit TestText(std::string_view text) : Text(kPlain, kLeft) { type(text); }
  // The null clears a style chosen for the next typing, so a test must select before it restyles
  // an empty range, not after.
  void select(int32_t anchor, int32_t caret) { selection = {anchor, caret, nullptr}; }
  std::string all() const { return textIn({0, size()}); }
};

// Text with its formats: "[b]" before bold runs, "[]" before others, "|c" or "|l" behind each paragraph.
std::string described(const Text& text) {
  // Each run gets its own mark, so neighbours of the same style that were not merged show up as a
  // second "[]" or "[b]".
  std::string shown;
  for (const Paragraph& paragraph : text.paragraphs()) {
    for (const Run& run : paragraph.runs)
      shown += (run.style->look.bold ? "[b]" : "[]") + (run.embed ? std::string("<>") : run.text);
    shown += paragraph.format->justification == EngineJustification::Centre ? "|c" : "|l";
  }
  return shown;
}

// An embed is a run with empty text that still takes kEmbedCharacters offsets, two in the tests
// below.
Piece embedPiece(const EmbedRef& embed) {
  return {{Paragraph{kLeft, {Run{"", kPlain, embed, kEmbedCharacters}}, kPlain}}};
}

void makeBold(CharacterStyle& look) {
  look.bold = true;
}
void centre(ParagraphStyle& format) {
  format.justification = EngineJustification::Centre;
}

}  // namespace

TEST_CASE("Texts are made of paragraphs, and offsets count characters") {
  // The pair \r\n counts as one character: 6 letters, a break, 5 letters and a break make 13. A
  // paragraph's range includes its break, and the last break opens an empty third paragraph at 13.
  TestText text("Zażółć\r\ngęślą\r");
  CHECK(text.size() == 13);
  CHECK(text.all() == "Zażółć\rgęślą\r");
  CHECK(text.rangeOf(1) == Range{7, 13});
  CHECK(text.rangeOf(2) == Range{13, 13});
  CHECK(text.characterAt(2) == U'ż');
  CHECK(text.characterAt(6) == U'\r');
  CHECK(text.characterAt(13) == 0);
  CHECK(text.textIn({4, 9}) == "łć\rgę");
}

TEST_CASE("An exchange answers what takes it back") {
  TestText text("one\rtwo\rthree");
  // The bold range crosses the first break and ends within "two", and only the middle paragraph is
  // centred, so a style or format that is not brought back changes the description.
  text.restyle({1, 6}, makeBold);
  text.reformat({5, 5}, centre);
  const std::string before = described(text);
  CHECK(before == "[]o[b]ne|l[b]tw[]o|c[]three|l");
  for (const Range range : {Range{0, 0}, {2, 2}, {4, 4}, {1, 2}, {0, 4}, {2, 9}, {0, 13}, {13, 13}})
    for (const char* replacement : {"", "x", "\r", "x\r", "\rx", "a\rb\rc\rd"}) {
      CAPTURE(range.begin);
      CAPTURE(range.end);
      CAPTURE(replacement);
      // The replacement is plain and centred, so any trace of it left after the second exchange is
      // visible. Its bytes can stand for characters because it is ASCII: "x\r" over 0 to 4 gives
      // 13 - 4 + 2 = 11.
      Piece taken = text.exchange(range, pieceOf(replacement, kPlain, kCentred));
      const int32_t length = int32_t(std::string_view(replacement).size());
      CHECK(text.size() == 13 - range.size() + length);
      text.exchange({range.begin, range.begin + length}, std::move(taken));
      CHECK(described(text) == before);
      CHECK(text.rangeOf(2) == Range{8, 13});
    }
}

TEST_CASE("What is pasted takes the format of the text around it") {
  // Pasted text that joins existing text in a paragraph takes that paragraph's format; a paragraph
  // made only of pasted text keeps its own. In "a\rb\rc" at offset 1 of "old", "a" joins "o" and
  // "c" joins "ld", both left, while "b" stays centred.
  struct {
    const char* into;
    Range at;
    const char* pasted;  // centred
    const char* result;
  } const cases[] = {
      {"", {0, 0}, "a", "[]a|c"},
      {"", {0, 0}, "a\rb", "[]a|c[]b|c"},
      {"old", {0, 3}, "a\rb", "[]a|c[]b|c"},
      {"old", {3, 3}, "a", "[]olda|l"},
      {"old", {0, 0}, "a", "[]aold|l"},
      {"old", {0, 0}, "a\rb\r", "[]a|c[]b|c[]old|l"},
      {"old", {1, 1}, "a\rb\rc", "[]oa|l[]b|c[]cld|l"},
      {"old", {3, 3}, "\rb", "[]old|l[]b|c"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.into);
    CAPTURE(c.pasted);
    TestText text(c.into);
    text.select(c.at.begin, c.at.end);
    text.paste(pieceOf(c.pasted, kPlain, kCentred));
    CHECK(described(text) == c.result);
  }
}

TEST_CASE("Typing goes on in the style that was chosen or is there") {
  TestText text("one two");
  text.select(3, 3);
  // An empty range changes no text; the style waits at the caret for the next typing. "y" then
  // follows in bold without a new choice and joins the run of "x".
  text.restyle({3, 3}, makeBold);
  text.type("x");
  text.type("y");
  CHECK(described(text) == "[]one[b]xy[] two|l");
  text.select(4, 5);  // What replaces a text looks like it.
  text.type("z");
  CHECK(described(text) == "[]one[b]xz[] two|l");

  TestText empty("");
  empty.restyle({0, 0}, makeBold);
  empty.select(0, 0);  // An empty paragraph keeps its style without the selection.
  empty.type("a\rb");
  CHECK(described(empty) == "[b]a|l[b]b|l");
  // Pasting nothing deletes the selection, and the emptied paragraph must still remember that its
  // text was bold.
  empty.select(0, 3);
  empty.paste({});
  empty.type("c");
  CHECK(described(empty) == "[b]c|l");
}

TEST_CASE("A caret stands neither within an embed nor before a mark") {
  TestText text("e\u0301a \u0301x");  // 0 e 1 ´ 2 a 3 blank 4 ´ 5 x 6
  text.select(6, 6);
  text.paste(embedPiece(std::make_shared<Embed>()));
  // Each row has an offset, the place going back and the place going on. Offset 4 lies between the
  // blank and its mark, so it gives 3 or 5; 7 lies within the embed, so 6 or 8. Offsets outside
  // the text are brought to its ends.
  for (const auto& [offset, back, on] : {std::tuple{-1, 0, 0},
                                         {1, 0, 2},
                                         {2, 2, 2},
                                         {3, 3, 3},
                                         {4, 3, 5},
                                         {5, 5, 5},
                                         {6, 6, 6},
                                         {7, 6, 8},
                                         {8, 8, 8},
                                         {99, 8, 8}}) {
    CAPTURE(offset);
    CHECK(text.caretPlace(offset, false) == back);
    CHECK(text.caretPlace(offset, true) == on);
  }
}

TEST_CASE("A double click finds words, blanks, embeds and single letters") {
  TestText text("Zażółć  (gęślą) 日本\r");  // 0-6, blanks to 8, ( 8, 9-14, ) 14, blank 15, 16, 17, break 18
  // The embed goes in at the front and moves every offset listed above by two, so the first word
  // lies at 2 to 8.
  text.select(0, 0);
  text.paste(embedPiece(std::make_shared<Embed>()));
  // An offset right behind a word still finds that word, as 8 does, while 9 finds the two blanks.
  // At the break and at the end of the text the range is empty.
  for (const auto& [offset, word] : {std::pair{0, Range{0, 2}},
                                     {2, {2, 8}},
                                     {5, {2, 8}},
                                     {8, {2, 8}},
                                     {9, {8, 10}},
                                     {10, {10, 11}},
                                     {13, {11, 16}},
                                     {18, {18, 19}},
                                     {20, {20, 20}},
                                     {21, {21, 21}}}) {
    CAPTURE(offset);
    CHECK(text.wordAt(offset) == word);
  }
}

TEST_CASE("An embed counts the places that show it, and gives its element back behind the last one") {
  // Static because the callback is a lambda without captures and can reach no local variable; the
  // reset lets the test run more than once in a process.
  static int disposed;
  disposed = 0;
  int element = 0;
  const auto embed = std::make_shared<Embed>();
  embed->record.element = &element;
  embed->callback = [](EngineDocument*, EngineEmbed*, int32_t, EngineEmbedCommand command, int32_t,
                       EngineRect*, int32_t) -> int32_t {
    disposed += command == EngineEmbedCommand::Dispose;
    return 0;
  };
  // Declared outside the block so that it outlives the text. It still holds the embed when uses
  // reaches 0, which shows that a copied piece does not count as a place.
  Piece copied;
  {
    TestText text("ab");
    text.select(1, 1);
    text.paste(embedPiece(embed));
    CHECK(embed->record.uses == 1);
    // The copy is "a" and the embed, and pasting it at 3 gives "a", embed, "a", embed, "b", with
    // the embeds at 1 and 4. The range 0 to 2 covers only half of the first one, so it finds none.
    copied = text.copy({0, 3});
    text.paste(copied);
    CHECK(embed->record.uses == 2);
    CHECK(text.embedsIn({0, text.size()}).size() == 2);
    CHECK(text.embedsIn({0, 2}).empty());
    CHECK(text.nextEmbed(2).offset == 4);
    // Removes the first of the two places; one is left, so the element must not be disposed of
    // yet.
    text.exchange({1, 3}, {});
    CHECK(embed->record.uses == 1);
    CHECK(disposed == 0);
  }
  // The end of the text took away the last place, so Dispose came once and the element was
  // cleared, although the test still holds the embed itself.
  CHECK(embed->record.uses == 0);
  CHECK(disposed == 1);
  CHECK_FALSE(embed->record.element);
}
