// Measures styles, and breaks a paragraph into the lines that the page will have.
#pragma once
#include "platform/draw/advances.h"
#include "plugins/text/vrpaig80/text.h"

namespace vr::textEngine {

struct StyleMeasures {
  Advances advances;
  int32_t ascent = 0, descent = 0, externalLeading = 0;
};
const StyleMeasures& measuresOf(const Style&);  // measures it once

Lines breakIntoLines(const Paragraph&, int32_t areaWidth);

}  // namespace vr::textEngine
