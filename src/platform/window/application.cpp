/*
 * Makes or adopts the toolkit's application, ties the message pump and idle work to its event
 * loop, and tells what the screen looks like. needApplication is the gate: it turns away threads
 * that do not own the windows, makes a QApplication if there is none, and on first success lets
 * settleIn install the pump and create `office`. From then on `office` marks the toolkit's thread
 * and receives what inWindowThread posts from others. Without a display the application made here
 * runs offscreen.
 */
#include "platform/window/application.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCursor>
#include <QEventLoop>
#include <QPalette>
#include <QScreen>
#include <QSessionManager>
#include <QStyle>
#include <QThread>
#include <QTimer>
#include <clocale>

#include "platform/system/thread.h"
#include "platform/window/internal.h"
#include "platform/window/script_run.h"
#include "platform/window/window_thread.h"

namespace vr {

// ---- the toolkit's application

// A display that is named but gone would end the process from within the toolkit.
static bool answers(const std::string& socketPath) {
  sockaddr_un address{AF_UNIX, {}};
  if (socketPath.size() >= sizeof address.sun_path) return false;
  memcpy(address.sun_path, socketPath.data(), socketPath.size());
  int s = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  bool there = !connect(s, reinterpret_cast<sockaddr*>(&address), sizeof address);
  if (!there) {  // the other form of X's local sockets
    address.sun_path[0] = 0;
    memcpy(address.sun_path + 1, socketPath.data(), std::min(socketPath.size(), sizeof address.sun_path - 1));
    // An abstract name starts with a zero byte and is ended by the address length alone, so the
    // length counts just that byte and the name; the zeros behind would become part of the name.
    there = !connect(s, reinterpret_cast<sockaddr*>(&address),
                     socklen_t(offsetof(sockaddr_un, sun_path) + 1 + socketPath.size()));
  }
  close(s);
  return there;
}
static std::string variable(const char* name) {
  const char* v = getenv(name);
  return v ? v : "";
}
static bool displayFromEnvironment() {
  if (!variable("QT_QPA_PLATFORM").empty()) return true;  // somebody chose
  if (auto w = variable("WAYLAND_DISPLAY"); !w.empty())
    if (answers(w[0] == '/' ? w : variable("XDG_RUNTIME_DIR") + "/" + w)) return true;
  std::string d = variable("DISPLAY");
  if (d.empty()) return false;
  if (d[0] != ':') return true;  // on another machine
  // The display number lies between the colon and the dot: ":0.0" gives "0" and so the socket X0.
  // Without a dot the count becomes huge and substr takes the rest.
  return answers("/tmp/.X11-unix/X" + d.substr(1, d.find('.') - 1));
}

bool hasDisplay() {
  if (!mayShowWindows()) return false;
  // An application that already runs decides this, whatever the environment says; a plain
  // QCoreApplication, which has no widgets, counts as no display.
  if (auto* running = QCoreApplication::instance())
    return qobject_cast<QApplication*>(running) && !running->property("vr.withoutDisplay").toBool();
  static const bool found = displayFromEnvironment();
  return found;
}

namespace {
std::atomic<QObject*> office;  // lives in the toolkit's thread; what other threads post goes through it
thread_local bool borrowsWindows = false;

// Other threads ask while the application is being made, when it has little more than its thread. Before
// that, only the main thread may make it.
bool hasWindows() {
  const QObject* there = office ? office.load() : QCoreApplication::instance();
  return there ? there->thread() == QThread::currentThread() : getpid() == gettid();
}
}  // namespace

bool mayShowWindows() {
  return borrowsWindows || hasWindows();
}

// A question can reach this thread only through the application.
WindowLoan::WindowLoan() : lends_(mayShowWindows()) {
  if (hasDisplay()) needApplication();
}
// Gives the current thread the loan's right and keeps the former one for the destructor, so that
// Uses can nest.
WindowLoan::Use::Use(const WindowLoan& loan) : before_(std::exchange(borrowsWindows, loan.lends_)) {}
WindowLoan::Use::~Use() {
  borrowsWindows = before_;
}

namespace {
struct Pump : WindowPump {
  void serve(uint32_t milliseconds) override {
    LoopLevel level(nullptr);
    QTimer limit;
    limit.setSingleShot(true);
    // QTimer takes an int, so longer waits are cut to INT32_MAX. The timer's event ends the wait
    // below; with kForever only other events or wake do.
    if (milliseconds != kForever) limit.start(int(std::min<uint32_t>(milliseconds, INT32_MAX)));
    // A wake that came before this call has left its mark in `woken`, so the loop then serves what
    // is there and does not block. One that comes later ends the block through wakeUp.
    auto wait =
        woken.exchange(false) || !milliseconds ? QEventLoop::AllEvents : QEventLoop::WaitForMoreEvents;
    QAbstractEventDispatcher::instance()->processEvents(wait);
  }
  void wake() override {
    woken = true;
    dispatcher->wakeUp();
  }
  std::atomic<bool> woken{false};
  // instance() gives the calling thread's dispatcher. It is taken while settleIn runs in the
  // toolkit's thread, so that wake reaches this loop from other threads.
  QAbstractEventDispatcher* dispatcher = QAbstractEventDispatcher::instance();
};

std::vector<std::function<bool()>>& idleWork() {
  static std::vector<std::function<bool()>> work;
  return work;
}
void workIdly() {
  bool more = false;
  // With |= each piece of work gets its turn, even after another has asked for more.
  for (size_t i = 0; i < idleWork().size(); ++i)
    more |= bool(messageFromToolkit([i] { return idleWork()[i](); }));
  // This runs just before the loop blocks; waking it makes it go round again and come back here.
  if (more) QAbstractEventDispatcher::instance()->wakeUp();
}

// The session ends: every window of its own may object.
void askWindows(QSessionManager& session) {
  for (auto* w : QApplication::topLevelWidgets())
    if (Peer* p = Peer::of(w); p && !p->send(WM_QUERYENDSESSION)) return session.cancel();
}

void settleIn() {
  static Pump pump;
  setWindowPump(&pump);
  QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, qApp,
                   workIdly);
  // Direct, since the session manager must have its answer before the signal returns.
  QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, askWindows, Qt::DirectConnection);
  // Comes last, as needApplication takes it as the sign that all this is done and does not repeat
  // it.
  office = new QObject;
}
}  // namespace

