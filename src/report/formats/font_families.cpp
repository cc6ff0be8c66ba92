/*
 * Lists the font faces by the names shown to people and finds them again: Fill adds a plain entry
 * for each accepted face and, unless scripts are ignored, one per accepted character set, and
 * indexes them by lower-case name for Find.
 */
#include "report/formats/font_families.h"

#include "framework/base/text.h"
#include "platform/draw/dc.h"
#include "platform/draw/font.h"

namespace vr {

// Every device here has the same fonts, and each face comes once with all its character sets.
void FontFamilyList::Fill(CDC&, uint8_t wanted) {
  for (const FontFamily& family : fontFamilies()) {
    if (fixedPitchOnly && !isFixedPitch(family.pitchAndFamily)) continue;
    const size_t before = entries_.size();
    auto add = [&](uint8_t charSet, std::string_view script) {
      entries_.push_back({CFM_FACE | CFM_CHARSET, family.name, std::string(script), charSet,
                          family.pitchAndFamily, family.scalable ? TRUETYPE_FONTTYPE : RASTER_FONTTYPE});
      byName_[lowerText(GetDisplayName(entries_.size() - 1))] = entries_.size() - 1;
    };
    for (uint8_t charSet : family.charSets) {
      if (charSet == MAC_CHARSET || (wanted != DEFAULT_CHARSET && charSet != wanted)) continue;
      // The plain entry waits for the first accepted character set, so a face with none gets no
      // entry.
      if (entries_.size() == before) add(DEFAULT_CHARSET, {});
      if (!ignoreScripts) add(charSet, scriptName(charSet));
    }
  }
}

// The pointer goes into entries_, so it holds only until Fill adds more.
const FontCharFormat* FontFamilyList::Find(std::string_view displayName) const {
  const auto found = byName_.find(lowerText(displayName));
  return found == byName_.end() ? nullptr : &entries_[found->second];
}

std::string FontFamilyList::GetDisplayName(size_t index) const {
  const FontCharFormat& entry = entries_.at(index);
  return entry.secondName.empty() ? entry.faceName : entry.faceName + " (" + entry.secondName + ")";
}

}  // namespace vr
