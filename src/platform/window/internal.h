// The toolkit's side of windows, for the .cpp files of this folder; they include the toolkit's headers
// themselves.
//
// A control is a peer over a widget. The widget's own behaviour is the window's default processing, so a
// program's object sees each message first and may keep it from the control:
//
//   toolkit event -> Peer::deliver -> WindowProc -> ... -> DefWindowProc -> Peer::act -> the widget's own
//   SendMessage                    -> WindowProc -> ... -> DefWindowProc -> Peer::answer
//
// What a control's file holds:
//
//   struct SliderPeer : Peer {
//     Hosted<QSlider>* slider;
//     explicit SliderPeer(const Creation& c) : Peer(c) {
//       slider = attach<QSlider>(c);
//       QObject::connect(slider, &QSlider::valueChanged, slider, [this] { sendParent({WM_HSCROLL, ...}); });
//     }
//     intptr_t answer(const Msg& m) override {
//       switch (m.id) {
//         case TBM_GETPOS: return slider->value();
//         case TBM_SETPOS: return quietly(*this, [&] { slider->setValue(int(m.lParam)); });
//       }
//       return Peer::answer(m);
//     }
//   };
//   extern const ControlClass kSliderClass{"msctls_trackbar32", makePeer<SliderPeer>,
//                                          makeObject<CSliderCtrl>};
//
// and a row in control_classes.cpp. Widgets own their peers: `this` is good in a slot for as long as the
// widget lives.
#pragma once
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/font.h"
#include "platform/res/resource.h"
#include "platform/window/application.h"
#include "platform/window/window.h"

class QColor;
class QEvent;
class QEventLoop;
class QFocusEvent;
class QIcon;
class QImage;
class QInputMethodEvent;
class QPixmap;
class QKeyEvent;
class QKeySequence;
class QRect;
class QString;
class QWidget;

namespace vr {

struct Creation {             // what a window is made from
  QWidget* parent = nullptr;  // null: a window of its own
  uint16_t id = 0;
  std::string text;
  uint32_t style = 0;  // WS_ and those of the class
  uint32_t exStyle = 0;
};

// The toolkit's event behind a message.
struct Host;
struct Event {
  QEvent* toolkit;
  Host* host;          // whose widget acts on it
  bool used = false;   // the widget has seen to it
  bool result = true;  // what the widget answers the toolkit: whether the event ends here
};

bool belongsToContent(QEvent*);  // True for events of a scrolled widget that come to its viewport.

// The widget of a window; W's own event handling becomes the default processing.
struct Peer;
struct Host {
  virtual bool handle(QEvent*) = 0;  // as the widget does by itself
  Peer* peer = nullptr;              // once the window is made
  std::shared_ptr<Peer> owned;       // The same peer, as its owner holds it.
};
template <class W, bool area>
class HostedWidget;
template <class W>  // which must be complete
constexpr bool isScrollArea = sizeof(W) && requires(W w) {
  w.viewport();
};
template <class W>
using Hosted = HostedWidget<W, isScrollArea<W>>;

struct Peer : std::enable_shared_from_this<Peer> {
  explicit Peer(const Creation&);
  virtual ~Peer();
  Peer(const Peer&) = delete;

  QWidget* widget = nullptr;  // null once the toolkit has deleted it
  QWidget* client = nullptr;  // where coordinates begin: the content of scrolled widgets, else the widget
  CWnd* object = nullptr;     // who answers the messages; null when the window is gone
  std::unique_ptr<CWnd> own;  // the object that the layer made; stays when a program's own takes over
  const HWND handle;
  const uint16_t id;
  uint32_t style, exStyle;
  std::string_view className;
  HWND hadKeyboard = 0;           // the control that gets the keyboard back when this window is enabled
  int quiet = 0;                  // > 0: a program changes the control, which is no notification
  int deaf = 0;                   // > 0: a dialog fills its controls, and hears none of their notifications
  bool isDialog = false;          // keeps Tab, Enter, Escape, arrows from its controls unless they want them
  bool letsMouseThrough = false;  // as static texts do: what it ignores goes to the window around it
  bool actsOnCharacters = false;  // a printable key acts at WM_CHAR; else at WM_KEYDOWN

  // ---- what a class of windows does when its object leaves a message to it
  // Answers a program's message. The base answers what all windows know.
  virtual intptr_t answer(const Msg&);
  // Handles a message from the toolkit: the widget does what it does by itself.
  virtual void act(const Msg&, Event&);
  virtual std::string text() const;                 // WM_GETTEXT
  virtual void setText(std::string_view);           // WM_SETTEXT
  virtual void invalidate(Rect);                    // InvalidateRect
  virtual void styleChanged(uint32_t before) {}     // ModifyStyle: `style` has its new value
  virtual void focusChanged(bool has) {}            // to tell the parent
  virtual uint32_t colorKind() const { return 0; }  // CTLCOLOR_: asks its parent for colours; 0: it does not

  // ---- moments
  virtual void made() {}                 // the window is there; before WM_CREATE
  virtual void ended() {}                // after WM_NCDESTROY
  virtual void owns(QWidget* dialog) {}  // before a window of its own, which it owns, is shown

