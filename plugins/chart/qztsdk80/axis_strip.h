// What stands along one side of the plot: an axis's labels and its title. Lengths are points.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

enum class Side : uint8_t { Left, Top, Right, Bottom };

struct AxisLabel {
  double place = 0;  // 0 to 1 along the plot, from the left or from the top
  std::string text;
  int16_t group = kNoChartElement;
};

class AxisStrip {
 public:
  // The gap is that between the plot and the labels.
  AxisStrip(const Plot&, Side, ChartObject labels, ChartObject title, std::string titleText, double gap);
  Side side() const { return side_; }
  bool isAcross() const { return side_ == Side::Top || side_ == Side::Bottom; }

  // Numbers stand straight and whole, and some are left out where there is no room. Names wrap, then slant,
  // and then some are left out. `length` is that of the plot's side, `most` the room beside it.
  void setNumbers(std::vector<AxisLabel>, double length);
  void setNames(std::vector<AxisLabel>, double length, double most);

  // Drops the title if so little room is left for it that its first letters would say nothing. Answers
  // whether it did.
  bool dropCutTitle(double length);

  double thickness() const;           // what the strip needs beside the plot
  double overhang(bool atEnd) const;  // what its first or last label needs beyond the plot's corner
  double widestLabel() const { return widest_; }
  double labelHeight() const { return lineHeight_; }
  void draw(Plot&) const;

 private:
  void layStraight(double length, double most, size_t mostLines);
  double titleHeight() const;
  void drawStraight(Plot&, const AxisLabel&, const std::vector<std::string>& lines) const;
  void drawSlanted(Plot&, const AxisLabel&) const;
  PointF edgePoint(const RectF& frame, double place) const;

  const ShownData& data_;
  Side side_;
  ChartObject labelObject_, titleObject_;
  FontSpec labelFont_, titleFont_;
  std::string title_;
  double lineHeight_, widest_ = 0;
  double gap_;

  std::vector<AxisLabel> labels_;
  std::vector<std::vector<std::string>> lines_;  // of each label that stands straight
  double slant_ = 0, length_ = 0;                // radians; of the plot's side, if they slant
  size_t every_ = 1;                             // 3: the first, the fourth and so on are shown
  double labelRoom_ = 0;                         // from the plot outwards, without the gap
};

}  // namespace vr::chartEngine
