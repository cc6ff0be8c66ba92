/*
 * Does the set arithmetic of regions on plain lists of rectangles: union is built from
 * subtraction, and results stay free of overlaps as long as the lists passed in are.
 */
#include "platform/draw/region.h"

namespace vr {

Boxes intersected(const Boxes& boxes, const Rect& r) {
  Boxes result;
  for (const Rect& box : boxes)
    if (Rect common = box.intersected(r); !common.empty()) result.push_back(common);
  return result;
}

Boxes intersected(const Boxes& a, const Boxes& b) {
  Boxes result;
  for (const Rect& box : b) {
    Boxes part = intersected(a, box);
    result.insert(result.end(), part.begin(), part.end());
  }
  return result;
}

Boxes without(const Boxes& boxes, const Rect& r) {
  Boxes result;
  for (const Rect& box : boxes) {
    // Cutting {3, 3, 6, 6} out of {0, 0, 10, 10} leaves {0, 0, 10, 3}, {0, 3, 3, 6}, {6, 3, 10, 6}
    // and {0, 6, 10, 10}.
    Rect hole = box.intersected(r);
    if (hole.empty()) {
      result.push_back(box);
      continue;
    }
    // What is left: bands above and below the hole, pieces to its left and right.
    for (const Rect& rest :
         {Rect{box.left, box.top, box.right, hole.top}, Rect{box.left, hole.top, hole.left, hole.bottom},
          Rect{hole.right, hole.top, box.right, hole.bottom},
          Rect{box.left, hole.bottom, box.right, box.bottom}})
      if (!rest.empty()) result.push_back(rest);
  }
  return result;
}

Boxes united(Boxes boxes, const Rect& r) {
  if (r.empty()) return boxes;
  // The place of r is cleared first, so that appending it cannot create an overlap.
  boxes = without(boxes, r);
  boxes.push_back(r);
  return boxes;
}

Boxes regionOf(std::vector<Rect> anyRects) {
  std::erase_if(anyRects, [](const Rect& r) { return r.empty(); });
  // Stored regions come in rows from the top, each from the left.
  auto overlaps = [](const Rect& a, const Rect& b) {
    // Passes only a neighbour that starts at or below a's bottom, or continues the same row at or
    // beyond its right edge. If all neighbours pass, no two boxes overlap.
    return b.top < a.bottom && (b.top != a.top || b.bottom != a.bottom || b.left < a.right);
  };
  if (std::adjacent_find(anyRects.begin(), anyRects.end(), overlaps) == anyRects.end()) return anyRects;
  Boxes result;
  for (const Rect& r : anyRects) result = united(std::move(result), r);
  return result;
}

Rect boundsOf(const Boxes& boxes) {
  Rect bounds;
  for (const Rect& box : boxes) bounds = bounds.united(box);
  return bounds;
}

}  // namespace vr
