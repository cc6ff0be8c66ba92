// A dialog that is larger than its screen, as many are at a scale of 2: it shows what has room, and scrolls.
//
// Its controls move then, as in every window that scrolls. The one with the focus comes into sight.
#pragma once
#include <QMetaObject>
#include <QPoint>
#include <QPointer>
#include <QSize>

class QScrollBar;
class QWidget;

namespace vr {

class DialogScroller {
 public:
  explicit DialogScroller(QWidget& dialog);
  ~DialogScroller();
  DialogScroller(const DialogScroller&) = delete;

  // While one lives, the controls are where they are without scrolling: for whoever places them.
  class Unscrolled {
   public:
    explicit Unscrolled(DialogScroller&);
    ~Unscrolled();

   private:
    DialogScroller& scroller_;
    const QPoint place_;
  };

 private:
  void keepOnScreen();
  void makeBars();
  void arrangeBars();
  QSize endOfControls() const;
  void scrollTo(QPoint);
  void show(const QWidget& control);

  QWidget& dialog_;
  QPointer<QScrollBar> across_, down_;  // null as long as the dialog fits
  QSize margin_;                        // behind the last control
  QMetaObject::Connection focusFollower_;
  QPoint place_;  // how far it is scrolled
  bool isResizing_ = false;
};

}  // namespace vr
