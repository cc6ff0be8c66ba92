/*
 * Turns the extent of some values into an axis with round steps, and lists the ticks on it.
 * makeScale either keeps a manual range or widens the extent to whole steps. Both ways give high >
 * low and a positive step, on which the division in Scale::part and the tick loops depend.
 * Comparisons allow a tiny part of a step, since multiples of decimal steps are seldom exact in a
 * double.
 */
#include "plugins/chart/qztsdk80/scale.h"

#include <algorithm>
#include <cmath>

namespace vr::chartEngine {
namespace {

constexpr int kMostTicks = 200;
constexpr double kTolerance = 1e-9;  // of a step

// The smallest of 1, 2 and 5 times a power of ten that is no smaller than `least`.
double roundStep(double least) {
  // `least` must be above 0 for the logarithm. 3 gives 5, and 7 gives 10, as no factor is large
  // enough.
  const double power = std::pow(10, std::floor(std::log10(least)));
  for (double factor : {1., 2., 5.})
    if (factor * power >= least * (1 - kTolerance)) return factor * power;
  return 10 * power;
}

// Room for values that are all equal, or too close for a double to tell ticks between them.
Extent widened(Extent e) {
  constexpr double kSmallest = 1e-290;
  const double size = std::max(std::abs(e.low), std::abs(e.high));
  // Equal values of 50 become 45 to 55, and zeros become 0 to 1.
  if (e.high - e.low > std::max(size * 1e-11, kSmallest)) return e;
  if (size <= kSmallest) return {0, 1};
  return {e.low - size / 10, e.high + size / 10};
}

}  // namespace

void Extent::add(std::optional<double> value) {
  if (!value) return;
  low = std::min(low, *value);
  high = std::max(high, *value);
}
void Extent::add(const Extent& other) {
  if (other.isEmpty()) return;
  add(other.low);
  add(other.high);
}

Scale makeScale(const Extent& values, const ScaleWishes& wishes) {
  Extent e = values.isEmpty() ? Extent{0, 1} : values;
  if (wishes.includesZero) e.add(0);
  const int most = std::max(1, wishes.mostDivisions);
  // A manual range that `widened` would change is too narrow for ticks and is ignored, like an
  // infinite or reversed one.
  if (wishes.range && std::isfinite(wishes.range->low) && std::isfinite(wishes.range->high) &&
      wishes.range->high > wishes.range->low && widened(*wishes.range) == *wishes.range) {
    const Extent range = *wishes.range;
    const double width = range.high - range.low;
    if (wishes.divisions)
      return {range.low, range.high, width / std::clamp(*wishes.divisions, 1, kMostTicks), range.low};
    // The range's ends stay, and ticks start at the first multiple of the step inside: 3 to 17
    // with at most 10 divisions has the step 2 and begins at 4.
    const double step = roundStep(width / most);
    return {range.low, range.high, step, std::ceil(range.low / step - kTolerance) * step};
  }
  e = widened(e);
  if (wishes.divisions) {
    const int count = std::clamp(*wishes.divisions, 1, kMostTicks);
    double step = roundStep((e.high - e.low) / count), low = std::floor(e.low / step + kTolerance) * step;
    // Rounding `low` down can leave the top uncovered. For 1 to 11 in 5 divisions, step 2 reaches
    // only from 0 to 10, so step 5 is taken and the axis ends at 25.
    while (low + step * count < e.high - step * kTolerance) {
      step = roundStep(step * 1.5);  // the next larger one
      low = std::floor(e.low / step + kTolerance) * step;
    }
    return {low, low + step * count, step, low};
  }
  const double step = roundStep((e.high - e.low) / most);
  const double low = std::floor(e.low / step + kTolerance) * step,
               high = std::ceil(e.high / step - kTolerance) * step;
  return {low, high, step, low};
}

std::vector<double> Scale::ticks() const {
  std::vector<double> all;
  for (int i = 0; i <= kMostTicks; ++i) {
    // Multiplying instead of adding up keeps rounding errors from growing.
    const double tick = firstTick + i * step;
    if (!(tick <= high + step * kTolerance)) break;
    // A remainder such as -1e-17 would otherwise be written as a number of its own.
    all.push_back(std::abs(tick) < step * kTolerance ? 0 : tick);
  }
  return all;
}

std::vector<double> Scale::minorTicks() const {
  constexpr int kParts = 5;
  std::vector<double> all;
  const double part = step / kParts;
  // Starts before the first tick because a manual range may begin there: with 3 to 17, step 2 and
  // first tick 4, the minor ticks begin at 3.2. Multiples of kParts are the ticks themselves.
  for (int i = 1 - kParts; i <= kMostTicks * kParts; ++i) {
    const double tick = firstTick + i * part;
    if (tick > high + part * kTolerance) break;
    if (i % kParts && tick >= low) all.push_back(tick);
  }
  return all;
}

Extent Scale::partOfWay(double from, double to) const {
  const double slack = (high - low) * kTolerance;  // The scale's own ends are rounded.
  const double least = low - slack, most = high + slack;
  // Without a length there is nothing to divide by: the way is shown whole or not at all.
  if (from == to) return from >= least && from <= most ? Extent{0, 1} : Extent{};
  const double atLow = (least - from) / (to - from), atHigh = (most - from) / (to - from);
  // On a scale from 0 to 100, the way from -50 to 150 gives .25 to .75. One from 110 to 130 gives
  // 0 to -.5, which counts as empty.
  return {std::max(0., std::min(atLow, atHigh)), std::min(1., std::max(atLow, atHigh))};
}

}  // namespace vr::chartEngine
