#include "platform/window/tool_bar.h"

#include <QHelpEvent>
#include <QMouseEvent>
#include <QStyleOptionToolButton>
#include <QStylePainter>
#include <QToolTip>

#include "platform/window/event_filter.h"
#include "platform/window/internal.h"
#include "platform/window/owner_draw.h"
#include "platform/window/tool_tips.h"

namespace vr {

namespace {
constexpr int kSeparator = 8;  // pixels

class Buttons : public QWidget {
 public:
  using QWidget::QWidget;
  std::function<void(QEvent::Type, QPoint)> mouse;

 protected:
  void mousePressEvent(QMouseEvent* e) override { tell(e); }
  void mouseMoveEvent(QMouseEvent* e) override { tell(e); }
  void mouseReleaseEvent(QMouseEvent* e) override { tell(e); }
  void mouseDoubleClickEvent(QMouseEvent* e) override { tell(e); }
  void leaveEvent(QEvent*) override { mouse(QEvent::MouseMove, {-1, -1}); }

 private:
  void tell(QMouseEvent* e) {
    if (e->button() != Qt::RightButton) mouse(e->type(), e->position().toPoint());
  }
};

struct ToolBarPeer : Peer {
  Hosted<Buttons>* bar;
  std::vector<TBBUTTON> buttons;
  std::vector<QRect> places;  // The place of each button; empty for a hidden one.
  CImageList images;
  QSize wanted;              // The size that the program gives all buttons; invalid: what each needs.
  int over = -1, held = -1;  // under the mouse; where it was pressed

  explicit ToolBarPeer(const Creation& c) : Peer(c) {
    bar = attach<Buttons>(c);
    bar->mouse = [this](QEvent::Type what, QPoint p) {
      mouse(what, p);
    };
    filterEvents(bar, [this](QEvent* e) {
      if (e->type() != QEvent::ToolTip) return false;
      auto* h = static_cast<QHelpEvent*>(e);
      int i = at(h->pos());
      QToolTip::showText(h->globalPos(), i < 0 ? QString() : qt(tipOf(buttons[size_t(i)])), bar);
      return true;
    });
  }

  // ---- places

  QSize sizeOf(const TBBUTTON& b) const {
    if (b.style & TBSTYLE_SEP)
      return {b.width ? b.width : kSeparator, wanted.isValid() ? wanted.height() : 0};
    if (wanted.isValid()) return wanted;
    Size image = images.GetImageSize();
    QSize text = b.text.empty() ? QSize(0, 0) : bar->fontMetrics().size(Qt::TextShowMnemonic, qt(b.text));
    QSize content = style & TBSTYLE_LIST ? QSize(image.cx + text.width() + (text.width() ? 4 : 0),
                                                 std::max(image.cy, text.height()))
                                         : QSize(std::max(image.cx, text.width()), image.cy + text.height());
    return content + QSize(8, 8);
  }
  void arrange(int width) {
    places.assign(buttons.size(), {});
    int x = 0, y = 0, row = 0;
    for (auto& b : buttons) row = std::max(row, sizeOf(b).height());
    for (size_t i = 0; i < buttons.size(); ++i) {
      int w = sizeOf(buttons[i]).width();
      if (x && x + w > width) {
        x = 0;
        y += row;
      }
      places[i] = QRect(x, y, w, row);
      x += w;
      if (buttons[i].state & TBSTATE_WRAP) {
        x = 0;
        y += row;
      }
    }
  }
  void changed() {
    arrange(bar->width());
    bar->update();
  }
  int at(QPoint p) const {
    for (size_t i = 0; i < places.size(); ++i)
      if (places[i].contains(p)) return int(i);
    return -1;
  }
  int indexOf(uintptr_t command) const {
    for (size_t i = 0; i < buttons.size(); ++i)
      if (buttons[i].command == command && !(buttons[i].style & TBSTYLE_SEP)) return int(i);
    return -1;
  }
  bool usable(int i) const {
    return i >= 0 && buttons[size_t(i)].state & TBSTATE_ENABLED && !(buttons[size_t(i)].style & TBSTYLE_SEP);
  }

  // ---- what the user does

