/*
 * Draws a rectangle's frame and handles and lets the user drag it. A handle's number is its index
 * in one table of sides, which placing, cursor choice and dragging share, and also its bit in the
 * handle mask. Track() runs an event loop of its own until the drag ends, while a filter on the
 * whole application passes it the mouse's positions. The member rect follows the drag and is put
 * back if the user gives up.
 */
#include "platform/window/tracker.h"

#include <QApplication>
#include <QEventLoop>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>

#include "platform/window/client_dc.h"
#include "platform/window/internal.h"

namespace vr {

namespace {
struct Side {
  int x, y;  // the edges that a handle stands at and moves: -1 left or top, 0 none, 1 right or bottom
};
// In the order of TrackerHit: corners, edges, then the middle, which has no side to move. A change
// to one needs the same change to the other.
constexpr Side kSides[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {0, -1}, {1, 0}, {0, 1}, {-1, 0}, {0, 0}};
constexpr int kHandles = 8;

constexpr uint8_t kHatch[8] = {0x11, 0x22, 0x44, 0x88, 0x11, 0x22, 0x44, 0x88};
Brush hatch(CDC& dc, Color lines, Color ground) {  // a pattern's 0 bits are the text's colour
  dc.SetTextColor(lines);
  dc.SetBkColor(ground);
  Brush b{.style = BrushStyle::Pattern};
  std::copy_n(kHatch, 8, b.pattern);
  return b;
}

// Where an edge is drawn to. What it may not pass stands still.
int moved(int edge, int by, int opposite, int least, bool allowInvert) {
  int to = edge + by;
  if (allowInvert) return to;
  // With edges at 10 and 50 and a least size of 5, drawing the left one by 60 stops at min(70, 45)
  // = 45, and the right one by -60 at max(-10, 15) = 15.
  return edge < opposite ? std::min(to, opposite - least) : std::max(to, opposite + least);
}

// Hears the mouse and the keyboard in place of the windows.
class Follower : public QObject {
 public:
  Follower(QWidget* w, QEventLoop& loop, std::function<void(Point)> to)
      : widget_(w), loop_(loop), to_(std::move(to)) {
    // It hears events before the objects they are meant for. QObject's destructor takes the filter
    // out again.
    qApp->installEventFilter(this);
    // If the window dies, the loop must end too; `done` stays false, so that counts as giving up.
    connect(w, &QObject::destroyed, &loop, &QEventLoop::quit);
  }
  bool done = false;  // released, not given up

 protected:
  bool eventFilter(QObject* o, QEvent* e) override {
    switch (e->type()) {
      case QEvent::MouseMove:
      case QEvent::MouseButtonRelease: {
        // Other widgets do not hear of it. The toolkit's window must, for it passes the event on.
        if (o != widget_) return o->isWidgetType();
        auto* m = static_cast<QMouseEvent*>(e);
        // The release reports its position too, before it ends the loop, so the rectangle ends
        // where the button went up.
        to_({m->position().toPoint().x(), m->position().toPoint().y()});
        if (e->type() == QEvent::MouseMove || m->button() != Qt::LeftButton) return true;
        done = true;
        loop_.quit();
        return true;
      }
      case QEvent::MouseButtonPress:
      // Another press, or a switch to another program, ends the drag without `done`.
      case QEvent::ApplicationDeactivate: loop_.quit(); return true;
      case QEvent::ShortcutOverride: e->accept(); return true;  // The key is no shortcut, but a KeyPress.
      case QEvent::KeyPress:
        if (static_cast<QKeyEvent*>(e)->key() == Qt::Key_Escape) loop_.quit();
        return true;
      case QEvent::KeyRelease: return true;
      default: return false;
    }
  }

