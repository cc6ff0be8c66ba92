/*
 * Draws a page into a bitmap once and paints the window from that, until the page, zoom, marks or
 * screen change. Whatever changes the look goes through draw(), which settles the zoom, makes the
 * picture, fits the scroll ranges and asks for a repaint, in that order. Three measures meet here:
 * twips on the page, units of the window, and pixels of the picture, which may be finer than the
 * units. Mouse places are turned back into twips before links, tips or callbacks see them.
 */
#include "client/viewer/page_pane.h"

#include <algorithm>
#include <cmath>

#include "client/viewer/page_source.h"
#include "platform/base/units.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/target.h"
#include "platform/window/application.h"
#include "platform/window/pointer.h"
#include "platform/window/screen_pixels.h"
#include "platform/window/scroll.h"

namespace vr::client {
namespace {

constexpr Color kMarkColour = rgb(255, 225, 80);
constexpr std::string_view kOpeningPointer = "OpenCursor";
constexpr uint16_t kTip = 1;

// Rounds to the nearest pixel, halves upwards, also left of or above zero: at 96 dots, 1440 twips
// give 96 and 20 twips give 1.
int32_t toPixels(int32_t twips, double dotsPerInch) {
  return int32_t(std::floor(twips * dotsPerInch / kTwipsPerInch + 0.5));
}
int32_t toTwips(int32_t pixels, int dotsPerInch) {
  // The product is taken in 64 bits, since pixels times twips can pass the range of 32.
  return int32_t(int64_t(pixels) * kTwipsPerInch / dotsPerInch);
}

struct ScrollKey {
  uint16_t key;
  void (WindowScroller::*scroll)(uint16_t code, int thumb);
  uint16_t code;
  int turn = 0;  // the page to go on to, where it cannot scroll
};
// Home, End and the sideways keys have no turn, so they stay on the page even where they cannot
// scroll.
constexpr ScrollKey kScrollKeys[] = {
    {VK_UP, &WindowScroller::VScroll, SB_LINEUP, -1},    {VK_DOWN, &WindowScroller::VScroll, SB_LINEDOWN, 1},
    {VK_PRIOR, &WindowScroller::VScroll, SB_PAGEUP, -1}, {VK_NEXT, &WindowScroller::VScroll, SB_PAGEDOWN, 1},
    {VK_HOME, &WindowScroller::VScroll, SB_TOP},         {VK_END, &WindowScroller::VScroll, SB_BOTTOM},
    {VK_LEFT, &WindowScroller::HScroll, SB_LINEUP},      {VK_RIGHT, &WindowScroller::HScroll, SB_LINEDOWN}};

int nearestZoom(int percent) {
  return std::clamp(percent, PagePane::kSmallestZoom, PagePane::kLargestZoom);
}

// The size of the page with its margins, in twips.
Size sheetOf(const PageContent& page) {
  return {page.leftMargin + std::max(page.width, page.printable.cx) + page.rightMargin,
          page.topMargin + page.printable.cy + page.bottomMargin};
}

}  // namespace

// A device context counts in whole dots: a fraction stretches them.
std::shared_ptr<Bitmap> PictureOf(const PageContent& page, double dotsPerInch) {
  const Size sheet = sheetOf(page);
  auto picture = std::make_shared<Bitmap>(std::max(toPixels(sheet.cx, dotsPerInch), 1),
                                          std::max(toPixels(sheet.cy, dotsPerInch), 1));
  // For 136.5 dots the context counts 137 and everything is stretched by 136.5 / 137, so the
  // drawing still fills a bitmap sized for 136.5.
  const int dots = std::max(int(std::lround(dotsPerInch)), 1);
  const double stretch = dotsPerInch / dots;
  picture->dpiX = picture->dpiY = dots;
  CDC dc(bitmapTarget(picture, {toPixels(sheet.cx, dots), toPixels(sheet.cy, dots)},
                      {stretch, 0, 0, stretch, 0, 0}));
  dc.SetViewportOrg({toPixels(page.leftMargin, dots), toPixels(page.topMargin, dots)});
  drawPage(page, dc);
  return picture;
}

// ---- What it shows

void PagePane::ShowPage(PageContent page) {
  page_ = std::move(page);
  marked_.clear();
  // A zoom that somebody has chosen lasts while the pages go on naming the same starting zoom:
  // after 100 from the report and 150 from SetZoom, another page with 100 leaves 150. A negative
  // value means a fit to the window, and 0 decides nothing.
  if (page_.startingZoom && page_.startingZoom != startingZoom_) {
    startingZoom_ = page_.startingZoom;
    fitsWindow_ = startingZoom_ < 0;
    if (!fitsWindow_) zoom_ = nearestZoom(startingZoom_);
  }
  scroller_.ScrollTo(scroller_.x.position, 0);
  draw();
}

void PagePane::ScrollTo(const Rect& place) {
  // Counted in the scrolled content, where the gap comes before the sheet. A place that is higher
  // than the window is brought to its top.
  const int top = kGap + toPixels(page_.topMargin + place.top, dotsPerInch());
  const int bottom = kGap + toPixels(page_.topMargin + place.bottom, dotsPerInch());
  const int shown = scroller_.y.position;
  if (top < shown || bottom > shown + GetClientRect().height())
    scroller_.ScrollTo(scroller_.x.position, top - kGap);
}

void PagePane::ScrollToEnd() {
  scroller_.ScrollTo(scroller_.x.position, scroller_.y.range);
}

void PagePane::Mark(std::vector<Rect> places) {
  marked_ = std::move(places);
  // Drawn before scrolling, because a fitted zoom and the scroll ranges may change with it. An
  // empty list takes the old marks away.
  draw();
  if (marked_.empty()) return;
  const Rect& first = marked_.front();
  ScrollTo(first);
  // Counts from the gap although a narrow page stands centred: such a page fits the window whole,
  // so nothing has to scroll then.
  const int left = kGap + toPixels(page_.leftMargin + first.left, dotsPerInch());
  const int right = kGap + toPixels(page_.leftMargin + first.right, dotsPerInch());
  const int shown = scroller_.x.position;
  if (left < shown || right > shown + GetClientRect().width())
    scroller_.ScrollTo(left - kGap, scroller_.y.position);
}

void PagePane::SetZoom(int percent) {
  zoom_ = nearestZoom(percent);
  fitsWindow_ = false;
  // Without a picture no page has been shown yet; ShowPage will draw with this zoom.
  if (picture_) draw();
}

// The room of the scroll bars stays free, so that their coming and going changes nothing.
int PagePane::fittingZoom() const {
  const Rect window = GetWindowRect();
  const Size sheet = sheetOf(page_);
  const auto zoomFor = [](int pixels, int32_t twips) {
    // Rounds down, so the page does not outgrow the room. A window 860 wide with a scroll bar of
    // 20 leaves 816 between the gaps; a sheet of 12240 twips is 816 pixels at 96 dots, which gives
    // 100.
    return int(int64_t(pixels - 2 * kGap) * 100 * kTwipsPerInch /
               (int64_t(std::max(twips, 1)) * kScreenDots));
  };
  const int width = zoomFor(window.width() - GetSystemMetrics(SM_CXVSCROLL), sheet.cx);
  const int height = zoomFor(window.height() - GetSystemMetrics(SM_CYHSCROLL), sheet.cy);
  return nearestZoom(startingZoom_ == kFitWidth ? width : std::min(width, height));
}

// Colours what was found. The mask pen darkens only, so black letters stay as they are.
void PagePane::drawMarks() {
  const double dots = dotsPerInch() * pictureScale_;
  // One unit of the window, in pixels of the picture, is added around the text. Rectangle leaves
  // out its right and bottom edges, hence the further 1 there.
  const int edge = int(std::lround(pictureScale_));
  // The marks go into the picture itself, so they can only be removed by drawing the page anew.
  CDC dc = CDC::onBitmap(picture_);
  dc.SelectPen({.style = PenStyle::Null});
  dc.SelectBrush({BrushStyle::Solid, kMarkColour});
  dc.SetROP2(R2_MASKPEN);
  for (const Rect& place : marked_)
    dc.Rectangle({toPixels(page_.leftMargin + place.left, dots) - edge,
                  toPixels(page_.topMargin + place.top, dots) - edge,
                  toPixels(page_.leftMargin + place.right, dots) + edge + 1,
                  toPixels(page_.topMargin + place.bottom, dots) + edge + 1});
}

// In units of the window, not pixels of the picture. It is at least 1 each way, since drawPicture
// divides by it.
Size PagePane::pictureSize() const {
  const Size sheet = sheetOf(page_);
  return {std::max(toPixels(sheet.cx, dotsPerInch()), 1), std::max(toPixels(sheet.cy, dotsPerInch()), 1)};
}

// As fine as the screen. A large zoom needs that no more, and its memory would be missed.
void PagePane::drawPicture() {
  constexpr double kMostFinePixels = 32 << 20;
  const Size size = pictureSize();
  screenScale_ = PixelsPerUnit(*this);
  // A Letter page at 400 percent has 3264 by 4224 units. The limit of 33,554,432 pixels allows a
  // scale of about 1.56 there, even on a screen of scale 2. Below 1 it does not go, whatever the
  // size.
  pictureScale_ = std::max(std::min(screenScale_, std::sqrt(kMostFinePixels / size.cx / size.cy)), 1.0);
  picture_ = PictureOf(page_, dotsPerInch() * pictureScale_);
  drawMarks();
}

void PagePane::draw() {
  if (fitsWindow_) zoom_ = fittingZoom();
  drawPicture();
  fit();
  Invalidate();
}

// ---- Where it stands

void PagePane::fit() {
  if (!picture_ || !*this) return;
  const Rect inside = GetClientRect();
  scroller_.UpdateBarFlags();
  // What the window cannot show of the page and its two gaps; 0 if all of it fits.
  scroller_.x.range = std::max(pictureSize().cx + 2 * kGap - inside.width(), 0);
  scroller_.y.range = std::max(pictureSize().cy + 2 * kGap - inside.height(), 0);
  // A quarter of an inch on the page, so a line step grows with the zoom: 24 pixels at 100
  // percent.
  scroller_.x.line = scroller_.y.line = toPixels(kTwipsPerInch / 4, dotsPerInch());
  // The position is set again only after the ranges, which may have shrunk beneath it.
  scroller_.ScrollTo(scroller_.x.position, scroller_.y.position);
  scroller_.SetPageSize();
  scroller_.SetBarRange();
}

Point PagePane::sheetOrigin() const {
  // A page of 816 in a window of 1000 begins at 92. In one of 830 half the rest would be 7, so the
  // gap of 12 holds.
  const int free = GetClientRect().width() - pictureSize().cx;
  return {std::max(free / 2, kGap), kGap};
}

// The way back from a pixel to the page. At 100 percent, unscrolled, pixel 212 with the sheet at
// 12 is 200 pixels in, or 3000 twips; a left margin of 720 leaves 2280.
Point PagePane::placeAt(Point pixel) const {
  const Point sheet = sheetOrigin();
  return {toTwips(pixel.x + scroller_.x.position - sheet.x, dotsPerInch()) - page_.leftMargin,
          toTwips(pixel.y + scroller_.y.position - sheet.y, dotsPerInch()) - page_.topMargin};
}

std::string PagePane::linkAt(Point pixel) const {
  return picture_ ? LinkAt(page_, placeAt(pixel)) : std::string();
}

void PagePane::OnPaint(CDC& dc) {
  dc.FillSolidRect(GetClientRect(), GetSysColor(COLOR_APPWORKSPACE));
  if (!picture_) return;
  // Only the picture is made anew: its size in units, and with it the scroll ranges, do not depend
  // on the screen.
  if (screenScale_ != PixelsPerUnit(*this)) drawPicture();  // The window has moved to another screen.
  const Point sheet = sheetOrigin();
  const Size size = pictureSize();
  dc.DrawBitmap(
      *picture_,
      Rect{0, 0, size.cx, size.cy}.moved({sheet.x - scroller_.x.position, sheet.y - scroller_.y.position}),
      {0, 0, picture_->width(), picture_->height()});
  scroller_.EndView();
}

// ---- The mouse and the keys

void PagePane::showPointer(Point pixel) {
  const bool isLink = !linkAt(pixel).empty();
  const bool isOpening = !isLink && picture_ && opens && opens(placeAt(pixel));
  setPointer(*this, isOpening ? kOpeningPointer : "");
  // Left out over something that opens, where it would replace the pointer just set.
  if (!isOpening) SetCursor(isLink ? CursorKind::Hand : CursorKind::Arrow);
}

// What the author has written, and below it where a click leads.
void PagePane::showTip(const Msg& mouse) {
  std::string tip = picture_ ? ToolTipAt(page_, placeAt(mouse.point())) : "";
  if (const std::string link = linkAt(mouse.point()); !link.empty()) tip += (tip.empty() ? "" : "\n") + link;
  // The tip window is made only once there is a text to show.
  if (!tips_ && !tip.empty()) tips_.Create(this);
  if (!tips_) return;
  if (tip != tip_) {
    // A changed text means a new tool. hideTip also clears `tip_`, so the new text is stored after
    // it.
    hideTip();
    if (!tip.empty()) tips_.AddTool({TTF_IDISHWND | TTF_SUBCLASS, handle(), kTip, {}, tip});
    tip_ = std::move(tip);
  }
  tips_.RelayEvent({WM_MOUSEMOVE, mouse.wParam, mouse.lParam, nullptr, handle()});
}

void PagePane::hideTip() {
  if (tips_) tips_.DelTool(handle(), kTip);
  // Forgetting the text lets the next mouse move add the tool again, even for the same text.
  tip_.clear();
}

void PagePane::scrollByKey(uint16_t key) {
  const auto found = std::ranges::find(kScrollKeys, key, &ScrollKey::key);
  if (found == std::end(kScrollKeys)) return;
  const int before = scroller_.y.position;
  (scroller_.*found->scroll)(found->code, 0);
  // A position that has not moved means the page was already at that end.
  if (found->turn && scroller_.y.position == before && onTurn) onTurn(found->turn);
}

// A notch scrolls by 60 units. A wheel that turns finely goes on to the next page after a whole notch.
void PagePane::scrollByWheel(int turned) {
  constexpr int kNotch = 120;
  hideTip();  // Another object comes under the mouse.
  const int before = scroller_.y.position;
  scroller_.ScrollBy(0, -turned / 2);
  const bool isAtEnd = scroller_.y.position == before;
  const bool isSameWay = (turned < 0) == (turnedBeyond_ < 0);
  // At the end of the page, three turns of -40 add up to -120 and go on to the next page. Any
  // scrolling in between, or a turn the other way, starts the count again.
  turnedBeyond_ = !isAtEnd ? 0 : isSameWay ? turnedBeyond_ + turned : turned;
  if (std::abs(turnedBeyond_) < kNotch) return;
  // Cleared before the call, so that the new page begins with a fresh count.
  turnedBeyond_ = 0;
  if (onTurn) onTurn(turned < 0 ? 1 : -1);
}

intptr_t PagePane::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_SIZE:
      // Showing or hiding a scroll bar sends this message too. fittingZoom measures the outer
      // window, so the zoom stays equal then and drawing does not go round in circles.
      if (fitsWindow_ && picture_ && zoom_ != fittingZoom()) {
        draw();
        return 0;
      }
      fit();
      Invalidate();
      return 0;
    // The message carries only 16 bits of the thumb's position, so the full one is asked for.
    case WM_HSCROLL: scroller_.HScroll(uint16_t(m.wParam), GetScrollInfo(SB_HORZ).trackPos); return 0;
    case WM_VSCROLL: scroller_.VScroll(uint16_t(m.wParam), GetScrollInfo(SB_VERT).trackPos); return 0;
    case WM_MOUSEWHEEL: scrollByWheel(int16_t(m.wParam >> 16)); return 0;
    case WM_KEYDOWN: scrollByKey(uint16_t(m.wParam)); return 0;
    case WM_MOUSEMOVE:
      showPointer(m.point());
      showTip(m);
      return 0;
    case WM_LBUTTONDOWN:
      SetFocus();  // The keys mean the page from now on.
      if (const std::string link = linkAt(m.point()); onLink && !link.empty()) onLink(link);
      return 0;
    case WM_LBUTTONDBLCLK:  // The first click has followed a link.
      if (picture_ && onDoubleClick && linkAt(m.point()).empty()) onDoubleClick(placeAt(m.point()));
      return 0;
  }
  return CWnd::OnMessage(m);
}

}  // namespace vr::client
