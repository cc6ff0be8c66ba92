// The dialogs through which a user reaches a cube.
#pragma once
#include <cstdint>

namespace vr {

inline constexpr uint16_t kTypeDialog = 16700, kTypes = 17262;
inline constexpr uint16_t kChangeCube = 16712, kLogOn = 17250, kDatabase = 17275, kCube = 17277;

}  // namespace vr
