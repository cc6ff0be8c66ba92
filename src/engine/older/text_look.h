// The font of a text, and the colour that may follow it.
#pragma once
#include "framework/files/tlv_file.h"
#include "report/formats/font_colour.h"

namespace vr {
class FontManager;
}

namespace vr::older {

// Without a colour the text is black. Answers error::memoryFull if the font cannot be had.
ErrorCode readTextLook(QMTLVFile&, FontManager&, RDFontColour&);

}  // namespace vr::older
