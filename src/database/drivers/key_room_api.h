// A server's column may have been widened since it was described, and a key that is cut would find other
// records, or none. So the keyLength of a text that links compare is what it was then, and this much more.
#pragma once
#include <cstdint>

namespace vr {

inline constexpr uint16_t kRoomForGrownKey = 1024;  // more than for 255 letters of four bytes

}  // namespace vr
