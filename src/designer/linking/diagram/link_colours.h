// The diagram has a colour for each index: the markers of its fields and the selected link show it.
#pragma once
#include <optional>

#include "platform/base/types.h"

namespace vr {

inline constexpr Color kDiagramGround = rgb(192, 192, 192);

inline constexpr Color kIndexColours[] = {
    rgb(0, 255, 0), rgb(255, 0, 0), rgb(255, 255, 0), rgb(255, 0, 255), rgb(0, 255, 255),
    rgb(0, 0, 255), rgb(0, 128, 0), rgb(128, 0, 0),   rgb(0, 0, 128),
};
inline constexpr Color kNoIndexColour = rgb(255, 255, 255);

constexpr Color colourOfIndex(std::optional<uint16_t> index) {
  return index ? kIndexColours[*index % std::size(kIndexColours)] : kNoIndexColour;
}

}  // namespace vr
