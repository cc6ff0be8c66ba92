#pragma once
#include "framework/draw/draw_context.h"

namespace vr {

// Narrows what can be seen to a rectangle, for as long as it lives.
class ClipScope {
 public:
  ClipScope(QMDrawContext& context, const Rect& twips) : dc_(*context.GetDC()), before_(dc_.GetClipRects()) {
    Rect device = context.TwipsRectToDevice(twips);
    ++device.right;
    ++device.bottom;  // a border on the very edge may be rounded outwards
    visible_ = dc_.RectVisible(device);
    dc_.IntersectClipRect(device);
  }
  ClipScope(const ClipScope&) = delete;
  ~ClipScope() { dc_.SelectClipRects(before_); }

  bool IsVisible() const { return visible_; }

 private:
  CDC& dc_;
  std::vector<Rect> before_;
  bool visible_;
};

}  // namespace vr
