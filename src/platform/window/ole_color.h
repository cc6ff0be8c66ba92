// Colours as clients of the object model write them.
#pragma once
#include <optional>

#include "platform/base/types.h"

namespace vr {

// 0x80000005 is the system colour number 5, 0x02BBGGRR the nearest to that colour. 0xFFFFFFFF stays: it is
// none. Nothing for a number that means no colour.
std::optional<Color> OleTranslateColor(uint32_t);

}  // namespace vr
