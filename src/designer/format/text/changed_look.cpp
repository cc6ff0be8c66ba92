#include "designer/format/text/changed_look.h"

namespace vr {
namespace {

FontCharFormat changedFont(const LogicalFont* before, const LogicalFont* now) {
  if (!now || before == now) return {};
  FontCharFormat changes = now->GetCharFormat();
  if (!before) return changes;
  const FontKey one = before->GetKey(), other = now->GetKey();
  const auto same = [&](uint32_t bits, bool isSame) {
    if (isSame) changes.mask &= ~bits;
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
  TextLook changes{.font = changedFont(before.fontColour.GetFont(), now.fontColour.GetFont())};
  if (now.fontColour.GetColour() != before.fontColour.GetColour())
    changes.colour = now.fontColour.GetColour();
  if (now.characterSpacing != before.characterSpacing) changes.characterSpacing = now.characterSpacing;
  return changes;
}

}  // namespace vr