bool needApplication() {
  if (!hasWindows()) return false;
  if (office) return qApp;
  if (!QCoreApplication::instance()) {
    // The toolkit sets the process's locale; that is the host's business.
    std::string locale = setlocale(LC_ALL, nullptr);
    // The toolkit keeps pointers to these.
    static char name[] = "vr", option[] = "-platform", value[] = "offscreen";
    // QApplication keeps references to the count and the array, so both are static. Without a
    // display the count is 3 and the toolkit reads -platform offscreen; else it is 1 and the null
    // goes into arguments[1], which cuts off the rest.
    static char* arguments[] = {name, option, value, nullptr};
    const bool without = !hasDisplay();
    static int count = without ? 3 : 1;
    arguments[count] = nullptr;  // as after the arguments of main
    auto* a = new QApplication(count, arguments);
    a->setProperty("vr.withoutDisplay", without);
    a->setQuitOnLastWindowClosed(false);
    setlocale(LC_ALL, locale.c_str());
  }
  if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return false;
  settleIn();
  return true;
}

void inWindowThread(std::function<void()> f, bool wait) {
  QObject* to = office ? office.load() : qApp;
  if (!to) return;
  // A blocking call to one's own thread would wait for itself forever.
  if (wait && QThread::currentThread() == to->thread()) return f();
  std::exception_ptr thrown;
  // Exceptions must not pass through the toolkit's event loop, so this one is carried back to the
  // caller's thread. Taking f and `thrown` by reference works only because the caller waits until
  // this has run.
  auto guarded = [&] {
    try {
      f();
    } catch (...) {
      thrown = std::current_exception();
    }
  };
  if (!wait) return void(QMetaObject::invokeMethod(to, std::move(f), Qt::QueuedConnection));
  QMetaObject::invokeMethod(to, guarded, Qt::BlockingQueuedConnection);
  if (thrown) std::rethrow_exception(thrown);
}

void PumpMessages() {
  // The thread that makes the application keeps its windows. One that only lets others work must not make it.
  if (!QCoreApplication::instance() || !needApplication()) return;
  LoopLevel level(nullptr);
  QCoreApplication::processEvents();
}
void onIdle(std::function<bool()> work) {
  idleWork().push_back(std::move(work));
}
void MessageBeep() {
  if (needApplication()) QApplication::beep();
}
// The toolkit stacks these cursors, and Wait and ShowCursor share the stack: each restore takes
// off the newest, so calls must come in pairs and nest.
static void overrideCursor(bool on, Qt::CursorShape shape) {
  if (!needApplication()) return;
  if (on)
    QApplication::setOverrideCursor(shape);
  else
    QApplication::restoreOverrideCursor();
}
void Wait(bool on) {
  overrideCursor(on, Qt::WaitCursor);
}
void ShowCursor(bool on) {
  overrideCursor(!on, Qt::BlankCursor);
}

// ---- what the screen looks like

