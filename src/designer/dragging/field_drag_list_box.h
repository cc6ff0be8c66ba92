// A list from which the owner lets rows be dragged to its other controls. The owner decides what each place
// would do with them, and does it:
//
//   ControlObject<VFieldDragListBox> rows_{this, kRows};
//
//   case VM_FIELD_DRAG: return intptr_t(answerAt(dragIn(m).current));
//   case VM_FIELD_DROP: dropAt(dragIn(m)); return 0;
#pragma once
#include "designer/dragging/drag_tracker.h"
#include "framework/controls/drag_list_box.h"

namespace vr {

class VFieldDragListBox;

struct VFieldDrag {
  VFieldDragListBox* source;
  Point start, current;  // on the screen
};
inline const VFieldDrag& dragIn(const Msg& m) {
  return *reinterpret_cast<const VFieldDrag*>(m.lParam);
}

class VFieldDragListBox : public QMDragListBox {
 public:
  VFieldDragListBox();
  bool canDrag = true;

  // Frames the row under a point of the screen. A point over no row leaves the mark where it is; nothing
  // takes it away.
  void DrawDropMark(std::optional<Point> onScreen);
  CWnd* GetOwnerWindow() const { return GetParent(); }

 protected:
  void OnBeginDrag() override { StartDrag(); }
  virtual void StartDrag();
  intptr_t OnMessage(const Msg&) override;

 private:
  intptr_t tellOwner(uint32_t message, Point);

  DragTracker drag_;
  Point start_;  // on the screen
  bool several_ = false;
};

// The row at a client point; -1: it lies outside, or below the last row. The right and the lower edge count
// as inside.
int ListBoxItemFromPoint(const CListBox&, Point);

}  // namespace vr
