// Embeds: the places of a text that show fields.
#include "platform/base/units.h"
#include "plugins/text/vrpaig80/exports.h"

namespace vr::textEngine {
namespace {

// Numbers count from 1. With three embeds, 0 and 4 both give a FoundEmbed without an embed, which
// callers must check.
Text::FoundEmbed embedAt(const Document& document, const EngineRange* range, int32_t number) {
  const auto embeds = document.text.embedsIn(rangeOf(document, range));
  return number >= 1 && size_t(number) <= embeds.size() ? embeds[size_t(number - 1)] : Text::FoundEmbed{};
}

}  // namespace

EngineEmbedRef* pgNewEmbedRef(EngineMemoryGlobals*, int32_t, int32_t, int32_t, int32_t, int32_t, int32_t,
                              int32_t) {
  return answer([]() -> EngineEmbedRef* { return new Embed; });
}

void pgInsertEmbedRef(EngineDocument* reference, EngineEmbedRef* inserted, int32_t, int32_t,
                      EngineEmbedCallback* callback, int32_t, int32_t draw) {
  change(reference, draw, [&](Document& document) {
    // The style and the paragraph format are read before the paste, because that replaces the
    // selection they are taken from.
    const EmbedRef embed(static_cast<Embed*>(inserted));
    embed->callback = callback;
    const StyleRef style = document.text.typingStyle();
    Piece piece = pieceOf("", style, document.text.formatAt(document.text.selection.range().begin));
    // The run has no text of its own but counts as kEmbedCharacters, so that the embed takes up
    // offsets in the text like characters do.
    append(piece.paragraphs[0], {"", style, embed, kEmbedCharacters});
    document.text.paste(std::move(piece));
    // The document holds the step of pgPrepareUndo only weakly: if the caller has disposed of that
    // undo by now, nothing is noted. The reset keeps a later embed from being noted in the same
    // step.
    if (const auto step = document.prepared.lock()) step->shown = {embed};
    document.prepared.reset();
  });
}

int32_t pgDefaultEmbedCallback(EngineDocument*, EngineEmbed*, int32_t, EngineEmbedCommand, int32_t,
                               EngineRect*, int32_t) {
  return 0;
}

EngineEmbedRef* pgFindNextEmbed(EngineDocument* document, int32_t* offset, int32_t, int32_t) {
  return answer([&]() -> EngineEmbedRef* {
    // The offset is both where the search starts and where the result goes. It stays as it was
    // when no embed is found.
    const Text::FoundEmbed found = Document::from(document).text.nextEmbed(*offset);
    if (found.embed) *offset = found.offset;
    return found.embed.get();
  });
}

int32_t pgNumEmbeds(EngineDocument* reference, const EngineRange* range) {
  return answer([&] {
    const Document& document = Document::from(reference);
    return int32_t(document.text.embedsIn(rangeOf(document, range)).size());
  });
}

EngineEmbedRef* pgGetIndEmbed(EngineDocument* document, const EngineRange* range, int32_t number,
                              int32_t* offset, int32_t) {
  return answer([&]() -> EngineEmbedRef* {
    const Text::FoundEmbed found = embedAt(Document::from(document), range, number);
    // The offset may be null here, for callers that only want the embed.
    if (found.embed && offset) *offset = found.offset;
    return found.embed.get();
  });
}

void pgSetEmbedBounds(EngineDocument* reference, int32_t number, const EngineRange* range,
                      const EngineRect* bounds, int32_t, int32_t) {
  answer([&] {
    Document& document = Document::from(reference);
    const auto [embed, offset] = embedAt(document, range, number);
    if (!embed) return;
    // Bounds come in pixels of the document's resolution and are kept in twips, so 48 pixels at 96
    // per inch become 720. A resolution set later does not change the stored size.
    embed->record.width =
        MulDiv(bounds->right - bounds->left, kTwipsPerInch, document.horizontalResolution());
    embed->record.height = MulDiv(bounds->bottom - bounds->top, kTwipsPerInch, document.verticalResolution());
    // The embed is replaced by a copy of its own place, so the text stays the same and the
    // selection is not used for it.
    const Range place{offset, offset + kEmbedCharacters};
    document.text.exchange(place, document.text.copy(place));  // so that its lines are broken again
  });
}

}  // namespace vr::textEngine
