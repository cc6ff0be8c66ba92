/*
 * Drives the editor's document and the simple model PlainText through the same input and compares
 * text, size and selection after the steps. The first test draws its input from seeded random
 * numbers and keeps an undo record for each edit, then takes all edits back, newest first, and
 * makes them again. The other tests cover typing in front of text that joins with it, the
 * direction of a selection, and a key that is refused.
 */
#include <random>

#include "engine.h"
#include "platform/base/text.h"
#include "support/plain_text.h"
#include "support/seeds.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::textEngine;

namespace {

constexpr std::string_view kLetters[] = {"a", "ż", "e\u0301", " ", "\r", "日", "👩\u200D🚀", PlainText::kField};

void checkSame(const TestDocument& document, const PlainText& plain) {
  CHECK(document.text() == plain.text());
  CHECK(pgTextSize(document) == plain.offsetOf(plain.letters.size()));
  CHECK(document.selection().begin == plain.offsetOf(plain.first()));
  CHECK(document.selection().end == plain.offsetOf(plain.last()));
}

// The record in undo changes sides with every turn: it first takes the edit back, then makes it
// again. The model is copied whole, so its selection can be compared too.
struct Made {
  EngineUndo* undo;
  PlainText before;
};

}  // namespace

TEST_CASE("Random keys and clicks do what they do to a plain text, and each edit is undone and made again") {
  forEachSeed(seedsUpTo(30), [&](uint32_t seed) {
    std::mt19937 random(seed);
    const auto below = [&](size_t end) {
      return random() % end;
    };
    TestDocument document;
    document.setArea(int32_t(50 + below(100)), 1000);
    PlainText plain;
    std::vector<Made> history;
    const auto prepare = [&](EngineUndoVerb verb) {
      // Has to run before the edit, since both the record and the copied model describe the state
      // that the edit is about to change.
      history.push_back({pgPrepareUndo(document, verb, nullptr), plain});
    };
    for (int step = 0; step < 200; ++step) {
      // Half of the steps type, an eighth drag and three eighths press a key.
      if (below(2)) {
        const std::string letter(kLetters[below(std::size(kLetters))]);
        const bool isEmbed = letter == PlainText::kField;
        prepare(isEmbed ? EngineUndoVerb::Embed : EngineUndoVerb::Typing);
        if (isEmbed)
          document.insertEmbed(nullptr, nullptr);
        else
          document.insert(letter);
        plain.type(letter);
      } else if (!below(4)) {
        const bool shift = below(4) == 0;
        // The added 1 lets a drag begin or end behind the last letter, and keeps below from
        // dividing by zero when the text is empty.
        const size_t pressed = below(plain.letters.size() + 1), released = below(plain.letters.size() + 1);
        document.drag(EngineDrag::Press, plain.offsetOf(pressed), shift ? kEngineExtend : 0);
        plain.moveTo(pressed, shift);
        checkSame(document, plain);
        document.drag(EngineDrag::Move, plain.offsetOf(released));
        document.drag(EngineDrag::Release, plain.offsetOf(released));
        plain.moveTo(released, true);
      } else {
        // Left stands twice in the list, which brings the caret back into the text after typing
        // has moved it on.
        const char32_t key = std::array{kEngineKeys.left, kEngineKeys.left, kEngineKeys.right,
                                        kEngineKeys.backspace, kEngineKeys.forwardDelete}[below(5)];
        const bool shift = key != kEngineKeys.backspace && key != kEngineKeys.forwardDelete && below(2);
        // A record is made even where there is nothing to delete, as at the start of the text, and
        // it must still turn like the others.
        if (key == kEngineKeys.backspace) prepare(EngineUndoVerb::Backspace);
        if (key == kEngineKeys.forwardDelete) prepare(EngineUndoVerb::ForwardDelete);
        CHECK(document.press(key, shift));
        plain.press(key, shift);
      }
      checkSame(document, plain);
    }

    std::vector<PlainText> after{plain};
    // pgUndo answers a new record that reverses what it just did. The exchange stores that one and
    // hands the used one to disposal, so each entry holds exactly one live record.
    const auto turn = [&](Made& made) {
      EngineUndo* opposite = pgUndo(document, made.undo, 1, 0);
      REQUIRE(opposite);
      pgDisposeUndo(std::exchange(made.undo, opposite));
    };
    // Newest first, because a record fits only the text as its edit left it. Testing before
    // decrementing keeps the unsigned index from wrapping at zero.
    for (size_t i = history.size(); i-- > 0;) {
      turn(history[i]);
      checkSame(document, history[i].before);
    }
    for (Made& made : history) turn(made);
    CHECK(document.text() == plain.text());
    for (const Made& made : history) pgDisposeUndo(made.undo);
  });
}

TEST_CASE("What is typed stays together, even if its beginning makes one letter with the text behind it") {
  const struct {
    const char *before, *typed;
  } cases[] = {
      {"म", "स्ते"},
      {"😀", "👩\u200D🚀"},
      {"🇵🇪", "🇧🇷"},
      {"\u0301", "ab"},
  };
  for (const auto& [before, typed] : cases) {
    TestDocument document(before);
    pgSetSelection(document, 0, 0, 0, 0);
    std::string expected;
    // Types one code point at a time, so the emoji sequence takes three steps and passes through
    // states where the joiner stands directly before the old text.
    for (size_t at = 0; typed[at];) {
      const size_t from = at;
      nextCharacter(typed, at);
      expected.append(typed, from, at - from);
      EngineUndo* const undo = pgPrepareUndo(document, EngineUndoVerb::Typing, nullptr);
      document.insert({typed + from, at - from});
      CHECK(document.text() == expected + before);
      EngineUndo* const redo = pgUndo(document, undo, 1, 0);
      pgDisposeUndo(pgUndo(document, redo, 1, 0));
      // Selecting everything and then returning must leave the caret between what was typed and
      // the text behind it, even where both make one letter. Otherwise the next code point would
      // land elsewhere.
      const EngineRange caret = document.selection();
      pgSetSelection(document, 0, pgTextSize(document), 0, 0);
      pgSetSelection(document, caret.begin, caret.end, 0, 0);
      for (EngineUndo* made : {undo, redo}) pgDisposeUndo(made);
    }
  }
}

TEST_CASE("A selection goes on in its direction after a look elsewhere") {
  TestDocument document("abcdef");
  for (int i = 0; i < 3; ++i) {
    document.press(kEngineKeys.left, true);
    const EngineRange selected = document.selection();
    // Other ranges are selected and the old one is set again. Left must then still move the
    // beginning: were the direction lost, 5 to 6 would shrink to 5 to 5 instead of growing to 4 to
    // 6.
    for (int32_t at = 0; at < 3; ++at) pgSetSelection(document, at, at + 2, 0, 0);
    pgSetSelection(document, selected.begin, selected.end, 0, 0);
  }
  CHECK(document.selection().begin == 3);
  CHECK(document.selection().end == 6);
  pgSetSelection(document, 3, 6, 0, 1);  // A selection that is shown has a direction of its own.
  document.press(kEngineKeys.left, true);
  CHECK(document.selection().end == 5);
}

TEST_CASE("A refused key changes nothing") {
  TestDocument document("ab");
  // Unicode ends at 0x10FFFF, so this value is no character.
  CHECK_FALSE(document.press(0x1100FF));
  CHECK(document.text() == "ab");
}
