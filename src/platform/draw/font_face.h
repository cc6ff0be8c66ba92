// One face of a font file. Faces live as long as the program; any thread may use them.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/draw/path.h"

struct hb_face_t;

namespace vr {

struct FontFace {
  std::string family;          // "Liberation Sans"
  std::string postScriptName;  // "LiberationSans-Bold"
  int weight = 400;
  bool italic = false, fixedPitch = false, serif = false;

  // In the font's own units, upwards: descents are positive numbers below the baseline.
  int unitsPerEm = 1000;
  int ascent = 0, descent = 0;  // the cell: winAscent, winDescent
  int typographicAscent = 0, typographicDescent = 0, lineGap = 0;
  int capitalHeight = 0, averageWidth = 0, maximumWidth = 0;
  int underlinePosition = 0, underlineThickness = 0, strikeOutPosition = 0, strikeOutThickness = 0;
  double italicAngle = 0;  // degrees, negative leans to the right
  RectF box;               // around every glyph: top > bottom

  virtual std::string_view file() const = 0;              // the whole font file
  virtual unsigned indexInFile() const = 0;               // in a collection
  virtual hb_face_t* harfbuzz() const = 0;                // borrowed
  virtual uint32_t glyph(char32_t) const = 0;             // 0 when the face lacks it
  virtual int advance(uint32_t glyph) const = 0;          // unhinted, in the font's units
  virtual const Path& outline(uint32_t glyph) const = 0;  // in the font's units, y upwards

 protected:
  virtual ~FontFace() = default;
};

}  // namespace vr
