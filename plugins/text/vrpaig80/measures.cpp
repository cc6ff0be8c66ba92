#include "platform/draw/dc.h"
#include "plugins/text/vrpaig80/layout.h"

namespace vr::textEngine {

const StyleMeasures& measuresOf(const Style& style) {
  if (style.measures) return *style.measures;
  const CharacterStyle& look = style.look;
  LOGFONT font;
  font.height = -look.halfPoints * 10;  // twips, which are the units of a context of 1440 dots an inch
  font.weight = look.bold ? 700 : 400;
  font.italic = look.italic;
  font.charSet = look.charSet;
  font.pitchAndFamily = look.pitchAndFamily;
  font.faceName = look.face;
  CDC context = CDC::forMeasuring(1440);
  context.SelectFont(font);
  const TEXTMETRIC metrics = context.GetTextMetrics();
  style.measures = std::make_shared<const StyleMeasures>(
      StyleMeasures{context.GetAdvances(), metrics.ascent, metrics.descent, metrics.externalLeading});
  return *style.measures;
}

}  // namespace vr::textEngine
