/*
 * Compares the sample from before with the one the user has edited and gives what should be
 * applied to the whole text. A part counts if its value differs or if `chosen` says that the user
 * picked it again. The second case matters for mixed text: picking red where the beginning is red
 * already still colours the rest.
 */
#include "designer/format/text/changed_look.h"

#include "platform/base/enum_size.h"

namespace vr {

FontCharFormat GetFontChanges(const FontKey& before, const FontKey& now, uint32_t chosen) {
  // Starts with all of `now`; `same` then takes the untouched parts out of the mask.
  FontCharFormat changes = now.toCharFormat();
  // One list offers bold and italic together. Who has chosen one of them alone may have meant to add it, so
  // the rest of the text keeps the other one, unless that has changed too.
  const bool isOneAlone = (now.weight > kNormalFontWeight) != now.italic;
  // From regular to bold, with both bits chosen: the bits are dropped, the weight differs and
  // stays in the mask, italic is equal and leaves it. Italic passages so become bold italic. If
  // bold was merely picked again, the bits stay and both are applied.
  if (isOneAlone && (before.weight != now.weight || before.italic != now.italic))
    chosen &= ~(CFM_BOLD | CFM_ITALIC);
  // For a pair such as face and character set, one chosen bit is enough to keep both.
  const auto same = [&](uint32_t bits, bool isSame) {
    if (isSame && !(chosen & bits)) changes.mask &= ~bits;
  };
  same(CFM_FACE | CFM_CHARSET, before.face == now.face && before.charSet == now.charSet);
  same(CFM_SIZE, before.size == now.size);
  same(CFM_BOLD, before.weight == now.weight);
  same(CFM_ITALIC, before.italic == now.italic);
  same(CFM_UNDERLINE, before.underline == now.underline);
  same(CFM_STRIKEOUT, before.strikeout == now.strikeout);
  return changes;
}

static FontCharFormat changedFont(const LogicalFont* before, const LogicalFont* now, uint32_t chosen) {
  // Equal pointers mean equal fonts, but a part chosen again must still get through. With no font
  // before, the new one counts in full.
  if (!now || (before == now && !chosen)) return {};
  return before ? GetFontChanges(before->GetKey(), now->GetKey(), chosen) : now->GetCharFormat();
}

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
  // The changes are applied to the font's key, which must come out equal. An unset colour matches
  // any.
  return font.changedBy(changes.font) == font && (!changes.colour || look.GetColour() == *changes.colour);
}

bool IsIndentMeant(const FormatSample& before, const FormatSample& now, Indent which) {
  // In the order of Indent.
  constexpr StringAttribute kAttributes[] = {StringAttribute::FirstLineIndent, StringAttribute::LeftIndent,
                                             StringAttribute::RightIndent};
  // This guards the number of entries, not their order.
  static_assert(std::size(kAttributes) == enumSize<Indent>());
  return FormatSample::Chosen::has(now.chosen.string, kAttributes[int(which)]) ||
         now.paragraph.indent(which) != before.paragraph.indent(which);
}

bool IsAlignmentMeant(const FormatSample& before, const FormatSample& now) {
  return FormatSample::Chosen::has(now.chosen.object, ObjectAttribute::HorAlignment) ||
         now.paragraph.alignment != before.paragraph.alignment;
}

bool IsLineSpacingMeant(const FormatSample& before, const FormatSample& now) {
  // The same number under another type is another spacing, so both are compared.
  return now.chosen.lineSpacing || now.paragraph.lineSpacing != before.paragraph.lineSpacing ||
         now.paragraph.lineSpacingType != before.paragraph.lineSpacingType;
}

bool AreParagraphsMeant(const FormatSample& before, const FormatSample& now) {
  // The first comparison catches a difference anywhere in the paragraph format. The others add
  // what was chosen again with the same value.
  return now.paragraph != before.paragraph || IsLineSpacingMeant(before, now) ||
         IsAlignmentMeant(before, now) ||
         std::ranges::any_of(kIndents, [&](Indent which) { return IsIndentMeant(before, now, which); });
}

}  // namespace vr
