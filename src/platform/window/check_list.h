// List boxes with a check box before each text, and list boxes whose rows the user drags to another place.
#pragma once
#include "platform/window/controls.h"

namespace vr {

// CLBN_CHKCHANGE tells that the user has changed a check box.
inline constexpr uint16_t CLBN_CHKCHANGE = 40;
inline constexpr uint32_t CLB_GETCHECK = 0x0401, CLB_SETCHECK = 0x0402, CLB_ISENABLED = 0x0403,
                          CLB_ENABLE = 0x0404;

class CCheckListBox : public CListBox {
 public:
  std::string_view windowClass() const override { return "CHECKLISTBOX"; }
  int GetCheck(int row) const { return ask(CLB_GETCHECK, uintptr_t(row)); }  // BST_
  void SetCheck(int row, int state) { SendMessage(CLB_SETCHECK, uintptr_t(row), state); }
  bool IsEnabled(int row) const { return ask(CLB_ISENABLED, uintptr_t(row)); }
  void Enable(int row, bool on = true) { SendMessage(CLB_ENABLE, uintptr_t(row), on); }
};

// A drag begins when the mouse has left the place where a row was pressed. The base moves the row there;
// points are in client coordinates.
class CDragListBox : public CListBox {
 public:
  virtual bool BeginDrag(Point) { return true; }  // Answers false if the row cannot be dragged.
  virtual CursorKind Dragging(Point) { return CursorKind::Hand; }
  virtual void CancelDrag(Point) {}  // Escape, or the right button
  virtual void Dropped(int from, Point);
  int ItemFromPt(Point) const;  // -1: beside the rows

 protected:
  intptr_t OnMessage(const Msg&) override;

 private:
  void endDrag(Point, bool drop);
  Point pressPoint_;
  int pressed_ = -1;
  bool dragging_ = false;
};

}  // namespace vr
