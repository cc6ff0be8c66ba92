/*
 * Turns a template in dialog units into pixel places for a dialog and its controls, and does so
 * again when contents or size change. The constructor derives the unit from the font. Then the
 * controls are added in the template's order, and begin() sizes the dialog and places them. Later
 * fitContents() measures the controls anew and may resize the dialog, while followSize() lays out
 * within the present size. form_.controls and controls_ share one index, which place(),
 * fitContents() and placeOver() rely on.
 */
#include "platform/window/dialog_places.h"

#include <QFontMetricsF>
#include <QWidget>
#include <cmath>

#include "platform/window/controls.h"
#include "platform/window/tab.h"
#include "platform/window/tool_bar.h"

namespace vr {

namespace {
constexpr int kWidestDropList = 160;                 // dialog units
constexpr int kShortLimit = 10;                      // characters
constexpr int kWideCharacter = 5, kFieldEdges = 10;  // dialog units

Size largerOf(Size a, Size b) {
  return {std::max(a.cx, b.cx), std::max(a.cy, b.cy)};
}

// Centres the button: one 16 wide in a place 40 wide begins 12 from its left. One larger than its
// place juts out on both sides.
Point cornerOfButtonIn(Rect place, Size button) {
  return {place.left + (place.width() - button.cx) / 2, place.top + (place.height() - button.cy) / 2};
}

// A button that has taken the size of its picture keeps that, and still goes where its place goes.
void followPlace(Peer& control, Rect before, Rect place) {
  Rect now = rectOf(control.widget->geometry());
  // An empty `before` means the first placement. A geometry equal to `before` means that nobody
  // has moved the control since, so it takes the new place whole.
  if (before.empty() || now == before) return control.widget->setGeometry(qt(place));
  bool isDrawnButton = control.className == "BUTTON" && (control.style & BS_TYPEMASK) == BS_OWNERDRAW;
  // A drawn button that has only changed its size still has the corner of its place; once moved
  // from here it is centred in it. With any other corner it was moved by the program and stays.
  if (!isDrawnButton ||
      (now.topLeft() != before.topLeft() && now.topLeft() != cornerOfButtonIn(before, now.size())))
    return;
  Point corner = cornerOfButtonIn(place, now.size());
  control.widget->move(corner.x, corner.y);
}

std::vector<QWidget*> tabStopsIn(QWidget* all) {
  std::vector<QWidget*> stops;
  QWidget* w = all;
  do {
    if (w->focusPolicy() & Qt::TabFocus && (w == all || all->isAncestorOf(w))) stops.push_back(w);
    w = w->nextInFocusChain();
  } while (w != all);
  return stops;
}
}  // namespace

QWidget* continueTabOrder(QWidget* after, QWidget* all) {
  // Gathered first, since setTabOrder changes the very chain that tabStopsIn walks. With `after` A
  // and the stops B and C, the loop links A to B, then B to C.
  std::vector<QWidget*> stops = tabStopsIn(all);
  for (QWidget* stop : stops) QWidget::setTabOrder(std::exchange(after, stop), stop);
  return stops.empty() ? nullptr : stops[0];
}

DialogPlaces::DialogPlaces(QWidget& dialog, DialogTemplate form)
    : dialog_(dialog), form_(std::move(form)), scroller_(dialog) {
  QFontMetricsF metrics(dialog.font());
  // Dialog units are defined by the average over the letters.
  unitX_ = metrics.horizontalAdvance(u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"_qs) / 52 / 4;
  unitY_ = std::ceil(std::max(metrics.height(), metrics.lineSpacing())) / 8;  // Lines begin at whole pixels.
  // Units differ across and down, so a square needs its width computed: at 1.75 by 2 pixels a
  // unit, 10 units of height are 20 pixels, which take 12 units across.
  for (auto& control : form_.controls)
    if (control.style & StyleSquare) control.content.cx = unitsAcross(pixels(control.units).height());
}

// ---- measures

Rect DialogPlaces::pixels(Rect u) const {
  int left = int(std::lround(u.left * unitX_)), top = int(std::lround(u.top * unitY_));
  // The size is never less than what a text was measured at.
  return {left, top, left + int(std::ceil(u.width() * unitX_)), top + int(std::ceil(u.height() * unitY_))};
}
int DialogPlaces::unitsAcross(double pixels) const {
  return int(std::ceil(pixels / unitX_));
}
Size DialogPlaces::presentUnits() const {
  // Cuts off the fraction, so that a layout for this size does not reach beyond the dialog.
  return {int(dialog_.width() / unitX_), int(dialog_.height() / unitY_)};
}
bool DialogPlaces::isFixed() const {
  return !form_.resizable && dialog_.isWindow();
}
DialogLayout DialogPlaces::layout(Size units) const {
  QFontMetricsF metrics(dialog_.font());
  return layoutDialog(
      form_, units, [&](std::string_view text) { return unitsAcross(metrics.horizontalAdvance(qt(text))); });
}
// Where the dialog is higher than its screen, the scroll bar takes a part of the width.
DialogLayout DialogPlaces::presentLayout() const {
  const Size present = presentUnits();
  DialogLayout found = layout(present);
  // Before the scroll bars exist their thickness is 0, and the second layout equals the first.
  if (found.units.cy > present.cy)
    found = layout({present.cx - unitsAcross(scroller_.GetThickness()), present.cy});
  return found;
}

// ---- the dialog's size

void DialogPlaces::begin() {
  DialogLayout first = layout(form_.units);
  setSize(first.units);
  place(first);
}

void DialogPlaces::setSize(Size units) {
  given_ = units;
  Rect size = pixels({0, 0, units.cx, units.cy});
  if (isFixed()) return dialog_.setFixedSize(size.width(), size.height());
  dialog_.resize(size.width(), size.height());
  if (!dialog_.isWindow()) return;
  // Offering no height asks for the least one at this width. The minimum width may be lower than
  // the present one, so that the user can still make the dialog narrower.
  Size least = layout({units.cx, 0}).units;
  least.cx = std::min(least.cx, leastUnits().cx);
  Rect smallest = pixels({0, 0, least.cx, least.cy});
  dialog_.setMinimumSize(smallest.width(), smallest.height());
}

void DialogPlaces::noteContent(ControlTemplate& control, Peer& peer) const {
  if (peer.className == "STATIC" || peer.className == "BUTTON") control.text = peer.text();
  // This step only widens: a shorter content later does not take room away. What is measured
  // counts up to 160 units.
  control.content.cx =
      std::max(control.content.cx, std::min(unitsAcross(peer.contentWidth()), kWidestDropList));
  if (control.style & StyleSquare && peer.widget->height() > pixels(control.units).height())
    control.content = {unitsAcross(peer.widget->width()), int(std::ceil(peer.widget->height() / unitY_))};
  if (auto* bar = dynamic_cast<CToolBarCtrl*>(peer.object)) {
    Size buttons = bar->GetMaxSize();
    control.content = {unitsAcross(buttons.cx), int(std::ceil(buttons.cy / unitY_))};
  }
  if (control.kind != ControlKind::Edit || control.style & StyleMultiline) return;
  int limit = int(peer.answer({EM_GETLIMITTEXT}));
  // A limit of 4 characters gives 4 * 5 + 10 = 30 units; no limit, or one above 10, gives 0.
  control.widest = limit > 0 && limit <= kShortLimit ? limit * kWideCharacter + kFieldEdges : 0;
}

// A size that the program has given the dialog stays, unless the contents need another than before.
void DialogPlaces::fitContents() {
  if (!form_.rules) return;
  for (size_t i = 0; i < controls_.size(); ++i)
    if (auto peer = controls_[i].peer.lock(); peer && peer->object) noteContent(form_.controls[i], *peer);
  DialogLayout needed = layout(form_.units);
  // A resizable dialog does not shrink here: if the user has made it 300 x 150 and the contents
  // need 220 x 160, it becomes 300 x 160.
  if (needed.units != given_) setSize(isFixed() ? needed.units : largerOf(needed.units, presentUnits()));
  place(isFixed() ? needed : presentLayout());
}

void DialogPlaces::followSize() {
  // A size that arrives while the controls are still being made is passed over; begin() places
  // them all afterwards.
  if (!isFixed() && controls_.size() == form_.controls.size()) place(presentLayout());
}

// ---- the controls' places

// Controls that the program has moved stay where they are.
void DialogPlaces::place(const DialogLayout& found) {
  // The widgets' geometry is compared with their places below. Without undoing the scrolling, each
  // scrolled control would look as if the program had moved it.
  const DialogScroller::Unscrolled asPlaced(scroller_);
  for (size_t i = 0; i < controls_.size(); ++i) {
    Rect to = pixels(found.controls[i]);
    if (form_.controls[i].style & StyleSquare) to.right = to.left + to.height();
    Rect before = std::exchange(controls_[i].place, to);
    auto peer = controls_[i].peer.lock();
    if (!peer || !peer->object) continue;
    followPlace(*peer, before, to);
    placeCovers(controls_[i], *peer);
  }
}

void DialogPlaces::placeCovers(const Control& control, Peer& covered) {
  if (control.covers.empty()) return;
  // Starts from where the control really is, so that the covers also follow one that the program
  // has moved.
  Rect place = rectOf(covered.widget->geometry());
  covered.answer({TCM_ADJUSTRECT, 0, intptr_t(&place)});  // the room for a page; only tab controls answer
  for (auto& cover : control.covers)
    if (auto peer = cover.lock(); peer && peer->object) peer->widget->setGeometry(qt(place));
}

bool DialogPlaces::placeOver(uint16_t id, Peer& child, Size needed) {
  auto found = std::ranges::find(form_.controls, id, &ControlTemplate::id);
  if (found == form_.controls.end()) return false;
  Control& control = controls_[size_t(found - form_.controls.begin())];
  auto covered = control.peer.lock();
  if (!covered || !covered->object) return false;

  if (found->kind == ControlKind::Tab) {
    Rect outside = pixels({0, 0, needed.cx, needed.cy});
    covered->answer({TCM_ADJUSTRECT, 1, intptr_t(&outside)});  // the tab control around such a page
    needed = {unitsAcross(outside.width()), int(std::ceil(outside.height() / unitY_))};
  } else {
    covered->widget->hide();
  }
  // With several pages over one control, the content grows to hold them all: 100 x 80 and 120 x 60
  // give 120 x 80. The dialog itself makes room only in fitContents().
  found->content = largerOf(found->content, needed);
  control.covers.push_back(child.weak_from_this());
  placeCovers(control, *covered);
  // Tab reaches the child after the covered control, or after the last stop before it if that one
  // takes no focus.
  if (QWidget* stop = lastTabStopUpTo(control)) continueTabOrder(stop, child.widget);
  return true;
}

QWidget* DialogPlaces::lastTabStopUpTo(const Control& last) const {
  QWidget* stop = nullptr;
  // `last` must be an element of controls_, since the walk compares addresses within that vector.
  for (const Control* control = controls_.data(); control <= &last; ++control)
    if (auto peer = control->peer.lock(); peer && peer->object && peer->widget->focusPolicy() & Qt::TabFocus)
      stop = peer->widget;
  return stop;
}

}  // namespace vr
