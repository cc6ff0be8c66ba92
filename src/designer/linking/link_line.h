// The line of a pair of linked fields: a stub of 10 pixels at either box, and a straight line between them.
#pragma once
#include <array>

#include "designer/linking/link_box.h"

namespace vr {

struct LinkLine {
  LinkLineEnd start, end;  // at the from-box and the to-box

  std::array<Point, 4> GetCorners() const;
  bool HitTest(Point) const;  // Up to 3 pixels beside it still count.

  bool operator==(const LinkLine&) const = default;
};

}  // namespace vr
