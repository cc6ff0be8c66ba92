// Draws the text in twips: the context's mapping makes pixels of them, at any zoom. Embeds, the highlight and
// the caret follow in pixels.
#include <algorithm>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/scripts.h"
#include "platform/window/client_dc.h"
#include "plugins/text/vrpaig80/view.h"

namespace vr::textEngine {
namespace {

constexpr int32_t kWidthOfBreak = 60;  // twips that show that a break is selected

Rect rectOf(const EngineRect& r) {
  return {r.left, r.top, r.right, r.bottom};
}

// Gives back the mapping, clipping, font and colours at the end of the scope. Scopes may nest, as
// those of the painter do within drawWith, because the inner one is restored first. A copy would
// restore the same state twice.
class SavedContext {
 public:
  explicit SavedContext(CDC& context) : context_(context), saved_(context.SaveDC()) {}
  ~SavedContext() { context_.RestoreDC(saved_); }
  SavedContext(const SavedContext&) = delete;

 private:
  CDC& context_;
  const int saved_;
};

// Collects the lines that are in sight once, then goes over them in separate passes for the text,
// the embeds and the highlight.
class TextPainter {
 public:
  TextPainter(Document& document, CDC& context) : document_(document), view_(document), context_(context) {}

  void draw() {
    const EngineRect shown = scaled(document_.visibleArea, document_.scale());
    // The corner of the area is a zoomed pixel; textPoint takes the zoom and the scrolling out of
    // it, which gives the first line in sight.
    TextView::LinePlace at = view_.lineAtHeight(view_.textPoint({shown.top, shown.left}).y);
    while (view_.pixelsOf(view_.boxOf(at), {}).top < shown.bottom) {
      lines_.push_back({at, view_.fragmentsOf(at)});
      const TextView::LinePlace next = view_.lineByNumber(at.number + 1);
      // Behind the last line lineByNumber answers the last line again. Without this test a text
      // shorter than the area would never end the loop.
      if (next.number == at.number) break;
      at = next;
    }
    // The highlight inverts what is already on the context, so it has to come after the text and
    // the embeds.
    drawText();
    drawEmbeds();
    if (document_.hilite == EngineHilite::Shown) highlight();
  }

 private:
  struct ShownLine {
    TextView::LinePlace at;
    std::vector<Fragment> fragments;
  };

  // Units count from the origin, and grow with the zoom.
  void mapUnits(Size unitsPerInch, Point origin) {
    const EngineScale scale = document_.scale();
    const Point before = context_.SetViewportOrg({});  // only asks for the caller's origin
    // The mode must be set before the extents, which Windows ignores in modes with fixed units.
    context_.SetMapMode(MM_ANISOTROPIC);
    // The zoom is split over both extents to stay in whole numbers. For twips at 96 pixels per
    // inch and zoom 2/1, 1440 units are drawn across 192 pixels.
    context_.SetWindowExt({unitsPerInch.cx * scale.denominator, unitsPerInch.cy * scale.denominator});
    context_.SetViewportExt({document_.horizontalResolution() * scale.numerator,
                             document_.verticalResolution() * scale.numerator});
    // The caller's origin is added, so that a context that was already shifted stays so.
    context_.SetViewportOrg({before.x + origin.x, before.y + origin.y});
  }

  // ---- Text, in twips
  void drawText() {
    const SavedContext saved(context_);
    // The pixel of twip (0, 0) holds the scrolling and the zoom, so all that follows can pass the
    // view's twips unchanged.
    const EngineRect origin = view_.pixelsOf({}, {});
    mapUnits({kTwipsPerInch, kTwipsPerInch}, {origin.left, origin.top});
    context_.SetTextAlign(TA_BASELINE);
    context_.SetBkOpaque(false);
    for (const ShownLine& line : lines_) {
      // All backgrounds of a line come first, since a letter may reach over into the next
      // fragment, whose background would cut it off.
      for (const Fragment& fragment : line.fragments) drawBackground(line.at, fragment);
      for (const Fragment& fragment : line.fragments) drawFragment(fragment, view_.baselineOf(line.at));
    }
  }

