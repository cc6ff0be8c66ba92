#pragma once
#include "framework/draw/draw_context.h"

namespace vr {

// Narrows what can be seen to a rectangle, for as long as it lives.
class ClipScope {
 public:
  ClipScope(QMDrawContext& context, const Rect& twips) : dc_(*context.GetDC()), before_(dc_.GetClipRects()) {
    Rect device = context.TwipsRectToDevice(twips);
    // A border on the very edge may be rounded outwards. INT32_MAX, which is no edge, stays.
    for (int32_t* edge : {&device.right, &device.bottom})
      if (*edge < INT32_MAX) ++*edge;
    visible_ = dc_.RectVisible(device);
    dc_.IntersectClipRect(device);
  }
  ClipScope(const ClipScope&) = delete;
  ~ClipScope() {
    // Where nothing could be seen before, nothing can be now. Selecting no rectangles would show everything.
    if (!before_.empty()) dc_.SelectClipRects(before_);
  }

  bool IsVisible() const { return visible_; }

 private:
  CDC& dc_;
  std::vector<Rect> before_;
  bool visible_;
};

}  // namespace vr
