/*
 * Cuts a top-level dialog that is too large for its screen down to the room there, and lets the
 * user scroll the rest. Showing or resizing the dialog leads to keepOnScreen(), which makes the
 * bars when they are first needed; their values drive scrollTo(), which moves the child widgets
 * themselves. place_ holds how far they are moved, so code that reads or sets their geometry has
 * to add it or work within an Unscrolled. A dialog that is a child of another window gets none of
 * this.
 */
#include "platform/window/dialog_scroller.h"

#include <QApplication>
#include <QScreen>
#include <QScrollBar>
#include <QWidget>

#include "platform/window/event_filter.h"
#include "platform/window/internal.h"
#include "platform/window/screen_follower.h"

namespace vr {

static Size sizeOf(QSize s) {
  return {s.width(), s.height()};
}
static QSize qt(Size s) {
  return {s.cx, s.cy};
}

DialogScroller::DialogScroller(QWidget& dialog) : dialog_(dialog) {
  if (!dialog.isWindow()) return;
  filterEvents(&dialog, [this](QEvent* e) {
    // The margin is taken before keepOnScreen() can shrink the dialog, while its size still fits
    // its controls.
    if (e->type() == QEvent::Show && !down_) measureMargin();
    if (e->type() == QEvent::Show || e->type() == QEvent::Resize) keepOnScreen();
    return e->type() == QEvent::Wheel && down_ && down_->isVisible() && QApplication::sendEvent(down_, e);
  });
  followScreens(dialog, [this](QSize before) { takeSize(before); });
}

// The dialog's widget lives on for a moment, and the focus leaves it then. focusFollower_ ends here, so that
// nobody follows it.
DialogScroller::~DialogScroller() = default;

int DialogScroller::GetThickness() const {
  return down_ ? down_->sizeHint().width() : 0;
}

void DialogScroller::keepOnScreen() {
  // The window manager tells its frame's size only once the dialog is shown.
  constexpr QSize kUsualFrame(4, 32), kSmallest(160, 120);
  // The resizing below raises Resize events, which lead back here through the filter.
  if (isResizing_) return;
  const QSize frame = dialog_.frameGeometry().size() - dialog_.size();
  const QRect screen = dialog_.screen()->availableGeometry();
  const QSize room = screen.size() - (frame.isNull() ? kUsualFrame : frame), wanted = dialog_.size();
  if (wanted.width() > room.width() || wanted.height() > room.height()) {
    if (!down_) makeBars();
    // Keeps the size and limits to return to on another screen. A minimum other than kSmallest
    // means that the dialog was given new limits since, so the old record no longer holds.
    if (!unscrolled_ || dialog_.minimumSize() != kSmallest)
      unscrolled_ = {sizeOf(wanted), sizeOf(dialog_.minimumSize()), sizeOf(dialog_.maximumSize())};
    isResizing_ = true;
    // The limits go first, since a dialog of fixed size would refuse to become smaller.
    dialog_.setMinimumSize(kSmallest);
    dialog_.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    dialog_.resize(wanted.boundedTo(room));
    arrangeBars();
    const auto thickness = [](const QScrollBar& bar, int thick) {
      return bar.isHidden() ? 0 : thick;
    };
    const QSize bars(thickness(*down_, down_->sizeHint().width()),
                     thickness(*across_, across_->sizeHint().height()));
    // Makes up for the room that the bars take: a dialog of 500 x 900 in a room of 1276 x 768
    // becomes 500 x 768, then 516 x 768 with a bar 16 wide.
    dialog_.resize((dialog_.size() + bars).boundedTo(room));
    // Without a place of its own the toolkit puts it over its owner.
    const QPoint last = screen.bottomRight() - QPoint(dialog_.width(), dialog_.height());
    // std::clamp needs an upper bound not below the lower one; for a dialog as large as the
    // screen, std::max sees to that, and the dialog goes to the left or top edge.
    if (dialog_.testAttribute(Qt::WA_Moved))
      dialog_.move(std::clamp(dialog_.x(), screen.left(), std::max(last.x(), screen.left())),
                   std::clamp(dialog_.y(), screen.top(), std::max(last.y(), screen.top())));
    isResizing_ = false;
  }
  arrangeBars();
}

void DialogScroller::takeSize(QSize size) {
  // Emptying the record lets keepOnScreen() decide afresh for the new screen, from the whole size
  // and the dialog's own limits.
  if (const auto before = std::exchange(unscrolled_, {})) {
    dialog_.setMinimumSize(qt(before->least));
    dialog_.setMaximumSize(qt(before->most));
    size = qt(before->whole);
  }
  dialog_.resize(size);
  keepOnScreen();
}

// Call it while the controls are where the dialog's size puts them: they follow another size only later.
void DialogScroller::measureMargin() {
  const Size end = endOfControls();
  margin_ = {std::max(dialog_.width() - end.cx, 0), std::max(dialog_.height() - end.cy, 0)};
}

void DialogScroller::makeBars() {
  if (!margin_) measureMargin();
  // Both bars are made together, so a test of down_ stands for both. The dialog owns them as its
  // children.
  across_ = new QScrollBar(Qt::Horizontal, &dialog_);
  down_ = new QScrollBar(Qt::Vertical, &dialog_);
  for (QScrollBar* bar : {across_, down_})
    QObject::connect(bar, &QScrollBar::valueChanged, bar, [this] {
      scrollTo({across_->value(), down_->value()});
    });
  // The dialog begins at its top, and nothing moves away from under the mouse.
  focusFollower_ = std::make_unique<QObject>();
  QObject::connect(qApp, &QApplication::focusChanged, focusFollower_.get(),
                   [this](const QWidget* before, const QWidget* now) {
                     const bool isWithin =
                         before && now && dialog_.isAncestorOf(before) && dialog_.isAncestorOf(now);
                     if (isWithin && QApplication::mouseButtons() == Qt::NoButton) show(*now);
                   });
}

// Where the shown controls end, without scrolling.
Size DialogScroller::endOfControls() const {
  Size end;
  for (const QObject* child : dialog_.children()) {
    const auto* control = qobject_cast<const QWidget*>(child);
    if (!control || control->isWindow() || control->isHidden() || control == across_ || control == down_)
      continue;
    const Rect place = rectOf(control->geometry()).moved(place_);
    end = {std::max(end.cx, place.right), std::max(end.cy, place.bottom)};
  }
  return end;
}

void DialogScroller::arrangeBars() {
  if (!down_) return;
  const Size end = endOfControls();
  const QSize all(end.cx + margin_->cx, end.cy + margin_->cy), inside = dialog_.size();
  const int thick = GetThickness();
  // Each bar takes room from the other direction, so the height is tested twice. With 300 x 200
  // inside, bars of 16 and contents of 310 x 190, only the width is too large at first; the bar
  // for it leaves 184, and then the height is too.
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
    // A smaller range pulls the bar's value back, and valueChanged then moves the controls. So a
    // dialog that has become large enough returns to its beginning.
    bar.setRange(0, std::max(whole - part, 0));
    bar.raise();
  };
  fit(*across_, isWide, all.width(), seen.width());
  fit(*down_, isHigh, all.height(), seen.height());
}

