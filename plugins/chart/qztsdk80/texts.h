// Texts in points, measured as everywhere. Each text is measured once for each font.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "plugins/chart/qztsdk80/shapes.h"

namespace vr {
struct ChartGraph;
}

namespace vr::chartEngine {

class ShownData;

struct TextSize {
  double width = 0, ascent = 0, descent = 0;
  double height() const { return ascent + descent; }
};
TextSize measure(std::string_view, const FontSpec&);
LOGFONT logicalFont(const FontSpec&, double unitsPerPoint);
bool isSameTypeface(const FontSpec&, const FontSpec&);  // apart from the colour

// The text's beginning with an ellipsis, if it is too wide. Empty if not even a letter fits.
std::string shorten(std::string_view, const FontSpec&, double width);
// The same for the name of a series or group. If others begin alike, its middle goes: "Sales…North-East".
std::string shorten(std::string_view name, const FontSpec&, double width, const ShownData& names);
// A name, and a number that belongs to it. Only the name is ever shortened; it goes before the number would.
struct LabelText {
  std::string name, number;
  bool empty() const { return name.empty() && number.empty(); }
  static constexpr const char* kGap = "  ";  // Names can end with numbers too.
  std::string text() const { return name + (name.empty() || number.empty() ? "" : kGap) + number; }
};
std::string shorten(const LabelText&, const FontSpec&, double width, const ShownData& names);
// Breaks at blanks and line ends. A word that is too wide is shortened, and so is the last line that is
// allowed; in a name, so that it still differs from others.
std::vector<std::string> wrap(std::string_view, const FontSpec&, double width, size_t mostLines,
                              const ShownData* names = nullptr);
bool fitsWrapped(std::string_view, const FontSpec&, double width, size_t mostLines);  // with nothing cut

FontSpec fontOf(const ChartGraph&, ChartObject);

}  // namespace vr::chartEngine
