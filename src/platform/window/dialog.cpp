// Dialogs: their windows from templates, the keyboard within them, and the loop of modal ones.
#include <QAbstractButton>
#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QButtonGroup>
#include <QDialog>
#include <QEventLoop>
#include <QKeyEvent>
#include <QPushButton>
#include <QThread>
#include <QWindow>

#include "platform/window/controls.h"
#include "platform/window/data_exchange.h"
#include "platform/window/dialog_places.h"
#include "platform/window/internal.h"
#include "platform/window/keys.h"
#include "platform/window/modal.h"
#include "platform/window/script_run.h"
#include "platform/window/window_thread.h"

namespace vr {

// ---- the window

class DialogWidget : public QDialog {
 public:
  using QDialog::QDialog;
  std::function<void(uint16_t key)> pressed;
  void reject() override { pressed(VK_ESCAPE); }

 protected:
  void keyPressEvent(QKeyEvent* e) override {
    uint16_t key = keyCode(*e);
    if (!isWindow()) return e->ignore();  // a page leaves these to the dialog around it
    if (key == VK_RETURN || key == VK_ESCAPE || key == VK_F1) return pressed(key);
    QWidget::keyPressEvent(e);
  }
};

struct DialogPeer : ModalPeer {
  Hosted<DialogWidget>* dialog;
  std::optional<DialogPlaces> places;
  uint16_t defaultId = 0;

  DialogPeer(const Creation& c, const DialogTemplate& t) : ModalPeer(c) {
    dialog = attach<DialogWidget>(c);
    if (style & WS_CHILD) dialog->setWindowFlags(Qt::Widget);
    dialog->pressed = [this](uint16_t key) {
      this->key(key);
    };
    isDialog = true;
    className = "#32770";  // the name of every dialog's class, for programs that ask
    places.emplace(*dialog, t);
  }

  void makeControls() {
    const DialogTemplate& form = places->form();
    for (auto& t : form.controls) {
      auto [k, controlStyle, controlExStyle] = styleOf(t);
      if (!k)
        throw CResourceException("dialog " + std::to_string(form.id) + ": unknown control class \"" +
                                 t.windowClass + "\"");
      auto c = createControl(*k, {dialog, t.id, t.text, controlStyle, controlExStyle});
      if (c && !(controlStyle & WS_VISIBLE)) c->widget->hide();
      places->addControl(c);
    }
    for (Peer* c : children())  // Frames have gone to the back, but they may lie on a tab control.
      if (c->className == "SysTabControl32") c->widget->lower();
    places->begin();
    connectNeighbours();
  }

  // What controls mean to those that follow them: labels and group boxes carry the access key of the next
  // field, radio buttons exclude each other up to the next group.
  void connectNeighbours() {
    QWidget* before = nullptr;
    QButtonGroup* group = nullptr;
    std::vector<Peer*> names;
    for (Peer* c : children()) {
      if (c->style & WS_GROUP || !group) group = new QButtonGroup(dialog);
      QWidget* w = c->widget;
      if (auto* b = qobject_cast<QAbstractButton*>(w); b && b->autoExclusive()) group->addButton(b);
      if (auto* b = qobject_cast<QPushButton*>(w); b && b->isDefault()) defaultId = c->id;
      if (!(w->focusPolicy() & Qt::TabFocus)) {
        names.push_back(c);
        continue;
      }
      for (Peer* n : std::exchange(names, {})) n->namesField(w);
      if (before) QWidget::setTabOrder(before, w);
      before = w;
    }
  }

  bool laysOut() const {
    auto* d = dynamic_cast<CDialog*>(object);
    return d && d->LaysOutControls();
  }

  // ---- keyboard

  void key(uint16_t key) {
    if (key == VK_F1) {
      Peer* focus = around(QApplication::focusWidget());
      (focus ? focus : this)->send(WM_HELP);
    } else if (key == VK_ESCAPE) {
      command(IDCANCEL);
    } else {
      command(defaultId ? defaultId : IDOK);
    }
  }
  // To the next button of its kind, and round. Radio buttons are chosen by that, within their group.
  bool moveFrom(Peer& control, bool forward) override {
    std::vector<Peer*> group;
    bool here = false;
    for (Peer* c : children()) {
      // The default button is of the same kind as other push buttons.
      if (c->className != control.className || (c->style ^ control.style) & BS_TYPEMASK & ~BS_DEFPUSHBUTTON)
        continue;
      if (c->style & WS_GROUP) {
        if (here) break;
        group.clear();
      }
      if (c == &control || (c->widget->isEnabled() && !c->widget->isHidden())) group.push_back(c);
      here |= c == &control;
    }
    auto at = std::ranges::find(group, &control);
    if (at == group.end() || group.size() < 2) return false;
    Peer* to = group[(size_t(at - group.begin()) + (forward ? 1 : group.size() - 1)) % group.size()];
    to->widget->setFocus(Qt::TabFocusReason);
    if (auto* radio = qobject_cast<QAbstractButton*>(to->widget); radio && radio->autoExclusive())
      radio->click();
    return true;
  }

