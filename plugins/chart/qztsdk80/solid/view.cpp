#include "plugins/chart/qztsdk80/solid/view.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "charts/interface/chart_attributes_api.h"

namespace vr::chartEngine {
namespace {

struct Angle {
  double turn, rise;            // degrees: to the right of the front, and above the floor
  double width, height, depth;  // of the box
  double distance = 4.5;        // of the eye, in half diagonals of the box; near ones distort
  double wall = .015;
};
constexpr Angle kAngles[] = {
    {36, 28, 1, 1, 1},                // standard
    {36, 30, .6, 1.3, .6},            // tall and narrow
    {35, 58, 1, .8, 1},               // from the top
    {40, 26, 1, .8, 1, 1.7},          // distorted
    {36, 30, 1.3, .45, 1},            // short and wide
    {8, 12, 1, .75, .8},              // the groups' eye
    {20, 22, 1.1, .8, .7},            // group emphasis
    {36, 30, 1.1, .8, .45},           // few series
    {36, 30, .5, .8, 1.1},            // few groups
    {36, 28, 1, 1, 1, 2.2},           // distorted standard
    {20, 22, 1.1, .8, .7, 4.5, .08},  // thick walls for groups
    {36, 30, 1.5, .3, 1},             // shorter and wider
    {58, 22, 1, .8, 1, 4.5, .08},     // thick walls for series
    {36, 28, 1, 1, 1, 4.5, .08},      // thick walls, standard
    {30, 76, 1, .6, 1},               // bird's eye
    {45, 32, 1, 1, 1, 3},             // the largest view
};
static_assert(std::size(kAngles) == kViewingAngles);

constexpr double kLeastDepth = .3, kMostDepth = 1.5;  // of the width, if there are few or many series
constexpr double kMostWidth = 1.5;                    // if there are many groups
constexpr double kMostStretch = 1.5;                  // of the page's width to its height, or the reverse
// The direction towards the light, the brightness of a face that gets none, and what full light adds.
constexpr Place3 kLight{-.3, .6, -.74};
constexpr double kShadow = .7, kLit = .42;

double dot(Place3 a, Place3 b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
Place3 cross(Place3 a, Place3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

}  // namespace

View::View(int angle, int groups, int series) {
  const Angle& row = kAngles[std::clamp<int>(angle, 1, kViewingAngles) - 1];
  const double depth = std::clamp(double(std::max(series, 1)) / std::max(groups, 1), kLeastDepth, kMostDepth);
  const double width = std::clamp(std::sqrt(double(groups) / std::max(series, 1)), 1., kMostWidth);
  size_ = {row.width * width, row.height, row.depth * depth};
  constexpr double kDegree = std::numbers::pi / 180;
  const double sideways = std::sin(row.turn * kDegree), straight = std::cos(row.turn * kDegree),
               upwards = std::sin(row.rise * kDegree), level = std::cos(row.rise * kDegree);
  right_ = {straight, 0, sideways};
  up_ = {-sideways * upwards, level, straight * upwards};
  ahead_ = {-sideways * level, -upwards, straight * level};
  distance_ = row.distance * std::sqrt(dot(size_, size_)) / 2;
  eye_ = ahead_ * -distance_;
  wall_ = row.wall;
}

Place3 View::worldOf(Place3 p) const {
  return {(p.x - .5) * size_.x, (p.y - .5) * size_.y, (p.z - .5) * size_.z};
}

PointF View::projected(Place3 place) const {
  const Place3 p = worldOf(place);
  const double nearness = distance_ / (distance_ + dot(p, ahead_));
  return {dot(p, right_) * nearness, -dot(p, up_) * nearness};
}

PointF View::at(Place3 place) const {
  const PointF p = projected(place);
  return {origin_.x + p.x * scale_.x, origin_.y + p.y * scale_.y};
}

Path View::pathOf(std::span<const Place3> corners) const {
  Path path;
  for (const Place3& corner : corners) path.empty() ? path.moveTo(at(corner)) : path.lineTo(at(corner));
  path.close();
  return path;
}

RectF View::bounds() const {
  RectF box = kNoArea;
  for (double x : {-wall_, 1.})
    for (double y : {-wall_, 1.})
      for (double z : {0., 1 + wall_}) {
        box = around(box, at({x, y, z}));
      }
  return box;
}

void View::fit(const RectF& place) {
  scale_ = {1, 1};
  origin_ = {};
  const RectF box = bounds();
  const double x = std::max(place.width(), .01) / box.width(),
               y = std::max(place.height(), .01) / box.height();
  scale_ = {std::min(x, y * kMostStretch), std::min(y, x * kMostStretch)};
  origin_ = {(place.left + place.right - (box.left + box.right) * scale_.x) / 2,
             (place.top + place.bottom - (box.top + box.bottom) * scale_.y) / 2};
}

Place3 View::outwards(const Face& face, Place3 inside) const {
  const Place3 first = worldOf(face[0]);
  const Place3 normal = cross(worldOf(face[1]) - first, worldOf(face[2]) - first);
  return dot(normal, first - worldOf(inside)) < 0 ? normal * -1 : normal;
}

bool View::sees(const Face& face, Place3 inside) const {
  return dot(outwards(face, inside), eye_ - worldOf(face[0])) > 0;
}

double View::light(const Face& face, Place3 inside) const {
  const Place3 normal = outwards(face, inside);
  const double length = std::sqrt(dot(normal, normal) * dot(kLight, kLight));
  return std::min(kShadow + kLit * (length > 0 ? std::max(dot(normal, kLight) / length, 0.) : 1), 1.);
}

bool View::looksDownOn(double height) const {
  return eye_.y > worldOf({0, height, 0}).y;
}

double View::distance(PointF floor, PointF cell) const {
  const Place3 way = eye_ - worldOf({floor.x, 0, floor.y});
  return std::hypot(way.x / size_.x / cell.x, way.z / size_.z / cell.y);
}

}  // namespace vr::chartEngine
