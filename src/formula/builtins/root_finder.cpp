/*
 * Walks outward from a guess until a strip of rates holds a change of sign, then narrows that
 * strip down to the root. FindRoot tests the interval around the guess and then two new strips at
 * each step. findRootWithin takes an end that is exactly a root, or hands ends of opposite signs
 * to RefineRoot.
 */
#include "formula/builtins/root_finder.h"

#include <cmath>

namespace vr {
namespace {

constexpr double kFirstHalfWidth = 0.005, kStep = 1.2;  // by which one period's growth goes up or down
constexpr int kMostSteps = 50, kMostRefinements = 60;

struct Sample {
  double x, y;
};

bool haveOppositeSigns(Sample a, Sample b) {
  return (a.y > 0 && b.y < 0) || (a.y < 0 && b.y > 0);
}

}  // namespace

std::optional<double> FLRootFinder::FindRoot(double guess, double tolerance) const {
  double low = guess - kFirstHalfWidth, high = guess + kFirstHalfWidth;
  // Written as a negation so that a guess that is not a number is refused too.
  if (!(low > -1)) return {};
  std::optional<double> root = findRootWithin(low, high, tolerance);
  for (int step = 0; !root && step < kMostSteps; ++step) {
    // Dividing 1 + low keeps below above -1: a low of 0.095 gives 1.095 / 1.2 - 1 = -0.0875.
    const double below = (1 + low) / kStep - 1, above = (1 + high) * kStep - 1;
    root = findRootWithin(high, above, tolerance);
    if (!root) root = findRootWithin(below, low, tolerance);
    low = below;
    high = above;
  }
  return root;
}

std::optional<double> FLRootFinder::findRootWithin(double from, double to, double tolerance) const {
  const Sample low{from, Evaluate(from)}, high{to, Evaluate(to)};
  if (low.y == 0) return from;
  if (high.y == 0) return to;
  return haveOppositeSigns(low, high) ? RefineRoot(from, to, tolerance) : std::nullopt;
}

std::optional<double> FLRootFinder::RefineRoot(double from, double to, double tolerance) const {
  const auto sampleAt = [this](double x) {
    return Sample{x, Evaluate(x)};
  };
  Sample low = sampleAt(from), high = sampleAt(to), estimate{};
  for (int pass = 0; pass < kMostRefinements; ++pass) {
    const Sample middle = sampleAt(0.5 * (low.x + high.x));
    // Opposite signs at the ends make the product negative, so what is under the root cannot be.
    const double spread = std::sqrt(middle.y * middle.y - low.y * high.y);
    if (spread == 0) return {};
    const double x = middle.x + (middle.x - low.x) * (low.y >= high.y ? 1 : -1) * middle.y / spread;
    // The first pass has no earlier estimate to compare with, only the initial zero.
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