namespace {
struct SystemColor {
  int index;
  QPalette::ColorRole role;
  QPalette::ColorGroup group;
  Color standard;  // while there is no application
};
constexpr auto A = QPalette::Active, D = QPalette::Disabled;
constexpr SystemColor kColors[] = {
    {COLOR_SCROLLBAR, QPalette::Mid, A, rgb(200, 200, 200)},
    {COLOR_BACKGROUND, QPalette::Dark, A, rgb(0, 128, 128)},
    {COLOR_ACTIVECAPTION, QPalette::Highlight, A, rgb(0, 0, 128)},
    {COLOR_MENU, QPalette::Window, A, rgb(240, 240, 240)},
    {COLOR_WINDOW, QPalette::Base, A, rgb(255, 255, 255)},
    {COLOR_WINDOWFRAME, QPalette::Shadow, A, rgb(0, 0, 0)},
    {COLOR_MENUTEXT, QPalette::WindowText, A, rgb(0, 0, 0)},
    {COLOR_WINDOWTEXT, QPalette::Text, A, rgb(0, 0, 0)},
    {COLOR_CAPTIONTEXT, QPalette::HighlightedText, A, rgb(255, 255, 255)},
    {COLOR_APPWORKSPACE, QPalette::Dark, A, rgb(128, 128, 128)},
    {COLOR_HIGHLIGHT, QPalette::Highlight, A, rgb(0, 0, 128)},
    {COLOR_HIGHLIGHTTEXT, QPalette::HighlightedText, A, rgb(255, 255, 255)},
    {COLOR_BTNFACE, QPalette::Button, A, rgb(240, 240, 240)},
    {COLOR_BTNSHADOW, QPalette::Dark, A, rgb(160, 160, 160)},
    {COLOR_GRAYTEXT, QPalette::Text, D, rgb(128, 128, 128)},
    {COLOR_BTNTEXT, QPalette::ButtonText, A, rgb(0, 0, 0)},
    {COLOR_BTNHIGHLIGHT, QPalette::Light, A, rgb(255, 255, 255)},
    {COLOR_3DDKSHADOW, QPalette::Shadow, A, rgb(64, 64, 64)},
    {COLOR_3DLIGHT, QPalette::Midlight, A, rgb(224, 224, 224)},
    {COLOR_INFOTEXT, QPalette::ToolTipText, A, rgb(0, 0, 0)},
    {COLOR_INFOBK, QPalette::ToolTipBase, A, rgb(255, 255, 225)},
};

struct Metric {
  int index, value;
};
constexpr Metric kMetrics[] = {
    // for what the toolkit does not tell, and while there is no screen
    {SM_CXSCREEN, 1024}, {SM_CYSCREEN, 768},  {SM_CXFULLSCREEN, 1024}, {SM_CYFULLSCREEN, 768},
    {SM_CYCAPTION, 24},  {SM_CXBORDER, 1},    {SM_CYBORDER, 1},        {SM_CXDLGFRAME, 3},
    {SM_CYDLGFRAME, 3},  {SM_CXICON, 32},     {SM_CYICON, 32},         {SM_CXFRAME, 4},
    {SM_CYFRAME, 4},     {SM_CXDOUBLECLK, 4}, {SM_CYDOUBLECLK, 4},     {SM_CXEDGE, 2},
    {SM_CYEDGE, 2},      {SM_CXSMICON, 16},   {SM_CYSMICON, 16},       {SM_CXDRAG, 4},
    {SM_CYDRAG, 4},      {SM_CXVSCROLL, 16},  {SM_CYHSCROLL, 16},      {SM_DBCSENABLED, 0},
};
}  // namespace

// The engine asks from its own threads, too, and where there is no screen.
static bool screenIsHere() {
  return qobject_cast<QApplication*>(QCoreApplication::instance()) &&
         QThread::currentThread() == qApp->thread();
}

Color GetSysColor(int index) {
  for (auto& c : kColors)
    if (c.index == index)
      return screenIsHere() ? fromQt(QApplication::palette().color(c.group, c.role)) : c.standard;
  return Color{};
}

int GetSystemMetrics(int index) {
  // Off the toolkit's thread or without a screen, all values come from the table: SM_CXSCREEN is
  // then 1024. An index that neither knows, such as SM_SWAPBUTTON, gives 0.
  if (QScreen* screen = screenIsHere() ? QGuiApplication::primaryScreen() : nullptr) {
    QSize all = screen->size(), free = screen->availableSize();
    switch (index) {
      case SM_CXSCREEN: return all.width();
      case SM_CYSCREEN: return all.height();
      case SM_CXFULLSCREEN: return free.width();
      case SM_CYFULLSCREEN: return free.height();
      case SM_CXVSCROLL:
      case SM_CYHSCROLL: return QApplication::style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    }
  }
  for (auto& m : kMetrics)
    if (m.index == index) return m.value;
  return 0;
}

Point GetCursorPos() {
  // A script that plays the mouse goes first, so its position counts even without an application.
  if (const auto played = ScriptedMouse::now()) return played->onScreen;
  if (!needApplication()) return {};
  QPoint p = QCursor::pos();
  return {p.x(), p.y()};
}

}  // namespace vr