  // The colour that all texts have behind them is that of the page.
  void drawBackground(const TextView::LinePlace& at, const Fragment& fragment) {
    const Color colour = fragment.run->style->look.backColour;
    if (uint32_t(colour) == document_.globals->backColour.value) return;
    const Box line = view_.boxOf(at);
    context_.FillSolidRect({within32Bits(fragment.left), within32Bits(line.top),
                            within32Bits(fragment.left + fragment.width), within32Bits(line.bottom)},
                           colour);
  }

  void drawFragment(const Fragment& fragment, int64_t baseline) {
    // Embeds draw themselves in a later pass, under another mapping.
    if (fragment.run->embed) return;
    const Style& style = *fragment.run->style;
    const bool isGap = fragment.kind == SegmentKind::Space || fragment.kind == SegmentKind::Tab;
    if (isGap && !style.look.underline && !style.look.strikeOut) return;
    context_.SelectFont(fontInTwips(style.look));
    context_.SetTextColor(style.look.textColour);
    const auto put = [&](int64_t x, std::string_view text, const int32_t* advances = nullptr) {
      context_.ExtTextOut({within32Bits(x), within32Bits(baseline)}, 0, nullptr, text, advances);
    };
    if (isGap) {  // One wide blank carries the font's lines through it.
      const int32_t width = within32Bits(fragment.width);
      put(fragment.left, " ", &width);
    } else if (const int32_t pitch = pitchOf(style)) {
      putInCells(fragment, pitch, put);
    } else {
      put(fragment.left, directed(fragment, fragment.text()));
    }
  }

  // Each letter stands in the middle of a cell.
  template <class Put>
  void putInCells(const Fragment& fragment, int32_t pitch, Put put) const {
    const Advances& advances = measuresOf(*fragment.run->style).advances;
    size_t from = 0;
    // From the right, the first cell is the rightmost. With left 100, width 360 and pitch 120 the
    // cells begin at 340, 220 and 100.
    int64_t cell = fragment.fromRight ? fragment.left + fragment.width - pitch : fragment.left;
    for (const size_t to : clusterEnds(fragment.text())) {
      const std::string_view letter = fragment.text().substr(from, to - from);
      // A letter 80 wide in a cell of 120 begins 20 behind the cell's left edge. One that is wider
      // than the cell sticks out evenly on both sides.
      put(cell + (pitch - advances.width(letter)) / 2, directed(fragment, letter));
      cell += fragment.fromRight ? -pitch : pitch;
      from = to;
    }
  }

  // Each fragment is drawn apart from its neighbours, so the mark in front carries the direction
  // that the layout chose for it.
  static std::string directed(const Fragment& fragment, std::string_view text) {
    if (!needsShaping(text)) return std::string(text);
    const auto direction = fragment.fromRight ? TextDirection::RightToLeft : TextDirection::LeftToRight;
    return std::string(directionMark(direction)).append(text);
  }

  // ---- The rest, in pixels
  void drawEmbeds() {
    const SavedContext saved(context_);
    // With the resolution as units per inch, one unit is one pixel before the zoom. The box is
    // therefore asked for without zoom, or it would grow twice; it already holds the scrolling, so
    // no origin is added.
    mapUnits({document_.horizontalResolution(), document_.verticalResolution()}, {});
    for (const ShownLine& line : lines_)
      for (const Fragment& fragment : line.fragments) {
        Embed* embed = fragment.run->embed.get();
        if (!embed || !embed->callback) continue;
        // The context's mapping zooms the box.
        EngineRect box = view_.pixelsOf(view_.embedBox(line.at, fragment), {.zoomed = false});
        embed->callback(&document_, &embed->record, 0, EngineEmbedCommand::Draw, 0, &box, 0);
      }
  }

