// Documents, undo, text and the selection.
#include "plugins/text/vrpaig80/exports.h"

namespace vr::textEngine {
namespace {

// Answers 0 for text. Keys come as a single byte that no text has.
char32_t keyOf(std::string_view keystroke) {
  // The low byte of a key constant is what arrives as the keystroke, and kKeys is the rest of it,
  // so their sum is the constant again. This needs all keys to share that rest and none to have a
  // lower byte than backspace. Keystrokes of several bytes are text.
  constexpr uint8_t kFirstKey = uint8_t(kEngineKeys.backspace);
  constexpr char32_t kKeys = kEngineKeys.backspace - kFirstKey;
  return keystroke.size() == 1 && uint8_t(keystroke[0]) >= kFirstKey ? kKeys + uint8_t(keystroke[0]) : 0;
}

}  // namespace

Range rangeOf(const Document& document, const EngineRange* range) {
  if (!range) return document.text.selection.range();
  // Offsets outside the text are moved to its edges, and range() puts the ends in order: in a text
  // of 10 characters, 12 to 4 becomes 4 to 10.
  return Selection{std::clamp(range->begin, 0, document.text.size()),
                   std::clamp(range->end, 0, document.text.size()), nullptr}
      .range();
}

// ---- Documents

EngineDocument* pgNew(EngineGlobals* globals, int32_t, EngineShape* seen, EngineShape* lines, int32_t,
                      uint32_t attributes) {
  return answer([&]() -> EngineDocument* {
    // The document keeps a pointer to the globals, which must outlive it. Both shapes are copied
    // from and stay the caller's.
    auto document = std::make_unique<Document>(*globals);
    document->visibleArea = seen->area;
    document->lineRoom = lines->area;
    document->attributes = attributes;
    return document.release();
  });
}

void pgDispose(EngineDocument* document) {
  // The cast back to Document makes the delete destroy the text and the view along with the base.
  answer([&] { delete &Document::from(document); });
}

EngineDocument* pgCopy(EngineDocument* reference, const EngineRange* range) {
  return answer([&]() -> EngineDocument* {
    const Document& document = Document::from(reference);
    // Without a range, the copy has what is selected.
    return new Document(document, rangeOf(document, range));
  });
}

void pgPaste(EngineDocument* target, EngineDocument* source, int32_t, int32_t, int32_t draw) {
  change(target, draw, [&](Document& document) {
    const Text& text = Document::from(source).text;
    // The copy is complete before the paste changes anything, so a document can be pasted into
    // itself.
    document.text.paste(text.copy({0, text.size()}));
  });
}

void pgGetDocInfo(EngineDocument* document, EngineDocInfo* info) {
  info->attributes = Document::from(document).attributes;
}
void pgSetDocInfo(EngineDocument* document, const EngineDocInfo* info, int32_t, int32_t) {
  Document::from(document).attributes = info->attributes;
}

// ---- Undo

EngineUndo* pgPrepareUndo(EngineDocument* reference, EngineUndoVerb verb, const int32_t*) {
  return answer([&] {
    Document& document = Document::from(reference);
    // This must come before the edit, because stepFor() takes what it needs from the text as it is
    // now.
    std::unique_ptr<EngineUndo> undo(
        new EngineUndo{std::make_shared<UndoStep>(stepFor(document.text, verb))});
    // The embed does not exist yet. pgInsertEmbedRef finds the step through this weak reference
    // and adds the embed to it.
    if (verb == EngineUndoVerb::Embed) document.prepared = undo->step;
    return undo.release();
  });
}

EngineUndo* pgUndo(EngineDocument* reference, EngineUndo* undone, int32_t, int32_t draw) {
  return answer([&]() -> EngineUndo* {
    Document& document = Document::from(reference);
    // The opposite is allocated before the text changes, so that running out of memory here leaves
    // the document as it was.
    std::unique_ptr<EngineUndo> opposite(new EngineUndo{std::make_shared<UndoStep>()});
    auto step = undo(document.text, *undone->step);
    // Without a step nothing is answered and nothing is repainted. Otherwise the result undoes
    // this undo when it is passed to pgUndo; the caller disposes of both.
    if (!step) return nullptr;
    *opposite->step = std::move(*step);
    if (draw) document.redraw();
    return opposite.release();
  });
}

void pgDisposeUndo(EngineUndo* undo) {
  answer([&] { delete undo; });
}

// ---- Text

int32_t pgInsert(EngineDocument* reference, const char* text, int32_t bytes, int32_t, EngineInsertMode mode,
                 int32_t modifiers, int32_t draw) {
  return answer([&]() -> int32_t {
    Document& document = Document::from(reference);
    const std::string_view inserted(text, size_t(bytes));
    // In other modes a single high byte is inserted as text and never taken for a key.
    const char32_t key = mode == EngineInsertMode::Keystroke ? keyOf(inserted) : 0;
    // A key that press() does not know answers 0 without a repaint, which tells the caller that
    // nothing was done.
    if (!key)
      document.text.type(inserted);
    else if (!document.press(key, modifiers & kEngineExtend))
      return 0;
    if (draw) document.redraw();
    return 1;
  });
}

void pgDelete(EngineDocument* reference, int32_t, int32_t draw) {
  // Pasting an empty piece removes the selection.
  change(reference, draw, [](Document& document) { document.text.paste({}); });
}

int32_t pgTextSize(EngineDocument* document) {
  return Document::from(document).text.size();
}

EngineMemory* pgCopyText(EngineDocument* reference, int32_t, int32_t) {
  return answer([&]() -> EngineMemory* {
    const Text& text = Document::from(reference).text;
    const std::string selected = text.textIn(text.selection.range());
    auto block = std::make_unique<MemoryBlock>();
    // The count is the number of bytes without a final zero, so the caller must go by
    // GetMemorySize.
    block->hold(selected.data(), selected.size());
    return block.release();
  });
}

// ---- Selection

void pgGetSelection(EngineDocument* document, int32_t* begin, int32_t* end) {
  const Range selected = Document::from(document).text.selection.range();
  // The beginning is optional, the end is not. They come in text order, whichever way the
  // selection was made.
  if (begin) *begin = selected.begin;
  *end = selected.end;
}

void pgSetSelection(EngineDocument* reference, int32_t begin, int32_t end, int32_t, int32_t draw) {
  change(reference, draw, [&](Document& document) {
    // Who does not want it drawn only looks at another range, and selects the first one again.
    if (draw)
      document.text.select(begin, end);
    else
      document.text.selectForNow(begin, end);
  });
}

void pgSetHiliteStates(EngineDocument* reference, EngineHilite hilite, EngineHilite caret, int32_t draw) {
  // The states are stored with draw 0 too; only the repaint is left out.
  change(reference, draw, [&](Document& document) {
    document.hilite = hilite;
    document.caret = caret;
  });
}
void pgGetHiliteStates(EngineDocument* document, EngineHilite* hilite, EngineHilite* caret) {
  *hilite = Document::from(document).hilite;
  *caret = Document::from(document).caret;
}

}  // namespace vr::textEngine
