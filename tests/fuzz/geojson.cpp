// Any bytes are read as a map without harm. What can be read is drawn, and its regions are combined.
#include <cstdlib>

#include "platform/draw/bitmap.h"
#include "plugins/map/vrmap/control.h"

using namespace vr;
using namespace vr::maps;

static void must(bool holds) {
  if (!holds) abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::shared_ptr<const Geography> map = readGeography({reinterpret_cast<const char*>(data), size});
  if (!map) return 0;
  std::vector<const Shape*> shapes;
  for (const maps::Feature& feature : map->features) {
    must(!feature.shape.isEmpty());
    must(feature.shape.isArea() == (map->kind == mapControl::Regions));
    if (!comparableName(feature.name).empty()) must(map->find(feature.name) != Geography::npos);
    shapes.push_back(&feature.shape);
  }
  combined(shapes);

  maps::Control control;
  control.layers.insert(maps::Layer::of(map), std::nullopt);
  control.show(map->bounds);
  CDC page = CDC::onBitmap(std::make_shared<Bitmap>(64, 64));
  Canvas canvas(page, {0, 0, 1693, 1693}, control.window);
  control.drawMap(canvas);
  return 0;
}
