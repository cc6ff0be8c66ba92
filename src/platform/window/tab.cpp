#include "platform/window/tab.h"

#include <QKeyEvent>
#include <QProxyStyle>
#include <QStyleOptionTab>
#include <QStylePainter>
#include <QTabBar>
#include <QToolButton>
#include <QWheelEvent>

#include "platform/window/internal.h"

namespace vr {

namespace {
// The arrows are for the tabs, not as high as the pages, and so never above each other.
class ArrowStyle : public QProxyStyle {
 public:
  QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* tabs) const override;
};

class Tabs : public QTabBar {
 public:
  explicit Tabs(QWidget* parent) : QTabBar(parent) { setStyle(&style_); }
  bool none = false;  // no tab is chosen; the toolkit always has one

  // That of the row of tabs. The widget itself also lies behind the pages.
  int height() const { return count() ? tabRect(0).bottom() + 1 : tabSizeHint(0).height(); }
  QRect pages() const {  // with their frame
    return rect().adjusted(0, height() - style()->pixelMetric(QStyle::PM_TabBarBaseOverlap, nullptr, this), 0,
                           0);
  }

 protected:
  // Dialogs put their pages 20 pixels below the top.
  QSize tabSizeHint(int i) const override {
    // Without a tab the limits below give the height.
    QSize s = count() ? QTabBar::tabSizeHint(i) : QSize(0, 99);
    return {s.width(),
            std::min(s.height(),
                     std::max(20, std::max(fontMetrics().height(), count() ? iconSize().height() : 0) + 4))};
  }
  void initStyleOption(QStyleOptionTab* o, int i) const override {
    QTabBar::initStyleOption(o, i);
    if (none) o->state &= ~QStyle::State_Selected;
  }
  // The arrows only step, and a page that is not ready refuses a step: Home and End lead past it.
  void keyPressEvent(QKeyEvent* e) override {
    if (e->key() == Qt::Key_Home) return setCurrentIndex(0);
    if (e->key() == Qt::Key_End) return setCurrentIndex(count() - 1);
    QTabBar::keyPressEvent(e);
  }
  // Who scrolls on a page, or past the tabs, stays there.
  void wheelEvent(QWheelEvent* e) override { e->ignore(); }
  // The toolkit draws tabs a little into the pages.
  void paintEvent(QPaintEvent* e) override {
    QTabBar::paintEvent(e);
    QStylePainter p(this);
    QRegion around = rect();
    for (int i = 0; i < count(); ++i) around -= tabRect(i);
    p.setClipRegion(around);
    QStyleOptionTabWidgetFrame o;
    o.initFrom(this);
    o.rect = pages();
    o.lineWidth = 1;
    o.tabBarSize = QSize(count() ? tabRect(count() - 1).right() : 0, height());
    o.tabBarRect = QRect(QPoint(0, 0), o.tabBarSize);
    o.selectedTabRect = none ? QRect() : tabRect(currentIndex());
    p.fillRect(o.rect, palette().window());
    p.drawPrimitive(QStyle::PE_FrameTabWidget, o);
  }

 private:
  ArrowStyle style_;
};

QRect ArrowStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* tabs) const {
  const auto* const whole = qstyleoption_cast<const QStyleOptionTab*>(option);
  const bool isArrow = element == SE_TabBarScrollLeftButton || element == SE_TabBarScrollRightButton;
  if (!isArrow || !whole) return QProxyStyle::subElementRect(element, option, tabs);
  QStyleOptionTab row = *whole;
  row.rect.setHeight(static_cast<const Tabs*>(tabs)->height());
  return QProxyStyle::subElementRect(element, &row, tabs);
}

struct TabPeer : Peer {
  Hosted<Tabs>* tabs;
  CImageList images;
  int current = -1;

  explicit TabPeer(const Creation& c) : Peer(c) {
    tabs = attach<Tabs>(c);
    tabs->setDrawBase(false);
    tabs->setFocusPolicy(Qt::StrongFocus);
    tabs->setExpanding(false);
    tabs->setUsesScrollButtons(true);
    for (auto* b : tabs->findChildren<QToolButton*>()) b->setFocusPolicy(Qt::NoFocus);
    tabs->lower();  // the pages lie on it
    QObject::connect(tabs, &QTabBar::currentChanged, tabs, [this](int i) { change(i); });
    QObject::connect(tabs, &QTabBar::tabBarClicked, tabs, [this](int i) {
      if (tabs->none && i == tabs->currentIndex()) change(i);
    });
  }

