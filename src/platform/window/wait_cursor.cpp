#include "platform/window/wait_cursor.h"

#include <QApplication>
#include <QThread>
#include <QWidget>

#include "platform/window/application.h"

namespace vr {

namespace {
// Who came last decides: an operation that waits, or a dialog that it has opened.
struct Level {
  const void* who;
  bool waits;
};
std::vector<Level> levels;
bool shown = false;

void change() {
  bool wanted = !levels.empty() && levels.back().waits;
  if (wanted != shown) Wait(shown = wanted);
}
void leave(const void* who) {
  std::erase_if(levels, [who](auto& l) { return l.who == who; });
  change();
}

// Hears of modal dialogs that open and close while somebody waits.
struct Dialogs : QObject {
  bool eventFilter(QObject* o, QEvent* e) override {
    bool opens = e->type() == QEvent::Show;
    if ((!opens && e->type() != QEvent::Hide) || levels.empty() || !o->isWidgetType()) return false;
    auto* w = static_cast<QWidget*>(o);
    if (!w->isWindow() || !w->isModal()) return false;
    if (!opens) {
      leave(w);
      return false;
    }
    levels.push_back({w, false});
    change();
    return false;
  }
};
}  // namespace

CWaitCursor::CWaitCursor() {
  if (!qobject_cast<QApplication*>(QCoreApplication::instance()) ||
      QThread::currentThread() != qApp->thread())
    return;
  static QObject* dialogs = nullptr;
  if (!dialogs) {
    dialogs = new Dialogs;
    qApp->installEventFilter(dialogs);
  }
  levels.push_back({this, true});
  change();
}
CWaitCursor::~CWaitCursor() {
  if (qApp && QThread::currentThread() == qApp->thread()) leave(this);
}

}  // namespace vr
