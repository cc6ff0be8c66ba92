#include "platform/window/frame.h"

#include <QApplication>
#include <QCoreApplication>
#include <QDockWidget>
#include <QKeyEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <QStatusBar>
#include <QToolBar>

#include "platform/base/enum_size.h"
#include "platform/window/accelerators.h"
#include "platform/window/command_ui.h"
#include "platform/window/event_filter.h"
#include "platform/window/internal.h"
#include "platform/window/menu_view.h"
#include "platform/window/screen_follower.h"
#include "platform/window/status_bar.h"
#include "platform/window/style.h"
#include "platform/window/tool_bar.h"

namespace vr {

namespace {
struct FramePeer : ModalPeer {
  Hosted<QMainWindow>* frame;

  explicit FramePeer(const Creation& c) : ModalPeer(c) {
    frame = attach<QMainWindow>(c);
    frame->setContextMenuPolicy(Qt::NoContextMenu);  // The toolkit's own lists all bars, also of other views.
    frame->setDockOptions(QMainWindow::AllowNestedDocks | QMainWindow::AllowTabbedDocks);
    frame->resize(650, 500);  // The size of a frame to which the program gives none.
    followScreens(*frame);
  }
  intptr_t answer(const Msg& m) override {
    if (m.id != WM_CLOSE) return ModalPeer::answer(m);
    return send(WM_COMMAND, IDCANCEL);
  }
};
QMainWindow* frameOf(const CWnd* w) {
  auto* p = dynamic_cast<FramePeer*>(Peer::of(w));
  return p ? p->frame : nullptr;
}

constexpr Qt::DockWidgetArea kAreas[] = {Qt::LeftDockWidgetArea, Qt::RightDockWidgetArea,
                                         Qt::TopDockWidgetArea, Qt::BottomDockWidgetArea};
static_assert(std::size(kAreas) == enumSize<DockSide>());

// What the toolkit docks: the widget around the bar.
QWidget* dockOf(const CWnd& bar) {
  Peer* p = Peer::of(&bar);
  QWidget* w = p ? p->widget->parentWidget() : nullptr;
  while (w && !qobject_cast<QDockWidget*>(w) && !qobject_cast<QToolBar*>(w) && !qobject_cast<QStatusBar*>(w))
    w = w->parentWidget();
  return w;
}

// A tool bar takes another row when it becomes too narrow for its buttons.
void fitRows(CToolBarCtrl& bar, QWidget* w) {
  int bottom = 0;
  Rect r;
  for (int i = 0; bar.GetItemRect(i, r); ++i) bottom = std::max(bottom, r.bottom);
  if (bottom && w->height() != bottom) w->setFixedHeight(bottom);
}

bool isKeyOfCommand(const QEvent& e) {
  if (e.type() != QEvent::KeyPress) return false;
  const auto& press = static_cast<const QKeyEvent&>(e);
  const int key = press.key();
  return key == Qt::Key_Delete || (key >= Qt::Key_F1 && key <= Qt::Key_F35) ||
         (press.modifiers() & Qt::ControlModifier && key != Qt::Key_Control);
}
}  // namespace

std::shared_ptr<Peer> CFrameWnd::makeWindow(CWnd* parent) {
  Creation c{parent ? Peer::of(parent)->client : nullptr, 0, {}, WS_OVERLAPPEDWINDOW};
  return createWindow(std::make_shared<FramePeer>(c), c, this);
}

void CFrameWnd::SetClient(CWnd& child) {
  QMainWindow* f = frameOf(this);
  if (!f || !child) return;
  f->takeCentralWidget();
  f->setCentralWidget(Peer::of(&child)->widget);
  client_ = child.handle();
}
bool CFrameWnd::IsZoomed() const {
  QMainWindow* f = frameOf(this);
  return f && f->isMaximized();
}

void CFrameWnd::SetMenu(CMenu menu) {
  QMainWindow* f = frameOf(this);
  if (!f) return;
  f->menuBar()->clear();
  // The bar keeps the keyboard after a menu was left with Escape. When the next opens by its letter, the
  // toolkit takes the bar for the window to which the keyboard returns. And the bar has no use for the keys
  // of commands, such as Ctrl+S: they are for that window.
  filterEvents(f->menuBar(), [bar = f->menuBar()](QEvent* e) {
    const bool isForWindow = isKeyOfCommand(*e);
    if ((e->type() != QEvent::Shortcut && !isForWindow) || !bar->hasFocus()) return false;
    QKeyEvent leave(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(bar, &leave);
    QWidget* const window = QApplication::focusWidget();
    if (!isForWindow || !window || window == bar) return false;
    QCoreApplication::sendEvent(window, e);
    return true;
  });
  menu_ = std::move(menu);
  for (int i = 0; i < menu_.GetMenuItemCount(); ++i)
    if (CMenu* popup = menu_.GetSubMenu(i))
      showPopup(*f->menuBar()->addMenu(qt(menu_.GetMenuString(i, MF_BYPOSITION))), *popup, i, handle(),
                [to = handle()](uint16_t command) { vr::PostMessage(to, WM_COMMAND, command); });
}

// ---- bars

void CFrameWnd::DockControlBar(CWnd& bar, DockSide side, int extent) {
  QMainWindow* f = frameOf(this);
  if (!f || !bar || dockOf(bar)) return;
  QWidget* w = Peer::of(&bar)->widget;
  auto name = [&](QWidget* dock) {
    dock->setObjectName(QString::number(bar.GetDlgCtrlID()));  // GetBarState names the bar by it.
    dock->setWindowTitle(qt(bar.GetWindowText()));
    QObject::connect(w, &QObject::destroyed, dock, &QObject::deleteLater);
  };
  if (auto* buttons = dynamic_cast<CToolBarCtrl*>(&bar)) {
    auto* dock = new QToolBar(f);
    name(dock);
    w->setMinimumWidth(200);  // Down to this width the buttons take more rows.
    w->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    w->setFixedHeight(buttons->GetMaxSize().cy);
    w->resize(f->width(), w->height());  // a program may ask for the places of buttons at once
    dock->addWidget(w);
    filterEvents(w, [buttons, w](QEvent* e) {
      if (e->type() == QEvent::Paint) fitRows(*buttons, w);
      return false;
    });
    // The toolkit numbers the areas of tool bars as it does those of docks.
    return f->addToolBar(Qt::ToolBarArea(kAreas[int(side)]), dock);
  }
  if (dynamic_cast<CStatusBar*>(&bar)) return f->statusBar()->addWidget(w, 1);  // It stays where it is.
  auto* dock = new QDockWidget(f);
  name(dock);
  dock->setWidget(w);
  f->addDockWidget(kAreas[int(side)], dock);
  if (extent) f->resizeDocks({dock}, {extent}, side <= DockSide::Right ? Qt::Horizontal : Qt::Vertical);
}
void CFrameWnd::ShowControlBar(const CWnd& bar, bool show) {
  if (QWidget* dock = dockOf(bar)) dock->setVisible(show);
}
bool CFrameWnd::IsBarVisible(const CWnd& bar) const {
  QWidget* dock = dockOf(bar);
  return dock && !dock->isHidden();
}
std::string CFrameWnd::GetBarState() const {
  QMainWindow* f = frameOf(this);
  return f ? f->saveState().toStdString() : std::string();
}
bool CFrameWnd::SetBarState(std::string_view state) {
  QMainWindow* f = frameOf(this);
  return f && f->restoreState(QByteArray(state.data(), qsizetype(state.size())));
}

// ---- commands

bool CFrameWnd::PreTranslateMessage(const Msg& m) {
  return TranslateAccelerator(*this, keys, m) || TranslateAccelerator(*this, accelerators, m) ||
         CDialog::PreTranslateMessage(m);
}

void UpdateToolBar(CToolBarCtrl& bar, CWnd& target) {
  TBBUTTON b;
  for (int i = 0; bar.GetButton(i, b); ++i) {
    if (!b.command) continue;
    CCmdUI ui{b.command, (b.state & TBSTATE_ENABLED) != 0, (b.state & TBSTATE_CHECKED) != 0, b.text};
    if (!ui.AskWindow(target)) continue;
    auto state = uint8_t((b.state & ~(TBSTATE_ENABLED | TBSTATE_CHECKED)) |
                         (ui.enabled ? TBSTATE_ENABLED : 0) | (ui.checked ? TBSTATE_CHECKED : 0));
    if (state != b.state) bar.SetState(b.command, state);
  }
}

intptr_t CFrameWnd::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_INITMENUPOPUP: reinterpret_cast<CMenu*>(m.wParam)->UpdateCommands(*this); return 0;
    case WM_KICKIDLE:
      for (CWnd* c : children())
        if (auto* bar = dynamic_cast<CToolBarCtrl*>(c)) UpdateToolBar(*bar, *this);
      return 0;
    case WM_COMMAND: {
      // Menus, accelerators and buttons send the code 0. What the content has sent itself does not go back to
      // it. OK and Cancel are for the frame itself: they close it.
      bool isCommand = m.code() == 0 || m.code() == CN_UPDATE_COMMAND_UI;
      CWnd* content = windowFrom(client_);
      if (!isCommand || !content || m.control() == IDOK || m.control() == IDCANCEL || m.lParam == client_)
        break;
      return content->SendMessage(m.id, m.wParam, m.lParam);
    }
  }
  return CDialog::OnMessage(m);
}

}  // namespace vr
