/*
 * Makes a window from its stored attributes and lets an optional scroller take part in its sizing,
 * scrolling and painting. Create leads to WM_CREATE, where OnCreate sets the place, prepares the
 * scroller and calls SetupWindow. Messages pass WindowProc first, which tracks the mouse and
 * drives the automatic scrolling, and then go on to OnMessage.
 */
#include "framework/controls/window_object.h"

#include <utility>

#include "framework/controls/main_window.h"
#include "platform/draw/dc.h"
#include "platform/system/thread.h"

namespace vr {

static constexpr uint32_t kAutoScrollTimer = 0x5C01, kAutoScrollMilliseconds = 30;

TWindowObject::TWindowObject(CWnd* parent, std::string_view title)
    : attributes_{.style = WS_VISIBLE | (parent ? WS_CHILD : WS_OVERLAPPEDWINDOW),
                  .title = std::string(title)},
      parent_(parent) {}

// ---- Making it

TWindowObject* TWindowObject::Create() {
  RegisterWindowClass(GetClassName(), [] { return std::make_unique<CWnd>(); });
  // It gets a copy, because messages change the attributes while the window is being made.
  if (!CreateWindowEx(GetClassName(), Attributes(attributes_), parent_)) return nullptr;
  // A new window is shown maximized by its style alone, but not minimized.
  if ((attributes_.style & (WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE)) == (WS_VISIBLE | WS_MINIMIZE))
    ShowWindow(SW_SHOWMINIMIZED);
  return this;
}

bool TWindowObject::CreateWindowEx(std::string_view className, const Attributes& a, CWnd* parent) {
  // The empty rectangle stands in for the place, which OnCreate applies once the window exists.
  return CreateEx(a.exStyle, className, a.title, a.style, {}, parent, a.id);
}

intptr_t TWindowObject::OnCreate(const Msg& m) {
  if (CWnd::OnMessage(m) == -1) return -1;
  if (!attributes_.place.empty())
    MoveWindow(attributes_.place);  // SetupWindow may ask for its place, or change it.
  SetCursor(GetWindowClass().cursor);
  if (scroller_) {
    scroller_->UpdateBarFlags();
    scroller_->SetBarRange();
  }
  SetupWindow();
  // -1 in answer to WM_CREATE makes the system destroy the window, so Create returns null.
  return status_ > 0 ? -1 : 0;
}

// ---- Messages

// Scrolling by itself must end, and must follow the mouse, whatever a derived class does with these messages
// in its OnMessage.
intptr_t TWindowObject::WindowProc(const Msg& m) {
  switch (m.id) {
    case WM_LBUTTONDOWN:
    case WM_MOUSEMOVE: mouse_ = m.point(); break;
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED: endAutoScroll(); break;
    case WM_TIMER:
      if (m.wParam != kAutoScrollTimer) break;
      // Each tick uses the last known mouse position again, so a mouse that rests still keeps the
      // scrolling supplied. The answer 0 keeps this timer from OnMessage.
      if (scroller_) scroller_->AutoScroll(mouse_);
      return 0;
  }
  return CWnd::WindowProc(m);
}

intptr_t TWindowObject::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_CREATE: return OnCreate(m);
    case WM_SIZE: OnSize(m.wParam); break;
    case WM_QUERYENDSESSION: return CanClose();
    case WM_CLOSE:
      if (!CanClose()) return 0;
      break;
    case WM_DESTROY:
      if (GetMainWindow() == this) PostQuitMessage(0);
      break;
    case WM_ERASEBKGND:
      reinterpret_cast<CDC*>(m.wParam)->FillSolidRect(GetClientRect(),
                                                      GetSysColor(GetWindowClass().background));
      return 1;
    case WM_LBUTTONDOWN:
      if (scroller_ && scroller_->autoMode) beginAutoScroll();
      break;
    case WM_HSCROLL:
      if (!scroller_) break;
      scroller_->HScroll(uint16_t(m.wParam), uint16_t(m.wParam >> 16));
      return 0;
    case WM_VSCROLL:
      if (!scroller_) break;
      scroller_->VScroll(uint16_t(m.wParam), uint16_t(m.wParam >> 16));
      return 0;
  }
  return CWnd::OnMessage(m);
}

void TWindowObject::OnSize(uintptr_t kind) {
  if (scroller_ && kind != SIZE_MINIMIZED) {
    scroller_->SetPageSize();
    scroller_->SetBarRange();
  }
  if (kind != SIZE_RESTORED) return;
  Rect now = GetWindowRect();
  // Takes over the size but keeps the stored corner. A window of 80 x 50 at 300,200 on the screen,
  // with 10,20 stored, is kept as 80 x 50 at 10,20.
  attributes_.place = now.moved(attributes_.place.topLeft() - now.topLeft());
}

void TWindowObject::OnPaint(CDC& dc) {
  // Read before BeginView, so that a shift of the origin there cannot alter the rectangle that
  // Paint gets.
  const Rect invalid = dc.GetClipBox();
  if (scroller_) scroller_->BeginView(dc, invalid);
  Paint(dc, invalid);
  if (scroller_) scroller_->EndView();
}

void TWindowObject::beginAutoScroll() {
  SetCapture();
  autoScrolling_ = true;
  SetTimer(kAutoScrollTimer, kAutoScrollMilliseconds);
}

void TWindowObject::endAutoScroll() {
  // The flag is cleared first because ReleaseCapture sends WM_CAPTURECHANGED, which leads back
  // here; that second call then returns at once.
  if (!std::exchange(autoScrolling_, false)) return;
  KillTimer(kAutoScrollTimer);
  if (GetCapture() == this) ReleaseCapture();
}

}  // namespace vr
