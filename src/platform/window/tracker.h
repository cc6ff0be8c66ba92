// A rectangle that the user moves and resizes with the mouse, in client coordinates of its window.
//
//   case WM_LBUTTONDOWN:
//     if (tracker_.Track(*this, m.point())) moveTo(tracker_.rect);
#pragma once
#include "platform/window/window.h"

namespace vr {

class CRectTracker {
 public:
  // Only a rectangle with handles can be resized. They lie within it or around it (resizeInside,
  // resizeOutside); without either it can only be moved.
  enum StyleFlags : uint32_t {
    solidLine = 1,
    dottedLine = 2,
    hatchedBorder = 4,
    resizeInside = 8,
    resizeOutside = 16,
    hatchInside = 32
  };
  enum TrackerHit {  // the handles are numbered like this, too
    hitNothing = -1,
    hitTopLeft,
    hitTopRight,
    hitBottomRight,
    hitBottomLeft,
    hitTop,
    hitRight,
    hitBottom,
    hitLeft,
    hitMiddle
  };

  CRectTracker(Rect r, uint32_t s) : rect(r), style(s) {}
  virtual ~CRectTracker() = default;
  Rect rect;
  uint32_t style;
  int handleSize = 5;
  Size least{5, 5};  // The least size that the user can give it.

  void Draw(CDC& dc) const;  // device units; the context stays as it was
  Rect GetTrueRect() const;  // with everything that is drawn around it
  int HitTest(Point) const;
  bool SetCursor(CWnd&, Point) const;  // Answers false if the point is outside.
  // Follows the mouse until its button is released. True when the rectangle has changed; Escape leaves it as
  // it was. With `allowInvert` an edge may be drawn over the opposite one.
  bool Track(CWnd&, Point start, bool allowInvert = false);

 protected:
  struct Colors {
    Color handles, border, borderGround, inside, insideGround;  // a hatch and the ground between its lines
  };
  void Draw(CDC&, const Colors&) const;
  Rect GetHandleRect(int handle) const;
  virtual void DrawTrackerRect(Rect, CDC&, CWnd&) const;  // while it is tracked; a second time takes it away
  virtual void AdjustRect(int handle, Rect&) const {}     // keeps it to a grid, a proportion ...
  virtual void OnChangedRect(Rect before) {}
  virtual uint32_t GetHandleMask() const { return 0xFF; }  // a bit for each handle there is
  virtual int GetHandleSize() const { return handleSize; }
};

}  // namespace vr
