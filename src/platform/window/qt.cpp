// Windows of the host as parents of ours. A host's window has a peer without messages: it only hears when the
// widget goes, and our windows in it with it.
#include "platform/window/qt.h"

#include <QApplication>
#include <QScreen>
#include <QWindow>

#include "platform/window/internal.h"

namespace vr {

namespace {
class Watch : public QObject, public Host {  // a child of the host's widget, so that it goes with it
 public:
  using QObject::QObject;
  ~Watch() override {
    if (peer) peer->widgetDies();
  }
  bool handle(QEvent*) override { return false; }
};
struct HostPeer : Peer {
  QObject* watch;
  HostPeer(const Creation& c, QWidget* w) : Peer(c) {
    auto* host = new Watch(w);
    watch = host;
    attached(w, w, host);
  }
  void dropWidget(bool) override { delete watch; }  // the widget is the host's
};
// A window of another toolkit. Our dialogs need a widget to belong to: this one is never shown, and lies
// where the host's window is.
struct ForeignPeer : HostPeer {
  QWindow* window;
  // The host's window is no child of any window of ours, wherever it lies.
  ForeignPeer(QWidget* standIn, QWindow* w) : HostPeer({}, standIn), window(w) { w->setParent(nullptr); }
  void owns(QWidget* dialog) override {
    // Often the toolkit does not know the place of a window that is not its own.
    QRect place = window->geometry();
    widget->setGeometry(place.isEmpty() ? widget->screen()->availableGeometry() : place);
    dialog->winId();  // Makes the dialog's native window, which has no handle before.
    dialog->windowHandle()->setTransientParent(window);
  }
  void dropWidget(bool) override {
    widget->deleteLater();
    window->deleteLater();  // the toolkit's own record of it; the window stays
  }
};

CWnd* made(std::shared_ptr<Peer> p) {
  p->own = std::make_unique<CWnd>();
  createWindow(p, {}, nullptr);
  return p->object;
}
}  // namespace

QWidget* widgetOf(const CWnd& w) {
  Peer* p = Peer::of(&w);
  return p ? p->widget : nullptr;
}

CWnd* hostWindow(QWidget* w) {
  if (!w || !needApplication()) return nullptr;
  Peer* known = Peer::of(w);
  return known ? known->object : made(std::make_shared<HostPeer>(Creation{}, w));
}

HWND adoptHostWindow(uint64_t nativeId) {
  if (!nativeId || !needApplication()) return 0;
  for (QWidget* w : QApplication::topLevelWidgets())  // one of the same toolkit's
    if (w->internalWinId() == nativeId) return hostWindow(w)->handle();
  QWindow* foreign = QWindow::fromWinId(WId(nativeId));
  return foreign ? made(std::make_shared<ForeignPeer>(new QWidget, foreign))->handle() : 0;
}

}  // namespace vr
