// The scroll position of a plain window, in units of some pixels. It keeps the window's bars in step, and
// shifts what the window paints.
#pragma once
#include "platform/window/window.h"

namespace vr {

class WindowScroller {
 public:
  struct Axis {
    int unit = 1;   // pixels
    int range = 0;  // the largest position
    int position = 0;
    int line = 1, page = 1;  // steps, in units; the page follows the window's size
    bool hasBar = false;
  };
  Axis x, y;
  Size heading;            // pixels at the left and at the top that stand still, such as rulers
  bool autoMode = true;    // The window scrolls while the left button is held outside the window.
  bool autoOrigin = true;  // The window paints in the coordinates of its whole content.
  bool trackMode = true;   // The content follows the thumb while that is dragged.

  WindowScroller(CWnd& window, Size unit, Size range);
  virtual ~WindowScroller() = default;

  // The window calls the first when it is made, and the other two whenever its size or a range has changed.
  virtual bool UpdateBarFlags();  // `hasBar`, from the window's style; false: there is no window
  virtual void SetPageSize();     // `page`, from the window's size
  virtual void SetBarRange();     // shows ranges, pages and positions in the bars
  // Around the painting. BeginView sets the origin; only a derived class may want to know what is painted.
  virtual void BeginView(CDC&, Rect invalid);
  virtual void EndView();

  virtual void ScrollTo(int xPosition, int yPosition);  // the nearest position within the ranges
  void ScrollBy(int dx, int dy) { ScrollTo(x.position + dx, y.position + dy); }
  virtual void HScroll(uint16_t code, int thumb);  // SB_
  virtual void VScroll(uint16_t code, int thumb);
  // One step towards a mouse outside the client area: a line for every 10 pixels, at most a page.
  virtual void AutoScroll(Point mouse);

 private:
  int goalOf(const Axis&, uint16_t code, int thumb) const;
  void shift(int dx, int dy);  // pixels
  void moveThumb(int bar, const Axis&, int position);

  CWnd& window_;
};

}  // namespace vr
