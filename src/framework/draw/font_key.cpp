/*
 * Turns font descriptions into a FontKey and back: LOGFONT, OLE fonts and character formats come
 * in, and LOGFONT, character formats and FONTDESC go out. A key holds its size in twips, so the
 * OLE conversions scale it, while a LOGFONT gets its height from the caller. A partial format is
 * laid over an existing key, and one table of effects serves both directions of character formats.
 */
#include "framework/draw/font_key.h"

#include "framework/draw/char_format.h"
#include "platform/com/bstr.h"
#include "platform/com/font.h"
#include "platform/com/variant.h"
#include "platform/draw/font.h"

namespace vr {
namespace {

constexpr uint8_t kProofQuality = 2;
// An OLE font has its size in points, as a currency amount: in ten-thousandths.
constexpr int64_t kCurrencyUnitsPerTwip = 10000 / kTwipsPerPoint;

// The bit of an effect is the same in a character format's mask and in its effects.
constexpr struct {
  uint32_t bit;
  bool FontKey::*isOn;
} kEffects[] = {
    {CFE_ITALIC, &FontKey::italic},
    {CFE_UNDERLINE, &FontKey::underline},
    {CFE_STRIKEOUT, &FontKey::strikeout},
};

}  // namespace

FontKey FontKey::from(const LOGFONT& font) {
  FontKey key{.face = font.faceName,
              .charSet = font.charSet,
              .size = font.height,
              .italic = font.italic,
              .underline = font.underline,
              .strikeout = font.strikeOut,
              .weight = uint16_t(font.weight)};
  key.setPitchAndFamily(font.pitchAndFamily);
  return key;
}

// The size arrives as a currency amount and is converted in place to an unsigned 16-bit integer,
// which rounds it: 9.75 points become 10, so 200 twips. A size that does not fit fails the
// conversion and gives no key. Family and pitch stay 0.
std::optional<FontKey> FontKey::from(IFont& font) {
  Bstr name;
  int16_t charSet = 1, weight = 0;
  int32_t italic = 0, underline = 0, strikeout = 0;
  VARIANT points{};
  points.vt = VT_CY;
  if (failed(font.get_Name(name.out())) || failed(font.get_Charset(&charSet)) ||
      failed(font.get_Size(&points.cyVal)) || failed(VariantChangeType(&points, &points, 0, VT_UI2)) ||
      failed(font.get_Italic(&italic)) || failed(font.get_Underline(&underline)) ||
      failed(font.get_Strikethrough(&strikeout)) || failed(font.get_Weight(&weight)))
    return {};
  return FontKey{.face = name.text(),
                 .charSet = uint8_t(charSet),
                 .size = points.uiVal * kTwipsPerPoint,
                 .italic = italic != 0,
                 .underline = underline != 0,
                 .strikeout = strikeout != 0,
                 .weight = uint16_t(weight)};
}

FontKey FontKey::changedBy(const FontCharFormat& format) const {
  FontKey key = *this;
  if (format.mask & (CFM_FACE | CFM_CHARSET)) {  // the two make one face, and change together
    key.face = format.faceName;
    key.charSet = format.charSet;
    key.setPitchAndFamily(format.pitchAndFamily);
  }
  if (format.mask & CFM_SIZE) key.size = int32_t(format.size);
  // The mask's bold bit stands for the whole weight: the number is copied, and no bold effect is
  // consulted.
  if (format.mask & CFM_BOLD) key.weight = uint16_t(format.weight);
  // An effect named in the mask but absent from the effects is switched off; one not named keeps
  // its value.
  for (auto& effect : kEffects)
    if (format.mask & effect.bit) key.*effect.isOn = format.effects & effect.bit;
  return key;
}

LOGFONT FontKey::toLogFont(int32_t height) const {
  return {.height = height,
          .weight = weight,
          .italic = italic,
          .underline = underline,
          .strikeOut = strikeout,
          .charSet = charSet,
          .quality = kProofQuality,
          .pitchAndFamily = pitchAndFamily(),
          .faceName = face};
}

// The mask names the whole font, so an effect bit left at 0 means off, and
// FontManager::GetFontFromCharFormat accepts the result.
FontCharFormat FontKey::toCharFormat() const {
  FontCharFormat format{.mask = FontCharFormat::kWholeFont,
                        .faceName = face,
                        .charSet = charSet,
                        .pitchAndFamily = pitchAndFamily(),
                        .size = uint32_t(size),
                        .weight = weight};
  for (auto& effect : kEffects)
    if (this->*effect.isOn) format.effects |= effect.bit;
  return format;
}

// A size of 240 twips gives 240 * 500 = 120000, which is 12 points as a currency amount.
FONTDESC FontKey::toFontDesc() const {
  return {.name = face,
          .size = {size * kCurrencyUnitsPerTwip},
          .weight = int16_t(weight),
          .charset = charSet,
          .italic = italic,
          .underline = underline,
          .strikethrough = strikeout};
}

}  // namespace vr
