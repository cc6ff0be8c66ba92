/*
 * Draws a selection frame by passing five colours to the base tracker, and decides which of its
 * eight handles exist. System colours are looked up at each drawing, so a changed scheme shows.
 */
#include "framework/draw/grid_rect_tracker.h"

#include <cstdlib>

#include "platform/window/application.h"

namespace vr {

void GridRectTracker::Draw(CDC& dc) const {
  constexpr Color kBlack = rgb(0, 0, 0), kGrey = rgb(0x88, 0x88, 0x88);
  const Color handles = handleColor_.value_or(GetSysColor(COLOR_HIGHLIGHT));
  CRectTracker::Draw(dc, {.handles = handles,
                          .border = hatchColor_.value_or(GetSysColor(COLOR_WINDOW)),
                          .borderGround = handles,
                          .inside = hatchColor_.value_or(kBlack),
                          .insideGround = handleColor_.value_or(kGrey)});
}

uint32_t GridRectTracker::GetHandleMask() const {
  constexpr uint32_t kSides = 0xF0, kAll = 0xFF;  // The handles 0 to 3 are the corners, 4 to 7 the sides.
  constexpr int kLeastRoom = 5;                   // beside the three handles of an edge
  // Width and height may be negative, hence the absolute values. With handles of 6 units, an edge
  // of 22 leaves 4 and drops the corners; 23 leaves 5 and keeps them.
  const int shortest = std::min(std::abs(rect.width()), std::abs(rect.height()));
  return shortest - 3 * handleSize < kLeastRoom ? kSides : kAll;
}

}  // namespace vr
