// The frame around a selected element of a grid, in the system's colours or in given ones.
#pragma once
#include <optional>

#include "platform/window/tracker.h"

namespace vr {

class GridRectTracker : public CRectTracker {
 public:
  // The handle colour is also the ground of the hatch. Without colours: the system's at the time of drawing.
  GridRectTracker(Rect r, uint32_t styleFlags, std::optional<Color> handleColor = {},
                  std::optional<Color> hatchColor = {})
      : CRectTracker(r, styleFlags), handleColor_(handleColor), hatchColor_(hatchColor) {}

  void Draw(CDC&) const;                    // device units; the context stays as it was
  uint32_t GetHandleMask() const override;  // a small frame has no handles at its corners

 private:
  std::optional<Color> handleColor_, hatchColor_;
};

}  // namespace vr
