// Lines, places, scrolling, the mouse and drawing.
#include <algorithm>
#include <utility>

#include "platform/base/units.h"
#include "platform/draw/dc.h"
#include "plugins/text/vrpaig80/exports.h"
#include "plugins/text/vrpaig80/view.h"

namespace vr::textEngine {
namespace {

// Overrides zoomed alone, so scrolled keeps the default that Look gives it.
constexpr TextView::Look kNotZoomed{.zoomed = false};

struct FoundFragment {
  TextView::LinePlace line;
  Fragment fragment;
};

// The embed that begins at the offset.
std::optional<FoundFragment> embedAt(const Document& document, int32_t offset) {
  // A fragment's begin counts from its paragraph, so placeOf turns the document offset into one of
  // the same kind before the two are compared. Just the line that holds the offset is searched,
  // and nothing is returned if no embed begins there.
  const TextView view(document);
  const TextView::LinePlace line = view.lineAt(offset);
  for (const Fragment& fragment : view.fragmentsOf(line))
    if (fragment.run->embed && fragment.begin == document.text.placeOf(offset).offset)
      return {{line, fragment}};
  return {};
}

// An empty last paragraph behind a break does not count.
int32_t countedLines(const Document& document) {
  const TextView view(document);
  const int32_t lines = view.lineAt(document.text.size()).number + 1;
  return lines - (document.text.characterAt(document.text.size() - 1) == '\r');
}

}  // namespace

// ---- Lines

int32_t pgNumLines(EngineDocument* document) {
  return answer([&] { return countedLines(Document::from(document)); });
}

// A negative offset stands for the caret. Callers count lines from 1 and TextView from 0, hence
// the added 1 here and the subtracted 1 in pgLineNumToOffset and pgLineNumToBounds.
int32_t pgOffsetToLineNum(EngineDocument* reference, int32_t offset, int32_t asBegin) {
  return answer([&] {
    const Document& document = Document::from(reference);
    return TextView(document).lineAt(offset < 0 ? document.text.selection.caret : offset, asBegin).number + 1;
  });
}

void pgLineNumToOffset(EngineDocument* reference, int32_t number, int32_t* begin, int32_t* end) {
  answer([&] {
    const TextView view(Document::from(reference));
    const Range line = view.rangeOf(view.lineByNumber(number - 1));
    *begin = line.begin;
    *end = line.end;
  });
}

void pgFindLine(EngineDocument* reference, int32_t offset, int32_t* begin, int32_t* end) {
  answer([&] {
    const TextView view(Document::from(reference));
    const Range line = view.rangeOf(view.lineAt(offset));
    *begin = line.begin;
    *end = line.end;
  });
}

void pgLineNumToBounds(EngineDocument* reference, int32_t number, int32_t, int32_t scrolled,
                       EngineRect* bounds) {
  answer([&] {
    const Document& document = Document::from(reference);
    const TextView view(document);
    Box line = view.boxOf(view.lineByNumber(number - 1));
    // Half a pixel in twips: at 96 dots per inch a pixel is 15 twips, so about 7 are added before
    // pixelsOf converts the box.
    line.right +=
        kTwipsPerInch / document.horizontalResolution() / 2;  // rounds up, so that the text fits into it
    *bounds = view.pixelsOf(line, {scrolled != 0, /*zoomed=*/false});
  });
}

int32_t pgTotalTextHeight(EngineDocument* reference, int32_t) {
  return answer([&] {
    const Document& document = Document::from(reference);
    const TextView view(document);
    const Box last = view.boxOf(view.lineByNumber(countedLines(document) - 1));
    // The box reaches from the top of the text to the bottom of the last counted line. Taking the
    // difference of its edges after conversion leaves just a height, wherever pixelsOf puts the
    // top edge.
    const EngineRect whole = view.pixelsOf({0, 0, 0, last.bottom}, {/*scrolled=*/false, /*zoomed=*/false});
    return whole.bottom - whole.top;
  });
}

// ---- Places

void pgCharacterRect(EngineDocument* reference, int32_t offset, int32_t scrolled, int32_t,
                     EngineRect* bounds) {
  answer([&] {
    const TextView view(Document::from(reference));
    *bounds = view.pixelsOf(view.letterBox(offset), {.scrolled = scrolled != 0});
  });
}

int32_t pgPtToChar(EngineDocument* reference, const EnginePoint* point, int32_t) {
  return answer([&] {
    const TextView view(Document::from(reference));
    // The point is turned into text coordinates first; its height then picks the line, and x the
    // offset on that line.
    const TextPoint at = view.textPoint(*point);
    return view.offsetOn(view.lineAtHeight(at.y), at.x);
  });
}

int32_t pgPtInView(EngineDocument* reference, const EnginePoint* point, int32_t) {
  const Document& document = Document::from(reference);
  // The visible area is kept unscaled, so it is scaled before the point is compared with it. Left
  // and top edges belong to it, right and bottom do not: with edges 0 and 100, 0 is inside and 100
  // outside.
  const EngineRect shown = scaled(document.visibleArea, document.scale());
  const bool isInside = point->horizontal >= shown.left && point->horizontal < shown.right &&
                        point->vertical >= shown.top && point->vertical < shown.bottom;
  return isInside ? kEngineOverText : 0;
}

EngineEmbedRef* pgPtInEmbed(EngineDocument* reference, const EnginePoint* point, int32_t* offset, int32_t,
                            int32_t) {
  return answer([&]() -> EngineEmbedRef* {
    const Document& document = Document::from(reference);
    const TextView view(document);
    const TextPoint at = view.textPoint(*point);
    const TextView::LinePlace line = view.lineAtHeight(at.y);
    for (const Fragment& fragment : view.fragmentsOf(line)) {
      // Plain text gets an empty box, whose left and right edges are equal; no x can be at or
      // beyond the one and short of the other, so the next line skips it.
      const Box box = fragment.run->embed ? view.embedBox(line, fragment) : Box{};
      if (at.x < box.left || at.x >= box.right || at.y < box.top || at.y >= box.bottom) continue;
      // The offset is written on a hit alone, and callers may pass null for it. begin counts from
      // the paragraph, so the paragraph's own begin is added: 100 and 7 give 107.
      if (offset) *offset = document.text.rangeOf(line.paragraph).begin + fragment.begin;
      return fragment.run->embed.get();
    }
    return nullptr;
  });
}

void pgGetEmbedBounds(EngineDocument* reference, int32_t number, const EngineRange* range, EngineRect* bounds,
                      int32_t, int32_t) {
  answer([&] {
    const Document& document = Document::from(reference);
    const auto embeds = document.text.embedsIn(rangeOf(document, range));
    // number counts from 1 among the embeds of the range. Testing for less than 1 first keeps a
    // negative number from turning into a huge size_t. When the number is out of range or no
    // fragment is found, bounds keeps what the caller had in it.
    if (number < 1 || size_t(number) > embeds.size()) return;
    const TextView view(document);
    if (const auto found = embedAt(document, embeds[size_t(number - 1)].offset))
      *bounds = view.pixelsOf(view.embedBox(found->line, found->fragment), kNotZoomed);
  });
}

void pgDragSelect(EngineDocument* reference, const EnginePoint* point, EngineDrag verb, int32_t modifiers,
                  int32_t, int32_t draw) {
  change(reference, draw, [&](Document& document) { document.dragSelect(*point, verb, modifiers); });
}

// ---- Area and scrolling

void pgAreaBounds(EngineDocument* reference, EngineRect* seen, EngineRect* lines) {
  const Document& document = Document::from(reference);
  *seen = document.visibleArea;
  *lines = document.lineRoom;
}

void pgSetAreaBounds(EngineDocument* reference, const EngineRect* seen, const EngineRect* lines) {
  Document& document = Document::from(reference);
  document.visibleArea = *seen;
  document.lineRoom = *lines;
}

int32_t pgScrollToView(EngineDocument* reference, int32_t offset, int32_t, int32_t, int32_t, int32_t) {
  return answer([&]() -> int32_t {
    Document& document = Document::from(reference);
    // The document is redrawn here only if scrollToView reports a change, and the same answer goes
    // back to the caller as 1 or 0.
    const bool scrolled = document.scrollToView(offset);
    if (scrolled) document.redraw();
    return scrolled;
  });
}

void pgScroll(EngineDocument* reference, int32_t, EngineScroll verb, int32_t draw) {
  change(reference, draw, [&](Document& document) { document.scroll(verb); });
}

void pgSetScrollValues(EngineDocument* reference, int32_t x, int32_t y, int32_t, int32_t draw) {
  change(reference, draw, [&](Document& document) { document.scrollTo(x, y); });
}

void pgScrollPixels(EngineDocument* reference, int32_t x, int32_t y, int32_t draw) {
  change(reference, draw, [&](Document& document) {
    // Adding in 64 bits keeps the sum from overflowing before scrollTo sees it: 2,000,000,000
    // scrolled and as much again make 4,000,000,000, beyond what int32_t holds.
    document.scrollTo(int64_t(document.scrolledX) + x, int64_t(document.scrolledY) + y);
  });
}

// ---- Devices

void pgInitDevice(EngineGlobals*, HWND window, HDC context, EngineDevice* device) {
  *device = {window, context};
}

void pgSetDefaultDevice(EngineDocument* reference, const EngineDevice* device) {
  answer([&] { Document::from(reference).setDefaultDevice(*device); });
}

void pgSetPrintDevice(EngineDocument* document, HDC context) {
  Document::from(document).printDevice = context;
}
HDC pgGetPrintDevice(EngineDocument* document) {
  return Document::from(document).printDevice;
}

// Belongs in a pair with pgReleaseDrawingDevice: the context returned here is the one to pass
// there as before. The release drops the scale set here and puts the earlier context back.
HDC pgSetScaledDrawingDevice(EngineDocument* reference, HDC context, const EngineScale* scale) {
  Document& document = Document::from(reference);
  document.drawingScale = *scale;
  return std::exchange(document.record.drawingContext, context);
}

void pgReleaseDrawingDevice(EngineDocument* reference, HDC before) {
  Document& document = Document::from(reference);
  document.drawingScale.reset();
  document.record.drawingContext = before;
}

void pgSetScaling(EngineDocument* reference, const EngineScale* scale, int32_t draw) {
  change(reference, draw, [&](Document& document) { document.screenScale = *scale; });
}

// ---- Drawing

void pgSetPageColor(EngineDocument* document, const EngineColor* colour) {
  Document::from(document).pageColour = *colour;
}
void pgGetPageColor(EngineDocument* document, EngineColor* colour) {
  *colour = Document::from(document).pageColour;
}

void pgErasePageArea(EngineDocument* document, int32_t) {
  answer([&] { Document::from(document).erase(); });
}

void pgDisplay(EngineDocument* document, int32_t, int32_t, int32_t, int32_t, int32_t) {
  answer([&] { Document::from(document).display(); });
}

}  // namespace vr::textEngine
