/*
 * Plays what the steps of `DialogScript` do not cover: menus, pages within sheets, and the mouse,
 * wheel and text input in any window. The functions for menus and pages return closures that
 * become steps of a script. The others act at once and send events made here to the widget behind
 * a window, through the toolkit. A drag takes several events, so it runs on timers inside a loop
 * of its own, and `played` holds the mouse and keys meanwhile for `ScriptedMouse::now`. Where a
 * choice is posted as a message, the queue is pumped before the function returns, so that its
 * effect can be checked next.
 */
#include "platform/window/script_steps.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QEventLoop>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPointer>
#include <QStyle>
#include <QTimer>
#include <QWheelEvent>
#include <QWidget>
#include <QWindow>

#include "platform/window/application.h"
#include "platform/window/frame.h"
#include "platform/window/internal.h"
#include "platform/window/keys.h"
#include "platform/window/owner_draw.h"
#include "platform/window/property_sheet.h"
#include "platform/window/script_run.h"
#include "platform/window/tab.h"

// The toolkit's own way for clicks of tests: a control that takes the keyboard gets it.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow*, const QPointF& place, const QPointF& onScreen,
                                      Qt::MouseButtons down, Qt::MouseButton, QEvent::Type,
                                      Qt::KeyboardModifiers, int timestamp);
QT_END_NAMESPACE

namespace vr {

std::function<bool(CDialog&)> contextMenu(uint16_t control) {
  return [control](CDialog& d) {
    CWnd* w = control ? d.GetDlgItem(control) : &d;
    if (!w) return false;
    w->SendMessage(WM_CONTEXTMENU, w->handle(), -1);  // -1: by the keyboard
    PumpMessages();                                   // what was chosen is posted
    return true;
  };
}

// The popups open on the way, so that the window says what can be chosen now.
static const CMenu::Item* itemAt(CMenu& menu, std::string_view path, CWnd& owner) {
  // "Insert|Text Object" is split into "Insert", sought here, and "Text Object", sought in its
  // popup. Without a bar the whole path is the name.
  const size_t end = path.find('|');
  const std::string_view name = path.substr(0, end);
  const CMenu::Item* found = nullptr;
  for (const CMenu::Item& item : menu.items()) {
    const std::string text = withoutMarks(item.text.substr(0, item.text.find('\t')));
    // The first item that begins with the name is kept until an exact match replaces it: "Save"
    // finds "Save" even when "Save As" stands before it.
    if (text == name || (!found && !name.empty() && text.starts_with(name))) found = &item;
    if (text == name) break;
  }
  if (!found || end == std::string_view::npos) return found;
  if (!found->popup) return nullptr;
  // The owner sets the state of the popup's items in answer to this message, so it must come
  // before the search in the popup and the test for grey.
  owner.SendMessage(WM_INITMENUPOPUP, uintptr_t(found->popup.get()), found - menu.items().data());
  return itemAt(*found->popup, path.substr(end + 1), owner);
}
std::function<bool(CDialog&)> chooseInMenu(std::string path) {
  return [path = std::move(path)](CDialog& d) {
    auto* frame = dynamic_cast<CFrameWnd*>(&d);
    const CMenu::Item* item = frame ? itemAt(frame->GetMenu(), path, d) : nullptr;
    // An item without a command, such as one that opens a popup, cannot be the end of a path.
    if (!item || !item->command || item->state & MF_GRAYED) return false;
    vr::PostMessage(d.handle(), WM_COMMAND, item->command);
    PumpMessages();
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
    // If the dialog is no sheet, the loop does nothing and the page is sought among the dialog's
    // direct children.
    auto* sheet = dynamic_cast<CPropertySheet*>(&d);
    for (int i = 0; sheet && i < sheet->GetPageCount(); ++i)
      if (sheet->GetPage(i)->templateId() == steps.templateId() && i != sheet->GetActiveIndex())
        throughToolkit([&] { Peer::of(sheet->GetTabControl())->choose(i); });
    CDialog* page = dialogWithin(d, steps.templateId());
    if (!page || !page->IsWindowVisible()) return false;
    // Failing steps report themselves to the shared queue. The result is true all the same, so
    // that the outer script goes on and nothing is reported twice.
    steps.run(*page);
    return true;
  };
}

// ---- The mouse

static std::optional<ScriptedMouse> played;

std::optional<ScriptedMouse> ScriptedMouse::now() {
  return played;
}

namespace {
// Lives on the stack of `dragMouse` while the loop `done` runs. The timers belong to `done`, so
// none can fire after the drag is gone.
struct MouseDrag {
  struct Step {
    QEvent::Type type;
    QPoint onScreen;
  };
  std::vector<Step> steps;
  Qt::KeyboardModifiers modifiers;
  uintptr_t keys;
  std::function<void()> beforeRelease;
  QPointer<QWidget> pressed;  // It has the mouse unless another window captures it.
  QEventLoop done{nullptr};

