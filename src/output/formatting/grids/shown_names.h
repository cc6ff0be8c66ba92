// Names that stand in headings, and what they need there.
#pragma once
#include <string>

#include "platform/base/types.h"

namespace vr {

class RDFontColour;

// How wide a box of that height must be to show all of the text, but no wider than `widest`. Answers the
// box's own width if that is enough.
int32_t WidthForText(const std::string&, const RDFontColour&, Size box, int32_t widest);

}  // namespace vr