  void act(const Msg& m, Event& e) override { m.id == WM_PAINT ? draw() : Peer::act(m, e); }
  void mouse(QEvent::Type what, QPoint p) {
    over = at(p);
    bar->update();
    if (what == QEvent::MouseMove) return;
    int was = std::exchange(held, what == QEvent::MouseButtonRelease || !usable(over) ? -1 : over);
    if (what == QEvent::MouseButtonRelease && was >= 0 && was == over) choose(was);
  }
  bool choose(int i) override {
    if (i >= int(buttons.size()) || !usable(i)) return false;
    TBBUTTON& b = buttons[size_t(i)];
    if (b.style & TBSTYLE_CHECK) check(i, b.style & TBSTYLE_GROUP || !(b.state & TBSTATE_CHECKED));
    bar->update();
    sendParent({WM_COMMAND, b.command, handle});
    return true;
  }
  int rowOf(std::string_view text) const override {
    for (size_t i = 0; i < buttons.size(); ++i)
      if (!text.empty() && (buttons[i].text == text || buttons[i].tip == text)) return int(i);
    return -1;
  }
  void check(int i, bool on) {
    auto put = [](TBBUTTON& b, bool down) {
      b.state = uint8_t(down ? b.state | TBSTATE_CHECKED : b.state & ~TBSTATE_CHECKED);
    };
    auto grouped = [&](int k) {
      return k >= 0 && k < int(buttons.size()) && buttons[size_t(k)].style & TBSTYLE_GROUP;
    };
    if (on && grouped(i)) {
      for (int k = i - 1; grouped(k); --k) put(buttons[size_t(k)], false);
      for (int k = i + 1; grouped(k); ++k) put(buttons[size_t(k)], false);
    }
    put(buttons[size_t(i)], on);
  }
  std::string tipOf(const TBBUTTON& b) {
    if (!b.tip.empty() || b.style & TBSTYLE_SEP) return b.tip;
    NMTTDISPINFO n{{handle, b.command, TTN_NEEDTEXTA}, {}};
    sendParent({WM_NOTIFY, b.command, intptr_t(&n)});
    return n.text;
  }

  // ---- drawing

  void draw() {
    QStylePainter p(bar);
    NMCUSTOMDRAW n{{handle, id, NM_CUSTOMDRAW}, CDDS_PREPAINT};
    n.text = fromQt(bar->palette().color(QPalette::ButtonText));
    intptr_t wishes = 0;
    drawThrough(*this, p, bar->rect(), [&](CDC& dc) {
      n.dc = &dc;
      n.box = rectOf(bar->rect());
      wishes = sendParent({WM_NOTIFY, id, intptr_t(&n)});
    });
    for (size_t i = 0; i < buttons.size() && object && !(wishes & CDRF_SKIPDEFAULT); ++i)
      if (!places[i].isEmpty()) drawButton(p, int(i), wishes & CDRF_NOTIFYITEMDRAW);
  }
  void drawButton(QStylePainter& p, int i, bool ask) {
    TBBUTTON& b = buttons[size_t(i)];
    QStyleOptionToolButton o;
    o.initFrom(bar);
    o.rect = places[size_t(i)];
    o.state |= QStyle::State_AutoRaise | QStyle::State_Horizontal;
    if (b.style & TBSTYLE_SEP) {
      if (!b.width) p.drawPrimitive(QStyle::PE_IndicatorToolBarSeparator, o);
      return;
    }
    o.state.setFlag(QStyle::State_MouseOver, i == over && usable(i));
    bool down = b.state & TBSTATE_PRESSED || (i == held && i == over);
    o.state |= down                        ? QStyle::State_Sunken
               : b.state & TBSTATE_CHECKED ? QStyle::State_On
                                           : QStyle::State_Raised;
    if (!(b.state & TBSTATE_ENABLED)) {
      o.state &= ~QStyle::State_Enabled;
      o.palette.setCurrentColorGroup(QPalette::Disabled);
    }
    if (const Bitmap* picture = images.GetImage(b.image)) o.icon = iconForOnce(pixmap(*picture));
    o.iconSize = {images.GetImageSize().cx, images.GetImageSize().cy};
    o.text = qt(b.text);
    o.toolButtonStyle = o.text.isEmpty()       ? Qt::ToolButtonIconOnly
                        : o.icon.isNull()      ? Qt::ToolButtonTextOnly
                        : style & TBSTYLE_LIST ? Qt::ToolButtonTextBesideIcon
                                               : Qt::ToolButtonTextUnderIcon;
    o.subControls = QStyle::SC_ToolButton;
    if (ask) {
      NMCUSTOMDRAW n{{handle, id, NM_CUSTOMDRAW},
                     CDDS_ITEMPREPAINT,
                     nullptr,
                     rectOf(o.rect),
                     b.command,
                     fromQt(o.palette.color(QPalette::ButtonText))};
      if (sendParent({WM_NOTIFY, id, intptr_t(&n)}) & CDRF_SKIPDEFAULT) return;
      bool flat = !(o.state & (QStyle::State_Sunken | QStyle::State_On | QStyle::State_MouseOver));
      if (flat) o.palette.setColor(QPalette::ButtonText, qt(n.text));
    }
    p.drawComplexControl(QStyle::CC_ToolButton, o);
  }

