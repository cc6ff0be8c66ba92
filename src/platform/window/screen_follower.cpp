#include "platform/window/screen_follower.h"

#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <algorithm>

#include "platform/window/event_filter.h"

namespace vr {

namespace {
constexpr int kRest = 200;  // milliseconds

QSize roomFor(const QWidget& window) {
  return window.screen()->availableGeometry().size() - (window.frameGeometry().size() - window.size());
}

void moveOntoScreen(QWidget& window) {
  const QRect room = window.screen()->availableGeometry(), frame = window.frameGeometry();
  const QPoint last = room.bottomRight() - QPoint(frame.width() - 1, frame.height() - 1);
  const QPoint corner(std::max(std::min(frame.x(), last.x()), room.x()),
                      std::max(std::min(frame.y(), last.y()), room.y()));
  if (corner != frame.topLeft()) window.move(corner);
}

// Nobody could take hold of a window that was left on a screen that is no longer there.
bool canBeTaken(const QWidget& window) {
  constexpr QSize kLeast(80, 20);
  const QRect frame = window.frameGeometry(), title(frame.topLeft(), QSize(frame.width(), kLeast.height()));
  return std::ranges::any_of(QGuiApplication::screens(), [&](const QScreen* screen) {
    const QSize seen = title.intersected(screen->availableGeometry()).size();
    return seen.width() >= kLeast.width() && seen.height() >= kLeast.height() / 2;
  });
}

// Somebody who drags a window would lose it if it changed under the mouse, or went back to the former screen.
// So it changes only when it has rested for a moment.
class ScreenFollower : public QTimer {
 public:
  ScreenFollower(QWidget& window, std::function<void(QSize)> resize)
      : QTimer(&window), window_(window), resize_(std::move(resize)) {
    setSingleShot(true);
    setInterval(kRest);
    callOnTimeout([this] { settle(); });
    filterEvents(&window, [this](QEvent* e) {
      follow(e->type());
      return false;
    });
  }

 private:
  QSizeF pixels() const { return QSizeF(window_.size()) * window_.devicePixelRatioF(); }

  void follow(QEvent::Type event) {
    if (event == QEvent::Show && window_.testAttribute(Qt::WA_Moved) && !canBeTaken(window_))
      moveOntoScreen(window_);
    const bool isResized = event == QEvent::Resize || event == QEvent::Show;
    // The toolkit sends this event when the window comes to another screen.
    if (event == QEvent::ScreenChangeInternal && window_.isVisible()) {
      if (!isActive()) units_ = window_.size();
      start();
    } else if (isActive() && (isResized || event == QEvent::Move)) {
      start();
    } else if (isResized) {
      pixels_ = pixels();
    }
  }

  void settle() {
    if (!window_.isVisible() || window_.windowState() != Qt::WindowNoState) return;
    // Who has dragged an edge of the window onto the other screen has chosen its size.
    const QSizeF change = pixels() - pixels_;
    const double rounding = 2 * window_.devicePixelRatioF();
    const bool isMoved = std::abs(change.width()) < rounding && std::abs(change.height()) < rounding;
    const QSize size = isMoved ? units_ : window_.size();
    if (resize_)
      resize_(size);
    else
      resizeToFit(size == bounded_ ? wanted_ : size);
    moveOntoScreen(window_);
    pixels_ = pixels();
  }

  void resizeToFit(QSize size) {
    wanted_ = size;
    bounded_ = size.boundedTo(roomFor(window_));
    window_.resize(bounded_);
  }

  QWidget& window_;
  const std::function<void(QSize)> resize_;
  QSize units_;             // before it came to this screen
  QSizeF pixels_;           // the same, in those of the former screen
  QSize wanted_, bounded_;  // A screen with more room gives it back what another one lacked.
};
}  // namespace

void followScreens(QWidget& window, std::function<void(QSize)> resize) {
  new ScreenFollower(window, std::move(resize));
}

}  // namespace vr
