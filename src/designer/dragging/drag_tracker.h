// What all drags between the designer's controls have in common. From Begin until the button is released, the
// window has the mouse and shows a pointer of the drag's. Escape, and whatever takes the mouse away, end the
// drag without a drop.
//
//   DragTracker drag_{*this, {.onMove = [this](Point at) { ... }, .onDrop = [this](Point at) { ... }}};
//
//   intptr_t OnMessage(const Msg& m) override {
//     if (const auto answer = drag_.Handle(m)) return *answer;
//     return QMDragListBox::OnMessage(m);
//   }
#pragma once
#include <functional>
#include <optional>
#include <string>

#include "platform/window/window.h"

namespace vr {

// Pointers from the resources.
namespace dragPointer {
inline constexpr std::string_view Drop = "DragDropCursor", DropSeveral = "DragMultiObjCur",
                                  Move = "MoveCursor", NoDrop = "30982";
}

// What the owner of a control thinks of a drop at the present place.
enum class DragAnswer : intptr_t { Drop, Move, None };  // Other answers mean None.
std::string_view pointerFor(intptr_t answer, bool several = false);

// Whether the mouse went so far from where it was pressed that a drag begins.
bool isDragDistance(Point from, Point to);

class DragTracker {
 public:
  // What the owner does during a drag. Points are in the window's client coordinates. The window may go in
  // each of these functions.
  struct Actions {
    std::function<void(Point)> onMove;  // Shows a pointer. Also called after a key, such as Ctrl.
    std::function<void(Point)> onDrop;  // The drag is over, and the window has given up the mouse.
    std::function<void()> onCancel = {};
  };
  DragTracker(CWnd& window, Actions actions) : window_(window), actions_(std::move(actions)) {}
  DragTracker(const DragTracker&) = delete;

  void Begin();
  void End();  // without a drop
  explicit operator bool() const { return dragging_; }
  void Show(std::string_view pointer) const;

  // Nothing: the message has to do with no drag, and the window deals with it.
  std::optional<intptr_t> Handle(const Msg&);

 private:
  void cancel();

  CWnd& window_;
  const Actions actions_;
  bool dragging_ = false;
  Point at_;
  HWND hadMouse_ = 0;
  std::string hadPointer_;
};

// The enabled window at a point in the client area of another one, with that point on the screen. Null: there
// is none of the program's.
CWnd* windowUnder(const CWnd& from, Point at, Point& onScreen);
// Asks the window under the point by QM_QUERY_DROP whether it takes a drop. Null: it does not.
CWnd* findDropTarget(const CWnd& from, Point at);

}  // namespace vr
