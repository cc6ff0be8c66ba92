// The numbers along an axis.
#pragma once
#include <limits>
#include <optional>
#include <vector>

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
  std::optional<Extent> range = {};   // a manual one; counts only if it is not empty
  std::optional<int> divisions = {};  // a manual number of them
  int mostDivisions = 10;             // as many as there is room for
};

// From `low` to `high`. Steps are 1, 2 or 5 times a power of ten, unless range and divisions are manual.
struct Scale {
  double low = 0, high = 1, step = 0.2;
  double firstTick = 0;

  std::vector<double> ticks() const;
  std::vector<double> minorTicks() const;                                   // those between the ticks
  double part(double value) const { return (value - low) / (high - low); }  // 0 to 1 along the axis
  // What it shows of a straight way from one value to another: 0 is its beginning, 1 its end.
  Extent partOfWay(double from, double to) const;
  double clamp(double value) const { return value < low ? low : value > high ? high : value; }
};
Scale makeScale(const Extent&, const ScaleWishes&);

}  // namespace vr::chartEngine
