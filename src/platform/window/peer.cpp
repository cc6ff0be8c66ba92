// The life of windows, and the way of messages between the toolkit and their objects.
//
// A window may go at any moment, in any of its own messages. So whoever works for one holds its peer, a
// widget is deleted only when none of the toolkit's frames is below, and the toolkit may delete it first.
#include <QApplication>
#include <QEventLoop>
#include <QLabel>
#include <QPushButton>
#include <QWidget>
#include <cstdio>
#include <mutex>

#include "platform/window/internal.h"
#include "platform/window/modal.h"
#include "platform/window/style.h"

namespace vr {

namespace {
struct Registry {
  std::mutex lock;  // for the handles, which other threads look up, too
  HWND last = 0;
  std::unordered_map<HWND, Peer*> windows;
  std::unordered_map<const QWidget*, Peer*> widgets;  // the toolkit's thread only
};
Registry& registry() {
  static auto* r = new Registry;  // windows may outlive static objects
  return *r;
}
HWND newHandle() {
  std::lock_guard hold(registry().lock);
  return ++registry().last;
}

// The toolkit's frames cannot be unwound. An exception that reaches one waits here until it is below the
// frame.
struct Frames {
  int toolkit = 0;             // messages that the toolkit is waiting for
  int calls = 0;               // calls of ours into it, since the innermost loop began
  QEventLoop* loop = nullptr;  // the innermost of our loops
  std::exception_ptr pending;
  std::function<void(std::exception_ptr)> lost;
} frames;

void reportLost(std::exception_ptr e) {
  if (frames.lost) return frames.lost(e);
  try {
    std::rethrow_exception(e);
  } catch (const CUserException&) {
    // the user was told already
  } catch (const std::exception& x) {
    fprintf(stderr, "A window's message ended by an exception: %s\n", x.what());
  } catch (...) {
    fprintf(stderr, "A window's message ended by an exception.\n");
  }
}
// Keeps an exception for the call that waits for the toolkit, or for our loop, which ends then. A second one,
// or one for which nobody waits, is only reported.
void hold(std::exception_ptr e) {
  if (frames.pending || (!frames.calls && !frames.loop)) return reportLost(e);
  frames.pending = e;
  if (!frames.calls) frames.loop->exit();
}
}  // namespace

void onLostException(std::function<void(std::exception_ptr)> f) {
  frames.lost = std::move(f);
}
ToolkitCall::ToolkitCall() {
  ++frames.calls;
}
ToolkitCall::~ToolkitCall() {
  --frames.calls;
}
void rethrowPending() {
  if (frames.pending) std::rethrow_exception(std::exchange(frames.pending, nullptr));
}
static thread_local int messageLoops = 0;
int openMessageLoops() {
  return messageLoops;
}
LoopLevel::LoopLevel(QEventLoop* l)
    : calls_(std::exchange(frames.calls, 0)), outer_(std::exchange(frames.loop, l)) {
  ++messageLoops;
}
LoopLevel::~LoopLevel() {
  --messageLoops;
  frames.calls = calls_;
  frames.loop = outer_;
}
void runLoop(QEventLoop& loop) {
  {
    LoopLevel level(&loop);
    loop.exec();
  }
  rethrowPending();
}
intptr_t messageFromToolkit(const std::function<intptr_t()>& message) {
  struct Frame {
    Frame() { ++frames.toolkit; }
    ~Frame() { --frames.toolkit; }
  } frame;
  try {
    return message();
  } catch (...) {
    hold(std::current_exception());
    return 0;
  }
}

// ---- life

Peer::Peer(const Creation& c)
    : handle(newHandle()), id(c.id), style(c.style), exStyle(c.exStyle), parent_(around(c.parent)) {
  if (parent_) parent_->children_.push_back(this);
}
Peer::~Peer() {
  if (object) {
    object->peer_ = nullptr;
    object->handle_ = 0;
  }
  if (parent_) std::erase(parent_->children_, this);
  for (Peer* c : children_) c->parent_ = nullptr;
  std::lock_guard hold(registry().lock);
  registry().windows.erase(handle);
}

void Peer::attached(QWidget* w, QWidget* c, Host* h) {
  widget = w;
  client = c;
  host_ = h;
  c->setMouseTracking(true);
}

std::shared_ptr<Peer> createWindow(std::shared_ptr<Peer> p, const Creation& c, CWnd* object) {
  registry().widgets[p->widget] = p.get();
  if (p->client != p->widget) registry().widgets[p->client] = p.get();
  {
    std::lock_guard hold(registry().lock);
    registry().windows[p->handle] = p.get();
  }
  p->host_->peer = p.get();
  p->host_->owned = p;
  p->bind(object ? object : p->own.get());
  p->made();
  if (!c.text.empty()) quietly(*p, [&] { p->setText(c.text); });
  // The toolkit would disable a window of its own with its owner.
  if (c.style & WS_DISABLED || p->isWindow()) p->widget->setEnabled(!(c.style & WS_DISABLED));
  if (p->object->SendMessage(WM_CREATE) != -1 && p->object) return p;
  p->destroy();
  return nullptr;
}
std::shared_ptr<Peer> createControl(const ControlClass& k, const Creation& c, CWnd* object) {
  auto p = k.peer(c);
  p->className = k.name;
  if (!object) p->own = k.object();
  return createWindow(std::move(p), c, object);
}

void Peer::bind(CWnd* to) {
  if (object) {
    object->peer_ = nullptr;
    object->handle_ = 0;
  }
  object = to;
  if (!to) return;
  to->peer_ = this;
  to->handle_ = handle;
}

void Peer::destroy(bool withParent) {
  if (dying_) return;
  dying_ = true;
  auto keep = shared_from_this();
  if (!widgetDying_ && isWindow()) widget->hide();
  if (object)
    send(WM_DESTROY);
  else
    answer({WM_DESTROY});  // the object went first
  std::vector<std::shared_ptr<Peer>> within;
  for (Peer* c : children_) within.push_back(c->shared_from_this());
  for (auto& c : within) c->destroy(true);
  send(WM_NCDESTROY);
  CWnd* was = object;
  bind(nullptr);
  if (parent_) std::erase(parent_->children_, this);
  parent_ = nullptr;
  {
    std::lock_guard hold(registry().lock);
    registry().windows.erase(handle);
  }
  if (!withParent && !widgetDying_) dropWidget(!frames.toolkit);
  ended();
  if (was)
    guarded([&]() -> intptr_t {
      was->PostNcDestroy();
      return 0;
    });
}

static bool takesKeyboard(const QWidget& w) {
  return w.focusPolicy() & Qt::TabFocus && w.isEnabled() && w.isVisible();
}

void focusNamedField(QWidget& named) {
  QWidget* field = &named;
  while (!takesKeyboard(*field)) {
    field = field->nextInFocusChain();
    if (field == &named) return;
  }
  field->setFocus(Qt::ShortcutFocusReason);
}

bool focusNextNamed(const QWidget& window, const QKeySequence& accessKey) {
  QWidget* const had = window.focusWidget();
  if (!had) return false;
  std::vector<const QWidget*> named;
  for (const auto* button : window.findChildren<QAbstractButton*>())
    if (button->shortcut() == accessKey) named.push_back(button);
  for (const auto* label : window.findChildren<QLabel*>())
    if (label->buddy() && label->isVisible() && QKeySequence::mnemonic(label->text()) == accessKey)
      named.push_back(label->buddy());
  for (QWidget* next = had->nextInFocusChain(); next != had; next = next->nextInFocusChain())
    if (takesKeyboard(*next) && std::ranges::find(named, next) != named.end()) {
      next->setFocus(Qt::ShortcutFocusReason);
      return true;
    }
  return false;
}

void passKeyboardOn(QWidget& from) {
  const auto isWithin = [&](QWidget* w) {
    return w == &from || from.isAncestorOf(w);
  };
  QWidget* const had = from.window()->focusWidget();
  if (from.isWindow() || !had || !isWithin(had)) return;
  for (QWidget* next = had->nextInFocusChain(); next != had; next = next->nextInFocusChain())
    if (takesKeyboard(*next) && !isWithin(next) && !qobject_cast<QPushButton*>(next))
      return next->setFocus(Qt::TabFocusReason);
}

void Peer::dropWidget(bool atOnce) {
  passKeyboardOn(*widget);
  widget->hide();
  if (atOnce)
    delete widget;
  else
    widget->deleteLater();
}

void Peer::widgetDies() {
  auto keep = shared_from_this();
  widgetDying_ = true;
  destroy(false);
  registry().widgets.erase(widget);
  registry().widgets.erase(client);
  widget = client = nullptr;
  host_ = nullptr;
}

// A program's object goes before its window: a control of the layer's gets its own object back.
void Peer::objectDies() {
  auto keep = shared_from_this();
  CWnd* gone = object;
  bind(nullptr);
  if (dying_) return;
  if (own && own.get() != gone)
    bind(own.get());
  else
    destroy();
}

Peer* Peer::of(const QWidget* w) {
  auto found = registry().widgets.find(w);
  return found == registry().widgets.end() || !found->second->object ? nullptr : found->second;
}
Peer* Peer::around(const QWidget* w) {
  for (; w; w = w->parentWidget())
    if (Peer* p = of(w)) return p;
  return nullptr;
}
Peer* Peer::of(HWND h) {
  std::lock_guard hold(registry().lock);
  auto found = registry().windows.find(h);
  return found == registry().windows.end() ? nullptr : found->second;
}
bool Peer::isWindow() const {
  return widget && widget->isWindow();
}

// ---- messages

intptr_t Peer::guarded(const std::function<intptr_t()>& message) {
  auto keep = shared_from_this();
  return messageFromToolkit(message);
}
intptr_t Peer::send(const Msg& m) {
  return object ? guarded([&] { return object->WindowProc(m); }) : 0;
}

bool Peer::notifyParent(uint16_t code) {
  if (quiet || !object) return object != nullptr;
  auto keep = shared_from_this();
  sendParent({WM_COMMAND, uintptr_t(id) | uintptr_t(code) << 16, intptr_t(handle)});
  return object != nullptr;
}
intptr_t Peer::notifyParent(NotifyHeader& n, int32_t code) {
  if (quiet || !object) return 0;
  n = {handle, id, code};
  return sendParent({WM_NOTIFY, id, intptr_t(&n)});
}
intptr_t Peer::sendParent(const Msg& m) {
  return guarded([&]() -> intptr_t {
    intptr_t answer = 0;
    if (object && object->OnChildNotify(m, answer)) return answer;
    if (!parent_ || (parent_->deaf && (m.id == WM_COMMAND || m.id == WM_NOTIFY))) return 0;
    return parent_->send(m);
  });
}

void Peer::act(const Msg&, Event& e) {
  if (host_) e.result = e.host->handle(e.toolkit);
}
void Peer::process(const Msg& m) {
  if (!std::exchange(m.event->used, true)) act(m, *m.event);
}

}  // namespace vr
