/*
 * Gives window objects their behaviour through a Peer that holds the Qt widget, and maps
 * Win32-style calls, styles and messages to Qt. Creation finds a control class and attaches a
 * peer; without one, calls do nothing or answer with an empty value. A sent message enters
 * WindowProc, and what a class leaves to DefWindowProc goes on to the peer. Text, font and icon
 * calls are messages too, so a class can answer them differently. Other threads reach a window by
 * its handle, through messages; calls that touch the peer directly belong in the window's thread.
 */
#include "platform/window/window.h"

#include <QApplication>
#include <QIcon>
#include <QImage>
#include <QPixmap>
#include <QScreen>
#include <QThread>
#include <QTimer>
#include <QWidget>

#include "platform/base/enum_size.h"
#include "platform/draw/bitmap.h"
#include "platform/window/controls.h"
#include "platform/window/internal.h"

namespace vr {

CWnd::~CWnd() {
  if (peer_) peer_->objectDies();
}

// ---- making and ending

bool CWnd::Create(CWnd* parent, Rect r, uint16_t id) {
  // Only the child's style has WS_VISIBLE, so CreateEx shows a child at once, while a window
  // without a parent waits for ShowWindow.
  return CreateEx(0, windowClass(), {}, parent ? WS_CHILD | WS_VISIBLE : WS_OVERLAPPEDWINDOW, r, parent, id);
}
bool CWnd::CreateEx(uint32_t exStyle, std::string_view windowClass, std::string_view text, uint32_t style,
                    Rect r, CWnd* parent, uint16_t id) {
  // An object holds one window at a time, and a parent that is given must already have its own.
  if (peer_ || (parent && !*parent) || !needApplication()) return false;
  const ControlClass* k = findControlClass(windowClass);
  if (!k) return false;
  Creation c{parent ? parent->peer_->client : nullptr, id, std::string(text), style, exStyle};
  auto p = createControl(*k, c, this);
  if (!p) return false;
  // An empty rectangle leaves the place and size that the control was made with.
  if (!r.empty()) MoveWindow(r);
  if (style & WS_VISIBLE) ShowWindow(style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED : SW_SHOW);
  // Moving and showing can run handlers that end the window again, so success is judged anew here.
  return peer_ != nullptr;
}
bool CWnd::DestroyWindow() {
  if (!peer_) return false;
  // The lambda owns a share of the peer, which therefore outlives destroy() even if this object is
  // deleted meanwhile.
  throughToolkit([p = peer_->shared_from_this()] { p->destroy(); });
  return true;
}

bool CWnd::SubclassWindow(CWnd& window) {
  if (peer_ || !window.peer_) return false;
  window.peer_->bind(this);
  return true;
}
bool CWnd::SubclassDlgItem(uint16_t id, CWnd& parent) {
  CWnd* control = parent.GetDlgItem(id);
  return control && SubclassWindow(*control);
}

// ---- messages

static bool elsewhere() {
  return qApp && QThread::currentThread() != qApp->thread();
}

intptr_t CWnd::SendMessage(uint32_t id, uintptr_t w, intptr_t l) {
  // The atomic handle is tested, not peer_, because this line also runs in other threads.
  if (!handle_) return 0;
  if (!elsewhere()) {
    // A handler may delete this object; the share keeps the peer until WindowProc has returned.
    auto keep = peer_->shared_from_this();
    return WindowProc({id, w, l});
  }
  intptr_t answer = 0;
  // The handle crosses to the window's thread and is looked up there, since the window may be gone
  // by then; the answer is then 0. The call must wait, because the lambda writes to a local
  // variable of the caller.
  inWindowThread(
      [&, to = handle()] {
        if (Peer* p = Peer::of(to); p && p->object) answer = p->object->SendMessage(id, w, l);
      },
      /*wait=*/true);
  return answer;
}
void PostMessage(HWND to, uint32_t id, uintptr_t w, intptr_t l) {
  if (!to) return;
  // Nobody waits, so everything is captured by value. A pointer passed in w or l must stay valid
  // until the message is delivered.
  inWindowThread(
      [=] {
        if (Peer* p = Peer::of(to)) p->send(id, w, l);
      },
      /*wait=*/false);
}
void CWnd::PostMessage(uint32_t id, uintptr_t w, intptr_t l) {
  vr::PostMessage(handle(), id, w, l);
}
CWnd* windowFrom(HWND h) {
  Peer* p = Peer::of(h);
  return p ? p->object : nullptr;
}

intptr_t CWnd::DefWindowProc(const Msg& m) {
  if (!peer_) return 0;
  // WM_CLOSE, for one, ends in destroy() below, so the peer is held until its answer is out.
  auto keep = peer_->shared_from_this();
  return throughToolkit([&]() -> intptr_t {
    if (!m.event) return keep->answer(m);
    keep->process(m);
    return 0;
  });
}

// ---- family

CWnd* CWnd::GetDlgItem(uint16_t id) const {
  if (!peer_) return nullptr;
  // Windows that this one owns, such as dialogs, are passed over even if their id matches. Among
  // children with the same id the first wins.
  for (Peer* c : peer_->children())
    if (c->id == id && !c->isWindow()) return c->object;
  return nullptr;
}
uint16_t CWnd::GetDlgCtrlID() const {
  return peer_ ? peer_->id : 0;
}
CWnd* CWnd::GetParent() const {
  return peer_ && peer_->parent() ? peer_->parent()->object : nullptr;
}
CWnd* CWnd::GetTopLevelParent() const {
  Peer* p = peer_;
  while (p && !p->isWindow() && p->parent()) p = p->parent();
  return p ? p->object : nullptr;
}
std::vector<CWnd*> CWnd::children() const {
  std::vector<CWnd*> all;
  if (peer_)
    for (Peer* c : peer_->children())
      if (c->object && !c->isWindow()) all.push_back(c->object);
  return all;
}
bool CWnd::IsChild(const CWnd* within) const {
  // The climb ends at the first window of its own, so a dialog is no child of its owner. If this
  // object has no window, peer_ is null and equals the missing parent of a topmost peer; the null
  // test then makes the answer false.
  for (Peer* p = within ? within->peer_ : nullptr; p && !p->isWindow(); p = p->parent())
    if (p->parent() == peer_) return peer_ != nullptr;
  return false;
}

// ---- looks

std::string_view CWnd::GetClassName() const {
  return peer_ ? peer_->className : std::string_view();
}
uint32_t CWnd::GetStyle() const {
  if (!peer_) return 0;
  // Visibility and the disabled state are read from the widget, since the stored style is not
  // updated by ShowWindow or EnableWindow. isHidden() concerns the widget itself: a child not
  // hidden itself counts as visible even while its parent is hidden.
  uint32_t now = peer_->widget->isHidden() ? 0 : WS_VISIBLE;
  // The attribute tells that the window itself is disabled, and not only one around it.
  if (!peer_->widget->testAttribute(Qt::WA_ForceDisabled))
    return (peer_->style & ~(WS_VISIBLE | WS_DISABLED)) | now;
  return (peer_->style & ~WS_VISIBLE) | WS_DISABLED | now;
}
uint32_t CWnd::GetExStyle() const {
  return peer_ ? peer_->exStyle : 0;
}
bool CWnd::ModifyStyle(uint32_t remove, uint32_t add) {
  // A bit in both masks ends up set, because `add` is applied last.
  uint32_t before = GetStyle(), after = (before & ~remove) | add;
  if (!peer_ || before == after) return false;
  auto keep = peer_->shared_from_this();
  keep->style = after;
  // The new style is stored before this call, which gets the old one to compare with. The two bits
  // that live in the widget follow below, each only if it changed.
  throughToolkit([&] { keep->styleChanged(before); });
  if ((before ^ after) & WS_DISABLED) EnableWindow(!(after & WS_DISABLED));
  if ((before ^ after) & WS_VISIBLE) ShowWindow(after & WS_VISIBLE ? SW_SHOW : SW_HIDE);
  return true;
}
std::string CWnd::GetWindowText() const {
  std::string text;
  // WM_GETTEXT carries a pointer to a std::string here, not to a character buffer; a class that
  // answers it must write to that.
  const_cast<CWnd*>(this)->SendMessage(WM_GETTEXT, 0, intptr_t(&text));
  return text;
}
void CWnd::SetWindowText(std::string_view text) {
  std::string ended(text);  // The message takes a text that ends with a zero.
  SendMessage(WM_SETTEXT, 0, intptr_t(ended.c_str()));
}
void CWnd::SetFont(const LOGFONT& f) {
  SendMessage(WM_SETFONT, 0, intptr_t(&f));
}
LOGFONT CWnd::GetFont() const {
  LOGFONT f;
  const_cast<CWnd*>(this)->SendMessage(WM_GETFONT, 0, intptr_t(&f));
  return f;
}
void CWnd::SetIcon(const Bitmap* b) {
  SendMessage(WM_SETICON, 1, intptr_t(b));  // 1: the large icon; the toolkit makes the small one of it
}
void CWnd::SetCursor(CursorKind kind) {
  // A window that waits still takes clicks, so its hourglass comes with an arrow.
  static constexpr Qt::CursorShape kShapes[] = {
      Qt::ArrowCursor,     Qt::CrossCursor,        Qt::BusyCursor,      Qt::IBeamCursor,
      Qt::SizeAllCursor,   Qt::SizeHorCursor,      Qt::SizeVerCursor,   Qt::SizeFDiagCursor,
      Qt::SizeBDiagCursor, Qt::PointingHandCursor, Qt::ForbiddenCursor, Qt::WhatsThisCursor};
  // This checks only the number of shapes; their order must be kept equal to that of CursorKind by
  // hand.
  static_assert(std::size(kShapes) == enumSize<CursorKind>());
  if (peer_ && peer_->client->cursor().shape() != kShapes[int(kind)])
    peer_->client->setCursor(kShapes[int(kind)]);
}
void CWnd::Invalidate() {
  if (peer_) InvalidateRect(GetClientRect());
}
void CWnd::InvalidateRect(Rect r) {
  if (peer_) peer_->invalidate(r);
}
void CWnd::UpdateWindow() {
  if (peer_) throughToolkit([w = peer_->client] { w->repaint(); });
}

// ---- state

void CWnd::EnableWindow(bool on) {
  // Compares with the window's own state: a child that is disabled only through its parent still
  // counts as enabled here, and can be disabled itself.
  if (!peer_ || on == !peer_->widget->testAttribute(Qt::WA_ForceDisabled)) return;
  throughToolkit([peer = peer_, on] {
    QWidget* const w = peer->widget;
    if (!on) passKeyboardOn(*w);
    Peer* const focused = on || !w->isWindow() ? nullptr : Peer::around(w->focusWidget());
    // Disabling a window stores the handle of its focused control; enabling takes it out and
    // leaves 0. A handle is kept because the control may be gone by then, in which case nothing
    // gets the focus back.
    const HWND had = std::exchange(peer->hadKeyboard, focused ? focused->handle : 0);
    w->setEnabled(on);
    for (auto* owned : w->findChildren<QWidget*>())  // the toolkit has disabled the windows that it owns, too
      if (owned->isWindow() && Peer::of(owned) && !owned->testAttribute(Qt::WA_ForceDisabled))
        owned->setEnabled(true);
    if (Peer* const back = Peer::of(had); back && back->widget->isVisibleTo(w))
      back->widget->setFocus(Qt::OtherFocusReason);
  });
  SendMessage(WM_ENABLE, on);
}
bool CWnd::IsWindowEnabled() const {
  return peer_ && peer_->widget->isEnabled();
}
void CWnd::ShowWindow(int command) {
  if (!peer_) return;
  throughToolkit([w = peer_->widget, command] {
    if (command == SW_HIDE) {
      passKeyboardOn(*w);
      return w->hide();
    }
    bool active = command != SW_SHOWNOACTIVATE && command != SW_SHOWNA;
    // Set at every showing, so that an earlier SW_SHOWNOACTIVATE does not affect a later SW_SHOW.
    w->setAttribute(Qt::WA_ShowWithoutActivating, !active);
    if (command == SW_SHOWMINIMIZED) return w->showMinimized();
    if (command == SW_SHOWMAXIMIZED) return w->showMaximized();
    // Plain show() keeps a maximized or minimized state, while showNormal() ends it. Children
    // always take show().
    if ((command == SW_SHOWNORMAL || command == SW_RESTORE) && w->isWindow()) return w->showNormal();
    w->show();
  });
}
bool CWnd::IsWindowVisible() const {
  return peer_ && peer_->widget->isVisible();
}
void CWnd::SetFocus() {
  if (!peer_) return;
  throughToolkit([w = peer_->widget] {
    if (!w->window()->isActiveWindow() && w->isVisible()) w->activateWindow();
    w->setFocus(Qt::OtherFocusReason);
  });
}
CWnd* CWnd::GetFocus() {
  if (!qApp) return nullptr;
  Peer* p = Peer::around(QApplication::focusWidget());
  return p ? p->keyboardOf()->object : nullptr;
}
void CWnd::SetCapture() {
  if (!peer_ || GetCapture() == this) return;
  // The former holder is released first, so that it hears WM_CAPTURECHANGED before the new one
  // grabs the mouse.
  ReleaseCapture();
  peer_->client->grabMouse();
}
void CWnd::ReleaseCapture() {
  CWnd* had = GetCapture();
  if (!had) return;
  had->peer_->client->releaseMouse();
  // Sent after the release, so GetCapture() no longer names the former holder while it handles
  // this.
  had->SendMessage(WM_CAPTURECHANGED);
}
CWnd* CWnd::GetCapture() {
  Peer* p = Peer::of(QWidget::mouseGrabber());
  return p ? p->object : nullptr;
}

// ---- place

Rect CWnd::GetClientRect() const {
  return peer_ ? Rect{0, 0, peer_->client->width(), peer_->client->height()} : Rect{};
}
Rect CWnd::GetWindowRect() const {
  if (!peer_) return {};
  QWidget* w = peer_->widget;
  return w->isWindow() ? rectOf(w->frameGeometry()) : rectOf(QRect(w->mapToGlobal(QPoint(0, 0)), w->size()));
}
Rect CWnd::GetWindowRectInParent() const {
  if (!peer_) return {};
  QWidget* w = peer_->widget;
  return w->isWindow() ? GetWindowRect() : rectOf(w->geometry());
}
void CWnd::MoveWindow(Rect r) {
  if (!peer_) return;
  throughToolkit([w = peer_->widget, r] {
    if (!w->isWindow()) return w->setGeometry(qt(r));
    QSize frame = w->frameGeometry().size() - w->size();
    // The rectangle includes the frame, as move() expects, but resize() takes the size without it.
    // With a frame of 16 by 39, a rectangle of 400 by 300 gives a widget of 384 by 261.
    QSize size = QSize(r.width(), r.height()) - frame;
    w->move(r.left, r.top);
    // Equal limits would hold resize() at the old size, so they are moved to the new one first.
    if (w->minimumSize() == w->maximumSize()) w->setFixedSize(size);  // fixed for the user only
    w->resize(size);
  });
}
void CWnd::CenterWindow(CWnd* over) {
  if (!peer_) return;
  if (!over) over = GetParent();
  const QScreen* screen = peer_->widget->screen();
  Rect theirs = rectOf(screen->availableGeometry());
  if (over && *over) {
    theirs = over->GetTopLevelParent()->GetWindowRect();
    // The screen under the middle of the other window decides. If that point lies on no screen,
    // this window's own screen stays.
    if (const QScreen* its = QGuiApplication::screenAt(qt(theirs).center())) screen = its;
  }
  // The window stays on the screen; one that is larger than that shows its title.
  const Rect mine = GetWindowRect(), room = rectOf(screen->availableGeometry());
  // With a room from 0 to 1920, a window 600 wide over one at 1800 that is 400 wide would start at
  // 1700, and is pulled back to 1320. One 2000 wide would get -80, and the last line raises that
  // to 0.
  const int left = std::min(theirs.left + (theirs.width() - mine.width()) / 2, room.right - mine.width());
  const int top = std::min(theirs.top + (theirs.height() - mine.height()) / 2, room.bottom - mine.height());
  peer_->widget->move(std::max(left, room.left), std::max(top, room.top));
}
void CWnd::BringWindowToTop() {
  if (!peer_) return;
  peer_->widget->raise();
  if (peer_->isWindow()) peer_->widget->activateWindow();
}
Point CWnd::ClientToScreen(Point p) const {
  if (!peer_) return p;
  QPoint q = peer_->client->mapToGlobal(QPoint(p.x, p.y));
  return {q.x(), q.y()};
}
Point CWnd::ScreenToClient(Point p) const {
  if (!peer_) return p;
  QPoint q = peer_->client->mapFromGlobal(QPoint(p.x, p.y));
  return {q.x(), q.y()};
}

// ---- timers

static QString timerName(uint32_t id) {
  return QStringLiteral("timer%1").arg(id);
}
uint32_t CWnd::SetTimer(uint32_t id, uint32_t milliseconds) {
  if (!peer_) return 0;
  // Setting an id again replaces its timer, so one id never ticks twice.
  KillTimer(id);
  auto* t = new QTimer(peer_->widget);
  t->setObjectName(timerName(id));
  // The timer is a child of the widget and goes with it, so the captured peer is not called
  // through a widget that is gone.
  QObject::connect(t, &QTimer::timeout, peer_->widget, [p = peer_, id] { p->send(WM_TIMER, id); });
  t->start(int(milliseconds));
  return id;
}
void CWnd::KillTimer(uint32_t id) {
  if (!peer_) return;
  if (auto* t = peer_->widget->findChild<QTimer*>(timerName(id), Qt::FindDirectChildrenOnly)) {
    t->stop();
    // A timer may be killed in its own WM_TIMER, hence the deferred deletion. Without its name it
    // can't be found meanwhile, and a new timer may take the id at once.
    t->setObjectName({});
    t->deleteLater();
  }
}

// ---- what every window answers

static QFont toolkitFont(const LOGFONT& f) {
  QFont q(qt(f.faceName));
  // A negative height is the em itself: -14 gives 14 pixels. A positive one is a cell: 16 gives 14
  // too, and 1 would give 0 but for the lower limit. Zero keeps the toolkit's default size.
  if (f.height)
    q.setPixelSize(f.height < 0 ? -f.height : std::max(1, f.height * 7 / 8));  // a cell is higher than an em
  q.setWeight(QFont::Weight(f.weight ? std::clamp(f.weight, 1, 1000) : 400));
  q.setItalic(f.italic);
  q.setUnderline(f.underline);
  q.setStrikeOut(f.strikeOut);
  return q;
}
static LOGFONT logicalFont(const QFont& q) {
  LOGFONT f;
  QFontInfo used(q);
  // Negative, so that toolkitFont() reads it as an em and gets the same pixel size back.
  f.height = -used.pixelSize();
  f.weight = q.weight();
  f.italic = q.italic();
  f.underline = q.underline();
  f.strikeOut = q.strikeOut();
  f.faceName = fromQt(used.family());  // "Sans Serif" stands for another one on each machine.
  return f;
}

std::string Peer::text() const {
  return widget ? fromQt(widget->windowTitle()) : std::string();
}
void Peer::setText(std::string_view t) {
  if (widget) widget->setWindowTitle(qt(t));
}
void Peer::invalidate(Rect r) {
  client->update(qt(r));
}

intptr_t Peer::answer(const Msg& m) {
  if (!widget) return 0;
  switch (m.id) {
    // A null pointer clears the text.
    case WM_SETTEXT: setText(m.lParam ? reinterpret_cast<const char*>(m.lParam) : ""); return 1;
    case WM_GETTEXTLENGTH: return intptr_t(text().size());
    case WM_GETTEXT: {
      auto& to = *reinterpret_cast<std::string*>(m.lParam);
      to = text();
      return intptr_t(to.size());
    }
    case WM_SETFONT: widget->setFont(toolkitFont(*reinterpret_cast<const LOGFONT*>(m.lParam))); return 0;
    case WM_GETFONT: *reinterpret_cast<LOGFONT*>(m.lParam) = logicalFont(widget->font()); return 1;
    // Qt also repaints the widget when updates are turned on again.
    case WM_SETREDRAW: widget->setUpdatesEnabled(m.wParam); return 0;
    case WM_SETICON: {
      auto* b = reinterpret_cast<const Bitmap*>(m.lParam);
      widget->setWindowIcon(b ? QIcon(pixmap(*b)) : QIcon());
      return 0;
    }
    case WM_SETFOCUS:
    case WM_KILLFOCUS: focusChanged(m.id == WM_SETFOCUS); return 0;
    case WM_QUERYENDSESSION: return 1;
    case WM_VKEYTOITEM: return -1;
    case WM_SYSCOMMAND:
      // The lowest four bits do not belong to the command.
      if ((m.wParam & 0xFFF0) == SC_CLOSE && object) object->SendMessage(WM_CLOSE);
      return 0;
    case WM_CLOSE: destroy(); return 0;
    case WM_HELP:  // nobody helped: those around may
    case WM_COMMANDHELP:
      // Each parent gets it through its own WindowProc and, if it leaves it unanswered, passes it
      // on from here. At the top the answer is 0.
      return parent_ && parent_->object ? parent_->object->SendMessage(m.id, m.wParam, m.lParam) : 0;
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_CHAR: return typeKey(m);
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_RBUTTONDBLCLK: return moveMouse(m);
  }
  return 0;
}

}  // namespace vr
