/*
 * Turns the glyphs of a run into device outlines, and these into byte masks. glyphMask() looks in
 * its thread's cache first; on a miss draw() scales the font's outline, adds it to a raster and
 * sweeps the coverage into a box of whole pixels. Bold is a stroke laid over the outline, for
 * placed outlines and masks alike. The cache belongs to one thread, so it needs no lock.
 */
#include "platform/draw/glyph_masks.h"

#include <cmath>

#include "platform/draw/raster.h"

namespace vr {
namespace {

constexpr size_t kMostMasks = 20000;

struct Key {
  const FontFace* face;
  uint32_t glyph;
  float size, stretch, slant, embolden, x, y;
  bool operator==(const Key&) const = default;
};
struct KeyHash {
  size_t operator()(const Key& k) const {
    size_t hash = std::hash<const void*>()(k.face) ^ k.glyph;
    for (float f : {k.size, k.stretch, k.slant, k.embolden, k.x, k.y})
      hash = hash * 0x9E3779B97F4A7C15 + std::hash<float>()(f);
    return hash;
  }
};

Path outlineAt(const GlyphRun& run, size_t i, PointF at) {
  double scale = run.size / run.face->unitsPerEm;
  PointF x = run.direction * (scale * run.stretch);
  // Device y runs downwards and the font's upwards: for direction (1, 0) this is (0, -scale), then
  // leaned along the line by the slant.
  PointF up = PointF{run.direction.y, -run.direction.x} * scale + x * run.slant;
  Path outline;
  outline.add(run.face->outline(run.glyphs[i]), {x.x, x.y, up.x, up.y, at.x, at.y});
  return outline;
}

GlyphMask draw(const GlyphRun& run, size_t i, PointF fraction) {
  Path outline = outlineAt(run, i, fraction);
  GlyphMask mask;
  if (outline.empty()) return mask;
  RectF b = outline.bounds();
  double margin = run.embolden;
  mask.box = {int32_t(std::floor(b.left - margin)), int32_t(std::floor(b.top - margin)),
              int32_t(std::ceil(b.right + margin)), int32_t(std::ceil(b.bottom + margin))};
  if (mask.box.empty()) return {};
  mask.coverage.resize(size_t(mask.box.width()) * size_t(mask.box.height()));
  Raster raster(mask.box);
  addGlyph(raster, run, outline);
  raster.sweep(false, Raster::Smooth, [&](int y, int x, int count, const uint8_t* coverage) {
    std::copy_n(
        coverage, count,
        &mask.coverage[size_t(y - mask.box.top) * size_t(mask.box.width()) + size_t(x - mask.box.left)]);
  });
  return mask;
}

}  // namespace

Path placedOutline(const GlyphRun& run, size_t i) {
  return outlineAt(run, i, run.placeOf(i));
}

void addGlyph(Raster& raster, const GlyphRun& run, const Path& outline) {
  raster.add(outline);
  if (!run.embolden) return;
  Stroke s;
  s.width = run.embolden;
  s.join = Stroke::Rounded;
  raster.addStroke(outline, s);
}

// The direction is not in the key, so the runs must share one. The reference holds until a later
// miss on this thread finds 20000 masks and clears them; growth of the map leaves it valid.
const GlyphMask& glyphMask(const GlyphRun& run, size_t i, PointF fraction) {
  thread_local std::unordered_map<Key, GlyphMask, KeyHash> masks;
  Key key{run.face,         run.glyphs[i],       float(run.size),   float(run.stretch),
          float(run.slant), float(run.embolden), float(fraction.x), float(fraction.y)};
  auto found = masks.find(key);
  if (found != masks.end()) return found->second;
  if (masks.size() >= kMostMasks) masks.clear();
  return masks.emplace(key, draw(run, i, fraction)).first->second;
}

}  // namespace vr
