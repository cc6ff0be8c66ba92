/*
 * Carries formats between the callers' records and the document's styles. On the way in, apply
 * copies the fields whose mask is set into an existing style and leaves the others alone; on the
 * way out, fontOf, styleOf and formatOf fill a record without a mask. Sizes are 16.16 points in
 * the records and whole half points in the styles, so both directions shift by 15 bits.
 */
#include "plugins/text/vrpaig80/formats.h"

#include <algorithm>

#include "platform/base/text.h"
#include "plugins/text/vrpaig80/layout.h"

namespace vr::textEngine {
namespace {

constexpr size_t kLongestFace = 63;  // characters

template <class Field>
bool isSet(const Field& mask) {
  // Looking at single bytes lets one test serve numbers and the face array alike. A mask with just
  // some bits set, such as 1 in an int16_t, counts as not set.
  const auto* bytes = reinterpret_cast<const uint8_t*>(&mask);
  return std::all_of(bytes, bytes + sizeof mask, [](uint8_t byte) { return byte == 0xFF; });
}

template <class Member, class Field>
void take(Member& member, const Field& field, const Field& mask) {
  if (isSet(mask)) member = Member(field);
}

std::string faceOf(const EngineFont& font) {
  // A name that fills the array without a closing zero ends at the array's end. The cut below
  // counts characters, not bytes, so that no character is split.
  std::string_view face(font.face, size_t(std::ranges::find(font.face, '\0') - font.face));
  size_t end = 0;
  for (size_t characters = 0; characters < kLongestFace && end < face.size(); ++characters)
    nextCharacter(face, end);
  return std::string(face.substr(0, end));
}

}  // namespace

void apply(CharacterStyle& style, const EngineFont& font, const EngineFont& mask) {
  if (isSet(mask.face)) style.face = faceOf(font);
  take(style.pitchAndFamily, font.pitchAndFamily, mask.pitchAndFamily);
  take(style.charSet, font.charSet, mask.charSet);
}

void apply(CharacterStyle& style, const EngineStyle& from, const EngineStyle& mask) {
  take(style.bold, from.bold, mask.bold);
  take(style.italic, from.italic, mask.italic);
  take(style.underline, from.underline, mask.underline);
  take(style.strikeOut, from.strikeOut, mask.strikeOut);
  take(style.textColour, from.textColour.value, mask.textColour.value);
  take(style.backColour, from.backColour.value, mask.backColour.value);
  // 12.5 points are 819200 in 16.16, and 819200 >> 15 is 25; anything finer than half a point is
  // dropped.
  take(style.halfPoints, from.size >> 15, mask.size);  // from points in 16.16
  take(style.characterSpacing, from.characterSpacing, mask.characterSpacing);
}

void apply(ParagraphStyle& style, const EngineParagraph& from, const EngineParagraph& mask) {
  take(style.justification, from.justification, mask.justification);
  take(style.leftIndent, from.leftIndent, mask.leftIndent);
  take(style.rightIndent, from.rightIndent, mask.rightIndent);
  take(style.firstLineIndent, from.firstLineIndent, mask.firstLineIndent);
  take(style.lineSpacing, from.lineSpacing, mask.lineSpacing);
  take(style.exactSpacing, from.exactSpacing, mask.exactSpacing);
}

EngineFont fontOf(const CharacterStyle& style) {
  EngineFont font{};
  // One byte less than the array is copied into the zeroed record, so a closing zero remains
  // however long the face is.
  style.face.copy(font.face, sizeof font.face - 1);
  font.pitchAndFamily = style.pitchAndFamily;
  font.charSet = style.charSet;
  return font;
}

EngineStyle styleOf(const Style& style) {
  const auto flag = [](bool on) {
    return int16_t(on ? -1 : 0);
  };
  const CharacterStyle& look = style.look;
  return {flag(look.bold),       flag(look.italic),           flag(look.underline),
          flag(look.strikeOut),  {uint32_t(look.textColour)}, {uint32_t(look.backColour)},
          look.halfPoints << 15, look.characterSpacing,       measuresOf(style).ascent};
}

EngineParagraph formatOf(const ParagraphStyle& style) {
  return {style.justification,   style.leftIndent,  style.rightIndent,
          style.firstLineIndent, style.lineSpacing, style.exactSpacing};
}

}  // namespace vr::textEngine
