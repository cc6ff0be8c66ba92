/*
 * Finds where lines, letters, embeds and the caret stand by walking the paragraphs from the top
 * and adding up the heights and line counts of their layouts. Each search ends in a LinePlace,
 * from which the other methods look up the line's layout again. The view keeps no positions of its
 * own, so a LinePlace holds only while the text and the line width stay as they are. The last two
 * methods turn twips into pixels and seen points back into twips.
 */
#include "plugins/text/vrpaig80/view.h"

#include <algorithm>
#include <cmath>

#include "platform/base/units.h"

namespace vr::textEngine {
namespace {

// Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2. The clamp has to come before the
// cast, since casting a double beyond the range of int32_t is undefined.
int32_t rounded(double pixels) {
  return int32_t(std::clamp(std::floor(pixels + 0.5), double(INT32_MIN), double(INT32_MAX)));
}

}  // namespace

// ---- Lines

// Answers the last paragraph if the test takes none before.
template <class Contains>
TextView::LinePlace TextView::findParagraph(Contains contains) const {
  LinePlace at;
  while (at.paragraph + 1 < text_.paragraphs().size()) {
    const Lines& lines = linesOf(at);
    if (contains(at, lines)) break;
    ++at.paragraph;
    at.number += int32_t(lines.lines.size());
    at.top += lines.height;
  }
  return at;
}

// `paragraph` is the place of its first line.
TextView::LinePlace TextView::lineIn(LinePlace paragraph, size_t line) const {
  // The top stays that of the paragraph; boxOf and baselineOf add the line's own.
  paragraph.line = line;
  paragraph.number += int32_t(line);
  return paragraph;
}

TextView::LinePlace TextView::lineAt(int32_t offset, bool asBegin) const {
  const Place place = text_.placeOf(offset);
  const LinePlace found =
      findParagraph([&](const LinePlace& at, const Lines&) { return at.paragraph == place.paragraph; });
  const std::vector<Line>& lines = linesOf(found).lines;
  // Takes the line before the first one that begins too late. With lines that begin at 0, 10 and
  // 20, offset 10 gives the second line through upper_bound and the first through lower_bound.
  const auto behind = asBegin ? std::ranges::upper_bound(lines, place.offset, {}, &Line::begin)
                              : std::ranges::lower_bound(lines, place.offset, {}, &Line::begin);
  // At offset 0 lower_bound finds the very first line, which has none before it; the 1 keeps the
  // index from falling below 0.
  return lineIn(found, size_t(std::max<std::ptrdiff_t>(behind - lines.begin(), 1)) - 1);
}

TextView::LinePlace TextView::lineByNumber(int32_t number) const {
  const LinePlace found = findParagraph([&](const LinePlace& at, const Lines& lines) {
    return number - at.number < int32_t(lines.lines.size());
  });
  const auto last = int32_t(linesOf(found).lines.size()) - 1;
  return lineIn(found, size_t(std::clamp(number - found.number, 0, last)));
}

TextView::LinePlace TextView::lineAtHeight(int64_t y) const {
  const LinePlace found =
      findParagraph([&](const LinePlace& at, const Lines& lines) { return y < at.top + lines.height; });
  const std::vector<Line>& lines = linesOf(found).lines;
  // A height on the border of two lines belongs to the lower one, as it does between paragraphs.
  // Above the text nothing begins before y, and the first line is taken.
  const auto behind = std::ranges::upper_bound(lines, y - found.top, {}, &Line::top);
  return lineIn(found, size_t(std::max<std::ptrdiff_t>(behind - lines.begin(), 1)) - 1);
}

Range TextView::rangeOf(const LinePlace& at) const {
  const std::vector<Line>& lines = linesOf(at).lines;
  const int32_t begin = text_.rangeOf(at.paragraph).begin;
  const int32_t first = begin + lines[at.line].begin;
  // A wrapped line ends one character early: the place behind its last one is where the next line begins.
  if (at.line + 1 == lines.size()) return {first, begin + lengthOf(text_.paragraphs()[at.paragraph])};
  // With lines that begin at 0 and 10, the first one ends at 9. The max keeps the range from
  // turning round if caretPlace steps back past the beginning of the line.
  return {first, std::max(first, text_.caretPlace(begin + lines[at.line + 1].begin - 1, false))};
}

Box TextView::boxOf(const LinePlace& at) const {
  const Lines& lines = linesOf(at);
  const Line& line = lines.lines[at.line];
  const bool isLast = at.line + 1 == lines.lines.size();
  // The bottom is the top of the next line or the end of the paragraph, so the boxes of
  // neighbouring lines leave no gap.
  return {line.shift, at.top + line.top, int64_t(line.shift) + line.right,
          at.top + (isLast ? lines.height : lines.lines[at.line + 1].top)};
}

std::vector<Fragment> TextView::fragmentsOf(const LinePlace& at) const {
  return textEngine::fragmentsOf(text_.paragraphs()[at.paragraph], linesOf(at), at.line);
}

int64_t TextView::baselineOf(const LinePlace& at) const {
  const Line& line = linesOf(at).lines[at.line];
  return at.top + line.top + line.ascent;
}

int64_t TextView::height() const {
  // The test never holds, so the walk ends at the last paragraph with the heights of all others
  // added up.
  const LinePlace last = findParagraph([](const LinePlace&, const Lines&) { return false; });
  return last.top + linesOf(last).height;
}

int64_t TextView::width() const {
  int32_t widest = 0;
  for (size_t i = 0; i < text_.paragraphs().size(); ++i)
    for (const Line& line : text_.linesOf(i, document_.lineWidth()).lines)
      widest = std::max(widest, line.shift + line.right);
  return widest;
}

// ---- Places

int32_t TextView::offsetOn(const LinePlace& at, int64_t x) const {
  const Range line = rangeOf(at);
  const std::vector<Fragment> fragments = fragmentsOf(at);
  if (fragments.empty()) return line.begin;
  // Takes the first fragment whose right edge lies beyond x, which relies on their order from left
  // to right. A point left of them all gets the first one.
  const auto found = std::ranges::find_if(
      fragments, [&](const Fragment& fragment) { return x < fragment.left + fragment.width; });
  const Fragment& nearest = found == fragments.end() ? fragments.back() : *found;
  const int32_t offset = text_.rangeOf(at.paragraph).begin + nearest.offsetAt(x);
  // On a wrapped line the place behind the last letter already belongs to the next line, so the
  // clamp brings it back to the end of this one.
  return std::clamp(text_.caretPlace(offset, /*forwards=*/false), line.begin, line.end);
}

// The fragment at an offset. Behind the text of the line that is the last fragment.
std::optional<Fragment> TextView::fragmentAt(int32_t offset) const {
  const int32_t inParagraph = text_.placeOf(offset).offset;
  std::optional<Fragment> last;
  for (const Fragment& fragment : fragmentsOf(lineAt(offset))) {
    if (inParagraph >= fragment.begin && inParagraph < fragment.end) return fragment;
    // Compares the ends, as the fragment that is last in the text need not be the last in the
    // list.
    if (!last || fragment.end > last->end) last = fragment;
  }
  return last;
}

int64_t TextView::caretX(int32_t offset) const {
  if (const auto fragment = fragmentAt(offset)) return fragment->xOf(text_.placeOf(offset).offset);
  // Only a line without fragments gets here; its caret stands where the line itself begins.
  const LinePlace at = lineAt(offset);
  const Line& line = linesOf(at).lines[at.line];
  return int64_t(line.shift) + line.left;
}

Box TextView::letterBox(int32_t offset) const {
  const Box line = boxOf(lineAt(offset));
  const int64_t x = caretX(offset);
  const auto fragment = fragmentAt(offset);
  const int32_t begin = text_.rangeOf(text_.placeOf(offset).paragraph).begin;
  // The other edge is the next place of the caret. In text from right to left it lies further
  // left, hence the min and max below.
  const int64_t end = fragment ? fragment->xOf(text_.caretPlace(offset + 1, true) - begin) : x;
  return {std::min(x, end), line.top, std::max(x, end), line.bottom};
}

Box TextView::embedBox(const LinePlace& at, const Fragment& fragment) const {
  const EngineEmbed& embed = fragment.run->embed->record;
  // With a baseline at 1000, a descent of 50 and a height of 300, the box reaches from 750 to
  // 1050.
  const int64_t bottom = baselineOf(at) + embed.descent;
  return {fragment.left, bottom - embed.height, fragment.left + fragment.width, bottom};
}

// ---- Pixels

EngineRect TextView::pixelsOf(const Box& box, Look look) const {
  // The visible area and the scrolled distance count in pixels before the zoom, so both are added
  // first and then zoomed. At 96 pixels per inch, zoom 2 and an area that begins at 10, 1440 twips
  // come to (10 + 96) * 2 = 212.
  const EngineScale scale = document_.scale();
  const double zoom = look.zoomed ? double(scale.numerator) / scale.denominator : 1;
  const double left = document_.visibleArea.left - (look.scrolled ? document_.scrolledX : 0);
  const double top = document_.visibleArea.top - (look.scrolled ? document_.scrolledY : 0);
  const auto x = [&](int64_t twips) {
    // Each edge is rounded by itself, not through a width, so boxes that share an edge in twips
    // share it in pixels too.
    return rounded((left + double(twips) * document_.horizontalResolution() / kTwipsPerInch) * zoom);
  };
  const auto y = [&](int64_t twips) {
    return rounded((top + double(twips) * document_.verticalResolution() / kTwipsPerInch) * zoom);
  };
  return {y(box.top), x(box.left), y(box.bottom), x(box.right)};
}

// Undoes pixelsOf for a box that is both scrolled and zoomed, step by step in reverse; a change to
// one needs the same change in the other.
TextPoint TextView::textPoint(const EnginePoint& seen) const {
  const EngineScale scale = document_.scale();
  const double zoom = double(scale.numerator) / scale.denominator;
  const double x = seen.horizontal / zoom - document_.visibleArea.left + document_.scrolledX;
  const double y = seen.vertical / zoom - document_.visibleArea.top + document_.scrolledY;
  return {int64_t(x * kTwipsPerInch / document_.horizontalResolution()),
          int64_t(y * kTwipsPerInch / document_.verticalResolution())};
}

}  // namespace vr::textEngine