  // ---- its part in a dialog
  virtual int contentWidth() const { return 0; }  // the pixels across that it needs to show what it holds
  virtual Peer* keyboardOf() { return this; }     // who gets the messages of the keys that reach the widget
  virtual bool isFull() const { return false; }   // an edit whose limit is reached
  virtual void namesField(QWidget*) {}            // it carries the access key of this field, which follows it
  // A script's user chooses a row of a list, tree, table or tab, with all notifications. False: impossible.
  virtual bool choose(int row) { return false; }
  virtual int rowOf(std::string_view text) const { return -1; }
  // Where the user clicks on a row, scrolled into sight, in client coordinates.
  enum class Spot : uint8_t { Text, Check, Expander };
  virtual Rect spot(int row, Spot) { return {}; }
  // A dialog answers these: the arrow keys in a control, and the push button that looks like the default one.
  virtual bool moveFrom(Peer& control, bool forward) { return false; }
  virtual void showDefault(Peer* focused) {}

  // ---- messages to the object, from slots and events of the toolkit
  // An exception waits until the toolkit's frames are left, and goes on in the caller then.
  intptr_t send(const Msg&);
  intptr_t send(uint32_t id, uintptr_t w = 0, intptr_t l = 0) { return send(Msg{id, w, l}); }
  // Notifications go to the control itself (OnChildNotify) and then to its parent. None while `quiet`. The
  // window may be gone afterwards: `if (!notifyParent(...)) return;`
  bool notifyParent(uint16_t code);                            // WM_COMMAND
  intptr_t notifyParent(NotifyHeader& message, int32_t code);  // WM_NOTIFY; fills in the header
  intptr_t sendParent(const Msg&);                             // WM_HSCROLL, WM_DRAWITEM ...
  void paint(CDC& dc) {
    if (object) object->OnPaint(dc);
  }

  // ---- family
  Peer* parent() const { return parent_; }                          // A window of its own has its owner here.
  const std::vector<Peer*>& children() const { return children_; }  // in tab order, and the windows it owns
  Peer* dialog() const;                                             // The dialog whose control it is.
  bool isWindow() const;                                            // one of its own, not a child
  static Peer* of(const QWidget*);      // null for widgets that are no windows of ours
  static Peer* around(const QWidget*);  // Like `of`, or else the peer of the nearest widget around it.
  static Peer* of(const CWnd* w) { return w ? w->peer_ : nullptr; }
  static Peer* of(HWND);

  // ---- life
  void bind(CWnd* to);                // `to` answers the messages from now on
  void destroy() { destroy(false); }  // WM_DESTROY and WM_NCDESTROY, to its children too; the widget goes
  bool deliver(QEvent*);              // from the widgets; answers as QObject::event does
  void widgetDies();

 protected:
  template <class W, class... More>
  Hosted<W>* attach(const Creation& c, More&&... more) {
    auto* w = new Hosted<W>(std::forward<More>(more)..., c.parent);
    if constexpr (isScrollArea<W>)
      attached(w, w->viewport(), w);
    else
      attached(w, w, w);
    return w;
  }
  void attached(QWidget*, QWidget* client, Host*);
  // The window is gone, and its widget goes too; later if the toolkit is still in one of its events.
  virtual void dropWidget(bool atOnce);

 private:
  friend class CWnd;
  friend std::shared_ptr<Peer> createWindow(std::shared_ptr<Peer>, const Creation&, CWnd*);
  void objectDies();
  void destroy(bool withParent);  // With its parent: the parent's widget takes this one along.
  void process(const Msg&);       // the widget acts on the message's event, unless it has done so
  intptr_t guarded(const std::function<intptr_t()>&);  // a message within the toolkit's frames
  bool fact(QEvent*, const Msg&);   // the widget acts first, then the object is told
  bool focus(QFocusEvent&);
  bool offer(QEvent*, const Msg&);  // the object decides whether the widget acts
  bool mouse(QEvent*);
  bool key(QEvent*);
  bool key(QKeyEvent&, Host&);
  bool composed(QInputMethodEvent&);
  intptr_t typeKey(const Msg&);
  intptr_t moveMouse(const Msg&);
  bool wantsKey(uint16_t key);
  bool preTranslate(Msg);
  void takeColors();
  void limitSize();
  Host* host_ = nullptr;
  Peer* parent_ = nullptr;
  std::vector<Peer*> children_;
  bool dying_ = false, widgetDying_ = false;
};

// A program waits for the toolkit while one of these lives (throughToolkit).
struct ToolkitCall {
  ToolkitCall();
  ~ToolkitCall();
};
void rethrowPending();  // Throws what a message has thrown meanwhile, if anything.
intptr_t messageFromToolkit(const std::function<intptr_t()>&);  // for slots that belong to no window
// Stands around each loop that serves messages. What a message throws ends the loop and comes out of runLoop.
// Null stands for a loop that cannot be ended so: there an exception is only reported.
class LoopLevel {
 public:
  explicit LoopLevel(QEventLoop*);
  ~LoopLevel();

