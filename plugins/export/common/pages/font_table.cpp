/*
 * Gives each distinct font one number and measures it once, however many pages use it. TurnTo maps
 * the fonts of a page to these entries and must run before the operator is used.
 */
#include "plugins/export/common/pages/font_table.h"

#include <algorithm>

namespace vr {

void FontTable::TurnTo(const PageContent& page) {
  ofPage_.clear();
  // The pointers stay valid while the table grows, because a deque does not move its elements on
  // push_back.
  for (const PageFont& font : page.fonts) ofPage_.push_back(&use(font));
  // The operator needs an answer for a page that lists no fonts: 200 twips are 10 points.
  if (ofPage_.empty()) ofPage_.push_back(&use({.face = "Arial", .size = 200}));
}

const UsedFont& FontTable::operator[](uint16_t fontOfPage) const {
  return *ofPage_[fontOfPage < ofPage_.size() ? fontOfPage : 0];
}

const UsedFont& FontTable::use(const PageFont& font) {
  const auto known = std::ranges::find(all_, font, &UsedFont::font);
  if (known != all_.end()) return *known;
  // A negative height asks for the character height, and 0 would select a default size.
  measuring_.SelectFont({.height = -std::max(font.size, 1),
                         .weight = font.weight,
                         .italic = font.italic,
                         .charSet = font.charSet,
                         .pitchAndFamily = font.pitchAndFamily,
                         .faceName = font.face});
  const TEXTMETRIC sizes = measuring_.GetTextMetrics();
  all_.push_back({all_.size(), font, sizes.ascent, sizes.descent, measuring_.GetTextExtent(" ").cx});
  return all_.back();
}

}  // namespace vr