  void play(size_t next) {
    // A path of two points has the steps press, move and release, and play(3) ends the loop. That
    // call is made just before the release is sent; the loop returns only after the callback is
    // over, so the release still goes out.
    if (next == steps.size() || !pressed) return done.quit();
    // Each event makes sure of the next one before it is sent: a program may stay busy with the press, in a
    // loop of its own, until the button is released.
    QTimer::singleShot(1, &done, [this, next] {
      play(next + 1);
      auto [type, at] = steps[next];
      const bool releases = type == QEvent::MouseButtonRelease;
      if (releases && beforeRelease)
        messageFromToolkit([this] {
          beforeRelease();
          return 0;
        });
      // Asked for at each event, since the program may capture the mouse during the press or let
      // it go on a move.
      QWidget* to = QWidget::mouseGrabber() ? QWidget::mouseGrabber() : pressed.data();
      if (!to) return;
      // Set before the event is sent, so that handlers see the place and keys that belong to it.
      // On release the left button is already missing.
      played = ScriptedMouse{{at.x(), at.y()}, keys | (releases ? 0 : MK_LBUTTON)};
      QMouseEvent e(type, to->mapFromGlobal(at), at,
                    type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                    releases ? Qt::NoButton : Qt::LeftButton, modifiers);
      QApplication::sendEvent(to, &e);
    });
  }
};
}  // namespace

// The path needs at least one place, and its windows must be open. All places are turned into
// screen coordinates before the press, so a window that moves during the drag does not shift them.
void dragMouse(const std::vector<MousePlace>& path, uintptr_t keys, std::function<void()> beforeRelease) {
  MouseDrag drag{.modifiers = {}, .keys = keys, .beforeRelease = std::move(beforeRelease)};
  drag.modifiers.setFlag(Qt::ControlModifier, keys & MK_CONTROL);
  drag.modifiers.setFlag(Qt::ShiftModifier, keys & MK_SHIFT);
  for (const MousePlace& place : path)
    drag.steps.push_back({drag.steps.empty() ? QEvent::MouseButtonPress : QEvent::MouseMove,
                          Peer::of(place.window)->client->mapToGlobal(QPoint(place.at.x, place.at.y))});
  drag.steps.push_back({QEvent::MouseButtonRelease, drag.steps.back().onScreen});
  drag.pressed = Peer::of(path.front().window)->client;
  // Clears the played mouse however the function is left, even by an exception; otherwise later
  // code would still see a held button.
  struct Ended {
    ~Ended() { played.reset(); }
  } ended;
  drag.play(0);
  runLoop(drag.done);
}

void dragMouse(CWnd& w, const std::vector<Point>& path) {
  std::vector<MousePlace> places;
  for (const Point at : path) places.push_back({&w, at});
  dragMouse(places);
}

void pressKeyLater(uint16_t keyCode) {
  QWidget* to = QApplication::focusWidget() ? QApplication::focusWidget() : QApplication::activeWindow();
  // Without a focus widget or an active window the key is dropped. A posted event belongs to the
  // queue, which deletes it.
  if (to)
    QCoreApplication::postEvent(to, new QKeyEvent(QEvent::KeyPress, toolkitKey(keyCode), Qt::NoModifier));
}

void composeText(const std::string& text, const std::string& shownBefore, int replaced) {
  QWidget* const to = QApplication::focusWidget();
  if (!to || !to->testAttribute(Qt::WA_InputMethodEnabled)) return;
  QInputMethodEvent unfinished(qt(shownBefore), {}), e;
  // The start counts from the caret: with `replaced` = 2 it is -2 with length 2, the two
  // characters before it.
  e.setCommitString(qt(text), -replaced, replaced);
  throughToolkit([&] {
    if (!shownBefore.empty()) QApplication::sendEvent(to, &unfinished);
    QApplication::sendEvent(to, &e);
  });
}

void clickMouse(CWnd& w, Point at, uintptr_t keys, bool twice) {
  // The rectangle is one pixel wide and high, so its middle is the point itself. The menu event is
  // sent separately below, because a mouse event made here does not bring one along.
  if (!clickOn(*Peer::of(&w), {at.x, at.y, at.x + 1, at.y + 1}, keys, twice) || !(keys & MK_RBUTTON)) return;
  const Peer* const clicked = Peer::of(&w);
  if (!clicked) return;  // The click has closed the window.
  QWidget* to = clicked->client;
  const QPoint place(at.x, at.y);
  QContextMenuEvent e(QContextMenuEvent::Mouse, place, to->mapToGlobal(place));
  throughToolkit([&] { QApplication::sendEvent(to, &e); });
  PumpMessages();  // what was chosen is posted
}

void clickWithFocus(CWnd& w, Point at) {
  QPoint onScreen = Peer::of(&w)->client->mapToGlobal(QPoint(at.x, at.y));
  // The press may close the window. The guarded pointer is then null, and the rest of the click is
  // left out.
  const QPointer<QWindow> window = Peer::of(&w)->client->window()->windowHandle();
  throughToolkit([&] {
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseMove, QEvent::MouseButtonRelease}) {
      const bool moves = type == QEvent::MouseMove;  // No hand is quite still.
      // The shift stays for the release: a press at (10, 5) is released at (11, 5).
      if (moves) onScreen += QPoint(1, 0);
      if (window)
        qt_handleMouseEvent(window, window->mapFromGlobal(onScreen), onScreen,
                            type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton,
                            moves ? Qt::NoButton : Qt::LeftButton, type, Qt::NoModifier, 0);
    }
  });
}

