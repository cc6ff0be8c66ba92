// Divides values into ranges.
#pragma once
#include <cstddef>
#include <vector>

#include "charts/maps/map_control_api.h"

namespace vr::maps {

// Range i goes from bounds[i] up to bounds[i + 1], without that but for the last one. The bounds are the
// shortest numbers that divide the values alike.
class RangeBounds {
 public:
  RangeBounds(std::vector<double> values, mapControl::RangeMethod, size_t count);
  size_t count() const { return bounds_.size() - 1; }  // fewer when there are fewer values to tell apart
  size_t rangeOf(double value) const;
  double low(size_t range) const { return bounds_[range]; }
  double high(size_t range) const { return bounds_[range + 1]; }
  size_t valuesIn(size_t range) const { return sizes_[range]; }
  void dropEmpty();

 private:
  void countValues();
  std::vector<double> values_, bounds_;  // both rise
  std::vector<size_t> sizes_;
};

// The shortest decimal number above `low`, up to `high`; of equally short ones, one near the wanted.
double shortestNumber(double low, double high, double wanted);

}  // namespace vr::maps
