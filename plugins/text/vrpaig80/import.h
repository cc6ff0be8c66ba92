// Formatted text from outside. Readers keep what a paragraph can hold and the text of all else, load nothing,
// and never fail: damaged input gives the text up to there. They lay nothing out.
#pragma once
#include "plugins/text/vrpaig80/text.h"

namespace vr::textEngine {

// The style is that of text for which the input names none. The last paragraph is never an extra empty one.
Piece readRtf(std::string_view, const CharacterStyle&);
Piece readHtml(std::string_view, const CharacterStyle&);

}  // namespace vr::textEngine
