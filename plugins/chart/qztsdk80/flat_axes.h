// The axes of a flat chart: their scales, and what stands beside and behind the data.
#pragma once
#include <vector>

#include "plugins/chart/qztsdk80/axis_strip.h"

namespace vr::chartEngine {

// Each axis has a strip beside the plot, with its labels and its title.
class FlatAxes {
 public:
  // Gives the plot its frame within the area, and its scales.
  FlatAxes(Plot&, const RectF& area);
  void drawBehind(Plot&) const;  // the wall and the grid lines
  void drawBefore(Plot&) const;  // the axes, their labels and titles

 private:
  struct Room {
    double left = 0, top = 0, right = 0, bottom = 0;
  };
  void makeStrips(const Plot&, const RectF& area, bool withTitles);
  void fit(Plot&, const RectF& area);  // finds the frame that leaves the strips their room
  void fill(Plot&, const RectF& area);
  Room needed() const;
  void drawGroupLines(Plot&) const;
  std::vector<AxisStrip> strips_;  // groups, data, second data
};

}  // namespace vr::chartEngine