  void highlight() {
    const Range selected = document_.text.selection.range();
    if (selected.empty()) {
      if (document_.caret == EngineHilite::Shown) drawCaret(selected.begin);
      return;
    }
    for (const ShownLine& line : lines_) {
      const Range paragraph = document_.text.rangeOf(line.at.paragraph);
      for (const Fragment& fragment : line.fragments) {
        // Cuts the selection down to the fragment, in offsets within the paragraph. If that begins
        // at 100, a selection from 105 to 112 inverts 5 to 8 of a fragment from 0 to 8. Fragments
        // outside of the selection come out with begin >= end.
        const int32_t begin = std::max(selected.begin - paragraph.begin, fragment.begin);
        const int32_t end = std::min(selected.end - paragraph.begin, fragment.end);
        if (begin < end) invert(line.at, fragment.xOf(begin), fragment.xOf(end));
      }
      const int32_t end = view_.rangeOf(line.at).end;  // A selected break is seen behind the text.
      // A wrapped line has no '\r' at its end, so only a line that ends its paragraph gets the
      // extra strip.
      if (selected.begin <= end && end < selected.end && document_.text.characterAt(end) == '\r')
        invert(line.at, view_.caretX(end), view_.caretX(end) + kWidthOfBreak);
    }
  }

  // In text from right to left the end lies left of the beginning, so the edges are sorted.
  // Inverting twice restores the pixels, so parts that are passed here must not overlap.
  void invert(const TextView::LinePlace& at, int64_t from, int64_t to) {
    const Box line = view_.boxOf(at);
    context_.InvertRect(
        rectOf(view_.pixelsOf({std::min(from, to), line.top, std::max(from, to), line.bottom}, {})));
  }

  void drawCaret(int32_t offset) {
    const Box line = view_.boxOf(view_.lineAt(offset));
    const int64_t x = view_.caretX(offset);
    const EngineScale scale = document_.scale();
    EngineRect caret = view_.pixelsOf({x, line.top, x, line.bottom}, {});
    const EngineRect shown = scaled(document_.visibleArea, scale);
    // Whole steps of the zoom widen the caret: 3/1 gives 3 pixels, 3/2 and 1/2 give 1.
    const int32_t width = std::max(scale.numerator / scale.denominator, 1);
    // Keeps a caret at the edge of the area in sight. The inner max is for an area narrower than
    // the caret, where the upper bound would fall below the lower one and std::clamp would be
    // undefined.
    caret.left = std::clamp(caret.left, shown.left, std::max(shown.left, shown.right - width));
    context_.InvertRect({caret.left, caret.top, caret.left + width, caret.bottom});
  }

  Document& document_;
  const TextView view_;
  CDC& context_;
  std::vector<ShownLine> lines_;
};

}  // namespace

// Draws on the context that the record names, else on the default one, else on the client area of
// the default window. If there is none of these, nothing is drawn.
template <class Draw>
void Document::drawWith(Draw draw) {
  const auto drawOn = [&](CDC& context) {
    const SavedContext saved(context);
    // The callbacks of embeds draw on the context that the record names.
    const HDC before = std::exchange(record.drawingContext, context.handle());
    // The first and the last line in sight may reach beyond the area, so they are cut off here.
    context.IntersectClipRect(rectOf(scaled(visibleArea, scale())));
    draw(context);
    record.drawingContext = before;
  };
  if (CDC* context = CDC::from(record.drawingContext ? record.drawingContext : defaultDevice.context))
    return drawOn(*context);
  CWnd* window = windowFrom(defaultDevice.window);
  if (!window) return;
  CClientDC context(*window);
  drawOn(context);
}

void Document::erase() {
  drawWith([&](CDC& context) {
    context.FillSolidRect(rectOf(scaled(visibleArea, scale())), Color(pageColour.value));
  });
}

void Document::display() {
  drawWith([&](CDC& context) { TextPainter(*this, context).draw(); });
}

// Only marks the area as out of date; Windows asks the window to paint it later.
void Document::redraw() {
  if (CWnd* window = windowFrom(defaultDevice.window))
    window->InvalidateRect(rectOf(scaled(visibleArea, scale())));
}

}  // namespace vr::textEngine
