// The glyphs of a run as operators of a page, such that readers find its characters again.
#pragma once
#include <string>

#include "platform/draw/target.h"
#include "platform/print/pdf_font.h"

namespace vr {

// The font must be set, and the text's position must be the run's origin. `dpi` is that of the run's units.
void appendGlyphs(std::string& content, PdfFont&, const GlyphRun&, int dpi);

}  // namespace vr
