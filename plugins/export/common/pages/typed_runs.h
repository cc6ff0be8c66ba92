// The texts of a line as a person would type them. Pages place each word of a justified line, with the blank
// behind it, and each part of a number by itself.
#pragma once
#include "plugins/export/common/pages/font_table.h"

namespace vr {

struct TypedRun {
  int32_t x, width;
  const UsedFont* font;
  std::string text;
  int32_t widerBlanks = 0;  // twips by which each blank is wider than the font's
  bool rightToLeft = false;
  uint32_t place = 0;     // as in PageText
  bool isSpaced = false;  // one letter of a text whose letters stand apart, each in a cell of its own
  int32_t cellWidth = 0;  // as in PageText, of a spaced letter that is read from left to right

  // Where the text or its cell begins.
  int64_t left() const { return cellWidth ? end() - cellWidth : x; }
  int64_t end() const { return int64_t(x) + width; }
};
void dropBlanksAtEnd(TypedRun&);
// Whether the next letter of a text whose letters are spaced follows.
bool isFollowed(const TypedRun& letter, const TypedRun& next);

enum class LongNumbers { AsOnPage, Whole };  // where a page shows "####"
// From left to right. Neighbouring words of one font are one run, with the blanks between them.
std::vector<TypedRun> runsOf(const PageLine&, const FontTable&, LongNumbers = LongNumbers::AsOnPage);

// The edge that stays in its place when the text gets longer or shorter.
enum class Anchor { Left, Center, Right };
Anchor anchorOf(const std::vector<TypedRun>&, const Rect& box);

// A text's box before it was turned by PageObject::rotation. Its lines lie in there.
Rect uprightBoxOf(const PageObject&);

}  // namespace vr
