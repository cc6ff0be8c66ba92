#include "plugins/chart/qztsdk80/types/way.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace vr::chartEngine {
namespace {

constexpr double kSamePlace = .01;  // points
constexpr double kFarthest = 1e6;   // lengths of the scale, beyond which a value can as well be nearer

}  // namespace

Way::Way(const Plot& plot, Place from, Place to, int dataAxis)
    : plot_(plot), from_(from), to_(to), dataAxis_(dataAxis) {
  const Scale& scale = plot.scales[size_t(dataAxis)];
  const double far = (scale.high - scale.low) * kFarthest;
  // Around a circle nothing goes beyond the middle.
  const double least = plot.axes.kind == Axes::Round ? scale.low : scale.low - far;
  for (Place* place : {&from_, &to_}) place->value = std::clamp(place->value, least, scale.high + far);
  seen_ = scale.partOfWay(from_.value, to_.value);
}

// What is seen of the way is straight on the page, also around a circle. The rest runs along the scale's end.
PointF Way::at(double part) const {
  if (part >= seen_.low && part <= seen_.high) {
    const PointF from = plot_.at(from_.along, from_.value, dataAxis_),
                 to = plot_.at(to_.along, to_.value, dataAxis_);
    return from + (to - from) * part;
  }
  const double value = from_.value + (to_.value - from_.value) * part;
  return plot_.at(from_.along + (to_.along - from_.along) * part,
                  plot_.scales[size_t(dataAxis_)].clamp(value), dataAxis_);
}

bool Way::ends(PointF& from, PointF& to) const {
  if (!(seen_.low < seen_.high)) return false;
  from = at(seen_.low);
  to = at(seen_.high);
  return true;
}

void Way::addLine(Path& path, double begin, double end) const {
  begin = std::max(begin, seen_.low);
  end = std::min(end, seen_.high);
  if (!(begin < end)) return;
  const PointF from = at(begin);
  const PointF last = path.empty() ? PointF{} : path.points.back();
  if (path.empty() || std::hypot(from.x - last.x, from.y - last.y) > kSamePlace) path.moveTo(from);
  path.lineTo(at(end));
}

void Way::addEdge(Path& path, double begin, double end) const {
  const auto [least, most] = std::minmax(begin, end);
  std::array<double, 4> parts{begin, std::clamp(seen_.low, least, most), std::clamp(seen_.high, least, most),
                              end};
  if (begin > end) std::swap(parts[1], parts[2]);
  for (double part : parts)
    path.empty() || path.verbs.back() == Path::Close ? path.moveTo(at(part)) : path.lineTo(at(part));
}

void Way::addBand(Path& path, const Way& other, double begin, double end) const {
  addEdge(path, begin, end);
  other.addEdge(path, end, begin);
  path.close();
}

}  // namespace vr::chartEngine
