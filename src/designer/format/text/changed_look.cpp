#include "designer/format/text/changed_look.h"

namespace vr {
namespace {

FontCharFormat changedFont(const LogicalFont* before, const LogicalFont* now, uint32_t chosen) {
  if (!now || (before == now && !chosen)) return {};
  FontCharFormat changes = now->GetCharFormat();
  if (!before) return changes;
  const FontKey one = before->GetKey(), other = now->GetKey();
  // One list offers both, so one that has changed may have been all that was meant.
  if (one.weight != other.weight || one.italic != other.italic) chosen &= ~(CFM_BOLD | CFM_ITALIC);
  const auto same = [&](uint32_t bits, bool isSame) {
    if (isSame && !(chosen & bits)) changes.mask &= ~bits;
  };
  same(CFM_FACE | CFM_CHARSET, one.face == other.face && one.charSet == other.charSet);
  same(CFM_SIZE, one.size == other.size);
  same(CFM_BOLD, one.weight == other.weight);
  same(CFM_ITALIC, one.italic == other.italic);
  same(CFM_UNDERLINE, one.underline == other.underline);
  same(CFM_STRIKEOUT, one.strikeout == other.strikeout);
  return changes;
}

}  // namespace

TextLook GetChangedLook(const FormatSample& before, const FormatSample& now) {
  TextLook changes{.font =
                       changedFont(before.fontColour.GetFont(), now.fontColour.GetFont(), now.chosen.font)};
  if (now.chosen.textColour || now.fontColour.GetColour() != before.fontColour.GetColour())
    changes.colour = now.fontColour.GetColour();
  if (now.characterSpacing != before.characterSpacing) changes.characterSpacing = now.characterSpacing;
  return changes;
}

}  // namespace vr
