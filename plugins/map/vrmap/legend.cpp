/*
 * Measures and draws a theme's legend with one routine, so that the size reported and the picture
 * cannot drift apart. It goes down line by line, moving a current place and noting how far right
 * the texts reach. legendSize runs it without a canvas, drawLegend with one.
 */
#include "plugins/map/vrmap/legend.h"

#include <cmath>

namespace vr::maps {
namespace {

// Pixels, but for the leading: the height of a line, in parts of its font's.
constexpr double kMargin = 8, kGap = 8, kLeading = 1.25, kWidestText = 2 * kLegendWidth;

// Lays the legend out. With a canvas, it is drawn too.
Size layOut(const Theme& theme, Canvas* canvas, PointF topLeft) {
  const Legend& legend = theme.legend;
  PointF at = topLeft + PointF{kMargin, kMargin};
  double right = at.x;
  const auto write = [&](const std::string& text, const Style& style) {
    if (text.empty()) return;
    const TextFont font(style.textFont);
    const std::string shown = font.shortened(text, kWidestText);
    if (canvas) canvas->write(shown, font, at);
    right = std::max(right, at.x + font.widthOf(shown));
    at.y += font.height * kLeading;
  };
  // Colours and symbols show the first value only.
  const bool showsOneField =
      theme.fields.size() == 1 || theme.kind == mapControl::Ranges || theme.kind == mapControl::Symbols;
  const std::string fieldName =
      showsOneField && !theme.fields.empty() ? theme.data->fields[theme.fields[0]] : std::string();
  // Without a title, the field's name stands in, but not in a compact legend. An empty text takes
  // no room.
  if (!legend.isCompact || !legend.title.empty())
    write(legend.title.empty() ? fieldName : legend.title, legend.titleStyle);
  write(legend.subtitle, legend.subtitleStyle);

  const TextFont font(legend.bodyStyle.textFont);
  // Must live until the entries are drawn, as some of their draw functions point back to it.
  const std::unique_ptr<Look> look = lookOf(theme);
  const std::vector<LegendEntry> entries = look->legend();
  // The widest mark is found first, so that the texts line up in one column.
  int32_t markWidth = 0;
  for (const LegendEntry& entry : entries) markWidth = std::max(markWidth, entry.mark.cx);
  for (const LegendEntry& entry : entries) {
    // For a font 12 high and a mark 14 high, this is the larger of 15 and 17.
    const double height = std::max(font.height * kLeading, entry.mark.cy + 3.0);
    const double textLeft = at.x + markWidth + kGap;
    const std::string text = font.shortened(entry.text, kWidestText);
    if (canvas) {
      entry.draw(*canvas, {at.x + markWidth / 2.0, at.y + height / 2});
      canvas->write(text, font, {textLeft, at.y + (height - font.height) / 2});
    }
    right = std::max(right, textLeft + font.widthOf(text));
    at.y += height;
  }
  const PointF size = PointF{right, at.y} - topLeft + PointF{kMargin, kMargin};
  return {std::max(kLegendWidth, int32_t(std::ceil(size.x))), int32_t(std::ceil(size.y))};
}

}  // namespace

Size legendSize(const Theme& theme) {
  return layOut(theme, nullptr, {});
}

void drawLegend(Canvas& canvas, const Theme& theme, PointF topLeft) {
  layOut(theme, &canvas, topLeft);
}

}  // namespace vr::maps
