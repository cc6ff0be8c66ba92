/*
 * Turns the text of a line from reading order into the order it has on the page. orderPieces joins
 * the pieces of all elements behind a mark of the given direction, lets visualRuns split that one
 * string, and cuts the runs back into bytes of single elements. The direction itself is that of
 * the first letter found behind the last break.
 */
#include "report/text/line_order.h"

#include "report/text/paragraph.h"

namespace vr {

bool needsShaping(const RDParagraph& paragraph) {
  return std::ranges::any_of(paragraph.GetElements(), [](const Ref<RDParagraphElement>& element) {
    return needsShaping(element->GetText());
  });
}

// Going back to a break first gives all lines between two breaks the same direction.
TextDirection directionOfLine(const RDParagraph& paragraph, uint32_t line) {
  while (line && !paragraph.StartsAfterBreak(line)) --line;
  const Elements elements = paragraph.GetElements();
  // A line that was clipped at its beginning does not start where its paragraph does.
  const TextPlace start = line ? paragraph.GetLineStart(line).start : TextPlace{};
  for (uint32_t i = start.element; i < elements.size(); ++i) {
    const auto text = std::string_view(elements[i]->GetText()).substr(i == start.element ? start.offset : 0);
    const size_t lineBreak = text.find_first_of("\r\n");
    if (const auto direction = directionOf(text.substr(0, lineBreak))) return *direction;
    if (lineBreak != text.npos) break;
  }
  return TextDirection::LeftToRight;
}

std::string_view markOfFirstLine(const RDParagraph& paragraph, uint32_t line) {
  if (!needsShaping(paragraph)) return {};
  std::string text;
  forEachPieceOfLine(paragraph, line, [&](const TextPiece& piece) { text += piece.text(); });
  const TextDirection direction = directionOfLine(paragraph, line);
  // If the line's own text gives no direction, the comparison fails, so it gets a mark even from
  // left to right.
  return directionOf(text) == direction ? "" : directionMark(direction);
}

std::vector<DirectedPiece> orderPieces(std::span<const TextPiece> pieces, TextDirection ofLine) {
  std::string line(directionMark(ofLine));
  std::vector<size_t> starts;
  for (const TextPiece& piece : pieces) {
    starts.push_back(line.size());
    line += piece.text();
  }

  std::vector<DirectedPiece> ordered;
  // The mark lies before starts[0], so no piece claims its bytes and it is dropped from the
  // answer.
  for (const DirectedRun& run : visualRuns(line)) {
    const size_t first = ordered.size();
    for (size_t i = 0; i < pieces.size(); ++i) {
      const TextPiece& piece = pieces[i];
      const size_t end = starts[i] + piece.text().size();
      const size_t from = std::max(run.from, starts[i]), to = std::min(run.to, end);
      if (from >= to) continue;
      auto inElement = [&](size_t inLine) {
        // With starts[i] 10 and an offset of 4, byte 12 of the line is byte 6 of the element.
        return uint32_t(inLine - starts[i] + piece.from.offset);
      };
      const bool endsGap = to == end && piece.gaps() &&
                           piece.element.GetBoundary(piece.to.boundary).kind == SegmentKind::Space;
      ordered.push_back({&piece.element, inElement(from), inElement(to), run.direction, endsGap});
    }
    // The entries of this run were added in reading order, so its last one has to come leftmost.
    if (run.direction == TextDirection::RightToLeft) std::ranges::reverse(std::span(ordered).subspan(first));
  }
  return ordered;
}

}  // namespace vr
