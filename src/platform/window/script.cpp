/*
 * Plays the part of the user in dialogs: a script is a list of named closures that run one after
 * another on an open dialog. Scripts, answers for message boxes and failures wait in one state
 * shared by the whole program. When a modal dialog opens and nobody is there to use it,
 * `ScriptRun::begin` waits for it to become active, then takes the script at the front if its
 * template id fits, runs it, and cancels the dialog if it is still open. Message boxes ask
 * `answerTo` instead. A test calls `failures` at the end, which collects what went wrong and
 * empties the state for the next test.
 */
#include "platform/window/script.h"

#include <QApplication>
#include <QCheckBox>
#include <QRadioButton>
#include <QTimer>
#include <QWindow>
#include <deque>

#include "platform/base/text.h"
#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/keys.h"
#include "platform/window/script_run.h"
#include "platform/window/window_thread.h"

// The toolkit's own way for keys of tests: with access keys and shortcuts, like those of the keyboard.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow*, QEvent::Type, int key, Qt::KeyboardModifiers,
                                    const QString& text = {}, bool repeated = false, ushort count = 1);
QT_END_NAMESPACE

namespace vr {

namespace {
struct Answer {
  std::string part;
  int button;
};
struct Queue {
  std::deque<DialogScript> scripts;
  std::deque<Answer> answers;
  std::string failures;
  std::function<void(CDialog&)> whenUnexpected;
  bool used = false;  // once a script was queued, no dialog waits for a person
  void fail(const std::string& what) { failures += what + "\n"; }
};
Queue& queue() {
  static Queue q;
  return q;
}
// `used` counts on a real desktop too: from the first queued script or answer until `failures`
// clears it, dialogs are left to scripts and not to a person.
bool nobodyThere() {
  QString platform = QGuiApplication::platformName();
  return queue().used || platform == u"offscreen" || platform == u"minimal";
}

bool usable(const CWnd* w) {
  return w && w->IsWindowVisible() && w->IsWindowEnabled();
}

// The click goes to the middle of the box. In a check box 200 wide with a short text, x = 100 may
// lie beside the text; cut to 16, the middle is near x = 8, on the mark.
void clickControl(CWnd& control) {
  Peer* p = Peer::of(&control);
  QRect box = p->client->rect();
  // Only the mark and the text take clicks.
  if (qobject_cast<QCheckBox*>(p->client) || qobject_cast<QRadioButton*>(p->client)) box.setWidth(16);
  clickOn(*p, rectOf(box));
}

struct NamedKey {
  std::string_view name;
  uint16_t code;
};
constexpr NamedKey kNamedKeys[] = {
    {"Tab", VK_TAB},       {"Enter", VK_RETURN},  {"Escape", VK_ESCAPE}, {"Backspace", VK_BACK},
    {"Delete", VK_DELETE}, {"Insert", VK_INSERT}, {"Left", VK_LEFT},     {"Right", VK_RIGHT},
    {"Up", VK_UP},         {"Down", VK_DOWN},     {"Home", VK_HOME},     {"End", VK_END},
    {"PageUp", VK_PRIOR},  {"PageDown", VK_NEXT}, {"Space", VK_SPACE},   {"Alt", VK_MENU},
    {"+", 0xBB},           {"-", 0xBD},
};

void type(QWindow* to, int key, Qt::KeyboardModifiers modifiers, const QString& text) {
  throughToolkit([&] {
    qt_handleKeyEvent(to, QEvent::KeyPress, key, modifiers, text);
    qt_handleKeyEvent(to, QEvent::KeyRelease, key, modifiers, text);
    // A button that was pressed by its access key stays down for a moment, for people to see it.
    auto down = [] {
      // The buttons are looked up anew in each round, because the events handled in between may
      // close the window and delete them. With no active window the list is empty and the wait
      // ends.
      auto buttons = QApplication::activeWindow()
                         ? QApplication::activeWindow()->findChildren<QAbstractButton*>()
                         : QList<QAbstractButton*>();
      return std::ranges::any_of(buttons, [](auto* b) { return b->isDown(); });
    };
    while (down()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  });
}

// "{Shift+Tab}", "{Ctrl+A}", "{F1}", or a character as it is.
bool typeAll(std::string_view keys) {
  // The focus window is asked for again before each key, since the key before may have opened or
  // closed a window. On false, the keys before the failing one have already been typed.
  for (size_t at = 0; at < keys.size();) {
    QWindow* to = QGuiApplication::focusWindow();
    if (!to) return false;
    // A brace that is never closed leaves `end` at npos, and so it is typed as a plain character.
    size_t end = keys[at] == '{' ? keys.find('}', at) : std::string_view::npos;
    if (end == std::string_view::npos) {
      std::string one;
      char32_t c = nextCharacter(keys, at);
      appendCharacter(one, c);
      QString text = qt(one);
      // For ASCII the key is the capital's code: "a" gives 0x41 without Shift, "A" gives 0x41 with
      // it. Other characters have key 0 and arrive by their text alone.
      type(to, c < 128 ? text.toUpper()[0].unicode() : 0,
           c < 128 && isupper(int(c)) ? Qt::ShiftModifier : Qt::NoModifier, text);
      continue;
    }
    std::string_view name = keys.substr(at + 1, end - at - 1);
    at = end + 1;
    Qt::KeyboardModifiers modifiers;
    // Each prefix is tried once, in this order. "{Shift+Ctrl+A}" gets both modifiers, while
    // "{Ctrl+Shift+A}" leaves the name "Shift+A", which has no code and fails the step.
    for (auto [prefix, m] :
         {std::pair{"Shift+", Qt::ShiftModifier}, {"Ctrl+", Qt::ControlModifier}, {"Alt+", Qt::AltModifier}})
      if (name.starts_with(prefix)) {
        modifiers |= m;
        name.remove_prefix(strlen(prefix));
      }
    uint16_t code = name.size() == 1 ? uint16_t(toupper(name[0])) : 0;
    // "F12" gives VK_F1 + 12 - 1. `name` does not end in a null, but it points into `keys`, where
    // the closing brace follows and stops atoi.
    if (name.size() > 1 && name[0] == 'F' && isdigit(name[1]))
      code = uint16_t(VK_F1 + atoi(name.data() + 1) - 1);
    for (auto& k : kNamedKeys)
      if (k.name == name) code = k.code;
    if (!code) return false;
    int key = toolkitKey(code);
    if (code == VK_TAB && modifiers & Qt::ShiftModifier) key = Qt::Key_Backtab;
    // The text goes along because controls insert the text of a key event, not its code. For
    // "{Ctrl+A}" it becomes 0x41 & 0x1F = 1.
    QString text = code == VK_TAB      ? "\t"
                   : code == VK_RETURN ? "\r"
                   : code == VK_SPACE  ? " "
                   : code == VK_BACK   ? "\b"
                                       : QString();
    // Ctrl with a letter types a control character.
    if (name.size() == 1 && modifiers == Qt::ControlModifier) text = QChar(code & 0x1F);
    type(to, key, modifiers, text);
  }
  return true;
}
}  // namespace

// ---- steps

DialogScript& DialogScript::step(std::string what, std::function<bool(CDialog&)> f) {
  // The closures run after the caller's statement is over, so they have to hold copies of what
  // they need, not references to it.
  steps_.push_back({std::move(what), std::move(f)});
  return *this;
}
DialogScript& DialogScript::expect(std::function<bool(CDialog&)> f) {
  return step("expect", std::move(f));
}
DialogScript& DialogScript::setText(uint16_t control, std::string text) {
  return step("set text of " + std::to_string(control), [=](CDialog& d) {
    CWnd* w = controlIn(d, control);
    if (!usable(w)) return false;
    // A combo box passes its text on to its edit control. Without one the pointer is null, and the
    // step fails in the next line.
    if (auto* combo = dynamic_cast<CComboBox*>(w)) w = combo->edit();
    if (!w || w->GetStyle() & ES_READONLY) return false;
    w->SetFocus();
    // 0 to -1 selects the whole text, so that the replacement below takes the place of all of it
    // instead of going in at the caret.
    w->SendMessage(EM_SETSEL, 0, -1);
    w->SendMessage(EM_REPLACESEL, 1, intptr_t(text.c_str()));
    return true;
  });
}
DialogScript& DialogScript::select(uint16_t control, int row) {
  return step("select row " + std::to_string(row) + " of " + std::to_string(control), [=](CDialog& d) {
    CWnd* w = controlIn(d, control);
    if (!usable(w)) return false;
    w->SetFocus();
    return throughToolkit([&] { return Peer::of(w)->choose(row); });
  });
}
DialogScript& DialogScript::select(uint16_t control, std::string text) {
  return step("select \"" + text + "\" in " + std::to_string(control), [=](CDialog& d) {
    CWnd* w = controlIn(d, control);
    if (!usable(w)) return false;
    w->SetFocus();
    int row = Peer::of(w)->rowOf(text);
    return row >= 0 && throughToolkit([&] { return Peer::of(w)->choose(row); });
  });
}
DialogScript& DialogScript::check(uint16_t control, bool on) {
  return step((on ? "check " : "uncheck ") + std::to_string(control), [=](CDialog& d) {
    CWnd* w = controlIn(d, control);
    if (!usable(w)) return false;
    // A third state, 2, counts as on. One click is sent and the state is not read again; an
    // `expect` step can look at it.
    if (bool(w->SendMessage(BM_GETCHECK)) != on) clickControl(*w);
    return true;
  });
}
DialogScript& DialogScript::press(uint16_t control) {
  return step("press " + std::to_string(control), [=](CDialog& d) {
    CWnd* w = controlIn(d, control);
    if (!usable(w)) return false;
    w->SetFocus();
    clickControl(*w);
    return true;
  });
}
DialogScript& DialogScript::keys(std::string_view k) {
  return step("type " + std::string(k), [keys = std::string(k)](CDialog&) { return typeAll(keys); });
}
DialogScript& DialogScript::resize(Size s) {
  return step("resize", [=](CDialog& d) {
    Rect r = d.GetWindowRect();
    // The top left corner stays: a window at (100, 50) that gets the size 300 by 200 ends at (400,
    // 250).
    d.MoveWindow({r.left, r.top, r.left + s.cx, r.top + s.cy});
    return true;
  });
}

// ---- running

void DialogScript::queue() {
  vr::queue().scripts.push_back(*this);
  vr::queue().used = true;
}
void DialogScript::answer(std::string part, int button) {
  vr::queue().answers.push_back({std::move(part), button});
  vr::queue().used = true;
}
// This marks the queue as used, so dialogs go to `look` even when no script was ever queued.
void DialogScript::whenUnexpected(std::function<void(CDialog&)> look) {
  vr::queue().used = true;
  vr::queue().whenUnexpected = std::move(look);
}
std::string DialogScript::failures() {
  Queue& q = vr::queue();
  // What is still queued was never needed, and that is a failure too. The exchange below then
  // resets everything, `used` and `whenUnexpected` included.
  for (auto& s : q.scripts) q.fail("dialog " + std::to_string(s.id_) + " never opened");
  for (auto& a : q.answers) q.fail("no message box said \"" + a.part + "\"");
  return std::exchange(q, {}).failures;
}

void DialogScript::run(CDialog& d) const {
  HWND window = d.handle();
  std::string name = "dialog " + std::to_string(id_) + ": ";
  for (auto& s : steps_) {
    // A step may have closed the dialog. The handle is looked up first, so that `d` is not touched
    // once its window is gone.
    if (!windowFrom(window) || !d.IsWindowVisible())
      return vr::queue().fail(name + "closed before \"" + s.name + "\"");
    if (!s.run(d)) return vr::queue().fail(name + "cannot " + s.name);
  }
}

bool ScriptRun::waiting() {
  return !queue().scripts.empty() || !queue().answers.empty();
}

static intptr_t runNext(ModalPeer& p) {
  auto* d = dynamic_cast<CDialog*>(p.object);
  if (!d) return 0;
  Queue& q = queue();
  // Only the front script is compared, so scripts must be queued in the order in which their
  // dialogs open. One that does not fit stays at the front for a later dialog.
  const bool isExpected = !q.scripts.empty() && q.scripts.front().templateId() == d->templateId();
  if (!isExpected && q.whenUnexpected) {
    // A copy is called, because the function may itself replace or clear the one in the queue.
    const std::function<void(CDialog&)> look = q.whenUnexpected;
    look(*d);
  } else if (!isExpected) {
    q.fail("dialog " + std::to_string(d->templateId()) + " was not expected");
  } else {
    // The script leaves the queue before it runs: its steps may open another dialog, which must
    // find its own script at the front.
    DialogScript s = std::move(q.scripts.front());
    q.scripts.pop_front();
    size_t before = q.failures.size();
    s.run(*d);
    // If a line was added meanwhile, the open dialog is a consequence of that failure and is not
    // reported as well.
    if (!p.finished && q.failures.size() == before)
      q.fail("dialog " + std::to_string(s.templateId()) + " was left open");
  }
  if (!p.finished) p.finish(IDCANCEL);
  return 0;
}

// Keys need the active window, and it takes a moment until the new one is.
static void runWhenActive(ModalPeer& p, int tries) {
  // The widget is the timer's context: if it is destroyed first, the callback is dropped and `p`
  // is not used any more.
  QTimer::singleShot(tries ? 1 : 0, p.widget, [&p, tries] {
    if (p.finished) return;
    // After half a second the script begins all the same.
    if (!p.widget->isActiveWindow() && tries < 500) return runWhenActive(p, tries + 1);
    messageFromToolkit([&p, keep = p.shared_from_this()] { return runNext(p); });
  });
}
void ScriptRun::begin(ModalPeer& p) {
  if (nobodyThere()) runWhenActive(p, 0);
}

// An empty result lets the box open. Only the front answer is tried, so answers too must be queued
// in the order of their boxes; one whose text does not fit stays.
std::optional<int> ScriptRun::answerTo(std::string_view message) {
  if (!mayShowWindows()) return IDCANCEL;
  Queue& q = queue();
  if (!q.answers.empty() && message.find(q.answers.front().part) != std::string_view::npos) {
    int button = q.answers.front().button;
    q.answers.pop_front();
    return button;
  }
  if (!hasDisplay()) return IDCANCEL;
  if (!needApplication() || !nobodyThere()) return {};
  if (!q.scripts.empty() && !q.scripts.front().templateId()) return {};  // It works in the box itself.
  q.fail("nobody answered \"" + std::string(message) + "\"");
  return IDCANCEL;
}

}  // namespace vr
