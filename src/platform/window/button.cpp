// Push buttons, check boxes, radio buttons, group boxes, and buttons that a program draws.
#include <QButtonGroup>
#include <QCheckBox>
#include <QEvent>
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>

#include "platform/draw/bitmap.h"
#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/owner_draw.h"

namespace vr {

namespace {
struct ButtonPeer : Peer {
  QAbstractButton* button;

  explicit ButtonPeer(const Creation& c) : Peer(c) {
    // BS_PUSHLIKE gives each kind here a QPushButton, but kind() keeps its own type, by which the
    // default branch decides whether the button can stay down and excludes others.
    switch (style & BS_PUSHLIKE ? BS_PUSHBUTTON : kind()) {
      case BS_AUTOCHECKBOX: button = attach<QCheckBox>(c); break;
      case BS_AUTO3STATE: {
        auto* box = attach<QCheckBox>(c);
        box->setTristate();
        button = box;
        break;
      }
      case BS_AUTORADIOBUTTON: button = attach<QRadioButton>(c); break;
      default: {
        auto* push = attach<QPushButton>(c);
        // In a QDialog push buttons are auto-default and would become the default one on focus;
        // here focusChanged tells the dialog instead.
        push->setAutoDefault(false);
        push->setDefault(kind() == BS_DEFPUSHBUTTON);
        // A check box or radio button that looks like a push button stays down.
        push->setCheckable(style & BS_PUSHLIKE && kind() != BS_OWNERDRAW && kind() > BS_DEFPUSHBUTTON);
        push->setAutoExclusive(kind() == BS_AUTORADIOBUTTON);
        button = push;
      }
    }
    // Of a group of radio buttons the toolkit itself lets only the chosen one be a tab stop.
    if (!(style & WS_TABSTOP) && kind() != BS_AUTORADIOBUTTON) button->setFocusPolicy(Qt::ClickFocus);
    // clicked comes from the user and from click(), not from setChecked, so BM_CLICK tells the
    // parent and BM_SETCHECK does not.
    QObject::connect(button, &QAbstractButton::clicked, button, [this] { notifyParent(BN_CLICKED); });
  }

  uint32_t kind() const { return style & BS_TYPEMASK; }
  std::string text() const override { return fromQt(button->text()); }
  void setText(std::string_view t) override { button->setText(qt(t)); }
  uint32_t colorKind() const override { return qobject_cast<QPushButton*>(button) ? 0 : CTLCOLOR_STATIC; }
  void focusChanged(bool has) override {
    // Plain and default push buttons report to the dialog: themselves on gaining the focus, null
    // on losing it. Check boxes and the like leave the default as it is.
    if (auto* d = dialog(); d && kind() <= BS_DEFPUSHBUTTON) d->showDefault(has ? this : nullptr);
    if (style & BS_NOTIFY) notifyParent(has ? BN_SETFOCUS : BN_KILLFOCUS);
  }

  void act(const Msg& m, Event& e) override {
    // Only the painting of an owner-drawn button is special: drawWhole gets the state as flags,
    // such as ODS_SELECTED | ODS_FOCUS for one held down with the focus.
    if (m.id != WM_PAINT || kind() != BS_OWNERDRAW) return Peer::act(m, e);
    drawWhole(*this, ODT_BUTTON,
              (button->isDown() ? ODS_SELECTED : 0) | (button->isEnabled() ? 0 : ODS_DISABLED) |
                  (button->hasFocus() ? ODS_FOCUS : 0));
  }

  int check() const {
    // isChecked is also true for a half-checked box, so the third state is tested first.
    if (auto* box = qobject_cast<QCheckBox*>(button))
      return box->checkState() == Qt::PartiallyChecked ? BST_INDETERMINATE : box->isChecked();
    return button->isChecked();
  }
  void setCheck(int state) {
    if (auto* box = qobject_cast<QCheckBox*>(button))
      return box->setCheckState(state == BST_INDETERMINATE ? Qt::PartiallyChecked
                                : state                    ? Qt::Checked
                                                           : Qt::Unchecked);
    // A group lets nobody clear its chosen button.
    QButtonGroup* group = button->group();
    // Exclusiveness is lifted only to clear the button and comes back at once, so that the next
    // choice again clears the others.
    if (group && !state) group->setExclusive(false);
    button->setChecked(state);
    if (group) group->setExclusive(true);
  }

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case BM_GETCHECK: return check();
      case BM_SETCHECK: return quietly(*this, [&] { setCheck(int(m.wParam)); });
      case BM_GETSTATE:
        return check() | (button->isDown() ? BST_PUSHED : 0) | (button->hasFocus() ? BST_FOCUS : 0);
      case BM_SETSTATE: button->setDown(m.wParam); return 0;
      case BM_CLICK: button->click(); return 0;
      case BM_SETIMAGE: {
        auto* b = reinterpret_cast<const Bitmap*>(m.lParam);
        button->setIcon(b ? QIcon(pixmap(*b)) : QIcon());
        // The toolkit would shrink a larger picture to the style's icon size.
        if (b) button->setIconSize({b->width(), b->height()});
        return 0;
      }
      case WM_GETDLGCODE: return DLGC_BUTTON | (kind() == BS_AUTORADIOBUTTON ? DLGC_RADIOBUTTON : 0);
    }
    return Peer::answer(m);
  }
};

// A group box, whose access key leads to the field behind it: the controls that it frames are its neighbours,
// not its children.
class Frame : public QGroupBox {
 public:
  using QGroupBox::QGroupBox;
  // Null until namesField sets it; until then the toolkit handles the access key.
  QWidget* field = nullptr;

 protected:
  bool event(QEvent* e) override {
    // QGroupBox looks among its children for what to focus, so the named neighbour is focused
    // here.
    if (e->type() != QEvent::Shortcut || !field) return QGroupBox::event(e);
    focusNamedField(*field);
    return true;
  }
};
struct GroupPeer : Peer {
  Hosted<Frame>* frame;
  explicit GroupPeer(const Creation& c) : Peer(c) {
    frame = attach<Frame>(c);
    // Goes behind its neighbours, or it would cover the controls it frames, as they share a
    // parent.
    frame->lower();
    letsMouseThrough = true;
  }
  std::string text() const override { return fromQt(frame->title()); }
  void setText(std::string_view t) override { frame->setTitle(qt(t)); }
  void namesField(QWidget* w) override { frame->field = w; }
  uint32_t colorKind() const override { return CTLCOLOR_STATIC; }
  intptr_t answer(const Msg& m) override { return m.id == WM_GETDLGCODE ? DLGC_STATIC : Peer::answer(m); }
};

std::shared_ptr<Peer> makeButton(const Creation& c) {
  if ((c.style & BS_TYPEMASK) == BS_GROUPBOX) return std::make_shared<GroupPeer>(c);
  return std::make_shared<ButtonPeer>(c);
}
}  // namespace

// A const at namespace scope is otherwise visible only in its own source file; extern lets others
// link to it.
extern const ControlClass kButtonClass{"BUTTON", makeButton, makeObject<CButton>};

bool CButton::OnChildNotify(const Msg& m, intptr_t& answer) {
  // The button's own DrawItem is asked first. If it returns false, the message takes the usual way
  // through CWnd.
  if (m.id == WM_DRAWITEM && DrawItem(*reinterpret_cast<DRAWITEMSTRUCT*>(m.lParam))) {
    answer = 1;
    return true;
  }
  return CWnd::OnChildNotify(m, answer);
}

}  // namespace vr
