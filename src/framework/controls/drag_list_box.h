// A list from which rows are dragged. It selects by rules of its own: a press on a selected row leaves the
// selection as it is until the button is released, so that all of it can be dragged.
#pragma once
#include "framework/controls/list_boxes.h"

namespace vr {

class QMDragListBox : public QMExtentListBox {
 public:
  using QMExtentListBox::ItemFromPoint;
  int ItemFromPoint(Point) const override;  // by the height alone

 protected:
  // Selects as a click with these MK_ keys does, and tells the parent LBN_SELCHANGE.
  virtual void OnItemPress(int index, uintptr_t keys, Point);
  // Whether the mouse, so far from where a row was pressed, begins a drag: after 4 pixels across or down.
  virtual bool IsDragDistance(Point way) const;
  // Called when a drag begins. The list has given up the mouse capture.
  virtual void OnBeginDrag() {}
  Point GetPressPoint() const { return pressPoint_; }

  intptr_t OnMessage(const Msg&) override;
  void OnLButtonDown(uintptr_t keys, Point);
  void OnLButtonUp(uintptr_t keys, Point);
  void OnMouseMove(uintptr_t keys, Point);
  bool OnKeyDown(uint16_t key);  // false: it is none that moves the selection

 private:
  bool selectsSeveral() const;
  void moveSingleSelection(uint16_t key);
  void moveSelection(uint16_t key);
  bool extendSelection(uint16_t key);
  bool extendByOne(int step);
  void selectOnly(int first, int last);
  void moveAnchor(int row);
  void stopTracking();

  Point pressPoint_;
  int anchor_ = 0;
  bool pressOnSelected_ = false, tracking_ = false;
};

}  // namespace vr
