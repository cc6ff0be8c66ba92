#include "platform/window/dialog_scroller.h"

#include <QApplication>
#include <QScreen>
#include <QScrollBar>
#include <QWidget>

#include "platform/window/event_filter.h"

namespace vr {

DialogScroller::DialogScroller(QWidget& dialog) : dialog_(dialog) {
  if (!dialog.isWindow()) return;
  filterEvents(&dialog, [this](QEvent* e) {
    if (e->type() == QEvent::Show || e->type() == QEvent::Resize) keepOnScreen();
    return e->type() == QEvent::Wheel && down_ && down_->isVisible() && QApplication::sendEvent(down_, e);
  });
}

// The dialog's widget lives on for a moment, and the focus leaves it then.
DialogScroller::~DialogScroller() {
  QObject::disconnect(focusFollower_);
}

void DialogScroller::keepOnScreen() {
  constexpr QSize kUsualFrame(4, 32), kSmallest(160, 120);
  if (isResizing_) return;
  const QSize frame = dialog_.frameGeometry().size() - dialog_.size();
  const QRect screen = dialog_.screen()->availableGeometry();
  const QSize room = screen.size() - (frame.isNull() ? kUsualFrame : frame), wanted = dialog_.size();
  if (wanted.width() > room.width() || wanted.height() > room.height()) {
    if (!down_) makeBars();
    isResizing_ = true;
    dialog_.setMinimumSize(kSmallest);
    dialog_.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    dialog_.resize(wanted.boundedTo(room));
    arrangeBars();
    const auto thickness = [](const QScrollBar& bar, int thick) {
      return bar.isHidden() ? 0 : thick;
    };
    const QSize bars(thickness(*down_, down_->sizeHint().width()),
                     thickness(*across_, across_->sizeHint().height()));
    dialog_.resize((dialog_.size() + bars).boundedTo(room));
    // Without a place of its own the toolkit puts it over its owner.
    const QPoint last = screen.bottomRight() - QPoint(dialog_.width(), dialog_.height());
    if (dialog_.testAttribute(Qt::WA_Moved))
      dialog_.move(std::clamp(dialog_.x(), screen.left(), std::max(last.x(), screen.left())),
                   std::clamp(dialog_.y(), screen.top(), std::max(last.y(), screen.top())));
    isResizing_ = false;
  }
  arrangeBars();
}

void DialogScroller::makeBars() {
  margin_ = (dialog_.size() - endOfControls()).expandedTo({0, 0});
  across_ = new QScrollBar(Qt::Horizontal, &dialog_);
  down_ = new QScrollBar(Qt::Vertical, &dialog_);
  for (QScrollBar* bar : {across_.data(), down_.data()})
    QObject::connect(bar, &QScrollBar::valueChanged, bar, [this] {
      scrollTo({across_->value(), down_->value()});
    });
  // The dialog begins at its top, and nothing moves away from under the mouse.
  focusFollower_ = QObject::connect(
      qApp, &QApplication::focusChanged, down_, [this](const QWidget* before, const QWidget* now) {
        const bool isWithin = before && now && dialog_.isAncestorOf(before) && dialog_.isAncestorOf(now);
        if (isWithin && QApplication::mouseButtons() == Qt::NoButton) show(*now);
      });
}

// Of those that are shown, without scrolling.
QSize DialogScroller::endOfControls() const {
  QSize end(0, 0);
  for (const QObject* child : dialog_.children()) {
    const auto* control = qobject_cast<const QWidget*>(child);
    if (!control || control->isWindow() || control->isHidden() || control == across_ || control == down_)
      continue;
    const QRect place = control->geometry().translated(place_);
    end = end.expandedTo({place.x() + place.width(), place.y() + place.height()});
  }
  return end;
}

void DialogScroller::arrangeBars() {
  if (!down_) return;
  const QSize all = endOfControls() + margin_, inside = dialog_.size();
  const int thick = down_->sizeHint().width();
  bool isHigh = all.height() > inside.height();
  const bool isWide = all.width() > inside.width() - (isHigh ? thick : 0);
  isHigh = all.height() > inside.height() - (isWide ? thick : 0);
  const QSize seen = inside - QSize(isHigh ? thick : 0, isWide ? thick : 0);
  across_->setGeometry(0, seen.height(), seen.width(), thick);
  down_->setGeometry(seen.width(), 0, thick, seen.height());
  const auto fit = [](QScrollBar& bar, bool needed, int whole, int part) {
    bar.setVisible(needed);
    bar.setPageStep(part);
    bar.setSingleStep(bar.fontMetrics().height());
    bar.setRange(0, std::max(whole - part, 0));
    bar.raise();
  };
  fit(*across_, isWide, all.width(), seen.width());
  fit(*down_, isHigh, all.height(), seen.height());
}

void DialogScroller::scrollTo(QPoint place) {
  const QPoint by = place_ - place;
  place_ = place;
  for (QObject* child : dialog_.children())
    if (auto* control = qobject_cast<QWidget*>(child);
        control && !control->isWindow() && control != across_ && control != down_)
      control->move(control->pos() + by);
}

void DialogScroller::show(const QWidget& control) {
  const QRect place(control.mapTo(&dialog_, QPoint()) + place_, control.size());
  const auto reach = [](QScrollBar& bar, int from, int to) {
    if (to > bar.value() + bar.pageStep()) bar.setValue(to - bar.pageStep());
    if (from < bar.value()) bar.setValue(from);
  };
  reach(*across_, place.x(), place.x() + place.width());
  reach(*down_, place.y(), place.y() + place.height());
}

DialogScroller::Unscrolled::Unscrolled(DialogScroller& s) : scroller_(s), place_(s.place_) {
  if (s.down_) s.scrollTo({});
}
DialogScroller::Unscrolled::~Unscrolled() {
  if (!scroller_.down_) return;
  scroller_.scrollTo(place_);
  scroller_.arrangeBars();
}

}  // namespace vr
