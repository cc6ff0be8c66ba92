// A map in a report's header, as wide as the world, whose numbers a test gives by hand.
#pragma once
#include <doctest/doctest.h>

#include "charts/maps/map_renderer.h"
#include "support/world_map.h"

namespace vr {

struct MapValues {
  std::string region;
  std::vector<std::optional<double>> values;
};

struct TestWorldMap : TestReport {
  explicit TestWorldMap(const std::vector<MapValues>& = {{"France", {5.5}}, {"Chile", {2}}},
                        const std::vector<std::string>& series = {"Sales"});

  static constexpr Rect kPlace{100, 200, 12100, 4700};
  MapStyleSettings& style() const { return map.GetMapStyle()->settings; }
  void bind(const std::vector<MapValues>&, const std::vector<std::string>& series = {"Sales"});
  ErrorCode draw() { return renderer().DrawPictures(*instance, kPlace.size()); }
  DSMapControlBase& renderer() const { return *GetMapRenderer(); }

  // A point well within the region in the drawn map, if it has that name there.
  std::optional<Point> find(const std::string& region) const;
  Color colourAt(Point) const;
  std::string tipAt(Point) const;

  RDMapObject& map;
  Ref<DSMapInstance> instance;
};

}  // namespace vr
