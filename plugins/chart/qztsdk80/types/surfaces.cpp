// Draws the surface of solid charts (Surface in solid.h): a cloth that lies over all values.
#include <algorithm>
#include <cmath>

#include "plugins/chart/qztsdk80/types/solid.h"

namespace vr::chartEngine {
namespace {

// Each value has the part of the cloth that is nearer to it than to others: four patches, one to each corner
// of its cell. At their borders they have the mean height of the values that meet there. Patches are numbered
// from the left (x) and from the front (z), two for each group and each series.
class Cloth {
 public:
  Cloth(const ShownData& data, const Scale& scale) : data_(data), scale_(scale) {}

  int across() const { return 2 * data_.groups(); }
  int deep() const { return 2 * data_.series(); }
  // Beyond the outermost values there are no patches, unless there is only one group or series.
  bool has(int x, int z) const {
    auto isWithin = [](int at, int count) {
      return count == 1 ? at >= 0 && at < 2 : at > 0 && at < 2 * count - 1;
    };
    return isWithin(x, data_.groups()) && isWithin(z, data_.series()) && data_.value(z / 2, x / 2);
  }
  // The corners of a patch, from the one in the middle of the cell around the patch.
  Face patch(int x, int z) const {
    const int g = x / 2, s = z / 2, dx = x % 2 ? 1 : -1, dz = z % 2 ? 1 : -1;
    return {{place(g, 0, data_.groups()), mean({{s, g}}), place(s, 0, data_.series())},
            {place(g, dx, data_.groups()), mean({{s, g}, {s, g + dx}}), place(s, 0, data_.series())},
            {place(g, dx, data_.groups()), mean({{s, g}, {s, g + dx}, {s + dz, g}, {s + dz, g + dx}}),
             place(s, dz, data_.series())},
            {place(g, 0, data_.groups()), mean({{s, g}, {s + dz, g}}), place(s, dz, data_.series())}};
  }

 private:
  static double place(int cell, int side, int count) { return (cell + .5 + side * .5) / count; }
  struct Value {
    int series, group;
  };
  double mean(std::initializer_list<Value> values) const {
    double sum = 0;
    int count = 0;
    for (const auto& [s, g] : values) {
      if (s < 0 || g < 0 || s >= data_.series() || g >= data_.groups()) continue;
      if (const auto value = data_.value(s, g)) {
        sum += scale_.part(scale_.clamp(*value));
        ++count;
      }
    }
    return sum / std::max(count, 1);
  }
  const ShownData& data_;
  const Scale& scale_;
};

struct Patch {
  int x, z;
  double distance;
};

}  // namespace

void Surface::drawValues(Plot& plot, const View& view) const {
  const Cloth cloth(plot.data, plot.scales[0]);
  const PointF size{1. / cloth.across(), 1. / cloth.deep()};
  std::vector<Patch> patches;
  for (int z = 0; z < cloth.deep(); ++z)
    for (int x = 0; x < cloth.across(); ++x)
      if (cloth.has(x, z))
        patches.push_back({x, z, view.distance({(x + .5) * size.x, (z + .5) * size.y}, size)});
  std::stable_sort(patches.begin(), patches.end(),
                   [](const Patch& a, const Patch& b) { return a.distance > b.distance; });

  for (const auto& [x, z, distance] : patches) {
    const Face top = cloth.patch(x, z);
    // A place in the body under the patch, so that the light falls on its upper side.
    const Place3 below = (top[0] + top[2]) * .5 - Place3{0, 2, 0};
    addFace(plot, view, z / 2, x / 2, top, view.light(top, below));
    if (!hasSides_) continue;
    // Sides stand where no other patch goes on.
    const int outX = x % 2 ? 1 : -1, outZ = z % 2 ? 1 : -1;
    const struct {
      int x, z;
      size_t from, to;
    } sides[] = {{x + outX, z, 1, 2}, {x, z + outZ, 2, 3}, {x - outX, z, 3, 0}, {x, z - outZ, 0, 1}};
    for (const auto& side : sides) {
      if (cloth.has(side.x, side.z)) continue;
      const Place3 from = top[side.from], to = top[side.to];
      const Face face{from, to, {to.x, 0, to.z}, {from.x, 0, from.z}};
      const Place3 inside{(top[0].x + top[2].x) / 2, 0, (top[0].z + top[2].z) / 2};
      if (view.sees(face, inside)) addFace(plot, view, z / 2, x / 2, face, view.light(face, inside));
    }
  }
  std::vector<Top> tops;
  for (int s = 0; s < plot.data.series(); ++s)
    for (int g = 0; g < plot.data.groups(); ++g)
      if (plot.data.value(s, g)) tops.push_back({s, g, cloth.patch(2 * g, 2 * s)[0]});
  addLabels(plot, view, tops);
}

}  // namespace vr::chartEngine
