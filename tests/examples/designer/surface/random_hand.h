// A hand that clicks and drags anywhere on a surface, often at a handle of what is selected.
#pragma once
#include <array>
#include <random>

#include "designer/surface/surface.h"
#include "platform/window/script_steps.h"

namespace vr {

class RandomHand {
 public:
  explicit RandomHand(uint32_t seed) : choices_(seed) {}

  // From 0 up to but not including end, which must be above 0. The engine's numbers are laid down
  // by the standard, so a seed repeats the same acts with every library.
  int below(int end) { return int(choices_() % uint32_t(end)); }
  template <class Choices>
  const auto& oneOf(const Choices& all) {
    return all[size_t(below(int(std::size(all))))];
  }
  Point anywhere(Surface& surface) {
    const auto selected = surface.selection.all();
    // Half the time, if something is selected, one of nine points of its frame is taken: the eight
    // handles or the middle.
    if (selected.empty() || below(2)) return {below(900), below(300)};
    const Rect frame = surface.frameOf(selected[0]).GetTrueRect().inflated(-2, -2);
    return {oneOf(std::array{frame.left, (frame.left + frame.right) / 2, frame.right - 1}),
            oneOf(std::array{frame.top, (frame.top + frame.bottom) / 2, frame.bottom - 1})};
  }
  void drag(Surface& surface) {
    const Point from = anywhere(surface), to = anywhere(surface);
    // One drag in eight is given up with Escape before the button is released.
    const bool givesUp = below(8) == 0;
    dragMouse({{&surface, from}, {&surface, to}}, 0, [&] {
      if (givesUp) surface.SendMessage(WM_KEYDOWN, VK_ESCAPE);
    });
  }

 private:
  std::mt19937 choices_;
};

}  // namespace vr
