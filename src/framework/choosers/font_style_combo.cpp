/*
 * Lists the styles of a face, sorted by weight, with the upright style before the italic one. The
 * data of a row hold the weight and the slant, and styleAt() rebuilds the style from them, so the
 * names are only for display. Refilling the box carries the selection over through SelectStyle(),
 * which settles for a near style if the exact one is missing. A character format is converted to
 * and from the selection.
 */
#include "framework/choosers/font_style_combo.h"

#include "framework/app/message.h"
#include "framework/choosers/font_combos.h"
#include "framework/draw/font_key.h"
#include "platform/draw/font_catalog.h"
#include "text_ids.h"

namespace vr {
namespace {

constexpr uintptr_t kItalicRow = 0x10000;  // A row's data are this bit and the weight.

std::string usualStyleName(QMFontStyleCombo::Style style) {
  // The bits add up to an index from 0 to 3, so the four texts must be in the order plain, bold,
  // italic, bold italic.
  constexpr uint32_t kBold = 1, kItalic = 2;
  return resourceText(textId::fontStyles + (style.weight > kNormalFontWeight ? kBold : 0) +
                      (style.italic ? kItalic : 0));
}

}  // namespace

void QMFontStyleCombo::FillStyles(CDC&, std::string_view faceName, uint32_t fontType) {
  // Must be read before the rows are removed. Without a selection this is the default style.
  const Style selected = GetCurSelStyle();
  ResetContent();
  if (fontType & TRUETYPE_FONTTYPE)  // No device has fonts of its own.
    for (const FontFace* face : facesOf(faceName)) addStyle(face->styleName, {face->weight, face->italic});
  // A single default style is treated like an empty list: both give way to two weights, each
  // upright and italic.
  if (GetCount() == 0 || (GetCount() == 1 && styleAt(0) == Style())) {
    ResetContent();
    for (int32_t weight : {kNormalFontWeight, kBoldFontWeight}) {
      addStyle({}, {.weight = weight});
      addStyle({}, {.weight = weight, .italic = true});
    }
  }
  SelectStyle(selected);
}

void QMFontStyleCombo::addStyle(std::string name, Style style) {
  if (name.empty()) name = usualStyleName(style);
  // The first style with a name keeps it.
  if (FindStringExact(-1, name) != CB_ERR) return;
  auto standsBefore = [&](Style other) {
    return other.weight < style.weight || (other.weight == style.weight && style.italic && !other.italic);
  };
  int row = 0;
  while (row < GetCount() && standsBefore(styleAt(row))) ++row;
  // Cutting the weight to 16 bits keeps it clear of the italic bit: 700 in italics is stored as
  // 0x102BC.
  SetItemData(InsertString(row, name), uint16_t(style.weight) | (style.italic ? kItalicRow : 0));
}

QMFontStyleCombo::Style QMFontStyleCombo::styleAt(int row) const {
  const uintptr_t data = GetItemData(row);
  return {uint16_t(data), (data & kItalicRow) != 0};
}

void QMFontStyleCombo::SelectStyle(Style wanted) {
  const int count = GetCount();
  if (count == 0) return;
  // Limited to the heaviest row, so that the search below has something to find.
  const int32_t atLeast = std::min(wanted.weight, styleAt(count - 1).weight);
  // Takes the lightest weight that is not below the wanted one, then looks for the slant. With 400
  // and 700 listed, each upright and italic, a wish for 600 italic stops at 700 upright and moves
  // on to 700 italic. If that weight has no such slant, the first row of the weight is selected.
  int candidate = 0;
  while (candidate < count - 1 && styleAt(candidate).weight < atLeast) ++candidate;
  wanted.weight = styleAt(candidate).weight;
  int row = candidate;
  while (row < count && styleAt(row) != wanted) ++row;
  SetCurSel(row < count ? row : candidate);
}

QMFontStyleCombo::Style QMFontStyleCombo::GetCurSelStyle() const {
  const int row = GetCurSel();
  return row >= 0 ? styleAt(row) : Style();
}

void QMFontStyleCombo::GetStyle(FontCharFormat& format) const {
  const Style style = GetCurSelStyle();
  format.weight = uint32_t(style.weight);
  // Only the italic bit changes; the other effects of the format are kept.
  format.effects = style.italic ? format.effects | CFE_ITALIC : format.effects & ~CFE_ITALIC;
  format.mask |= CFM_BOLD | CFM_ITALIC;
}

void QMFontStyleCombo::SetStyle(const FontCharFormat& format) {
  // A property that the mask leaves out counts as normal weight or upright, whatever its field
  // contains.
  SelectStyle({.weight = format.mask & CFM_BOLD ? int32_t(format.weight) : kNormalFontWeight,
               .italic = format.mask & CFM_ITALIC && format.effects & CFE_ITALIC});
}

}  // namespace vr
