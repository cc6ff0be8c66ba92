#include "plugins/map/vrmap/ranges.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace vr::maps {
namespace {

using mapControl::RangeMethod;

std::vector<double> equalCounts(const std::vector<double>& values, size_t count) {
  std::vector<double> starts;
  for (size_t i = 1; i < count; ++i) starts.push_back(values[values.size() * i / count]);
  return starts;
}

std::vector<double> equalWidths(const std::vector<double>& values, size_t count) {
  std::vector<double> starts;
  for (size_t i = 1; i < count; ++i)
    starts.push_back(std::lerp(values.front(), values.back(), double(i) / double(count)));
  return starts;
}

// A range is as wide as the standard deviation, and the mean lies in the middle of all.
std::vector<double> deviations(const std::vector<double>& values, size_t count) {
  const double size = double(values.size());
  const double mean = std::accumulate(values.begin(), values.end(), 0.0) / size;
  double squares = 0;
  for (double v : values) squares += (v - mean) * (v - mean);
  const double deviation = std::sqrt(squares / size);
  std::vector<double> starts;
  for (size_t i = 1; i < count; ++i)
    starts.push_back(
        std::clamp(mean + (double(i) - double(count) / 2) * deviation, values.front(), values.back()));
  return starts;
}

// The ranges whose values differ least from their means: for each number of ranges, the best last range for
// the first n values. The best start only grows with n, so each row is found by halves.
class NaturalBreaks {
 public:
  NaturalBreaks(const std::vector<double>& values, size_t count) : sums_(1), squares_(1) {
    for (double v : values) {
      const double distance = v - values.front();  // keeps the sums small
      sums_.push_back(sums_.back() + distance);
      squares_.push_back(squares_.back() + distance * distance);
    }
    const size_t size = values.size();
    std::vector<double> before(size + 1, std::numeric_limits<double>::infinity());
    before[0] = 0;
    std::vector<std::vector<size_t>> starts;
    for (size_t range = 0; range < count; ++range) {
      starts.emplace_back(size + 1);
      std::vector<double> now(size + 1, std::numeric_limits<double>::infinity());
      findStarts(before, now, starts.back(), range + 1, size, range, size - 1);
      before = std::move(now);
    }
    size_t end = size;
    for (size_t range = count; range-- > 1;) {
      end = starts[range][end];
      starts_.push_back(values[end]);
    }
    std::reverse(starts_.begin(), starts_.end());
  }
  const std::vector<double>& starts() const { return starts_; }

 private:
  double unlikeness(size_t begin, size_t end) const {
    const double sum = sums_[end] - sums_[begin];
    return squares_[end] - squares_[begin] - sum * sum / double(end - begin);
  }
  void findStarts(const std::vector<double>& before, std::vector<double>& now, std::vector<size_t>& starts,
                  size_t first, size_t last, size_t least, size_t most) const {
    if (first > last) return;
    const size_t middle = (first + last) / 2;
    for (size_t start = least; start <= std::min(most, middle - 1); ++start) {
      const double cost = before[start] + unlikeness(start, middle);
      if (cost >= now[middle]) continue;
      now[middle] = cost;
      starts[middle] = start;
    }
    findStarts(before, now, starts, first, middle - 1, least, starts[middle]);
    findStarts(before, now, starts, middle + 1, last, starts[middle], most);
  }
  std::vector<double> sums_, squares_, starts_;
};

std::vector<double> startsOf(const std::vector<double>& values, RangeMethod method, size_t count) {
  switch (method) {
    case mapControl::EqualCount: return equalCounts(values, count);
    case mapControl::NaturalBreaks: return NaturalBreaks(values, count).starts();
    case mapControl::StandardDeviation: return deviations(values, count);
    default: return equalWidths(values, count);
  }
}

}  // namespace

double shortestNumber(double low, double high, double wanted) {
  if (low < 0 && high >= 0) return 0;
  const double size = std::max(std::abs(low), std::abs(high));
  if (size == 0) return 0;
  for (int digits = int(std::ceil(std::log10(size))); std::pow(10, digits) > size * 1e-15; --digits) {
    // A power of ten below 1 is not exact, but dividing by its inverse is.
    const double unit = std::pow(10, std::abs(digits));
    const auto inUnits = [&](double v) {
      return digits >= 0 ? v / unit : v * unit;
    };
    for (const double units : {std::round(inUnits(wanted)), std::floor(inUnits(high))}) {
      const double number = digits >= 0 ? units * unit : units / unit;
      if (number > low && number <= high) return number;
    }
  }
  return high;
}

RangeBounds::RangeBounds(std::vector<double> values, RangeMethod method, size_t count)
    : values_(std::move(values)) {
  std::sort(values_.begin(), values_.end());
  if (values_.empty()) {
    bounds_ = {0, 0};
    countValues();
    return;
  }
  const double least = values_.front(), most = values_.back();
  size_t different = 1;
  for (size_t i = 1; i < values_.size(); ++i) different += values_[i] != values_[i - 1];
  if (different == 1) count = 1;
  if (method == mapControl::NaturalBreaks) count = std::min(count, different);

  // A bound moves only between the values beside it, and not far, so that ranges keep their widths.
  const double room = (most - least) / double(count) / 20;
  bounds_.push_back(shortestNumber(least - room, least, least));
  for (double start : startsOf(values_, method, count)) {
    const auto above = std::lower_bound(values_.begin(), values_.end(), start);
    const double next = above == values_.end() ? most : *above,
                 last = above == values_.begin() ? least - room : above[-1];
    bounds_.push_back(std::max(
        bounds_.back(), shortestNumber(std::max(last, start - room), std::min(next, start + room), start)));
  }
  // The last bound may lie above all values, but shortestNumber answers none above the second number. So it
  // gets them with the other sign. The subtraction never answers -0.
  bounds_.push_back(0 - shortestNumber(-most - room, -most, -most));
  countValues();
}

size_t RangeBounds::rangeOf(double value) const {
  const auto inner = std::upper_bound(bounds_.begin() + 1, bounds_.end() - 1, value);
  return size_t(inner - bounds_.begin()) - 1;
}

void RangeBounds::countValues() {
  sizes_.assign(count(), 0);
  for (double v : values_) ++sizes_[rangeOf(v)];
}

void RangeBounds::dropEmpty() {
  for (size_t i = count(); i-- > 0;)
    if (!sizes_[i] && count() > 1) {
      // The neighbour below takes the room, or else the one above.
      bounds_.erase(bounds_.begin() + ptrdiff_t(i ? i : 1));
      sizes_.erase(sizes_.begin() + ptrdiff_t(i));
    }
}

}  // namespace vr::maps
