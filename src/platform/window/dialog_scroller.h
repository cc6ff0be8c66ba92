// A dialog that is larger than its screen, as many are at a scale of 2: it shows what has room, and scrolls.
//
// The controls move then, as in every window that scrolls. The one with the focus comes into sight.
#pragma once
#include <memory>
#include <optional>

#include "platform/base/types.h"

class QObject;
class QScrollBar;
class QSize;
class QWidget;

namespace vr {

class DialogScroller {
 public:
  explicit DialogScroller(QWidget& dialog);
  ~DialogScroller();
  DialogScroller(const DialogScroller&) = delete;

  int GetThickness() const;  // of a bar; 0 as long as the dialog fits

  // While one lives, the controls are where they are without scrolling: for whoever places them.
  class Unscrolled {
   public:
    explicit Unscrolled(DialogScroller&);
    ~Unscrolled();

   private:
    DialogScroller& scroller_;
    const Point place_;
  };

 private:
  void keepOnScreen();
  void takeSize(QSize);  // on another screen
  void measureMargin();
  void makeBars();
  void arrangeBars();
  Size endOfControls() const;
  void scrollTo(Point);
  void show(const QWidget& control);

  QWidget& dialog_;
  QScrollBar *across_ = nullptr, *down_ = nullptr;  // null as long as the dialog fits
  std::unique_ptr<QObject> focusFollower_;
  struct Sizes {
    Size whole, least, most;
  };
  std::optional<Sizes> unscrolled_;  // those that the dialog had before its screen was too small
  std::optional<Size> margin_;       // behind the last control
  Point place_;                      // how far it is scrolled
  bool isResizing_ = false;
};

}  // namespace vr