  // As if the button had been pressed; a dialog may know the command without having the button.
  void command(uint16_t id) {
    for (Peer* c : children()) {
      if (c->id != id || c->isWindow()) continue;
      if (!c->widget->isEnabled()) return MessageBeep();
      c->notifyParent(BN_CLICKED);
      return;
    }
    send(WM_COMMAND, id);
  }
  // The button with the focus stands out in place of the default one, since Enter presses it.
  void showDefault(Peer* focused) override {
    for (Peer* c : children())
      if (auto* b = qobject_cast<QPushButton*>(c->widget))
        b->setDefault(focused ? c == focused : defaultId && c->id == defaultId);
  }
  void focusFirst() {
    for (Peer* c : children()) {
      QWidget* w = c->widget;
      if (c->isWindow() || !(w->focusPolicy() & Qt::TabFocus) || !w->isEnabled() || w->isHidden()) continue;
      return w->setFocus(Qt::TabFocusReason);  // selects an edit's text
    }
    dialog->setFocus();
  }

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case WM_SIZE:
        if (m.wParam != SIZE_MINIMIZED && laysOut()) places->followSize();
        return 0;
      case DM_GETDEFID: return defaultId ? intptr_t(DC_HASDEFID) << 16 | defaultId : 0;
      case DM_SETDEFID:
        defaultId = uint16_t(m.wParam);
        showDefault(nullptr);
        return 1;
      case WM_CLOSE: command(IDCANCEL); return 0;
    }
    return Peer::answer(m);
  }
};

// The innermost modal dialog, from its WM_INITDIALOG on while its loop runs.
static thread_local const ModalPeer* innermostModal = nullptr;
struct InnermostModal {
  const ModalPeer* const around;
  explicit InnermostModal(const ModalPeer* p) : around(std::exchange(innermostModal, p)) {}
  InnermostModal(const InnermostModal&) = delete;
  ~InnermostModal() { innermostModal = around; }
};
bool hasModalDialogEnded() {
  return innermostModal && innermostModal->finished;
}

int ModalPeer::run() {
  auto keep = shared_from_this();
  CWnd::ReleaseCapture();  // The window that holds the mouse is blocked from now on, and would never let it
                           // go.
  if (!finished) {
    QEventLoop loop;
    loop_ = &loop;
    widget->setWindowModality(Qt::ApplicationModal);
    if (parent()) parent()->owns(widget);
    widget->show();
    if (auto* d = qobject_cast<QDialog*>(widget))  // the toolkit's own end by themselves, and are hidden then
      QObject::connect(d, &QDialog::finished, &loop, [this](int r) {
        finish(r ? IDOK : IDCANCEL);
        wasActive_ = true;
      });
    // Nothing to do: the controls may follow what their commands allow now.
    QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, &loop,
                     [this, &loop] {
                       if (loop_ == &loop && !QApplication::activePopupWidget()) send(WM_KICKIDLE);
                     });
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &loop, [this](const QWindow* focused) {
      if (focused) awaitsKeyboard_ = false;
    });
    ScriptRun::begin(*this);
    const InnermostModal innermost(this);
    struct End {
      ModalPeer& p;
      ~End() {
        p.loop_ = nullptr;
        p.destroy();
      }
    } end{*this};
    if (!finished) runLoop(loop);  // A loop that has not begun forgets that it was told to end.
    // Not every window manager gives the keyboard back after several dialogs in turn.
    if (wasActive_ && widget && parent()) returnKeyboard(*parent()->widget->window());
  }
  throughToolkit([&] { destroy(); });
  return result;
}
// A dialog that asks something before it ends is gone before it has the keyboard again.
void ModalPeer::returnKeyboard(QWidget& owner) {
  if (auto* dialog = dynamic_cast<ModalPeer*>(Peer::around(&owner)); dialog && !owner.isActiveWindow())
    dialog->awaitsKeyboard_ = true;
  owner.activateWindow();
}
void ModalPeer::finish(int r) {
  if (finished) return;
  finished = true;
  result = r;
  if (widget) {
    wasActive_ = awaitsKeyboard_ || widget->isActiveWindow();
    widget->hide();
  }
  if (loop_) loop_->quit();
}

// ---- the object

CDialog::CDialog(uint16_t templateId, CWnd* parent)
    : template_(templateId), parentWindow_(parent), parentHandle_(parent ? parent->handle() : 0) {}
CDialog::CDialog(DialogTemplate t, CWnd* parent) : CDialog(t.id, parent) {
  own_ = std::make_unique<DialogTemplate>(std::move(t));
}
CDialog::~CDialog() = default;