void DialogScroller::scrollTo(Point place) {
  // Old place minus new: going from 0 to 30 moves the controls up by 30. Hidden ones move too, so
  // that they are right when they appear.
  const Point by = place_ - place;
  place_ = place;
  for (QObject* child : dialog_.children())
    if (auto* control = qobject_cast<QWidget*>(child);
        control && !control->isWindow() && control != across_ && control != down_)
      control->move(control->x() + by.x, control->y() + by.y);
}

void DialogScroller::show(const QWidget& control) {
  // Counted from the beginning of the contents, so it stays valid when the first bar below has
  // already scrolled.
  const QPoint corner = control.mapTo(&dialog_, QPoint(place_.x, place_.y));
  const QRect place(corner, control.size());
  const auto reach = [](QScrollBar& bar, int from, int to) {
    // The end comes first and the beginning second, so that a control larger than the page shows
    // its beginning. With a page of 200, one from 250 to 500 sets 300, then 250.
    if (to > bar.value() + bar.pageStep()) bar.setValue(to - bar.pageStep());
    if (from < bar.value()) bar.setValue(from);
  };
  reach(*across_, place.x(), place.x() + place.width());
  reach(*down_, place.y(), place.y() + place.height());
}

DialogScroller::Unscrolled::Unscrolled(DialogScroller& s) : scroller_(s), place_(s.place_) {
  // The bars keep their values meanwhile, so the destructor has to bring the controls back to the
  // same place.
  if (s.down_) s.scrollTo({});
}
DialogScroller::Unscrolled::~Unscrolled() {
  if (!scroller_.down_) return;
  scroller_.scrollTo(place_);
  // The controls may have new places by now, so the ranges are computed again, after the scrolling
  // is restored.
  scroller_.arrangeBars();
}

}  // namespace vr
