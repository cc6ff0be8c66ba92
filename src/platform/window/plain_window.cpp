// Windows that draw themselves, and drawing on windows outside of their painting.
//
// A window keeps its pixels. What is invalid is drawn anew by OnPaint; everything else is only shown again.
// So a drag's outline can be drawn over the content, and taken away, at any time. On a screen of another
// fineness it draws all of them anew.
#include <QAbstractScrollArea>
#include <QPaintEvent>
#include <QPainter>
#include <QScrollBar>
#include <cmath>

#include "platform/base/text.h"
#include "platform/draw/bitmap.h"
#include "platform/window/client_dc.h"
#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/pixel_grid.h"
#include "platform/window/scroll.h"

namespace vr {

namespace {
class Area : public QAbstractScrollArea {
 public:
  using QAbstractScrollArea::QAbstractScrollArea;
  std::function<void(const std::string&)> composed;

  // A popup has the mouse outside, too, but there the toolkit tells the frame of it and not the content.
  bool event(QEvent* e) override {
    auto* mouse = windowType() == Qt::Popup ? dynamic_cast<QMouseEvent*>(e) : nullptr;
    if (!mouse || rect().contains(mouse->position().toPoint())) return QAbstractScrollArea::event(e);
    const QPointF onScreen = mouse->globalPosition();
    QMouseEvent outside(mouse->type(), viewport()->mapFromGlobal(onScreen), onScreen, mouse->button(),
                        mouse->buttons(), mouse->modifiers());
    return viewportEvent(&outside);
  }

 protected:
  void scrollContentsBy(int, int) override {}  // the program scrolls
  void inputMethodEvent(QInputMethodEvent* e) override { composed(fromQt(e->commitString())); }
};

struct PlainPeer : Peer {
  Hosted<Area>* area;
  PixelGrid grid;
  std::shared_ptr<Bitmap> pixels;
  QRegion invalid;

  explicit PlainPeer(const Creation& c) : Peer(c) {
    area = attach<Area>(c);
    if (style & WS_POPUP) area->setWindowFlags(isPopup() ? Qt::Popup | Qt::FramelessWindowHint : Qt::Window);
    if (isPopup()) {
      area->setFocus();  // It gets the focus when it is shown.
      area->setMouseTracking(true);
    }
    area->setFocusPolicy(isWindow() || style & WS_TABSTOP ? Qt::StrongFocus : Qt::NoFocus);
    area->setAttribute(Qt::WA_InputMethodEnabled);
    area->composed = [this](const std::string& text) {
      type(text);
    };
    client->setAttribute(Qt::WA_OpaquePaintEvent);
    styleChanged(0);
    for (auto* bar : {area->horizontalScrollBar(), area->verticalScrollBar()})
      sendScrolling(bar, *this, false);
  }

  // What dead keys and input methods compose comes without a key.
  void type(const std::string& text) {
    const auto keep = shared_from_this();
    for (size_t at = 0; object && at < text.size();) send({WM_CHAR, nextCharacter(text, at), 1});
  }

  // Without a caption it has the keys and the mouse for as long as it is shown, as a menu has.
  bool isPopup() const { return style & WS_POPUP && (style & WS_CAPTION) != WS_CAPTION; }