 private:
  QPointer<QWidget> widget_;
  QEventLoop& loop_;
  std::function<void(Point)> to_;
};
}  // namespace

// ---- looks

Rect CRectTracker::GetTrueRect() const {
  // A hatched border or outer handles decide the margin even if there is a line as well.
  int around = style & (hatchedBorder | resizeOutside) ? GetHandleSize()
               : style & (solidLine | dottedLine)      ? 1
                                                       : 0;
  return rect.normalized().inflated(around, around);
}

Rect CRectTracker::GetHandleRect(int handle) const {
  // The true rectangle is one handle size wider on each side, so outer handles just touch the
  // inner one: with left at 10 and size 5 they span 5 to 10.
  Rect r = style & resizeOutside ? GetTrueRect() : rect.normalized();
  int size = GetHandleSize();
  auto place = [size](int side, int from, int to) {
    // In the middle of an edge from 10 to 50, a handle of 5 begins at (10 + 50 - 5) / 2 = 27.
    return side < 0 ? from : side > 0 ? to - size : (from + to - size) / 2;
  };
  int x = place(kSides[handle].x, r.left, r.right), y = place(kSides[handle].y, r.top, r.bottom);
  return {x, y, x + size, y + size};
}

void CRectTracker::Draw(CDC& dc) const {
  constexpr Color black = rgb(0, 0, 0), white = rgb(255, 255, 255), grey = rgb(128, 128, 128);
  Draw(dc, {black, grey, white, black, grey});
}
void CRectTracker::Draw(CDC& dc, const Colors& colors) const {
  // The rectangle is in pixels of the window, so the caller's mapping is set aside until
  // RestoreDC.
  int saved = dc.SaveDC();
  dc.SetMapMode(MM_TEXT);
  dc.SetViewportOrg({});
  dc.SetWindowOrg({});
  Rect r = rect.normalized();
  if (style & (solidLine | dottedLine)) {
    dc.SelectPen({.style = style & dottedLine ? PenStyle::Dot : PenStyle::Solid, .width = 0});
    dc.SelectBrush({.style = BrushStyle::Null});
    dc.SetROP2(R2_COPYPEN);
    // One pixel out, so the line lies around the rectangle and not on its content.
    dc.Rectangle(r.inflated(1, 1));
  }
  if (style & hatchInside) {
    dc.SelectPen({.style = PenStyle::Null});
    dc.SelectBrush(hatch(dc, colors.inside, colors.insideGround));
    dc.SetBkOpaque(false);
    // The result is the picture AND NOT the brush: black in the brush leaves the picture, white
    // turns it black.
    dc.SetROP2(R2_MASKNOTPEN);
    dc.Rectangle({r.left + 1, r.top + 1, r.right, r.bottom});
    dc.SetROP2(R2_COPYPEN);
  }
  if (style & hatchedBorder) {
    dc.SelectBrush(hatch(dc, colors.border, colors.borderGround));
    dc.SetBkOpaque(true);
    // The upper and lower bands take the corners and the side bands fit between them, so nothing
    // is painted twice.
    Rect all = GetTrueRect();
    for (Rect band : {Rect{all.left, all.top, all.right, r.top},
                      {all.left, r.bottom, all.right, all.bottom},
                      {all.left, r.top, r.left, r.bottom},
                      {r.right, r.top, all.right, r.bottom}})
      dc.PatBlt(band, PATCOPY);
  }
  if (style & (resizeInside | resizeOutside))
    for (int i = 0; i < kHandles; ++i)
      if (GetHandleMask() >> i & 1) dc.FillSolidRect(GetHandleRect(i), colors.handles);
  dc.RestoreDC(saved);
}

int CRectTracker::HitTest(Point p) const {
  if (!GetTrueRect().contains(p)) return hitNothing;
  // Handles come before the middle, since inner ones lie within it. Where handles of a small
  // rectangle overlap, corners win over edges by their lower numbers.
  if (style & (resizeInside | resizeOutside))
    for (int i = 0; i < kHandles; ++i)
      if (GetHandleMask() >> i & 1 && GetHandleRect(i).contains(p)) return i;
  return hitMiddle;
}
bool CRectTracker::SetCursor(CWnd& w, Point p) const {
  int hit = HitTest(p);
  if (hit == hitNothing) return false;
  // Equal signs, as at top left and bottom right, give a product of 1 and the falling diagonal;
  // the other two corners give -1.
  auto [x, y] = kSides[hit];
  w.SetCursor(x * y > 0   ? CursorKind::SizeFalling
              : x * y < 0 ? CursorKind::SizeRising
              : x         ? CursorKind::SizeHorizontal
              : y         ? CursorKind::SizeVertical
                          : CursorKind::SizeAll);
  return true;
}

// ---- the mouse

void CRectTracker::DrawTrackerRect(Rect r, CDC& dc, CWnd&) const {
  dc.DrawFocusRect(r);
}

bool CRectTracker::Track(CWnd& w, Point start, bool allowInvert) {
  const int handle = HitTest(start);
  Peer* p = Peer::of(&w);
  if (handle == hitNothing || !p) return false;
  // Code that runs during the loop may destroy the window, so draw() looks it up by its handle
  // each time.
  HWND window = p->handle;
  const Rect before = rect;
  const Side side = kSides[handle];
  // Empty at first, so the first draw() has nothing to take away.
  Rect shown;
  auto draw = [&] {  // Drawing it a second time takes it away.
    CWnd* there = windowFrom(window);
    if (!there || shown.empty()) return;
    CClientDC dc(*there);
    DrawTrackerRect(shown, dc, *there);
  };
  auto moveTo = [&](Point to) {
    // Counted from the start of the drag and not from the last move, so limits and AdjustRect
    // leave no error that adds up.
    Point by = to - start;
    Rect r = handle == hitMiddle ? before.moved(by) : before;
    if (side.x < 0) r.left = moved(r.left, by.x, r.right, least.cx, allowInvert);
    if (side.x > 0) r.right = moved(r.right, by.x, r.left, least.cx, allowInvert);
    if (side.y < 0) r.top = moved(r.top, by.y, r.bottom, least.cy, allowInvert);
    if (side.y > 0) r.bottom = moved(r.bottom, by.y, r.top, least.cy, allowInvert);
    // Called before the edges are put in order, so with allowInvert it may get a left edge beyond
    // the right one.
    AdjustRect(handle, r);
    r = r.normalized();
    if (r == rect) return;
    // This takes the old outline away, so it must come before `shown` changes.
    draw();
    shown = rect = r;
    draw();
  };
  QEventLoop loop;
  Follower follower(p->client, loop, [&](Point to) {
    messageFromToolkit([&]() -> intptr_t {
      moveTo(to);
      return 0;
    });
  });
  runLoop(loop);
  // The last outline goes before OnChangedRect can repaint anything under it.
  draw();
  if (!follower.done) rect = before;
  // A drag that ends where it began counts as no change, and OnChangedRect is not called.
  if (rect == before) return false;
  OnChangedRect(before);
  return true;
}

}  // namespace vr
