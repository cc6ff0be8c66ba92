/*
 * Keeps the state of one drag: the last point, and the capture and pointer to give back. Begin
 * takes the mouse and reports a first move; Handle then turns the window's messages into the
 * owner's callbacks until End restores what was there. The functions at the end find the window
 * under a point and ask it about a drop.
 */
#include "designer/dragging/drag_tracker.h"

#include "framework/dialogs/private_messages.h"
#include "platform/window/application.h"
#include "platform/window/pointer.h"

namespace vr {

std::string_view pointerFor(intptr_t answer, bool several) {
  switch (DragAnswer(answer)) {
    case DragAnswer::Drop: return several ? dragPointer::DropSeveral : dragPointer::Drop;
    case DragAnswer::Move: return dragPointer::Move;
    default: return dragPointer::NoDrop;
  }
}

bool isDragDistance(Point from, Point to) {
  constexpr int kPixels = 4;  // across and down together
  const Point way = to - from;
  // 3 across and 1 down make 4 and begin a drag; 2 and 1 do not.
  return std::abs(way.x) + std::abs(way.y) >= kPixels;
}

void DragTracker::Begin() {
  if (dragging_) return;
  const CWnd* had = CWnd::GetCapture();
  hadMouse_ = had && had != &window_ ? had->handle() : 0;
  hadPointer_ = pointerOf(window_);
  if (CWnd::GetFocus() != &window_) window_.SetFocus();  // for Escape
  window_.SetCapture();
  at_ = window_.ScreenToClient(GetCursorPos());
  dragging_ = true;
  actions_.onMove(at_);
}

// The drag is over before the mouse is given up, since the window hears of that and would cancel it.
void DragTracker::End() {
  if (!std::exchange(dragging_, false)) return;
  if (CWnd::GetCapture() == &window_) CWnd::ReleaseCapture();
  setPointer(window_, hadPointer_);
  if (CWnd* had = windowFrom(std::exchange(hadMouse_, 0))) had->SetCapture();
}

void DragTracker::cancel() {
  End();
  if (actions_.onCancel) actions_.onCancel();
}

void DragTracker::Show(std::string_view pointer) const {
  setPointer(window_, pointer);
}

std::optional<intptr_t> DragTracker::Handle(const Msg& m) {
  if (!dragging_) return {};
  switch (m.id) {
    case WM_MOUSEMOVE: actions_.onMove(at_ = m.point()); return 0;
    case WM_LBUTTONUP:
      // End comes first because onDrop may destroy the window, and the tracker with it; no member
      // is touched after that call.
      End();
      actions_.onDrop(m.point());
      return 0;
    case WM_KEYDOWN:
    case WM_KEYUP:
      // Other keys repeat the last move, as Ctrl may change the pointer without the mouse moving.
      if (m.wParam == VK_ESCAPE)
        cancel();
      else
        actions_.onMove(at_);
      return 0;
    case WM_CANCELMODE:
    // The empty answer lets the window handle the message too.
    case WM_CAPTURECHANGED: cancel(); return {};
    case WM_GETDLGCODE: return DLGC_WANTALLKEYS;  // or Escape would close the dialog
    default: return {};
  }
}

CWnd* windowUnder(const CWnd& from, Point at, Point& onScreen) {
  onScreen = from.ClientToScreen(at);
  return windowFromPoint(onScreen);
}

CWnd* findDropTarget(const CWnd& from, Point at) {
  Point onScreen;
  CWnd* under = windowUnder(from, at, onScreen);
  return under && under->SendMessage(QM_QUERY_DROP, 0, intptr_t(&onScreen)) ? under : nullptr;
}

}  // namespace vr
