// Places texts of a page: the stream tells their lines, and for each what aligns it, but not where it begins.
#pragma once
#include <optional>

#include "output/content/page_fonts.h"
#include "platform/draw/scripts.h"

namespace vr {

// ---- The value of a field. Its lines are of one font.

struct ValueOnPage {
  uint16_t font = 0;
  int32_t alignment = 0;  // a VRAlignment
  std::vector<std::string> lines;
  bool isNumber = false, isText = false;  // texts have indents
  int32_t firstLineIndent = 0, leftIndent = 0, rightIndent = 0;
  // The first line indent counts from the edge, and holds for its first line only. The lines have lost the
  // blanks at their ends.
  bool isTransientMemo = false;
  bool resumed = false, goesOn = false;  // from the page before, at the next one

  // Of a number: signs and currency symbols, each with the longest that its place must hold.
  struct Decoration {
    std::string shown, longest;
  };
  Decoration leading, trailing;            // beside the digits
  Decoration leadingFixed, trailingFixed;  // at the edges
  // Whether a fixed one stands at the edge of the box, or else at the inner end of the room for its longest.
  // So a currency symbol keeps its place, whether the sign stands inside of it ("$-5") or outside ("-$5").
  bool leadingFixedInside = true, trailingFixedInside = true;
  bool neverClipped = false;  // "#" shows that it does not fit
};

std::vector<PageLine> placeValue(const ValueOnPage&, const Rect& box, const PageFonts&);
// For a text that comes without its lines: ends them as the page did.
std::vector<std::string> breakIntoLines(std::string_view text, uint16_t font, int32_t width,
                                        const PageFonts&);

// ---- A paragraph of text

struct TabStopOnPage {
  int32_t position = 0;
  int32_t alignment = 0;  // 2 centre, 3 right, 5 at the decimal point; others left
};
struct RunOnPage {
  uint16_t font = 0;
  std::string text;          // empty for a tab
  int32_t cellWidth = 0;     // Each character has a cell of this width, if it is not 0.
  bool rightToLeft = false;  // Known once the line is in its order on the page: brackets go by it too.
  uint32_t place = 0;        // As in PageText.
};
struct LineOnPage {
  int32_t baseline = 0;  // from the top of the box
  std::vector<RunOnPage> runs;
};
struct ParagraphOnPage {
  int32_t alignment = 0;  // a VRAlignment
  int32_t firstLineIndent = 0, leftIndent = 0, rightIndent = 0;
  std::vector<TabStopOnPage> tabStops;
  std::vector<LineOnPage> lines;
  std::optional<TextDirection> direction;  // that of its first letter, for all lines
};

struct LinePlace {
  bool first = false, last = false;  // in its paragraph
};
// A text that goes on from the page before may begin with an invisible mark, which tells the direction of its
// paragraph. Takes it away.
void DropDirectionMark(std::string&);
// A line that begins or ends within a word, since that is wider than the box, keeps to the left.
PageLine placeLine(const ParagraphOnPage&, size_t line, LinePlace, const Rect& box, const PageFonts&);

}  // namespace vr
