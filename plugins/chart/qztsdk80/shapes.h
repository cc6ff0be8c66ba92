// What a chart looks like: shapes in the order in which they are drawn. Lengths are points, 72 an inch, from
// the chart's top left corner. Drawing plays the list, and hit tests search it.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "charts/interface/chart_attributes_api.h"
#include "platform/draw/dc.h"

namespace vr::chartEngine {

inline constexpr RectF kNoArea{1e9, 1e9, -1e9, -1e9};
RectF around(const RectF&, const RectF&);  // the smallest rectangle that has both
inline RectF around(const RectF& box, PointF p) {
  return around(box, RectF{p.x, p.y, p.x, p.y});
}

struct Area {
  Color colour{};
  int hatch = -1;  // as in Brush: lines in the colour on white; -1: the colour alone
  bool operator==(const Area&) const = default;
};
struct Line {
  Color colour{};
  double width = 0.5;
  PenStyle dash = PenStyle::Solid;
  bool operator==(const Line&) const = default;
};

struct FontSpec {
  std::string face;
  double size = 7;
  int16_t style = 0;  // a sum of ChartFontStyle
  uint8_t pitchAndFamily = 0, charSet = 0;
  Color colour{};
  bool operator==(const FontSpec&) const = default;
};

struct Text {
  std::string text;
  FontSpec font;
  PointF at;         // where the baseline begins
  double angle = 0;  // degrees, counter-clockwise
  // The size of the text: along the baseline, and above and below it.
  double width = 0, ascent = 0, descent = 0;
  std::array<PointF, 4> corners() const;
};

struct Shape {
  ChartElement element = {};
  Path path = {};  // empty for a text
  std::optional<Area> area = {};
  std::optional<Line> line = {};
  std::optional<Text> text = {};
  bool isClipped = false;  // to the plot's frame
  bool isDrawn = true;     // else it only says where something is found
};

using Shapes = std::vector<Shape>;

// A layout: all that is needed to draw a chart and to say what stands where.
struct Layout {
  double width = 0, height = 0;
  RectF frame;  // where the data stand
  Shapes shapes;

  // The topmost shape at the point that belongs to a series or group, or else the topmost one at all. Thin
  // lines can be missed by the tolerance.
  const Shape* find(PointF, double tolerance = 2) const;
  const Shape* find(const ChartElement&) const;  // the element's first shape; null: it has none
};

}  // namespace vr::chartEngine
