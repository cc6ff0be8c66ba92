/*
 * Puts hand-made numbers behind a map and reads the drawn result back. The constructor adds the
 * map and binds a first grid; tests then draw, ask find for a point in a region, and pass that
 * point to colourAt or tipAt.
 */
#include "charts/maps/test_world_map.h"

#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"

namespace vr {

TestWorldMap::TestWorldMap(const std::vector<MapValues>& values, const std::vector<std::string>& series)
    : map(addWorldMap(*this)), instance(makeRef<DSMapInstance>(map)) {
  bind(values, series);
}

// The series come first because the numbers refer to them by index. An empty optional adds no
// number. Each call replaces the whole grid.
void TestWorldMap::bind(const std::vector<MapValues>& values, const std::vector<std::string>& series) {
  auto grid = makeRef<DSAnalysisGrid>(map);
  for (const std::string& name : series) grid->AddSeries(name);
  for (const MapValues& row : values) {
    const size_t group = grid->AddGroup(row.region);
    for (size_t i = 0; i < row.values.size(); ++i)
      if (row.values[i]) grid->AddNumber(group, i, *row.values[i]);
  }
  instance->SetValueGrid(std::move(grid));
}

// The middle of the longest line from left to right.
std::optional<Point> TestWorldMap::find(const std::string& region) const {
  constexpr int32_t kStep = 40;
  int32_t longest = 0;
  std::optional<Point> found;
  std::string name;
  for (int32_t y = kPlace.top; y < kPlace.bottom; y += kStep)
    for (int32_t x = kPlace.left, length = 0; x < kPlace.right; x += kStep) {
      // A miss or another region sets the run back to 0. Of equally long runs the first stays.
      length = renderer().HitTestRegion({x, y}, kPlace, name) && name == region ? length + kStep : 0;
      if (length <= longest) continue;
      longest = length;
      found = {x - length / 2, y};
    }
  return found;
}

Color TestWorldMap::colourAt(Point at) const {
  constexpr int32_t kTwipsAPixel = 15;
  // 12100 / 15 + 1 makes 807 pixels, so the pixel 806 of the right edge still exists.
  CDC dc = CDC::onBitmap(
      std::make_shared<Bitmap>(kPlace.right / kTwipsAPixel + 1, kPlace.bottom / kTwipsAPixel + 1));
  QMDrawContext context(dc);
  renderer().DrawMap(context, kPlace, instance.get());
  return dc.GetPixel({at.x / kTwipsAPixel, at.y / kTwipsAPixel});
}

std::string TestWorldMap::tipAt(Point at) const {
  std::string text;
  renderer().GetToolTipText(at, kPlace, text);
  return text;
}

}  // namespace vr
