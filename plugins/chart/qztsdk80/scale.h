// The numbers along an axis, and how they are written.
#pragma once
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "charts/interface/chart_attributes_api.h"

namespace vr::chartEngine {

// The smallest and the largest of some values.
struct Extent {
  double low = std::numeric_limits<double>::infinity(), high = -std::numeric_limits<double>::infinity();
  void add(std::optional<double>);
  void add(const Extent&);
  bool isEmpty() const { return low > high; }
  bool operator==(const Extent&) const = default;
};

struct ScaleWishes {
  bool includesZero = true;
  std::optional<Extent> range = {};   // a manual one
  std::optional<int> divisions = {};  // a manual number of them
  int mostDivisions = 10;             // as many as there is room for
};

// From `low` to `high` in steps of 1, 2 or 5 times a power of ten, unless they are manual.
struct Scale {
  double low = 0, high = 1, step = 0.2;

  std::vector<double> ticks() const;
  std::vector<double> minorTicks() const;                                   // those between the ticks
  double part(double value) const { return (value - low) / (high - low); }  // 0 to 1 along the axis
  double clamp(double value) const { return value < low ? low : value > high ? high : value; }
};
Scale makeScale(Extent, const ScaleWishes&);

// Follows the regional settings. An automatic format has as many decimals as numbers that are `step` apart
// need.
std::string formatNumber(double, const ChartNumberFormat&, double step = 0);
void initNumberFormat(ChartNumberFormat&);

}  // namespace vr::chartEngine
