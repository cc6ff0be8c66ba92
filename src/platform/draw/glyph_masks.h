// Glyphs of upright text as covered pixels, kept for each thread: a page shows the same few hundred again and
// again.
#pragma once
#include "platform/draw/target.h"

namespace vr {

struct GlyphMask {
  Rect box;                       // from the pixel that the glyph stands on
  std::vector<uint8_t> coverage;  // a byte a pixel
};

class Raster;
Path placedOutline(const GlyphRun&, size_t i);  // A run's i-th glyph where it stands, in device units.
void addGlyph(Raster&, const GlyphRun&, const Path& placed);  // made bold if the run asks for it
// A run's i-th glyph with its origin at the given fraction of a pixel.
const GlyphMask& glyphMask(const GlyphRun&, size_t i, PointF fraction);

}  // namespace vr
