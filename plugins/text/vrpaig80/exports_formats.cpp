// Fonts, styles, paragraphs and tabs.
#include <algorithm>

#include "plugins/text/vrpaig80/exports.h"
#include "plugins/text/vrpaig80/formats.h"

namespace vr::textEngine {
namespace {

// The end is the offset after the last character that shows the style, which is where a walk goes
// on.
struct StyledRun {
  StyleRef style;
  int32_t end = 0;
};

// A break belongs to the text before it: selected, it shows that text's style too.
StyledRun runAt(const Text& text, int32_t offset) {
  // In a paragraph from 0 to 6 with runs of 2 and 3 characters, offset 1 gives the first run with
  // end 2, and offset 3 the second with end 6, since the last run takes the break along.
  const Place place = text.placeOf(offset);
  const Paragraph& paragraph = text.paragraphs()[place.paragraph];
  const Range whole = text.rangeOf(place.paragraph);
  int32_t end = whole.begin;
  for (const Run& run : paragraph.runs) {
    end += run.characters;
    if (offset >= end) continue;
    // An embed at the end of a paragraph does not take the break along; the break then comes as a
    // stretch of its own.
    const bool isLast = &run == &paragraph.runs.back();
    return {run.style, isLast && !run.embed ? whole.end : end};
  }
  // Here the offset is behind all runs. Before the end of the text it is on the break, which has
  // the style paragraph.end; at the very end there is no break, and styleAt() decides.
  return {offset < text.size() ? paragraph.end : text.styleAt(offset), whole.end};
}

// Paragraph numbers count from 1, and others are moved to the nearest: of three paragraphs, 0
// means the first and 9 the third.
size_t indexOf(const Text& text, int32_t number) {
  return size_t(std::clamp(number, 1, int32_t(text.paragraphs().size())) - 1);
}

}  // namespace

// ---- Characters

void pgGetFontInfo(EngineDocument* document, int32_t, int32_t, EngineFont* font, EngineFont* mask) {
  // The answer is the style that typing would have now. If reading it fails, the font stays
  // untouched, but the mask is still filled in.
  answer([&] { *font = fontOf(Document::from(document).text.typingStyle()->look); });
  *mask = everyEngineField<EngineFont>();
}

void pgSetFontInfo(EngineDocument* reference, const EngineRange* range, const EngineFont* font,
                   const EngineFont* mask, int32_t draw) {
  change(reference, draw, [&](Document& document) {
    // The mask goes to apply() with the font, so that a caller can change single fields and leave
    // the rest of each run's look alone.
    document.text.restyle(rangeOf(document, range), [&](CharacterStyle& look) { apply(look, *font, *mask); });
  });
}

void pgGetStyleInfo(EngineDocument* reference, int32_t, int32_t, EngineStyle* style, EngineStyle* mask) {
  answer([&] {
    const Document& document = Document::from(reference);
    *style = styleOf(*document.text.typingStyle());
  });
  *mask = everyEngineField<EngineStyle>();
}

void pgSetStyleInfo(EngineDocument* reference, const EngineRange* range, const EngineStyle* style,
                    const EngineStyle* mask, int32_t draw) {
  change(reference, draw, [&](Document& document) {
    document.text.restyle(rangeOf(document, range),
                          [&](CharacterStyle& look) { apply(look, *style, *mask); });
  });
}

void pgPrepareStyleWalk(EngineDocRecord* record, int32_t offset, EngineStyleWalk* walk, int32_t) {
  if (!walk) return;
  answer([&] {
    Document& document = Document::from(record);
    const StyledRun run = runAt(document.text, offset);
    // The walk gets a pointer into the document, not a copy. It is good until the next call for
    // this document, which overwrites the style, or until the document is disposed of.
    document.walked = styleOf(*run.style);
    *walk = {offset, &document.walked, run.end};
  });
}

// ---- Paragraphs

int32_t pgNumPars(EngineDocument* document) {
  const Text& text = Document::from(document).text;
  // A final break opens an empty paragraph that callers do not count: "a\rb\r" has three
  // paragraphs and answers 2, while "a\rb" answers 2 as well.
  const bool endsWithBreak = text.characterAt(text.size() - 1) == '\r';
  return int32_t(text.paragraphs().size()) - endsWithBreak;
}

int32_t pgOffsetToParNum(EngineDocument* document, int32_t offset) {
  const Text& text = Document::from(document).text;
  // A negative offset asks for the paragraph where the selection begins. The answer counts from 1,
  // as indexOf() expects it.
  return int32_t(text.placeOf(offset < 0 ? text.selection.range().begin : offset).paragraph) + 1;
}

void pgParNumToOffset(EngineDocument* document, int32_t number, int32_t* begin, int32_t* end) {
  const Text& text = Document::from(document).text;
  const Range range = text.rangeOf(indexOf(text, number));
  *begin = range.begin;
  *end = range.end;
}

void pgGetParInfo(EngineDocument* reference, int32_t, int32_t, EngineParagraph* format,
                  EngineParagraph* mask) {
  // When several paragraphs are selected, the first one speaks for all of them.
  const Text& text = Document::from(reference).text;
  *format = formatOf(*text.formatAt(text.selection.range().begin));
  *mask = everyEngineField<EngineParagraph>();
}

void pgSetParInfo(EngineDocument* reference, const EngineRange* range, const EngineParagraph* format,
                  const EngineParagraph* mask, int32_t draw) {
  change(reference, draw, [&](Document& document) {
    document.text.reformat(rangeOf(document, range),
                           [&](ParagraphStyle& style) { apply(style, *format, *mask); });
  });
}

// ---- Tabs

void pgGetTabList(EngineDocument* reference, const EngineRange* range, EngineMemory* list, int32_t, int32_t) {
  answer([&] {
    const Document& document = Document::from(reference);
    // The tabs are those of the first paragraph in the range. hold() copies them, so the list
    // outlasts later changes of the format; it must be a MemoryBlock, as pgAllocateNewRef makes
    // it.
    const std::vector<EngineTab>& tabs = document.text.formatAt(rangeOf(document, range).begin)->tabs;
    static_cast<MemoryBlock*>(list)->hold(tabs.data(), tabs.size());
  });
}

void pgSetTab(EngineDocument* reference, const EngineRange* range, const EngineTab* tab, int32_t draw) {
  change(reference, draw, [&](Document& document) {
    document.text.reformat(rangeOf(document, range), [&](ParagraphStyle& style) {
      // A position has at most one tab, and the list stays sorted. With tabs at 720 and 1440, one
      // at 1000 goes between them, one at 720 replaces the first, and kind None at 720 only
      // removes it.
      std::erase_if(style.tabs, [&](EngineTab t) { return t.position == tab->position; });
      if (tab->kind != EngineTabKind::None)
        style.tabs.insert(std::ranges::upper_bound(style.tabs, tab->position, {}, &EngineTab::position),
                          *tab);
    });
  });
}

void pgSetTabBase(EngineDocument*, int32_t) {}  // Tabs always count from the left edge of the area.

}  // namespace vr::textEngine