static DialogPeer* peerOf(const CDialog* d) {
  return dynamic_cast<DialogPeer*>(Peer::of(d));
}

std::shared_ptr<Peer> CDialog::makeWindow(CWnd* parent) {
  const DialogTemplate* t = own_ ? own_.get() : resources().dialog(template_);
  if (!t) throw CResourceException("dialog " + std::to_string(template_) + " is missing");
  Peer* owner = Peer::of(parent);
  Creation c{owner ? owner->client : nullptr, childId_, t->caption,
             isChild_ ? WS_CHILD : WS_POPUP | WS_CAPTION | WS_SYSMENU, isChild_ ? WS_EX_CONTROLPARENT : 0};
  auto p = std::make_shared<DialogPeer>(c, *t);
  if (!createWindow(p, c, this)) return nullptr;
  p->makeControls();
  if (isChild_) p->widget->setAttribute(Qt::WA_Moved);  // or the toolkit centres it as if on the screen
  return p;
}

// Makes the window and lets the object fill it. Null when it did not come to that; what throws meanwhile
// leaves no window behind.
std::shared_ptr<Peer> CDialog::open(CWnd* parent) {
  std::shared_ptr<Peer> p;
  bool focusFree = false;  // WM_INITDIALOG was answered so: the program has not chosen the first field
  try {
    p = makeWindow(parent);
    const InnermostModal innermost(dynamic_cast<ModalPeer*>(p.get()));
    if (p && p->object) focusFree = p->object->SendMessage(WM_INITDIALOG) != 0;
  } catch (...) {
    if (p || peer_) (p ? p.get() : peer_)->destroy();
    throw;
  }
  if (!p || !p->object) return nullptr;
  if (auto* d = dynamic_cast<DialogPeer*>(p.get())) {
    if (d->laysOut()) d->places->fitContents();
    if (focusFree && d->isWindow()) d->focusFirst();
  }
  return p;
}
CWnd* CDialog::owner() const {
  return parentHandle_ ? windowFrom(parentHandle_) : parentWindow_;
}

bool CDialog::Create(CWnd* parent) {
  return !peer_ && needApplication() && open(parent ? parent : owner());
}

bool CDialog::CreateChild(CWnd* parent, uint16_t id) {
  if (!parent || !*parent) return false;
  isChild_ = true;
  childId_ = id;
  return Create(parent);
}

int CDialog::DoModal() {
  if (peer_ || !mayShowWindows() || (!hasDisplay() && !ScriptRun::waiting())) return IDCANCEL;
  if (!needApplication()) {  // the question of a thread that works for the one with the windows
    int result = IDCANCEL;
    if (qApp && QThread::currentThread() != qApp->thread()) inWindowThread([&] { result = DoModal(); }, true);
    return result;
  }
  CWnd* parent = owner();
  if (!parent || !*parent) {  // It stands over the window that the user works in.
    Peer* around = Peer::around(QApplication::activeModalWidget());
    if (!around) around = Peer::around(QApplication::activeWindow());
    if (around) parent = around->object;
  }
  if (parent) parent = parent->GetTopLevelParent();

  auto p = std::dynamic_pointer_cast<ModalPeer>(open(parent));
  return p ? p->run() : -1;
}
void CDialog::EndDialog(int result) {
  if (auto* p = dynamic_cast<ModalPeer*>(peer_)) throughToolkit([&] { p->finish(result); });
}

Rect CDialog::MapDialogRect(Rect units) const {
  auto* d = peerOf(this);
  return d ? d->places->pixels(units) : units;
}
bool CDialog::PlaceOver(uint16_t control, CWnd& child) {
  auto* d = peerOf(this);
  if (!d || child.GetParent() != this) return false;
  Size needed;
  if (auto* panel = dynamic_cast<DialogPeer*>(Peer::of(&child))) needed = panel->places->leastUnits();
  return throughToolkit([&] {
    if (!d->places->placeOver(control, *Peer::of(&child), needed)) return false;
    if (d->laysOut()) d->places->fitContents();
    return true;
  });
}
uint16_t CDialog::GetDefID() const {
  intptr_t id = const_cast<CDialog*>(this)->SendMessage(DM_GETDEFID);
  return id >> 16 == DC_HASDEFID ? uint16_t(id) : 0;
}
void CDialog::SetDefID(uint16_t button) {
  SendMessage(DM_SETDEFID, button);
}

intptr_t CDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_INITDIALOG: return OnInitDialog();
    case command(IDOK): OnOK(); return 0;
    case command(IDCANCEL): OnCancel(); return 0;
    case WM_HELP:
      if (SendMessage(WM_COMMANDHELP)) return 1;
      break;
  }
  return CWnd::OnMessage(m);
}
bool CDialog::OnInitDialog() {
  UpdateData(false);
  return true;
}
void CDialog::OnOK() {
  if (UpdateData(true)) EndDialog(IDOK);
}

}  // namespace vr