void hoverMouse(CWnd& w, Point at) {
  QWidget *content = Peer::of(&w)->client, *window = content->window();
  const QPoint place(at.x, at.y), onScreen = content->mapToGlobal(place);
  const bool isInside = content->rect().contains(place);  // Otherwise the toolkit finds who hears of it.
  QMouseEvent e(QEvent::MouseMove, isInside ? place : window->mapFromGlobal(onScreen), onScreen, Qt::NoButton,
                Qt::NoButton, Qt::NoModifier);
  // Inside, the widget gets the event in its own coordinates. Outside, the native window gets it
  // in window coordinates and passes it on as it would a real one.
  QObject* to = content;
  if (!isInside) to = window->windowHandle();
  throughToolkit([&] { QApplication::sendEvent(to, &e); });
}

void turnWheel(CWnd& w, int notches) {
  constexpr int kNotch = 120;  // in eighths of a degree
  QWidget* to = Peer::of(&w)->client;
  const QPointF place = to->rect().center();
  // Two notches towards the person are -2 * 120 = -240 on the vertical axis.
  QWheelEvent e(place, to->mapToGlobal(place), {}, {0, notches * kNotch}, Qt::NoButton, Qt::NoModifier,
                Qt::NoScrollPhase, false);
  throughToolkit([&] { QApplication::sendEvent(to, &e); });
}

void useDarkPalette(bool dark) {
  if (!needApplication()) return;
  // The toolkit derives the other colours from these two, for buttons and for windows. The way
  // back is the standard palette of the current style; no earlier palette is kept.
  QApplication::setPalette(dark ? QPalette(QColor(0x48, 0x48, 0x48), QColor(0x35, 0x35, 0x35))
                                : QApplication::style()->standardPalette());
}

}  // namespace vr
