// The glyph of a character that needs no shaping.
#pragma once
#include "platform/draw/font_catalog.h"

namespace vr {

struct PlainGlyph {
  const FontFace* face;  // null: nothing to draw
  uint16_t glyph;
  double advance;  // ems
};

// Characters that only steer how a text is set.
constexpr bool isInvisible(char32_t c) {
  return c < ' ' || (c >= 0x7F && c < 0xA0) || (c >= 0x200B && c < 0x2010) || (c >= 0x202A && c < 0x202F) ||
         (c >= 0x2060 && c < 0x2070) || (c >= 0xFE00 && c < 0xFE10) || c == 0xFEFF;
}

// Takes the glyph from another face if this one lacks it, and the sign for a missing glyph if all do.
inline PlainGlyph plainGlyphOf(const FontFace& face, char32_t c) {
  FontFace::Letter letter = face.letter(c);
  const FontFace* drawn = &face;
  if (!letter.glyph) {
    if (isInvisible(c)) return {nullptr, 0, 0};
    if (auto* other = fallbackFace(c, face)) {
      drawn = other;
      letter = other->letter(c);
    } else {
      letter.advance = uint16_t(face.advance(0));
    }
  }
  return {drawn, letter.glyph, letter.advance / double(drawn->unitsPerEm)};
}

}  // namespace vr
