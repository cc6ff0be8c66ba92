/*
 * Reads a font record and the colour record that may come next, and makes one look of them. The
 * stored font becomes the key by which the font manager finds a font. The look is assigned last,
 * so a failure leaves the caller's as it was.
 */
#include "engine/older/text_look.h"

#include "engine/older/next_record.h"
#include "framework/draw/font_manager.h"

namespace vr::older {
namespace {

constexpr uint16_t kLastPitch = 2;
enum Style : uint8_t { Italic = 1, Underline = 2, Strikeout = 4 };

struct StoredFont {
  std::string face;
  uint16_t family = 0, pitch = 0, charSet = 0, points = 0;
  uint8_t style = 0;
  uint16_t weight = 0;

  // A pitch above 2 counts as 0: family 0x20 with pitch 2 gives 0x22, with pitch 5 only 0x20.
  // Points become twips before the limits apply, so 12 points are 240.
  FontKey key() const {
    FontKey key{.face = face,
                .charSet = uint8_t(charSet),
                .size = std::clamp(points * kTwipsPerPoint, kSmallestFontSize, kLargestFontSize),
                .italic = bool(style & Italic),
                .underline = bool(style & Underline),
                .strikeout = bool(style & Strikeout),
                .weight = weight};
    // One byte has both: the family in its upper half, the pitch below.
    key.setPitchAndFamily(uint8_t(family & 0xF0) | uint8_t(pitch > kLastPitch ? 0 : pitch));
    return key;
  }
};
constexpr StoredFields kStoredFont{
    {43},
    {storedAt<&StoredFont::face>(0, 32), storedAt<&StoredFont::family>(32), storedAt<&StoredFont::pitch>(34),
     storedAt<&StoredFont::charSet>(36), storedAt<&StoredFont::points>(38), storedAt<&StoredFont::style>(40),
     storedAt<&StoredFont::weight>(41)}};

}  // namespace

ErrorCode readTextLook(QMTLVFile& stream, FontManager& fonts, RDFontColour& look) {
  StoredFont stored;
  if (auto e = kStoredFont.read(stream, kFont, stored)) return e;
  LogicalFont* font = fonts.GetFont(stored.key());
  if (!font) return QMSetError(error::memoryFull);
  // These zeros stay if no colour record follows, and are then read as black.
  std::string colour(sizeof(uint32_t), '\0');
  if (isNext(stream, kColour, colour.size()))
    if (auto e = readRecord(stream, kColour, colour)) return e;
  look = RDFontColour(font, Color(ByteReader(colour).number<uint32_t>()));
  return 0;
}

}  // namespace vr::older
