// How a type of chart draws itself. Layout asks it what the axes must show, makes room for titles, legend and
// axes, and hands it a Plot: the place for the data, and all that it takes to draw there.
//
//   class Bars : public ChartType {
//     Axes axes(const ChartGraph&, const ShownData&) const override;  // groups, and values that stand on 0
//     void draw(Plot&) const override;                                // plot.addArea(...) for each bar
//   };
//
// A type has no state but what its constructor takes: types.cpp has a row for each type that the engine
// knows.
#pragma once
#include <functional>
#include <optional>

#include "plugins/chart/qztsdk80/data.h"
#include "plugins/chart/qztsdk80/scale.h"
#include "plugins/chart/qztsdk80/shapes.h"
#include "plugins/chart/qztsdk80/texts.h"

namespace vr::chartEngine {

// What stands along the sides of the plot. Layout draws the axes, their numbers, labels, titles and grid
// lines.
struct Axes {
  // The groups' axis can have numbers too. A type without axes gets the whole place, and draws its own ones.
  enum Kind : uint8_t { None, Groups, Numbers } kind = None;
  Extent numbers;              // along the groups' axis, if it has numbers
  std::array<Extent, 2> data;  // along the two data axes; an empty one is not drawn
  bool standsOnZero = false;   // bars and areas begin at 0, so the axis always has it unless it is manual
  bool isPercent = false;      // the data axis shows 0 to 1 as percentages
  bool pointsOnEdges = false;  // the first and the last group stand on the plot's edges, as in area charts
};

// How a series or a group looks, in colour or in black and white.
struct Look {
  Area area;
  Line line;  // that joins values
  ChartMarker marker = kNoMarker;
};

class Plot {
 public:
  const ChartGraph& graph;
  const ShownData& data;
  RectF frame;   // the place for the data
  PointF depth;  // from the front to the back of a flat chart that looks solid; else 0

  // ---- Places. On the groups' axis, group 2 has the room from 2 to 3, and its middle is 2.5. With
  // pointsOnEdges the middles go from edge to edge. If the axis has numbers, a number stands for itself.
  PointF at(double along, double value, int dataAxis = 0) const;
  RectF box(double along1, double value1, double along2, double value2, int dataAxis = 0) const;
  int dataAxisOf(int series) const;  // 0 or 1
  const Scale& scale(int dataAxis = 0) const { return scales[dataAxis]; }
  bool isVertical = true;  // the data axis runs upwards; else to the right, and the groups run down

  // ---- Looks
  Look lookOf(int series, int group = kNoChartElement) const;
  double markerSize() const;  // points
  FontSpec font(ChartObject object) const { return fontOf(graph, object); }

  // ---- Shapes, from back to front. What lies outside of the frame is cut off if `isClipped` is set.
  void add(Shape);
  void addArea(ChartElement, Path, const Area&, bool isClipped = true);  // with a thin edge
  void addLine(ChartElement, Path, const Line&, bool isClipped = true);
  void addMarker(ChartElement, PointF, const Look&);

  // ---- Texts. `side` says where the text stands as seen from the point: {0, -1} above it, {1, 0} on its
  // right, {0, 0} around it. One that would meet another text or leave the chart is left out, and the answer
  // is false.
  bool addText(ChartElement, std::string_view, const FontSpec&, PointF, PointF side, double angle = 0);
  // The label of a value, if the chart shows them. It is added after all shapes.
  void addValueLabel(int series, int group, PointF, PointF side);

  std::array<Scale, 2> scales;
  Scale numbers;  // of the groups' axis
  Axes axes;
  struct Layouter* layouter = nullptr;  // layout's own
};

enum class LegendKey : uint8_t { Box, Line, Marker };

class ChartType {
 public:
  virtual ~ChartType() = default;
  virtual Axes axes(const ChartGraph&, const ShownData&) const { return {}; }
  virtual void draw(Plot&) const = 0;
  virtual LegendKey legendKey() const { return LegendKey::Box; }
  // What the legend says of a series or group.
  virtual std::string legendText(const ChartGraph&, const ShownData&, int entry) const;
};

const ChartType& typeOf(const ChartGraph&);  // An unknown type is drawn as bars.

}  // namespace vr::chartEngine
