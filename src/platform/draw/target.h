// What a device context draws on: a window, a bitmap, a printed page, a recording.
//
// CDC keeps the state (mapping, pens, brushes, fonts, clip region) and does once what all targets share:
// background boxes, underlines, dashes, fallback fonts, alignment, ends of lines. A target gets finished
// primitives and keeps nothing between two calls but the clip.
//
// Coordinates are device units, y downwards. The unit (x, y) covers the square from x to x + 1: areas end
// between units, a line of width 1 runs through their middle. Fractions come up wherever the drawing has
// them; a screen may round them, a page keeps them.
//
// A window needs no target of its own: bitmapTarget draws on pixels that the toolkit then shows. A screen may
// have several pixels where programs count one unit, or one and a half. CDC sees to that: programs go on in
// units, and the target gets all coordinates in pixels.
#pragma once
#include <memory>
#include <optional>
#include <span>

#include "platform/draw/dc.h"
#include "platform/draw/font_face.h"
#include "platform/draw/path.h"

namespace vr {

struct DeviceInfo {
  // A display gets whole units where sides are upright. A recording gets lines where they were asked for;
  // others, where they run through the middle of units.
  enum Technology : int { Display = 1, Printer = 2, Recording = 5 } technology = Display;
  int dpiX = 96, dpiY = 96;
  Size size;     // what can be drawn on, in device units
  Size paper;    // the whole page of a printer; {} for others
  Point margin;  // where the drawable part begins on the page
  int bitsPerPixel = 32;
  Transform toPixels;  // from units to the target's own coordinates; only screens have another one
};

// How an area is painted: solid, or with a pattern of 8 x 8 cells that repeats in both directions.
struct Fill {
  Color color{};  // The colour of the pattern's bits that are set, or of the whole area.
  Color back{};   // The colour of the other bits, if the fill is opaque.
  bool solid = true, opaque = true;
  bool evenOdd = true;      // what counts as inside; false: by winding number
  uint8_t pattern[8] = {};  // the top row and the left bit first
  // The pattern as lines, numbered as in Brush, for targets that draw finer than cells; -1 for none.
  int hatch = -1;
  PointF origin;               // the corner of one pattern
  double cell = 1;             // side of a cell in device units
  int operation = R2_COPYPEN;  // most others need the pixels below; a page may copy in their place
};

struct Stroke {
  Color color{};
  PenStyle style = PenStyle::Solid;  // what the dashes are, for recordings
  double width = 1;                  // in device units; in recordings 0 is the thinnest line
  std::span<const double> dashes;    // line, gap, line, gap ... in device units; none: solid
  enum End : uint8_t { Flat, Square, Round } end = Flat;
  enum Join : uint8_t { Miter, Bevel, Rounded } join = Miter;
  double miterLimit = 10;  // longer corners, in proportion to the width, are cut off
  int operation = R2_COPYPEN;
};

// Glyphs of a shaped run that together stand for some of its characters.
struct GlyphCluster {
  size_t firstGlyph = 0, glyphCount = 0;
  size_t firstCharacter = 0, characterCount = 0;  // Within a cluster they are in the order of reading.
  double width = 0;
};

// Glyphs of one face on one baseline, from left to right. Fallback fonts make runs of their own, and so does
// each shaped word. In a run without clusters each glyph stands for one character.
struct GlyphRun {
  const FontFace* face = nullptr;
  double size = 0;         // height of an em in device units
  double stretch = 1;      // width of glyphs in proportion to their natural one
  PointF origin;           // where the baseline begins
  PointF direction{1, 0};  // The direction of the baseline, of length 1. With {0, -1} the text runs upwards.
  double width = 0;        // The run's length along the baseline.
  std::span<const uint32_t> glyphs;
  std::span<const double> positions;  // Where each glyph stands along the baseline, from the origin.
  std::span<const char32_t> characters;
  Color color{};
  double slant = 0;               // for a face without italics: x grows by slant * height above the baseline
  double embolden = 0;            // for a face without a bold: outlines are stroked too, this wide
  const LOGFONT* font = nullptr;  // as it was selected, in logical units

  // The clusters of a shaped run; other runs have none.
  std::span<const GlyphCluster> clusters;  // from left to right
  std::span<const double> rises;           // How far each glyph stands above the baseline.
  bool rightToLeft = false;                // The last cluster is read first.

  double riseOf(size_t glyph) const { return rises.empty() ? 0 : rises[glyph]; }
  PointF placeOf(size_t glyph) const {
    const double rise = riseOf(glyph), along = positions[glyph] + rise * slant * stretch;
    return {origin.x + direction.x * along + direction.y * rise,
            origin.y + direction.y * along - direction.x * rise};
  }
};

// What can be seen: the points inside one of the boxes and inside every path. No boxes: nothing.
struct Clip {
  std::vector<Rect> boxes;  // do not overlap
  std::vector<Path> paths;  // by winding number; only metafiles bring them
};

struct DrawTarget {
  virtual ~DrawTarget() = default;
  virtual const DeviceInfo& device() const = 0;
  virtual void setClip(const Clip*) = 0;  // Replaces the clip from before. With null nothing is clipped.
  virtual void fill(const Path&, const Fill&) = 0;
  virtual void stroke(const Path&, const Stroke&) = 0;
  virtual void text(const GlyphRun&) = 0;
  // The part `from` of the picture in the place to which `to` brings the square from (0, 0), the picture's
  // upper left corner, to (1, 1). Half transparent pixels mix. Operations other than SRCCOPY need the pixels
  // below.
  virtual void picture(const Bitmap&, Rect from, const Transform& to, uint32_t operation) = 0;
  virtual std::optional<Color> pixel(Point) const { return {}; }
};

std::shared_ptr<DrawTarget> measuringTarget(const DeviceInfo&);  // takes every drawing and shows none
std::shared_ptr<DrawTarget> bitmapTarget(std::shared_ptr<Bitmap>);
// For a screen: `size` units lie on the pixels to which the transform brings them.
std::shared_ptr<DrawTarget> bitmapTarget(std::shared_ptr<Bitmap>, Size size, const Transform& toPixels);
// A small picture for a fine screen, for whoever draws it by other means. Its edges stay sharp.
Bitmap enlarged(const Bitmap&, double times);

}  // namespace vr
