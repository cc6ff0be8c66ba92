#include "framework/controls/row_text.h"

#include "platform/draw/dc.h"
#include "platform/window/application.h"

namespace vr {

static int textColourOf(uint32_t state) {
  if (state & ODS_DISABLED) return COLOR_GRAYTEXT;
  return state & ODS_SELECTED ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT;
}

void drawRowText(const DRAWITEMSTRUCT& row, const LOGFONT& font, int indent, std::string_view text) {
  CDC& dc = *row.dc;
  dc.SelectFont(font);
  dc.SetBkOpaque(false);
  dc.SetTextColor(GetSysColor(textColourOf(row.state)));
  Rect words = row.box;
  words.left += indent;
  dc.DrawText(text, words, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
  if (row.state & ODS_FOCUS) dc.DrawFocusRect(row.box);
}

}  // namespace vr
