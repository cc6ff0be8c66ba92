#include "designer/format/text/changed_look.h"

namespace vr {
namespace {

FontCharFormat changedFont(const LogicalFont* before, const LogicalFont* now, uint32_t chosen) {
  if (!now || (before == now && !chosen)) return {};
  FontCharFormat changes = now->GetCharFormat();
  if (!before) return changes;
  const FontKey one = before->GetKey(), other = now->GetKey();
  // One list offers both. Who has chosen one of them alone may have meant to add it.
  const bool isOneAlone = (other.weight > kNormalFontWeight) != other.italic;
  if (isOneAlone && (one.weight != other.weight || one.italic != other.italic))
    chosen &= ~(CFM_BOLD | CFM_ITALIC);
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
  if (now.chosen.characterSpacing || now.characterSpacing != before.characterSpacing)
    changes.characterSpacing = now.characterSpacing;
  return changes;
}

bool HasLook(const RDFontColour& look, const TextLook& changes) {
  const FontKey font = look.GetFont() ? look.GetFont()->GetKey() : FontKey();
  return font.changedBy(changes.font) == font && (!changes.colour || look.GetColour() == *changes.colour);
}

bool IsIndentMeant(const FormatSample& before, const FormatSample& now, Indent which) {
  constexpr StringAttribute kAttributes[] = {StringAttribute::FirstLineIndent, StringAttribute::LeftIndent,
                                             StringAttribute::RightIndent};
  return FormatSample::Chosen::has(now.chosen.string, kAttributes[int(which)]) ||
         now.paragraph.indent(which) != before.paragraph.indent(which);
}

bool IsAlignmentMeant(const FormatSample& before, const FormatSample& now) {
  return FormatSample::Chosen::has(now.chosen.object, ObjectAttribute::HorAlignment) ||
         now.paragraph.alignment != before.paragraph.alignment;
}

bool IsLineSpacingMeant(const FormatSample& before, const FormatSample& now) {
  return now.chosen.lineSpacing || now.paragraph.lineSpacing != before.paragraph.lineSpacing ||
         now.paragraph.lineSpacingType != before.paragraph.lineSpacingType;
}

bool AreParagraphsMeant(const FormatSample& before, const FormatSample& now) {
  return now.paragraph != before.paragraph || IsLineSpacingMeant(before, now) ||
         IsAlignmentMeant(before, now) ||
         std::ranges::any_of(kIndents, [&](Indent which) { return IsIndentMeant(before, now, which); });
}

}  // namespace vr
