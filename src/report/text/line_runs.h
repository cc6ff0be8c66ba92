// Walks over the text between two places of a paragraph, for those who measure, draw and write its lines.
#pragma once
#include <algorithm>
#include <span>

#include "platform/base/numbers.h"
#include "report/text/paragraph.h"

namespace vr {

using Elements = std::span<const Ref<RDParagraphElement>>;

// Indents and widths come from files: sums beyond the range stop at its ends.
constexpr int32_t toTwips(int64_t length) {
  return within32Bits(length);
}

constexpr int64_t lineHeightOf(const FontMetrics& font) {
  return int64_t(font.ascent) + font.descent + font.externalLeading;
}

// The width for as many characters in another font. It is rounded, so that a font can come and go.
constexpr int32_t widthInFont(int32_t width, const FontMetrics& before, const FontMetrics& font) {
  return toTwips((int64_t(width) * font.aveCharWidth + before.aveCharWidth / 2) / before.aveCharWidth);
}

inline TextPlace placeAt(Elements elements, uint32_t element, uint32_t boundary) {
  return {element, boundary, elements[element]->GetBoundary(boundary).offset};
}

inline TextPlace endOfElement(Elements elements, uint32_t element) {
  return placeAt(elements, element, elements[element]->GetLastBoundary());
}

// A part of one element.
struct TextPiece {
  const RDParagraphElement& element;
  TextPlace from, to;

  std::string_view text() const {
    return std::string_view(element.GetText()).substr(from.offset, to.offset - from.offset);
  }
  uint32_t gaps() const {
    return element.GetBoundary(to.boundary).gaps - element.GetBoundary(from.boundary).gaps;
  }
  int64_t width() const {
    if (from.boundary == to.boundary) return element.TextWidth(from.offset, to.offset);
    const bool carried = from.offset != offsetOf(from.boundary);
    return (carried ? element.TextWidth(from.offset, offsetOf(from.boundary + 1)) : 0) +
           element.SegmentWidth(from.boundary + carried, to.boundary) +
           (to.offset != offsetOf(to.boundary) ? element.TextWidth(offsetOf(to.boundary), to.offset) : 0);
  }

 private:
  uint32_t offsetOf(uint32_t boundary) const { return element.GetBoundary(boundary).offset; }
};

// Visits each element from the one place to the other, also those that have no text there.
template <class Visit>
void forEachPiece(Elements elements, TextPlace from, TextPlace to, Visit visit) {
  for (uint32_t i = from.element; i <= to.element; ++i)
    visit(TextPiece{*elements[i], i == from.element ? from : TextPlace{i},
                    i == to.element ? to : endOfElement(elements, i)});
}

// Cuts the piece of a line at its tabs, and calls visit(run, whether a tab follows it). Before a tab a run
// may be empty.
template <class Visit>
void forEachRun(Elements elements, const TextPiece& piece, Visit visit) {
  for (TextPlace at = piece.from; at < piece.to;) {
    const TextPlace end = placeAt(elements, at.element, piece.element.FindRunEnd(at.boundary));
    if (end > piece.to || piece.element.GetBoundary(end.boundary).kind != SegmentKind::Tab)
      return visit(TextPiece{piece.element, at, piece.to}, false);
    visit(TextPiece{piece.element, at, placeAt(elements, at.element, end.boundary - 1)}, true);
    at = end;
  }
}

// The text of a line, without its line break.
template <class Visit>
void forEachPieceOfLine(const RDParagraph& paragraph, uint32_t line, Visit visit) {
  const Elements elements = paragraph.GetElements();
  const TextPlace start = paragraph.GetLineStart(line).start;
  TextPlace end = paragraph.GetLineStart(line + 1).start;
  for (uint32_t i = start.element; i <= end.element; ++i) elements[i]->Measure();
  if (paragraph.StartsAfterBreak(line + 1)) end = placeAt(elements, end.element, end.boundary - 1);
  forEachPiece(elements, start, end, visit);
}

}  // namespace vr
