// What the user has changed of a text's look. The rest of a text may look otherwise than its beginning, which
// the sample shows, and keeps that.
#pragma once
#include "designer/format/format_sample.h"
#include "report/commands/text/text_groups.h"

namespace vr {

// The font `now`, with a mask of what differs from the one before or was chosen again.
FontCharFormat GetFontChanges(const FontKey& before, const FontKey& now, uint32_t chosen = 0);
TextLook GetChangedLook(const FormatSample& before, const FormatSample& now);
inline bool isSameLook(const TextLook& changes) {
  return !changes.font.mask && !changes.colour && !changes.characterSpacing;
}

// Whether the changes would leave this font and colour as they are. The character spacing is not compared.
bool HasLook(const RDFontColour&, const TextLook& changes);

inline constexpr Indent kIndents[] = {Indent::Left, Indent::Right, Indent::FirstLine};
// Whether the user has changed this part of the paragraphs' format, or chosen it again.
bool IsIndentMeant(const FormatSample& before, const FormatSample& now, Indent);
bool IsAlignmentMeant(const FormatSample& before, const FormatSample& now);
bool IsLineSpacingMeant(const FormatSample& before, const FormatSample& now);
bool AreParagraphsMeant(const FormatSample& before, const FormatSample& now);

}  // namespace vr
