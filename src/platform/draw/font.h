// Fonts: the layer's own first, then the system's. Text is measured unhinted and without kerning at 1440
// units an inch, from one advance table for each font, so that screen, printer and every machine agree.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

namespace vr {

struct LOGFONT {
  int32_t height = 0;      // < 0: em height, > 0: cell height (ascent + descent), 0: the default
  int32_t width = 0;       // average width; 0: the font's own
  int32_t escapement = 0;  // tenths of a degree, counter-clockwise
  // Only kept, like the precisions and the quality: it changes no drawing.
  int32_t orientation = 0;
  int32_t weight = 400;
  bool italic = false, underline = false, strikeOut = false;
  uint8_t charSet = 0, outPrecision = 0, clipPrecision = 0, quality = 0, pitchAndFamily = 0;
  std::string faceName;
  bool operator==(const LOGFONT&) const = default;
};
struct TEXTMETRIC {
  int32_t height = 0, ascent = 0, descent = 0, internalLeading = 0, externalLeading = 0, aveCharWidth = 0,
          maxCharWidth = 0, weight = 0, overhang = 0;
  uint8_t firstChar = 0, lastChar = 0, defaultChar = 0, breakChar = 0, italic = 0, underlined = 0,
          struckOut = 0, pitchAndFamily = 0, charSet = 0;
};

inline constexpr uint8_t ANSI_CHARSET = 0, DEFAULT_CHARSET = 1, MAC_CHARSET = 77, SHIFTJIS_CHARSET = 128;
// The kinds of fonts.
inline constexpr uint32_t RASTER_FONTTYPE = 1, DEVICE_FONTTYPE = 2, TRUETYPE_FONTTYPE = 4;
constexpr bool isFixedPitch(uint8_t pitchAndFamily) {
  return (pitchAndFamily & 3) == 1;
}

struct FontFamily {
  std::string name;
  uint8_t pitchAndFamily = 0;
  bool scalable = true;
  std::vector<uint8_t> charSets;
};
std::vector<FontFamily> fontFamilies();                // by name, without case; the substituted names too
std::string substituteFor(std::string_view faceName);  // the family whose files are used for it
std::string_view scriptName(uint8_t charSet);          // "Greek"; empty for others than those of fontFamilies
// The code page of texts that are stored in bytes; 1252 for character sets that have none.
uint32_t codePageOf(uint8_t charSet);

}  // namespace vr