  // ---- messages

  bool setState(uintptr_t command, uint8_t bit, bool on) {
    int i = indexOf(command);
    if (i < 0) return false;
    uint8_t& state = buttons[size_t(i)].state;
    if (bit == TBSTATE_CHECKED)
      check(i, on);
    else
      state = uint8_t(on ? state | bit : state & ~bit);
    changed();
    return true;
  }

  intptr_t answer(const Msg& m) override {
    int i = int(m.wParam);
    bool there = i >= 0 && i < int(buttons.size());
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_STATIC;
      case WM_SIZE: changed(); return 0;
      case TB_ENABLEBUTTON: return setState(m.wParam, TBSTATE_ENABLED, m.lParam);
      case TB_CHECKBUTTON: return setState(m.wParam, TBSTATE_CHECKED, m.lParam);
      case TB_GETSTATE: return indexOf(m.wParam) < 0 ? -1 : buttons[size_t(indexOf(m.wParam))].state;
      case TB_SETSTATE:
        if ((i = indexOf(m.wParam)) < 0) return 0;
        buttons[size_t(i)].state = uint8_t(m.lParam);
        changed();
        return 1;
      case TB_INSERTBUTTON:
        buttons.insert(there ? buttons.begin() + i : buttons.end(),
                       *reinterpret_cast<const TBBUTTON*>(m.lParam));
        changed();
        return 1;
      case TB_GETBUTTON:
        if (there) *reinterpret_cast<TBBUTTON*>(m.lParam) = buttons[size_t(i)];
        return there;
      case TB_BUTTONCOUNT: return intptr_t(buttons.size());
      case TB_GETITEMRECT:
        if (there) *reinterpret_cast<Rect*>(m.lParam) = rectOf(places[size_t(i)]);
        return there;
      case TB_HITTEST: return at({int16_t(m.lParam), int16_t(m.lParam >> 16)});
      case TB_GETMAXSIZE: {
        arrange(QWIDGETSIZE_MAX);
        QRect all;
        for (auto& r : places) all |= r;
        arrange(bar->width());
        *reinterpret_cast<Size*>(m.lParam) = {all.width(), all.height()};
        return 1;
      }
      case TB_SETBUTTONSIZE: {
        auto& s = *reinterpret_cast<const Size*>(m.lParam);
        wanted = s.cx ? QSize(s.cx, s.cy) : QSize();
        changed();
        return 1;
      }
      case TB_GETIMAGELIST: *reinterpret_cast<CImageList*>(m.lParam) = images; return 1;
      case TB_SETIMAGELIST:
        images = *reinterpret_cast<const CImageList*>(m.lParam);
        changed();
        return 0;
    }
    return Peer::answer(m);
  }
};
}  // namespace

extern const ControlClass kToolBarClass{"ToolbarWindow32", makePeer<ToolBarPeer>, makeObject<CToolBarCtrl>};

int CToolBarCtrl::HitTest(Point p) const {
  return int(ask(TB_HITTEST, 0, uint16_t(p.x) | intptr_t(uint16_t(p.y)) << 16));
}
CImageList CToolBarCtrl::GetImageList() const {
  CImageList images;
  ask(TB_GETIMAGELIST, 0, intptr_t(&images));
  return images;
}
Size CToolBarCtrl::GetMaxSize() const {
  Size s;
  ask(TB_GETMAXSIZE, 0, intptr_t(&s));
  return s;
}

}  // namespace vr
