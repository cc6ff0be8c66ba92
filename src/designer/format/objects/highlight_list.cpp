/*
 * Turns highlight conditions into list rows: a text that states the comparison, and a small sample
 * in the look that results. The look comes from laying a condition over the object's own colours
 * and border, so what the condition leaves alone shows through. ShowConditions writes the texts
 * into the list box and DrawItem reads them back from there, while the sample comes straight from
 * the vector of conditions. Rows and vector must therefore agree in order and number, with one
 * extra row at the end that has a text but no sample.
 */
#include "designer/format/objects/highlight_list.h"

#include "framework/app/message.h"
#include "framework/base/number_text.h"
#include "framework/draw/draw_context.h"
#include "platform/window/application.h"
#include "report/formats/highlight_lines.h"
#include "text_ids.h"

namespace vr {

namespace highlight_list {

constexpr int kRowHeight = 24, kGap = 2, kTextGap = 7, kSampleMargin = 6;  // pixels
constexpr std::string_view kSampleText = "5.56";

// Used for the texts alone: the condition keeps its empty value.
std::string shownValue(const std::string& value) {
  return value.empty() ? "0" : value;
}

}  // namespace highlight_list

HighlightLook HighlightLook::Of(const RDFieldObject& object) {
  return {**object.GetAdornment(), object.GetFontColour()->GetColour()};
}

// Works on a copy, so each part that the condition does not set is still the object's own.
HighlightLook HighlightLook::When(const HighlightCondition& condition) const {
  HighlightLook look = *this;
  // The top byte of a condition's colour has flags, which cleanBackColour cuts off.
  const auto font = uint32_t(condition.fontColour), back = uint32_t(condition.backColour);
  if (!(font & kKeepsDefaultColour)) look.font = cleanBackColour(condition.fontColour);
  // The flag for the default is tested first, so a colour with both flags keeps the object's
  // background.
  if (!(back & kKeepsDefaultColour))
    look.border.backColour = back & kHasNoColour ? kNoColour : cleanBackColour(condition.backColour);
  // A border without lines of its own gives null here, and the object's four line styles stay.
  if (const HighlightLines* lines = highlightLinesOf(condition.border)) {
    look.border.leftLineStyle = lines->left;
    look.border.rightLineStyle = lines->right;
    look.border.topLineStyle = lines->top;
    look.border.bottomLineStyle = lines->bottom;
  }
  return look;
}

std::string HighlightConditionText(const HighlightCondition& condition) {
  using enum HighlightComparison;
  static constexpr const char* kSigns[] = {" = ", " <> ", " < ", " <= ", " > ", " >= "};
  // Ties the table to the enum: Between must follow the six plain comparisons, so that an index
  // below 6 has a sign.
  static_assert(std::size(kSigns) == size_t(Between));
  const std::string value = resourceText(textId::valueWord);
  std::string first = highlight_list::shownValue(condition.value1);
  if (size_t(condition.comparison) < std::size(kSigns))
    return value + kSigns[size_t(condition.comparison)] + first;

  std::string second = highlight_list::shownValue(condition.value2);
  // Compares as numbers, since as texts "10" would come before "9". What is no number counts as 0.
  // Only these local texts change places, not the values in the condition.
  if (QMParseNumber(second).value_or(0) < QMParseNumber(first).value_or(0)) std::swap(first, second);
  if (condition.comparison == Between) return first + " <= " + value + " <= " + second;
  if (condition.comparison != NotBetween) return value;
  return value + " < " + first + " " + resourceText(textId::orWord) + " " + value + " > " + second;
}

// ---- The list

void VHighlightConditionList::Open(CDialog& dialog, uint16_t id) {
  SubclassDlgItem(id, dialog);
  SetItemHeight(0, highlight_list::kRowHeight);
}

// Rows that say the same stay, so that the user can go on dragging one.
void VHighlightConditionList::ShowConditions(int selected) {
  const int last = int(conditions_.size());
  // One turn more than there are conditions: row == last is "new item".
  for (int row = 0; row <= last; ++row) {
    const std::string text =
        row < last ? HighlightConditionText(conditions_[size_t(row)]) : resourceText(textId::newCondition);
    if (row < GetCount() && GetText(row) == text) continue;
    if (row < GetCount()) DeleteString(row);
    InsertString(row, text);
  }
  while (GetCount() > last + 1) DeleteString(last + 1);
  // Deleting the selected row above also loses the selection, so it is set again.
  if (GetCurSel() != selected) SetCurSel(selected);
  // A change of colour or border leaves the text as it was, so the rows kept above need painting
  // too.
  Invalidate();
}

bool VHighlightConditionList::DrawItem(DRAWITEMSTRUCT& item) {
  using namespace highlight_list;
  CDC& dc = *item.dc;
  const bool selected = item.state & ODS_SELECTED;
  const int sampleRight = item.box.left + 2 * item.box.height();  // The sample is twice as wide as high.
  dc.FillSolidRect(item.box, GetSysColor(COLOR_WINDOW));
  if (item.item < 0) return true;
  // The selection colour starts right of the sample, which so keeps its true look. In a box 24
  // high that starts at 0, the sample ends at 48, the bar starts at 50 and the text at 55.
  dc.FillSolidRect({sampleRight + kGap, item.box.top, item.box.right, item.box.bottom},
                   GetSysColor(selected ? COLOR_HIGHLIGHT : COLOR_WINDOW));

  dc.SelectFont(GetFont());
  dc.SetBkOpaque(false);
  dc.SetTextColor(GetSysColor(selected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
  Rect text = item.box;
  text.left = sampleRight + kTextGap;
  dc.DrawText(GetText(item.item), text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);

  if (size_t(item.item) < conditions_.size())
    drawSample(dc, {item.box.left, item.box.top, sampleRight, item.box.bottom},
               own_.When(conditions_[size_t(item.item)]));
  return true;
}

void VHighlightConditionList::drawSample(CDC& dc, const Rect& room, const HighlightLook& look) const {
  using namespace highlight_list;
  {
    // The context works in twips and ends with this block, before the text is placed in pixels.
    QMDrawContext context(dc);
    const Rect content{room.left + kSampleMargin, room.top + kSampleMargin, room.right - kSampleMargin,
                       room.bottom - kSampleMargin};
    look.border.Draw(context.DeviceRectToTwips(content), context);
  }
  // Relies on the font and the transparent background that DrawItem has set; an opaque one would
  // cover the back colour behind the digits.
  dc.SetTextColor(look.font);
  Rect text = room;
  dc.DrawText(kSampleText, text, DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX);
}

}  // namespace vr