  // The old tab stays until the program has agreed.
  void change(int to) {
    if (quiet || to == current || to < 0) return;
    quietly(*this, [&] { put(current); });
    NotifyHeader n;
    if (notifyParent(n, TCN_SELCHANGING) || !object) return;
    quietly(*this, [&] { put(to); });
    notifyParent(n, TCN_SELCHANGE);
  }
  void put(int i) {
    current = i >= 0 && i < tabs->count() ? i : -1;
    tabs->none = current < 0;
    if (current >= 0) tabs->setCurrentIndex(current);
    tabs->update();
  }

  // Tabs are named after fields and groups, such as "Abbott & Sons"; none has a key of its own.
  void nameTab(int i, std::string_view text) { tabs->setTabText(i, qt(text).replace("&", "&&")); }
  std::string textOf(int i) const { return fromQt(tabs->tabText(i).replace("&&", "&")); }

  void take(int i, const TCITEM& t) {
    if (t.mask & TCIF_TEXT) nameTab(i, t.text);
    if (t.mask & TCIF_PARAM) tabs->setTabData(i, qulonglong(t.data));
    if (!(t.mask & TCIF_IMAGE)) return;
    const Bitmap* b = images.GetImage(t.image);
    tabs->setTabIcon(i, b ? QIcon(pixmap(*b)) : QIcon());
  }
  int insert(int at, const TCITEM& t) {
    int i = tabs->insertTab(std::clamp(at, 0, tabs->count()), QString());
    take(i, t);
    // The chosen tab stays chosen, and so does none. Only the very first tab is chosen by itself.
    put(current < 0 && tabs->count() > 1 ? -1 : std::max(0, current + (i <= current)));
    return i;
  }
  void remove(int i) {
    int next = i == current ? -1 : current - (i < current);
    tabs->removeTab(i);
    put(next);
  }

  int rowOf(std::string_view text) const override {
    for (int i = 0; i < tabs->count(); ++i)
      if (textOf(i) == text) return i;
    return -1;
  }
  bool choose(int i) override {
    if (i < 0 || i >= tabs->count()) return false;
    change(i);
    return true;
  }

  intptr_t answer(const Msg& m) override {
    if (m.id == WM_GETDLGCODE) return DLGC_WANTARROWS;
    if (m.id < TCM_SETIMAGELIST || m.id > TCM_ADJUSTRECT) return Peer::answer(m);
    return quietly(*this, [&] { return answerTabs(m); });
  }
  intptr_t answerTabs(const Msg& m) {
    int i = int(m.wParam);
    bool there = i >= 0 && i < tabs->count();
    switch (m.id) {
      case TCM_GETITEMCOUNT: return tabs->count();
      case TCM_INSERTITEM: return insert(i, *reinterpret_cast<const TCITEM*>(m.lParam));
      case TCM_DELETEITEM:
        if (there) remove(i);
        return there;
      case TCM_DELETEALLITEMS:
        while (tabs->count()) remove(tabs->count() - 1);
        return 1;
      case TCM_SETITEM:
        if (there) take(i, *reinterpret_cast<const TCITEM*>(m.lParam));
        return there;
      case TCM_GETITEM: {
        auto& t = *reinterpret_cast<TCITEM*>(m.lParam);
        if (there) {
          t.text = textOf(i);
          t.data = uintptr_t(tabs->tabData(i).toULongLong());
        }
        return there;
      }
      case TCM_GETCURSEL: return current;
      case TCM_SETCURSEL: {
        int before = current;
        put(i);
        return before;
      }
      case TCM_GETITEMRECT:
        if (there) *reinterpret_cast<Rect*>(m.lParam) = rectOf(tabs->tabRect(i));
        return there;
      case TCM_HITTEST: return tabs->tabAt({int16_t(m.lParam), int16_t(m.lParam >> 16)});
      case TCM_SETIMAGELIST:
        images = *reinterpret_cast<const CImageList*>(m.lParam);
        tabs->setIconSize({images.GetImageSize().cx, images.GetImageSize().cy});
        return 0;
      case TCM_ADJUSTRECT: {
        auto& r = *reinterpret_cast<Rect*>(m.lParam);
        int frame = 2, top = tabs->pages().top() + frame, sign = m.wParam ? -1 : 1;
        r = {r.left + sign * frame, r.top + sign * top, r.right - sign * frame, r.bottom - sign * frame};
        return 0;
      }
    }
    return 0;
  }
};
}  // namespace

extern const ControlClass kTabClass{"SysTabControl32", makePeer<TabPeer>, makeObject<CTabCtrl>};

int CTabCtrl::HitTest(Point p) const {
  return int(ask(TCM_HITTEST, 0, uint16_t(p.x) | intptr_t(uint16_t(p.y)) << 16));
}

}  // namespace vr
