/*
 * Turns a mouse drag into a selection. The band is kept in twips as its start and current corner,
 * and converted to pixels only for drawing and repainting. When the gesture finishes, the objects
 * that the band takes go to the surface's selection in one call, so its listeners hear of one
 * change.
 */
#include "designer/surface/rubber_band.h"

#include <algorithm>

#include "designer/surface/outline.h"
#include "designer/surface/surface.h"

using namespace vr;

namespace {

// The rubber band takes each object that it touches: it need not surround them, because objects mostly fill
// their section. An object all around the band, such as a box, is not taken.
bool takes(const Rect& band, const Rect& object) {
  const bool touches = object.left <= band.right && object.right >= band.left && object.top <= band.bottom &&
                       object.bottom >= band.top;
  // Only an object that reaches beyond the band on all four sides is around it. With a band from
  // 100 to 200 both ways, a box from 50 to 300 is left out, but is taken if its left is 100.
  const bool isAround = object.left < band.left && object.right > band.right && object.top < band.top &&
                        object.bottom > band.bottom;
  return touches && !isAround;
}

class RubberBand : public Gesture {
 public:
  RubberBand(Surface& surface, Point from, bool adds)
      : surface_(surface), from_(from), to_(from), adds_(adds) {}

  void moveTo(Point to, uintptr_t) override { to_ = to; }

  void finish() override {
    const Rect area = box();
    std::vector<client::ReportObject> objects;
    // Starts from what is selected, which the count below keeps from being listed twice.
    if (adds_) objects.assign(surface_.selection.all().begin(), surface_.selection.all().end());
    for (const PlacedObject* placed : surface_.bands().objectsIn({&area, 1}))
      if (takes(area, surface_.bands().boxOf(placed->object)) && !std::ranges::count(objects, placed->object))
        objects.push_back(placed->object);
    surface_.selection.set(std::move(objects));
  }

  void draw(CDC& dc) const override { drawOutline(dc, surface_.pixelsOf(box())); }
  Rect bounds() const override { return surface_.pixelsOf(box()).inflated(1, 1); }

 private:
  Rect box() const { return Rect{from_.x, from_.y, to_.x, to_.y}.normalized(); }

  Surface& surface_;
  const Point from_;
  Point to_;
  const bool adds_;
};

}  // namespace

std::unique_ptr<Gesture> selectByRubberBand(Surface& surface, Point from, bool adds) {
  return std::make_unique<RubberBand>(surface, from, adds);
}
