// The order in which the text of a line stands on the page, for paragraphs that need shaping. It reaches
// across the elements: a Hebrew sentence reads from the right, whatever fonts and fields it is made of. Tabs
// keep their places, and the text between two of them is ordered by itself.
#pragma once
#include "platform/draw/scripts.h"
#include "report/text/line_runs.h"

namespace vr {

class RDParagraph;

bool needsShaping(const RDParagraph&);

// Answers the direction of the first letter behind the line break that comes before the line.
TextDirection directionOfLine(const RDParagraph&, uint32_t line);

// What a line needs before it where it is the first of its paragraph on a page, and its letters alone would
// not give it the direction of that: an invisible mark, or nothing.
std::string_view markOfFirstLine(const RDParagraph&, uint32_t line);

// Bytes of one element that run in one direction.
struct DirectedPiece {
  const RDParagraphElement* element;
  uint32_t from, to;
  TextDirection direction;
  bool endsGap;  // Whether the piece ends a segment of spaces.

  std::string_view text() const { return std::string_view(element->GetText()).substr(from, to - from); }
};

// Takes pieces of a line in the order of reading, and answers their parts from left to right.
std::vector<DirectedPiece> orderPieces(std::span<const TextPiece>, TextDirection ofLine);

}  // namespace vr