 private:
  int calls_;
  QEventLoop* outer_;
};
void runLoop(QEventLoop&);

// Before a widget is disabled, hidden or deleted: the keyboard goes to the next one that is no push button.
// Enter would press that instead of the dialog's default one.
void passKeyboardOn(QWidget& from);
// What an access key does. Where fields take turns at one place, the key leads to the one that is shown.
void focusNamedField(QWidget&);
// Where several have one access key, it leads to the next of them, as Tab would. False: there is none.
bool focusNextNamed(const QWidget& window, const QKeySequence& accessKey);

// A program's call into the toolkit: what a window's message throws meanwhile comes out here.
template <class F>
decltype(auto) throughToolkit(F&& call) {
  if constexpr (std::is_void_v<decltype(call())>) {
    {
      ToolkitCall inside;
      call();
    }
    rethrowPending();
  } else {
    auto result = [&] {
      ToolkitCall inside;
      return call();
    }();
    rethrowPending();
    return result;
  }
}

// Runs a program's change to a control: nothing that the widget says meanwhile is a notification.
template <class F>
intptr_t quietly(Peer& p, F&& change) {
  struct Quiet {
    explicit Quiet(Peer& q) : p(q.shared_from_this()) { ++p->quiet; }
    ~Quiet() { --p->quiet; }
    std::shared_ptr<Peer> p;
  } quiet(p);
  if constexpr (std::is_void_v<decltype(change())>) {
    change();
    return 0;
  } else {
    return intptr_t(change());
  }
}

template <class W>
class HostedWidget<W, false> : public W, public Host {
 public:
  using W::W;
  ~HostedWidget() override {
    if (peer) peer->widgetDies();
  }
  bool event(QEvent* e) override { return peer ? peer->deliver(e) : W::event(e); }
  bool handle(QEvent* e) override { return W::event(e); }
};
// Widgets that scroll: mouse and painting come from a widget within, the viewport, the rest from themselves.
template <class W>
class HostedWidget<W, true> : public HostedWidget<W, false> {
 public:
  using HostedWidget<W, false>::HostedWidget;
  bool event(QEvent* e) override {
    return this->peer && !belongsToContent(e) ? this->peer->deliver(e) : W::event(e);
  }
  bool handle(QEvent* e) override { return belongsToContent(e) ? W::viewportEvent(e) : W::event(e); }

 protected:
  bool viewportEvent(QEvent* e) override {
    return this->peer && belongsToContent(e) ? this->peer->deliver(e) : W::viewportEvent(e);
  }
};

// A window that can be modal: dialogs, also the toolkit's own (files, fonts), and sheets. Its end is safe
// also when its object is gone by then.
struct ModalPeer : Peer {
  using Peer::Peer;
  int run();  // shows it until finish() or its destruction; the window is gone afterwards
  void finish(int result);
  void ended() override { finish(-1); }
  bool finished = false;
  int result = -1;

 private:
  static void returnKeyboard(QWidget& owner);

  QEventLoop* loop_ = nullptr;
  bool wasActive_ = false;
  bool awaitsKeyboard_ = false;  // A dialog of its own has ended.
};

// A class of windows, found by name without case.
struct ControlClass {
  std::string_view name;
  std::shared_ptr<Peer> (*peer)(const Creation&);
  std::unique_ptr<CWnd> (*object)();  // what GetDlgItem answers until a program's own object takes over
};
template <class P>
std::shared_ptr<Peer> makePeer(const Creation& c) {
  return std::make_shared<P>(c);
}
template <class C>
std::unique_ptr<CWnd> makeObject() {
  return std::make_unique<C>();
}
const ControlClass* findControlClass(std::string_view name);

// A control within a dialog, as its template says.
struct ControlMade {
  const ControlClass* controlClass;
  uint32_t style, exStyle;
};
ControlMade styleOf(
    const ControlTemplate&);  // the class and the WS_ and class styles that a template's kind means

// Makes a window of the class and binds `object` to it, or an object of the class when there is none.
// WM_CREATE is sent; null when that answers -1.
std::shared_ptr<Peer> createControl(const ControlClass&, const Creation&, CWnd* object = nullptr);
// Like createControl, for a peer that was made already: `createWindow(std::make_shared<FilePeer>(c), c,
// this)`.
std::shared_ptr<Peer> createWindow(std::shared_ptr<Peer>, const Creation&, CWnd* object);

// ---- the toolkit as such
bool needApplication();  // makes the application when the host has none; false: no windows are possible here
// From any thread. Lost when there are no windows; when it waits, what is thrown comes out here.
void inWindowThread(std::function<void()>, bool wait);
QString qt(std::string_view);
std::string fromQt(const QString&);
Rect rectOf(const QRect&);
QRect qt(const Rect&);
Color fromQt(const QColor&);
QColor qt(Color);
QImage qt(const Bitmap&);       // shares the pixels
QPixmap pixmap(const Bitmap&);  // for widgets, which outlive the program's bitmap
// For a picture that is made anew for each painting. Of each of the toolkit's own icons a copy is kept.
QIcon iconForOnce(QPixmap);
Bitmap fromQt(const QImage&);

}  // namespace vr
