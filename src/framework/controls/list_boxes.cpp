/*
 * Two layers of list box: the lower shows a tip over a row that is cut, the upper keeps the widths
 * of all rows and sets the sideways scroll range to the widest. Messages reach the upper layer
 * first. It brings its widths up to date and hands the message down, where the tip is forgotten if
 * rows change.
 */
#include "framework/controls/list_boxes.h"

#include <algorithm>

#include "platform/draw/font.h"
#include "platform/window/application.h"
#include "platform/window/picture.h"

namespace vr {

// ---- Tips

int QMToolTipListBox::ItemFromPoint(Point at) const {
  // The control names the nearest row even for a point beside the rows; this flag turns such an
  // answer into -1.
  bool outside = false;
  int row = ItemFromPoint(at, outside);
  return outside ? -1 : row;
}

Rect QMToolTipListBox::GetItemTipRect(int index) const {
  constexpr int kTextMargins = 4;
  Rect row = GetItemRect(index);
  if (row.empty()) return {};
  Rect tip{0, row.top, GetClientRect().right, row.bottom};
  // An owner-drawn row may look different from its text, so its tip is not widened. Such a list
  // gets tips only by overriding this method.
  if (!(GetStyle() & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE)))
    tip.right = std::max(tip.right, textWidthIn(*this, GetText(index)) + kTextMargins);
  return tip;
}

std::optional<Rect> QMToolTipListBox::ItemTipScreenRect(int index) const {
  Rect tip = GetItemTipRect(index);
  // This covers a row that does not exist as well: its rectangle is empty, with a right side of 0.
  if (tip.right <= GetClientRect().right) return {};
  tip = tip.moved(ClientToScreen({GetItemRect(index).left, 0}));
  // The tip is kept within the screen. Of one that is too wide, the beginning is seen.
  tip = tip.moved({std::min(0, GetSystemMetrics(SM_CXFULLSCREEN) - tip.right), 0});
  // The right side was fitted first, the left has the last word. On a screen 1000 wide, a tip from
  // 300 to 1500 goes to -200 to 1000, then back to 0 to 1200.
  return tip.moved({std::max(0, -tip.left), 0});
}

int QMToolTipListBox::OnToolHitTest(Point at, TOOLINFO& tool) const {
  int row = ItemFromPoint(at);
  if (!ItemTipScreenRect(row)) return -1;
  tool = {.window = handle(), .id = uint16_t(row), .box = GetItemTipRect(row)};
  return row;
}

void QMToolTipListBox::OnNeedText(NMTTDISPINFO& notice) {
  constexpr Point kTipFrame{1, 2};
  std::optional<Rect> place = ItemTipScreenRect(tip_.GetLastHit());
  if (!place) return;
  tip_.TrackPosition(place->topLeft() - kTipFrame);
  notice.text = GetText(tip_.GetLastHit());
}

bool QMToolTipListBox::PreTranslateMessage(const Msg& m) {
  // The list must have its window before the tip can be made, so this waits for a message. If it
  // fails, the next message tries again.
  if (!tip_ && tip_.Create(this)) tip_.SetFont(GetFont());
  if (m.window == handle()) tip_.RelayEvent(*this, m);
  return CListBox::PreTranslateMessage(m);
}

// The tip knows a row by its number, which may be that of another row afterwards.
static bool changesRows(uint32_t message) {
  return message == LB_ADDSTRING || message == LB_INSERTSTRING || message == LB_DELETESTRING ||
         message == LB_RESETCONTENT;
}

intptr_t QMToolTipListBox::OnMessage(const Msg& m) {
  if (m.id == WM_NOTIFY && int32_t(m.code()) == TTN_NEEDTEXTA) {
    OnNeedText(*reinterpret_cast<NMTTDISPINFO*>(m.lParam));
    return 1;
  }
  if (m.id == WM_MOUSELEAVE || m.id == WM_SHOWWINDOW || m.id == WM_DESTROY || changesRows(m.id))
    tip_.ForgetTool();
  return CListBox::OnMessage(m);
}

// ---- The extent

int QMExtentListBox::MeasureText(std::string_view text) const {
  return rowWidthIn(*this, text);
}

intptr_t QMExtentListBox::OnMessage(const Msg& m) {
  switch (m.id) {
    case LB_ADDSTRING:
    case LB_INSERTSTRING: return addRow(m);
    case LB_DELETESTRING: return deleteRow(m);
    case LB_RESETCONTENT:
      widths_.clear();
      setWidest(0);
      break;
    case WM_SETFONT:
      // The list must have the new font before the rows are measured with it. All widths change,
      // so none can be kept.
      QMToolTipListBox::OnMessage(m);
      measureAllRows();
      return 0;
  }
  return QMToolTipListBox::OnMessage(m);
}

intptr_t QMExtentListBox::addRow(const Msg& m) {
  intptr_t row = QMToolTipListBox::OnMessage(m);
  // A row that could not be added leaves the widths as they were.
  if (row == LB_ERR) return row;
  int width = MeasureText(reinterpret_cast<const char*>(m.lParam));
  widths_.add(width);
  if (width > widest_) setWidest(width);
  return row;
}

intptr_t QMExtentListBox::deleteRow(const Msg& m) {
  int row = int(m.wParam);
  // Checked before the text is asked for, as the base has not seen the message yet.
  if (row < 0 || row >= GetCount()) return LB_ERR;
  // Measured while the row still has its text. The width must equal the one that was added, which
  // is why a new font measures all rows again.
  widths_.remove(MeasureText(GetText(row)));
  if (widths_.widest() != widest_) setWidest(widths_.widest());
  return QMToolTipListBox::OnMessage(m);
}

void QMExtentListBox::measureAllRows() {
  widths_.clear();
  for (int row = 0, count = GetCount(); row < count; ++row) widths_.add(MeasureText(GetText(row)));
  setWidest(widths_.widest());
}

void QMExtentListBox::setWidest(int width) {
  widest_ = width;
  SetHorizontalExtent(width);
}

}  // namespace vr
