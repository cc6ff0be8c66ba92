// The axes of a radar chart: a spoke for each group, rings for the numbers, and a scale beside them, where no
// data hide it. Without room for that, a corner says from where to where the rings go.
#pragma once
#include "plugins/chart/qztsdk80/types/chart_type.h"

namespace vr::chartEngine {

class RoundAxes {
 public:
  // Gives the plot its frame, which is a square around the middle, and its scale.
  RoundAxes(Plot&, const RectF& area);
  void drawBehind(Plot&) const;  // rings and spokes
  void drawBefore(Plot&) const;  // the names of the groups, and the scale

 private:
  void fit(Plot&, const RectF& area);
  std::vector<std::string> numbersOf(const Plot&) const;
  bool placeNames(const Plot&, const RectF& area, double radius, double enough);
  double lineHeight() const;  // of names
  PointF directionOf(const Plot&, int group) const;
  void drawRange(Plot&) const;
  RectF area_;
  FontSpec font_, numbers_, title_;  // The first is that of the names.
  double fullSize_;                  // of the names' font, which may get smaller
  double scaleX_ = 0;  // The scale stands on the left, as high as the first spoke; 0 if there is no room.
  double titleX_ = 0;
  std::vector<std::vector<std::string>> names_;  // their lines; none if there is no room for them
  bool areNamesWhole_ = false;
  int every_ = 1;  // Of many spokes only some are drawn and named.
};

}  // namespace vr::chartEngine