  void styleChanged(uint32_t) override {
    bool edge = style & WS_BORDER || exStyle & (WS_EX_CLIENTEDGE | WS_EX_STATICEDGE);
    area->setFrameStyle(edge && !isWindow() ? QFrame::StyledPanel | QFrame::Sunken : QFrame::NoFrame);
    if (edge && isPopup()) area->setFrameStyle(QFrame::Box | QFrame::Plain);
    area->setHorizontalScrollBarPolicy(style & WS_HSCROLL ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
    area->setVerticalScrollBarPolicy(style & WS_VSCROLL ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
  }

  void invalidate(Rect r) override {
    invalid += qt(r);
    client->update(qt(r));
  }

  void makeRoom() {
    const PixelGrid now = PixelGrid::of(*client);
    const bool fits = pixels && now.size == grid.size && now.toPixels == grid.toPixels;
    grid = now;
    if (fits) return;
    pixels = grid.makeBitmap();
    invalid = QRect(QPoint(0, 0), client->size().expandedTo({1, 1}));
  }

  void drawInvalid() {
    makeRoom();
    if (invalid.isEmpty()) return;
    QRegion now = std::exchange(invalid, {});
    CDC dc(grid.target(pixels));
    std::vector<Rect> boxes;
    for (const QRect& r : now) boxes.push_back(rectOf(r));
    dc.SelectClipRects(boxes);
    if (object) object->SendMessage(WM_ERASEBKGND, uintptr_t(&dc));
    paint(dc);
  }

  void act(const Msg& m, Event& e) override {
    switch (m.id) {
      case WM_PAINT: {
        drawInvalid();
        if (!widget) return;
        QPainter p(client);
        const Point corner = PixelGrid::of(p, client->rect()).corner;
        for (const QRect& r : static_cast<QPaintEvent*>(e.toolkit)->region())
          PixelGrid::show(p, corner, *pixels, grid.pixels(rectOf(r)));
        return;
      }
      case WM_KEYDOWN:
      case WM_KEYUP:
      case WM_CHAR: e.toolkit->ignore(); return;        // the area would scroll
      case WM_MOUSEWHEEL: e.toolkit->ignore(); return;  // the window around it gets the wheel
    }
    Peer::act(m, e);
  }

  intptr_t answer(const Msg& m) override {
    if (m.id == WM_ERASEBKGND) {
      auto& dc = *reinterpret_cast<CDC*>(m.wParam);
      dc.FillSolidRect(rectOf(client->rect()), GetSysColor(COLOR_WINDOW));
      return 1;
    }
    return Peer::answer(m);
  }

  void movePixels(int dx, int dy) {
    const Bitmap& b = *pixels;
    auto moved = std::make_shared<Bitmap>(b.width(), b.height());
    int from = std::max(0, -dx), count = b.width() - std::abs(dx);
    for (int y = 0; y < b.height() && count > 0; ++y)
      if (int to = y + dy; to >= 0 && to < b.height())
        std::copy_n(b.row(y) + from, count, moved->row(to) + std::max(0, dx));
    pixels = moved;
  }

  void scroll(int dx, int dy) {
    makeRoom();
    const QRect all = client->rect();
    const double x = dx * grid.toPixels.a, y = dy * grid.toPixels.d;
    // Only whole pixels can be moved; otherwise all is drawn anew.
    if (x == std::floor(x) && y == std::floor(y)) {
      movePixels(int(x), int(y));
      invalid = invalid.translated(dx, dy).united(QRegion(all) - QRegion(all.translated(dx, dy)));
    } else {
      invalid = all;
    }
    for (Peer* c : children())
      if (!c->isWindow()) c->widget->move(c->widget->pos() + QPoint(dx, dy));
    client->update();
  }
};
}  // namespace

extern const ControlClass kPlainClass{"", makePeer<PlainPeer>, makeObject<CWnd>};

void CWnd::ScrollWindow(int dx, int dy) {
  if (auto* p = dynamic_cast<PlainPeer*>(peer_)) p->scroll(dx, dy);
}
void CWnd::SetScrollInfo(int bar, const SCROLLINFO& i) {
  if (auto* p = dynamic_cast<PlainPeer*>(peer_))
    setScrollInfo(bar == SB_HORZ ? p->area->horizontalScrollBar() : p->area->verticalScrollBar(), i);
}
SCROLLINFO CWnd::GetScrollInfo(int bar) const {
  auto* p = dynamic_cast<PlainPeer*>(peer_);
  return p ? scrollInfo(bar == SB_HORZ ? p->area->horizontalScrollBar() : p->area->verticalScrollBar())
           : SCROLLINFO{};
}

// Other windows belong to the toolkit: there one can measure, and what is drawn is lost.
static std::shared_ptr<DrawTarget> targetOf(Peer* p) {
  auto* plain = dynamic_cast<PlainPeer*>(p);
  if (!plain) return bitmapTarget(std::make_shared<Bitmap>(1, 1));
  plain->makeRoom();
  return plain->grid.target(plain->pixels);
}
CClientDC::CClientDC(CWnd& w) : CDC(targetOf(Peer::of(&w))), window_(w.handle()) {}
CClientDC::~CClientDC() {
  if (Peer* p = Peer::of(window_)) p->client->update();
}

}  // namespace vr
