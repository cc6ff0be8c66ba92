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
#include <array>
#include <optional>
#include <string>

#include "plugins/chart/qztsdk80/canvas.h"
#include "plugins/chart/qztsdk80/data.h"
#include "plugins/chart/qztsdk80/numbers.h"
#include "plugins/chart/qztsdk80/scale.h"
#include "plugins/chart/qztsdk80/texts.h"

namespace vr::chartEngine {

// What stands along the sides of the plot. Layout draws the axes, their numbers, labels, titles and grid
// lines.
struct Axes {
  // The groups' axis can have numbers too, or be a circle around which the values go outwards. A type without
  // axes gets the whole place, and draws its own ones.
  enum Kind : uint8_t { None, Groups, Numbers, Round } kind = None;
  Extent numbers = {};              // along the groups' axis, if it has numbers
  std::array<Extent, 2> data = {};  // along the two data axes; an empty second one is not drawn
  bool standsOnZero = false;   // bars and areas begin at 0, so their axis always has it unless it is manual
  bool isPercent = false;      // 1 is 100 %
  bool pointsOnEdges = false;  // the first and the last group stand on the plot's edges, as in area charts
  bool isApart = false;        // each data axis has its own half of the plot
  bool labelsBeyond = false;   // The labels of values stand beyond them, so the last one needs room.
  double labelPart = 0;        // the part of a group's room into which each such label must fit; 0: no limit
};

// A place for the label of a value. It may stand upright there.
struct LabelPlace {
  static constexpr double kAny = 1e9;
  PointF at, side;                     // as for Canvas::addText
  double width = kAny, height = kAny;  // the room for it
  std::optional<Area> within = {};     // what it stands on, so that it gets a colour that can be read there
  bool needsPaper = false;             // The label stands before shapes of several colours.
  // The label may be higher than its bar, but covers no bar and no bubble.
  bool isClearOfBars = false;
};

class Plot : public Canvas {
 public:
  Plot(const ChartGraph&, const ShownData&, double width, double height);
  const ChartGraph& graph;
  const ShownData& data;
  RectF frame;   // the place for the data
  PointF depth;  // from the front to the back of a flat chart that looks solid, else 0
  Axes axes;
  std::array<Scale, 2> scales;  // of the data axes
  Scale numbers;                // of the groups' axis, if it has numbers
  bool isVertical;              // values go upwards; else they go to the right, and the groups run down

  // ---- Places. Group 2 has the room from 2 to 3 along its axis, and its value stands at 2.5. With
  // pointsOnEdges the middles go from edge to edge. If the axis has numbers, a number stands for itself,
  // and they go upwards. Around a circle the middles stand on spokes, the first one upright, and straight
  // lines join them.
  PointF at(double along, double value, int dataAxis = 0) const;
  // The rectangle between two such points, cut off where the frame ends.
  RectF box(double along, double value, double toAlong, double toValue, int dataAxis = 0) const;
  int dataAxisOf(int series) const;  // 0 or 1
  // The groups that stand side by side. Around a circle the last one stands beside the first, but fewer than
  // three have no neighbours.
  std::vector<std::pair<int, int>> neighbours() const;

  // ---- Looks
  Look lookOf(int series, int group = kNoChartElement) const;
  double markerSize() const;           // points
  bool showsLabels(int series) const;  // of values
  bool showsSizes(int series) const;   // The labels of bubbles can show their sizes.
  FontSpec font(ChartObject object) const { return fontOf(graph, object); }

  // Where a chart looks solid: the side that reaches from a line to the back, and the edge at the back of a
  // whole row of such sides, which is drawn once.
  void addSide(ChartElement, PointF from, PointF to, const Area&);
  void addBackEdge(ChartElement, Path front, const Area&);
  // Where a value is found that has no shape of its own: on a part of a line, or of an area.
  void addTarget(int series, int group, Path, bool isLine);

  // The label of a value, if the chart shows them. When all is drawn it takes the first place that it fits.
  void addValueLabel(int series, int group, std::initializer_list<LabelPlace>);
  // The same with another name than the group's, and another value than the one that stands there.
  void addValueLabel(int series, int group, const std::string& name, std::optional<double> value,
                     std::initializer_list<LabelPlace>);
  void placeValueLabels();
  // Where the labels have little room in the present frame they stand upright, and get smaller, within
  // reason. Answers what they need beyond the end of the data axis.
  double fitLabels();

 private:
  PointF atSpoke(double spoke, double part) const;
  struct ValueLabel {
    ChartElement element;
    LabelText text;
    std::vector<LabelPlace> places;
  };
  bool labelsCanLie() const;
  LabelText labelText(int series, const std::string& name, std::optional<double> value) const;
  std::optional<Text> textAt(const ValueLabel&, const LabelPlace&) const;  // none if it does not fit
  bool colouredByGroup_;
  std::vector<Look> series_, groups_;
  std::vector<bool> onSecondAxis_;
  std::vector<int> labels_;  // of each series: a sum of ChartValueLabel, or 0
  ChartNumberFormat valueFormat_;
  ChartObject labelFont_;
  double labelHeight_;                 // points
  std::optional<double> widestLabel_;  // once it is known
  double labelSize_ = 1;               // of their font's
  bool labelsUpright_ = false;
  double beyondFrame_ = 0;  // the room for labels there
  std::vector<ValueLabel> valueLabels_;
};

enum class LegendKey : uint8_t { Box, Line, Marker, Own };

class ChartType {
 public:
  virtual ~ChartType() = default;
  virtual Axes axes(const ChartGraph&, const ShownData&) const { return {}; }
  virtual void draw(Plot&) const = 0;
  virtual LegendKey legendKey() const { return LegendKey::Box; }
  virtual void drawOwnKey(Plot&, const ChartElement&, const RectF&) const {}
  virtual bool legendListsSeries(const ChartGraph&) const;  // else the groups
  // What the legend says of each series, or of each group where it lists these. It leaves out what has no
  // text.
  virtual std::vector<LabelText> legendTexts(const ChartGraph&, const ShownData&) const;
};

const ChartType& typeOf(const ChartGraph&);  // A type that is not known is drawn as bars.

}  // namespace vr::chartEngine
