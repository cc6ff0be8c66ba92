// Where texts stand already. No two of them meet, and none leaves the chart.
#pragma once
#include <unordered_map>
#include <vector>

#include "plugins/chart/qztsdk80/shapes.h"

namespace vr::chartEngine {

class TextPlaces {
 public:
  using Corners = std::array<PointF, 4>;
  TextPlaces(double width, double height) : width_(width), height_(height) {}
  bool isFree(const Text&) const;
  void take(const Text& text) { take(text.corners()); }
  // What is no text can take a place too. Lines are rectangles without a width.
  void take(const Corners&);

 private:
  template <class Visit>
  static void eachCell(const Corners&, Visit);
  double width_, height_;
  std::vector<Corners> taken_;
  // The chart is divided into square cells. Each has the places in `taken_` that touch it, so that a text is
  // compared only with those near it.
  std::unordered_map<int64_t, std::vector<uint32_t>> cells_;
};

}  // namespace vr::chartEngine
