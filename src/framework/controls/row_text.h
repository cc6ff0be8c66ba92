// The text of a row that a list draws itself, as all of them show it.
#pragma once
#include <string_view>

#include "platform/window/controls.h"

namespace vr {

struct LOGFONT;

// In the row's middle, `indent` pixels behind its left edge; with the frame of a row that has the focus.
void drawRowText(const DRAWITEMSTRUCT&, const LOGFONT&, int indent, std::string_view text);

}  // namespace vr
