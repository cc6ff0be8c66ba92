#include "platform/window/script_steps.h"

#include <QApplication>
#include <QEventLoop>
#include <QMouseEvent>
#include <QPointer>
#include <QStyle>
#include <QTimer>
#include <QWidget>

#include "platform/window/application.h"
#include "platform/window/internal.h"
#include "platform/window/property_sheet.h"
#include "platform/window/tab.h"

namespace vr {

std::function<bool(CDialog&)> contextMenu(uint16_t control) {
  return [control](CDialog& d) {
    CWnd* w = control ? d.GetDlgItem(control) : &d;
    if (!w) return false;
    w->SendMessage(WM_CONTEXTMENU, w->handle(), -1);
    PumpMessages();  // what was chosen is posted
    return true;
  };
}

static CDialog* dialogWithin(const CWnd& w, uint16_t id) {
  for (CWnd* c : w.children()) {
    auto* d = dynamic_cast<CDialog*>(c);
    if (d && d->templateId() == id) return d;
  }
  return nullptr;
}
std::function<bool(CDialog&)> onPage(DialogScript steps) {
  return [steps](CDialog& d) {
    auto* sheet = dynamic_cast<CPropertySheet*>(&d);
    for (int i = 0; sheet && i < sheet->GetPageCount(); ++i)
      if (sheet->GetPage(i)->templateId() == steps.templateId() && i != sheet->GetActiveIndex())
        throughToolkit([&] { Peer::of(sheet->GetTabControl())->choose(i); });
    CDialog* page = dialogWithin(d, steps.templateId());
    if (!page || !page->IsWindowVisible()) return false;
    steps.run(*page);
    return true;
  };
}

namespace {
struct MouseStep {
  QEvent::Type type;
  QPoint at;
};
}  // namespace

// A program may still be busy with the press when the next event comes.
static void send(QPointer<QWidget> to, const std::vector<MouseStep>& steps, size_t next, QEventLoop& done) {
  if (next == steps.size() || !to) return done.quit();
  QTimer::singleShot(1, &done, [=, &steps, &done] {
    send(to, steps, next + 1, done);
    if (!to) return;
    auto [type, at] = steps[next];
    QMouseEvent e(type, at, to->mapToGlobal(at), type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                  type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(to, &e);
  });
}
void dragMouse(CWnd& w, const std::vector<Point>& path) {
  std::vector<MouseStep> steps;
  for (Point p : path)
    steps.push_back({steps.empty() ? QEvent::MouseButtonPress : QEvent::MouseMove, {p.x, p.y}});
  steps.push_back({QEvent::MouseButtonRelease, steps.back().at});
  QEventLoop done;
  send(Peer::of(&w)->client, steps, 0, done);
  runLoop(done);
}

void hoverMouse(CWnd& w, Point at) {
  QWidget* to = Peer::of(&w)->client;
  QPoint place(at.x, at.y);
  QMouseEvent e(QEvent::MouseMove, place, to->mapToGlobal(place), Qt::NoButton, Qt::NoButton, Qt::NoModifier);
  throughToolkit([&] { QApplication::sendEvent(to, &e); });
}

void useDarkPalette(bool dark) {
  if (!needApplication()) return;
  QApplication::setPalette(dark ? QPalette(QColor(0x48, 0x48, 0x48), QColor(0x35, 0x35, 0x35))
                                : QApplication::style()->standardPalette());
}

}  // namespace vr
