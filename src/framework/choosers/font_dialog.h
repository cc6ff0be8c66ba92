// The Font dialog: face, style, size, strikeout and underline, with a sample.
#pragma once
#include <optional>

#include "platform/draw/font.h"

namespace vr {

class CDC;
class CWnd;

// Offers the fonts of the device, which is usually the report's printer. The heights of both fonts are sizes
// in twips. Nothing: the user cancelled.
std::optional<LOGFONT> askForFont(CWnd* parent, LOGFONT, CDC& device);

}  // namespace vr
