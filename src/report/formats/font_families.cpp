#include "report/formats/font_families.h"

#include "platform/draw/dc.h"

namespace vr {
namespace {

constexpr uint8_t kDefaultCharSet = 1, kMacCharSet = 77;
constexpr uint8_t kPitchBits = 3, kFixedPitch = 1;
constexpr uint32_t kRasterFont = 1, kOutlineFont = 4;  // an entry's `reserved`

}  // namespace

// Every device here has the same fonts, and each face comes once with all its character sets.
void FontFamilyList::Fill(CDC&, uint8_t wanted) {
  for (const FontFamily& family : fontFamilies()) {
    if (fixedPitchOnly && (family.pitchAndFamily & kPitchBits) != kFixedPitch) continue;
    const size_t before = entries_.size();
    auto add = [&](uint8_t charSet, std::string_view script) {
      entries_.push_back({CFM_FACE | CFM_CHARSET, family.name, std::string(script), charSet,
                          family.pitchAndFamily, family.scalable ? kOutlineFont : kRasterFont});
      byName_[GetDisplayName(entries_.size() - 1)] = entries_.size() - 1;
    };
    for (uint8_t charSet : family.charSets) {
      if (charSet == kMacCharSet || (wanted != kDefaultCharSet && charSet != wanted)) continue;
      if (entries_.size() == before) add(kDefaultCharSet, {});
      if (!ignoreScripts) add(charSet, scriptName(charSet));
    }
  }
}

const FontCharFormat* FontFamilyList::Find(std::string_view displayName) const {
  const auto found = byName_.find(std::string(displayName));
  return found == byName_.end() ? nullptr : &entries_[found->second];
}

std::string FontFamilyList::GetDisplayName(size_t index) const {
  const FontCharFormat& entry = entries_.at(index);
  return entry.secondName.empty() ? entry.faceName : entry.faceName + " (" + entry.secondName + ")";
}

}  // namespace vr
