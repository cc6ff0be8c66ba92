/*
 * Draws one tab and keeps its label, its measures and its flags, while the strip decides where the
 * tab lies. A click goes from OnChildNotify through Select to the strip, which clears the other
 * tabs, calls back SetSelectedFlag and lays the row out. Painting starts in DrawItem and works
 * from the measures, so Remeasure has to follow SetLabel before the rectangles fit a new label.
 */
#include "designer/controls/tab_button.h"

#include "designer/controls/tab_button_strip.h"
#include "framework/base/text.h"
#include "framework/draw/button_colours.h"
#include "framework/draw/shared_gdi.h"
#include "platform/window/application.h"
#include "platform/window/image_list.h"

namespace vr {
namespace {

constexpr int kWidestLabel = 256;  // pixels
constexpr int kCutCorner = 2;

// The height comes from the font and not from the text, so an empty label is as high as the
// others.
Size labelExtent(std::string_view label) {
  CDC screen = CDC::forMeasuring();
  screen.SelectFont(GetSharedDialogFont());
  return {screen.GetTextExtent(label).cx, screen.GetTextMetrics().height};
}

// Drops characters after the third until the label fits: of 20, the first try keeps 3 and the last
// 16, the next 3 and 15, down to the head and "..." alone. Labels shorter than 8 stay whole at any
// width.
std::string shortenedLabel(std::string_view label) {
  constexpr int32_t kShortestCut = 8, kHead = 3;
  const int32_t length = QMString::GetLength(label);
  std::string shown(label);
  if (length < kShortestCut) return shown;
  for (int32_t tail = length - kHead - 1; tail >= 0 && labelExtent(shown).cx > kWidestLabel; --tail)
    shown = QMString::Left(label, kHead) + "..." + QMString::Right(label, tail);
  return shown;
}

}  // namespace

// ---- Selecting

void VTabButton::SetSelected(Selection selection) {
  // The strip calls SetSelectedFlag on this tab itself. Calling SetSelected from there instead
  // would go round in circles.
  if (selection.selected) return strip_.SelectTab(*this, selection.notify);
  SetSelectedFlag(false);
  strip_.Layout(VTabButtonStrip::Scrolling::Keep);
}

void VTabButton::SetSelectedFlag(bool selected) {
  selected_ = selected;
  Redraw();
}

void VTabButton::SetPartial(bool partial) {
  partial_ = partial;
  Redraw();
}

bool VTabButton::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id != WM_COMMAND || m.code() != BN_CLICKED) return CButton::OnChildNotify(m, answer);
  // A click on the selected tab counts as handled, but sends the owner no second message.
  if (!selected_) Select();
  return true;
}

// ---- Measures

void VTabButton::SetLabel(std::string_view label) {
  label_ = shortenedLabel(label);
  Redraw();
}

// The numbers leave room for the edges, and for the focus rectangle around the label.
VTabButton::Measures VTabButton::Measure(std::string_view label) {
  // A label of 100 by 13 pixels, with borders of 1, gives a tab of 110 by 19 and a text rectangle
  // from 2,2 to 106,17.
  const Size extent = labelExtent(label);
  const int width = std::min(extent.cx, kWidestLabel);
  return {.tab = {0, 0, width + 10 * GetSystemMetrics(SM_CXBORDER),
                  extent.cy + 6 * GetSystemMetrics(SM_CYBORDER)},
          .text = Rect{0, 0, width + 4, extent.cy + 2}.moved({2, 2})};
}

void VTabButton::Remeasure() {
  measures_ = Measure(label_);
}

Rect VTabButton::GetRectAt(Point corner) const {
  const Rect place = measures_.tab.moved(corner - measures_.tab.topLeft());
  return selected_ ? Rect{place.left - 1, place.top - 1, place.right + 1, place.bottom} : place;
}

// The window of a selected tab starts one pixel further left and up. Moving the text by x alone
// keeps it in place sideways and raises it by that pixel.
Rect VTabButton::GetTextDrawRect() const {
  return measures_.text.moved({cornerInWindow().x, 0});  // A selected tab lifts its label.
}

// ---- Painting

bool VTabButton::DrawItem(DRAWITEMSTRUCT& item) {
  item.dc->FillSolidRect(item.box, GetSysColor(COLOR_BTNFACE));
  Paint(*item.dc);
  return true;
}

void VTabButton::Paint(CDC& dc) {
  if (partial_)
    PaintPartial(dc);
  else if (selected_)
    PaintSelected(dc);
  else
    PaintNormal(dc);
}

void VTabButton::PaintNormal(CDC& dc) {
  paintEdges(dc);
  const Rect tab = GetDrawRect();
  // paintEdges draws down through the lowest row, so this has to come after it.
  dc.FillSolidRect({tab.left, tab.bottom - 1, tab.right, tab.bottom}, GetSysColor(COLOR_BTNFACE));
  if (strip_.IsAfterSelected(*this))
    dc.FillSolidRect({tab.left, tab.top + 1, tab.left + 1, tab.bottom}, rgb(0, 0, 0));
  paintLabel(dc);
}

// A selected tab's edges go down to the page below, and no line parts it from that.
void VTabButton::PaintSelected(CDC& dc) {
  paintEdges(dc);
  paintLabel(dc);
  dc.DrawFocusRect(GetTextDrawRect());
}

void VTabButton::PaintPartial(CDC& dc) {
  if (selected_)
    PaintSelected(dc);
  else
    PaintNormal(dc);
  const std::optional<Bitmap> end = LoadBitmap("PartialTabBitmap"), mask = LoadBitmap("PartialTabBitmap2");
  if (!end || !mask) return;
  const Bitmap torn = withButtonColours(*end);
  const Rect all{0, 0, torn.width(), torn.height()};
  // The strip may have cut the window at the right, so the picture is placed by the client area
  // and not by GetDrawRect, which is uncut.
  Rect place = GetClientRect();
  place.left = place.right - torn.width();
  // These three steps draw the picture where the mask is black, and leave the tab as it is elsewhere.
  dc.DrawBitmap(torn, place, all, SRCINVERT);
  // Where the mask is black, this leaves 0 and the last step puts the picture there. Where it is
  // white, the two XORs cancel out.
  dc.DrawBitmap(*mask, place, all, SRCAND);
  dc.DrawBitmap(torn, place, all, SRCINVERT);
}

void VTabButton::paintEdges(CDC& dc) const {
  const Rect tab = GetDrawRect();
  dc.SelectPen({.color = GetSysColor(COLOR_BTNHIGHLIGHT)});
  dc.Polyline({{tab.right - kCutCorner - 1, tab.top},
               {tab.left + kCutCorner, tab.top},
               {tab.left, tab.top + kCutCorner},
               {tab.left, tab.bottom}});
  dc.FillSolidRect({tab.right - 2, tab.top + 1, tab.right - 1, tab.bottom}, GetSysColor(COLOR_BTNSHADOW));
  dc.FillSolidRect({tab.right - 1, tab.top + kCutCorner, tab.right, tab.bottom}, rgb(0, 0, 0));
}

void VTabButton::paintLabel(CDC& dc) const {
  const Rect room = GetTextDrawRect();
  dc.SelectFont(GetSharedDialogFont());
  dc.SetBkOpaque(false);
  dc.SetTextColor(GetSysColor(COLOR_BTNTEXT));
  // The offset centres the label in the text rectangle, which is 4 pixels wider and 2 higher than
  // the text.
  dc.ExtTextOut(room.topLeft() + Point{2, 1}, ETO_CLIPPED, &room, label_);
}

}  // namespace vr
