// The text of a row that the program draws, so that all such lists look alike.
#pragma once
#include <string_view>

#include "platform/window/controls.h"

namespace vr {

struct LOGFONT;

// Draws the text halfway down the row, `indent` pixels from its left edge, and a frame around a row that has
// the focus.
void drawRowText(const DRAWITEMSTRUCT&, const LOGFONT&, int indent, std::string_view text);

}  // namespace vr
