// The fonts of styles, and how large their letters are.
#include "platform/base/units.h"
#include "platform/draw/dc.h"
#include "plugins/text/vrpaig80/layout.h"

namespace vr::textEngine {

LOGFONT fontInTwips(const CharacterStyle& look) {
  LOGFONT font;
  font.height = -look.halfPoints * 10;  // Half a point is 10 twips.
  font.weight = look.bold ? 700 : 400;
  font.italic = look.italic;
  font.charSet = look.charSet;
  font.pitchAndFamily = look.pitchAndFamily;
  font.underline = look.underline;
  font.strikeOut = look.strikeOut;
  font.faceName = look.face;
  return font;
}

const StyleMeasures& measuresOf(const Style& style) {
  if (style.measures) return *style.measures;
  CDC context = CDC::forMeasuring(kTwipsPerInch);  // its units are twips
  context.SelectFont(fontInTwips(style.look));
  const TEXTMETRIC metrics = context.GetTextMetrics();
  style.measures = std::make_shared<const StyleMeasures>(
      StyleMeasures{context.GetAdvances(), metrics.ascent, metrics.descent, metrics.externalLeading});
  return *style.measures;
}

}  // namespace vr::textEngine
