#include "formula/builtins/root_finder.h"

#include <cmath>

namespace vr {
namespace {

constexpr double kFirstHalfWidth = 0.005, kWidening = 0.2;
constexpr int kMostWidenings = 50, kMostRefinements = 60;

struct Sample {
  double x, y;
};

bool haveOppositeSigns(Sample a, Sample b) {
  return (a.y > 0 && b.y < 0) || (a.y < 0 && b.y > 0);
}

}  // namespace

std::optional<double> FLRootFinder::FindRoot(double guess, double tolerance) const {
  Sample low{guess - kFirstHalfWidth}, high{guess + kFirstHalfWidth};
  for (int pass = 0; pass < kMostWidenings; ++pass) {
    low.y = Evaluate(low.x);
    high.y = Evaluate(high.x);
    if (haveOppositeSigns(low, high)) return RefineRoot(low.x, high.x, tolerance);
    if (low.y == 0) return low.x;
    if (high.y == 0) return high.x;
    const double more = kWidening * (high.x - low.x);
    if (std::abs(high.y) <= std::abs(low.y))
      high.x += more;
    else
      low.x -= more;
  }
  return {};
}

std::optional<double> FLRootFinder::RefineRoot(double from, double to, double tolerance) const {
  const auto sampleAt = [this](double x) {
    return Sample{x, Evaluate(x)};
  };
  Sample low = sampleAt(from), high = sampleAt(to), estimate{};
  for (int pass = 0; pass < kMostRefinements; ++pass) {
    const Sample middle = sampleAt(0.5 * (low.x + high.x));
    const double spread = std::sqrt(middle.y * middle.y - low.y * high.y);
    if (spread == 0) return {};
    const double x = middle.x + (middle.x - low.x) * (low.y >= high.y ? 1 : -1) * middle.y / spread;
    if (pass > 0 && std::abs(x - estimate.x) <= tolerance) return estimate.x;
    estimate = sampleAt(x);
    if (estimate.y == 0) return x;

    if (haveOppositeSigns(middle, estimate)) {
      low = middle;
      high = estimate;
    } else if (haveOppositeSigns(low, estimate)) {
      high = estimate;
    } else if (haveOppositeSigns(high, estimate)) {
      low = estimate;
    }
    if (std::abs(high.x - low.x) <= tolerance) return x;
  }
  return {};
}

}  // namespace vr
