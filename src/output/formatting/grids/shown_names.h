// Names that stand in headings, and what they need there.
#pragma once
#include <string>

#include "framework/base/error.h"
#include "platform/base/types.h"

namespace vr {

class PFFormattedLinesObject;
class RDFontColour;

// How wide a box of that height must be to show all of the text, but no wider than `widest`. Answers the
// box's own width if that is enough.
int32_t WidthForText(const std::string&, const RDFontColour&, Size box, int32_t widest);

// A text that does not fit into its object ends in "…".
ErrorCode MarkIfCut(PFFormattedLinesObject&);

}  // namespace vr
