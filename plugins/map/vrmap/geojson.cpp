// Reads GeoJSON. What a feature is called, and what its coordinates mean, is told at readGeography.
#include <cmath>
#include <nlohmann/json.hpp>

#include "plugins/map/vrmap/geography.h"

namespace vr::maps {
namespace {

using Json = nlohmann::ordered_json;
using mapControl::Points;
using mapControl::Regions;

// A report keeps the bounds of its layers as whole numbers of 32 bits (charts/maps/geoset.h).
constexpr double kMostMetres = 2e9;

// Gives a reference to a shared null when there is no such member or no object at all. Callers can
// therefore chain calls and test only the type of the last result.
const Json& memberOf(const Json& object, const char* name) {
  static const Json none;
  const auto found = object.is_object() ? object.find(name) : object.end();
  return found == object.end() ? none : *found;
}

std::string textOf(const Json& value) {
  return value.is_string() ? value.get<std::string>() : std::string();
}

// ["FR", 250, 1.5] adds "FR" and "250"; fractions are no names. Lists within a list are skipped,
// so this goes only one level deep.
void addNames(const Json& value, std::vector<std::string>& names) {
  if (value.is_string()) names.push_back(value.get<std::string>());
  if (value.is_number_integer()) names.push_back(std::to_string(value.get<int64_t>()));
  if (value.is_array())
    for (const Json& item : value)
      if (!item.is_structured()) addNames(item, names);
}

// The fallback relies on ordered_json, which keeps the properties in the order of the file.
std::string shownName(const Json& properties, const std::vector<std::string>& names) {
  for (const char* key : {"name", "NAME", "Name"})
    if (std::string name = textOf(memberOf(properties, key)); !name.empty()) return name;
  return names.empty() ? std::string() : names.front();
}

// One bad point empties the whole list, since an outline that lacks a corner would show a wrong
// shape. Further coordinates, such as a height, are ignored.
std::vector<PointF> pointsOf(const Json& list) {
  std::vector<PointF> points;
  if (!list.is_array()) return points;
  points.reserve(list.size());
  for (const Json& p : list) {
    if (!p.is_array() || p.size() < 2 || !p[0].is_number() || !p[1].is_number()) return {};
    const PointF point{p[0].get<double>(), p[1].get<double>()};
    if (!(std::abs(point.x) < kMostMetres && std::abs(point.y) < kMostMetres)) return {};
    points.push_back(point);
  }
  return points;
}

void addPolygon(const Json& rings, Shape& areas) {
  if (!rings.is_array()) return;
  for (size_t i = 0; i < rings.size(); ++i) areas.addOutline(pointsOf(rings[i]), /*isHole=*/i > 0);
}

// Areas and points are kept apart because readGeography knows only after all features which of
// them the layer shows. Other types, such as lines, add nothing.
struct Geometry {
  Shape areas, points;

  void add(const Json& geometry) {
    const std::string type = textOf(memberOf(geometry, "type"));
    const Json& places = memberOf(geometry, "coordinates");
    if (type == "Polygon") addPolygon(places, areas);
    if (type == "MultiPolygon" && places.is_array())
      for (const Json& rings : places) addPolygon(rings, areas);
    // Wraps the one position in a list, so [2, 48] is read as [[2, 48]].
    if (type == "Point") addPoints(Json::array({places}));
    if (type == "MultiPoint") addPoints(places);
  }

 private:
  void addPoints(const Json& list) {
    for (PointF p : pointsOf(list)) points.addPoint(p);
  }
};

// Equal Earth: areas keep their proportions, and the world looks as people know it. Nothing is further from
// the middle meridian than half the way around.
class Projection {
 public:
  explicit Projection(double middleMeridian) : middle_(middleMeridian) {}
  PointF operator()(PointF degrees) const {
    constexpr double kRadian = 3.14159265358979323846 / 180, kEarthRadius = 6371007.2,
                     kHalfRoot3 = 0.8660254037844386;
    constexpr double a = 1.340264, b = -0.081106, c = 0.000893, d = 0.003796;
    const double t = std::asin(kHalfRoot3 * std::sin(std::clamp(degrees.y, -90.0, 90.0) * kRadian));
    const double t2 = t * t, t6 = t2 * t2 * t2;
    // The divisor contains the derivative of y by t. Stretching x by its inverse is what keeps
    // areas in proportion, so the two formulas must change together. On the equator t is 0 and one
    // degree of longitude becomes about 95.8 km.
    const double x = std::cos(t) / (kHalfRoot3 * (a + 3 * b * t2 + t6 * (7 * c + 9 * d * t2)));
    const double y = t * (a + b * t2 + t6 * (c + d * t2));
    return {kEarthRadius * (degrees.x - middle_) * kRadian * x, kEarthRadius * y};
  }

 private:
  double middle_;
};

// In these bounds `top` is the smaller y and `bottom` the larger, so top is the southern edge.
bool isInDegrees(const RectF& bounds) {
  return bounds.left >= -180 && bounds.right <= 180 && bounds.top >= -90 && bounds.bottom <= 90;
}

void project(Shape& shape, const Projection& projection) {
  // The old bounds are in degrees and the projection bends edges, so they are built anew from the
  // projected points.
  shape.bounds = kNowhere;
  for (PointF& p : shape.points) {
    p = projection(p);
    include(shape.bounds, {p.x, p.y, p.x, p.y});
  }
}

}  // namespace

// Works in two passes, because the kind of the layer, the unit of its coordinates and its middle
// meridian depend on all features together. Damaged text parses to a discarded value, in which
// memberOf finds no "features", so the result is null.
std::shared_ptr<Geography> readGeography(std::string_view bytes) {
  const Json root = Json::parse(bytes, nullptr, /*allow_exceptions=*/false);
  const Json& all = memberOf(root, "features");
  if (!all.is_array()) return nullptr;
  std::vector<Geometry> geometries(all.size());
  RectF bounds = kNowhere;
  auto geography = std::make_shared<Geography>();
  geography->kind = Points;
  for (size_t i = 0; i < all.size(); ++i) {
    const Json& geometry = memberOf(all[i], "geometry");
    geometries[i].add(geometry);
    if (const Json& parts = memberOf(geometry, "geometries"); parts.is_array())
      for (const Json& part : parts) geometries[i].add(part);
    for (const Shape* shape : {&geometries[i].areas, &geometries[i].points})
      if (!shape->isEmpty()) include(bounds, shape->bounds);
    // A single area makes this a layer of regions. Features that have only points are then skipped
    // in the second pass.
    if (!geometries[i].areas.isEmpty()) geography->kind = Regions;
  }
  // Bounds from -10 to 30 degrees give the middle meridian 10. It is taken before any shape is
  // projected, so all shapes share it.
  const Projection projection((bounds.left + bounds.right) / 2);
  for (size_t i = 0; i < all.size(); ++i) {
    Shape& shape = geography->kind == Regions ? geometries[i].areas : geometries[i].points;
    if (shape.isEmpty()) continue;
    // Tests the bounds of the whole file and not of the one shape, so that features in metres near
    // the origin are not projected on their own.
    if (isInDegrees(bounds)) project(shape, projection);
    const Json& properties = memberOf(all[i], "properties");
    std::vector<std::string> names;
    for (const Json& value : properties) addNames(value, names);
    addNames(memberOf(all[i], "id"), names);
    geography->add({shownName(properties, names), std::move(shape)}, names);
  }
  geography->name = textOf(memberOf(root, "name"));
  return geography->features.empty() ? nullptr : geography;
}

}  // namespace vr::maps
