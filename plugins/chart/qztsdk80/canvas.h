// Where a layout is made: takes shapes from back to front, and texts that find their place.
#pragma once
#include <memory>
#include <string_view>

#include "plugins/chart/qztsdk80/looks.h"
#include "plugins/chart/qztsdk80/shapes.h"
#include "plugins/chart/qztsdk80/text_places.h"

namespace vr::chartEngine {

enum class Clipped : bool { No, ToFrame };

class Canvas {
 public:
  Canvas(double width, double height) : places_(width, height) {
    layout_.width = width;
    layout_.height = height;
  }

  void add(Shape shape) { layout_.shapes.push_back(std::move(shape)); }
  // Draws an area with a thin edge, unless the edge would hide the area.
  void addArea(ChartElement, Path, const Area&, Clipped = Clipped::No);
  void addLine(ChartElement, Path, const Line&, Clipped = Clipped::No);
  void addLine(ChartElement, PointF from, PointF to, const Line&, Clipped = Clipped::No);
  Clipped clippedIfOutside(const RectF&) const;  // ToFrame if the rectangle leaves the chart
  void addMarker(ChartElement, PointF, const Look&, double size);

  // `side` says where the text stands as seen from the point: {0, -1} above it, {1, 0} on its right, {0, 0}
  // around it. The angle turns it counter-clockwise, in degrees. One that would meet another text or leave
  // the chart is left out, and the answer is false.
  bool addText(ChartElement, std::string_view, const FontSpec&, PointF, PointF side, double angle = 0);
  bool addText(ChartElement, Text);         // the same for a text that has its place
  bool addTextOnPaper(ChartElement, Text);  // hides what stands behind it

  double width() const { return layout_.width; }
  double height() const { return layout_.height; }
  const Layout& layout() const { return layout_; }
  const std::vector<RectF>& markers() const { return markers_; }  // the places that value labels keep free
  std::shared_ptr<const Layout> finish(const RectF& frame);

 private:
  Layout layout_;
  std::vector<RectF> markers_;
  TextPlaces places_;
};

// The first makes a text whose place is still open, the second one that stands as Canvas::addText says.
Text textOf(std::string_view, const FontSpec&, double angle = 0);
Text placedText(std::string_view, const FontSpec&, PointF, PointF side, double angle = 0);
Path rectPath(const RectF&);
Path linePath(std::initializer_list<PointF>);
Path polygonPath(std::initializer_list<PointF>);

}  // namespace vr::chartEngine
