// All that is said about a font when it is asked for. Every other description of a font passes through it.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "platform/base/units.h"

namespace vr {

struct FontCharFormat;
struct FONTDESC;
struct IFont;
struct LOGFONT;

inline constexpr uint16_t kNormalFontWeight = 400, kBoldFontWeight = 700;
inline constexpr int32_t kSmallestFontSize = 20, kLargestFontSize = 32760;  // twips

struct FontKey {
  std::string face;
  uint8_t family = 0, pitch = 0;  // the high and the low four bits of one byte; they do not tell fonts apart
  uint8_t charSet = 0;
  int32_t size = 0;  // the height of the characters in twips
  bool italic = false, underline = false, strikeout = false;
  uint16_t weight = kNormalFontWeight;

  bool operator==(const FontKey&) const = default;
  uint8_t pitchAndFamily() const { return pitch | family; }
  void setPitchAndFamily(uint8_t both) {
    family = both & 0xF0;
    pitch = both & 0x0F;
  }

  static FontKey from(const LOGFONT&);             // its height is taken for the size
  static std::optional<FontKey> from(IFont&);      // in whole points; none when a property cannot be read
  FontKey changedBy(const FontCharFormat&) const;  // Changes what the format's mask names.
  LOGFONT toLogFont(int32_t height) const;
  FontCharFormat toCharFormat() const;
  FONTDESC toFontDesc() const;
};

}  // namespace vr
