/*
 * Checks the engine's undo steps: a step is prepared before an edit, turned into its opposite and
 * turned back, with text, formats, selection and embeds compared along the way. The swap goes
 * through turn, so a test keeps one live step per pointer and must dispose of it at the end.
 * Embeds report their end through a callback that counts down in gUses, which the embed test fills
 * anew before use.
 */
#include "engine.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::textEngine;

namespace {

// Fields of the caller, by how many embeds use them.
int gUses[3];

int32_t releaseField(EngineDocument*, EngineEmbed* embed, int32_t, EngineEmbedCommand command, int32_t,
                     EngineRect*, int32_t) {
  // The element points at one counter of gUses, so 0 means that the field was released once, and
  // -1 would show a second release.
  if (command == EngineEmbedCommand::Dispose) --*static_cast<int*>(embed->element);
  return 0;
}

EngineEmbed& recordOf(EngineEmbedRef* embed) {
  return *static_cast<EngineEmbed*>(UseMemory(embed));
}

void turn(EngineDocument* document, EngineUndo*& undo) {
  // The old step is needed until pgUndo has answered with its opposite, and is disposed of after
  // that. The caller's pointer then holds the opposite, so a second turn redoes what the first
  // undid.
  EngineUndo* opposite = pgUndo(document, undo, 1, 0);
  REQUIRE(opposite);
  pgDisposeUndo(std::exchange(undo, opposite));
}

}  // namespace

TEST_CASE("A format's step gives whole paragraphs back") {
  TestDocument document("one\rtwo\rthree");
  const auto justifications = [&] {
    std::string shown;
    for (const Paragraph& p : Document::from(document).text.paragraphs())
      shown += std::to_string(int(p.format->justification));
    return shown;
  };
  const EngineParagraph right{.justification = EngineJustification::Right},
      onlyThat{.justification = EngineJustification(-1)};
  pgSetSelection(document, 2, 5, 0, 0);
  EngineUndo* undo = pgPrepareUndo(document, EngineUndoVerb::Format, nullptr);
  pgSetParInfo(document, nullptr, &right, &onlyThat, 0);
  document.insert("x");  // An edit may also change the length of its range.
  // The x replaced offsets 2 to 5, which held "e", the paragraph's end and "t", so two paragraphs
  // became one.
  CHECK(document.text() == "onxwo\rthree");
  turn(document, undo);
  CHECK(document.text() == "one\rtwo\rthree");
  CHECK(justifications() == "000");
  CHECK(document.selection().begin == 2);
  CHECK(document.selection().end == 5);
  turn(document, undo);
  CHECK(document.text() == "onxwo\rthree");
  CHECK(justifications() == "20");
  pgDisposeUndo(undo);
}

TEST_CASE("A step is refused by a text that lacks what it left alone") {
  TestDocument document("a long text"), other("short");
  EngineUndo* undo = pgPrepareUndo(document, EngineUndoVerb::Typing, nullptr);
  document.insert("er");
  // The refusal must leave both the other text and the step as they were, since the same step is
  // turned on its own document below.
  CHECK_FALSE(pgUndo(other, undo, 1, 0));
  CHECK(other.text() == "short");
  turn(document, undo);
  CHECK(document.text() == "a long text");
  pgDisposeUndo(undo);
}

TEST_CASE("What only the history knows keeps no field, and its embeds outlive their document") {
  std::ranges::fill(gUses, 1);
  TestDocument document("ab");
  EngineUndo *insertion = nullptr, *deletion = nullptr;
  EngineEmbedRef* embed = nullptr;
  {
    TestDocument first("ab");
    insertion = pgPrepareUndo(first, EngineUndoVerb::Embed, nullptr);
    embed = first.insertEmbed(&gUses[0], releaseField);
    deletion = pgPrepareUndo(first, EngineUndoVerb::Backspace, nullptr);
    CHECK(gUses[0] == 1);
  }
  // The steps still hold the embed after its document is gone, but its field was released and its
  // element set to null.
  CHECK(gUses[0] == 0);
  CHECK_FALSE(recordOf(embed).element);

  // Another document shows the same text with an embed of its own, and the caller hangs its field on the
  // first.
  pgSetSelection(document, 2, 2, 0, 0);
  document.insertEmbed(&gUses[1], releaseField);
  turn(document, insertion);
  CHECK(document.text() == "ab");
  CHECK(gUses[1] == 0);
  recordOf(embed).element = &gUses[2];
  turn(document, insertion);
  CHECK(pgGetIndEmbed(document, nullptr, 1, nullptr, 0) == nullptr);
  const EngineRange all{0, pgTextSize(document)};
  CHECK(pgGetIndEmbed(document, &all, 1, nullptr, 0) == embed);
  CHECK(recordOf(embed).uses == 1);
  CHECK(gUses[2] == 1);
  pgDisposeUndo(deletion);
  pgDisposeUndo(insertion);
}
