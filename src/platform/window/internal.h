// The toolkit's side of windows, for the .cpp files of this folder; they include the toolkit's headers
// themselves.
//
// A control is a peer over a widget. The widget's own behaviour is the window's default processing, so a
// program's object sees each message first and may keep it from the control:
//
//   toolkit event -> Peer::deliver -> CWnd::WindowProc -> ... -> DefWindowProc -> the widget's own event
//   handler SendMessage   ->                  CWnd::WindowProc -> ... -> DefWindowProc -> Peer::answer
//
// What a control's file holds:
//
//   struct SliderPeer : Peer {
//     Hosted<QSlider>* slider;
//     explicit SliderPeer(const Creation& c) : Peer(c), slider(attach<QSlider>(c)) {
//       QObject::connect(slider, &QSlider::valueChanged, slider, [this] { notifyParent(NM_RELEASEDCAPTURE);
//       });
//     }
//     intptr_t answer(const Msg& m) override {
//       switch (m.id) {
//         case TBM_GETPOS: return slider->value();
//         case TBM_SETPOS: return quietly(*this, [&] { slider->setValue(int(m.lParam)); });
//       }
//       return Peer::answer(m);
//     }
//   };
//   const ControlClass kSliderClass{"msctls_trackbar32", makePeer<SliderPeer>, makeObject<CSliderCtrl>};
//
// and a row in control_classes.cpp. Widgets own their peers: `this` is good in a slot for as long as the
// widget lives.
#pragma once
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/draw/font.h"
#include "platform/res/resource.h"
#include "platform/window/application.h"
#include "platform/window/window.h"

class QEvent;
class QPaintDevice;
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

// The widget of a window; W's own event handling becomes the default processing.
template <class W, bool area>
class HostedWidget;
template <class W>
constexpr bool isScrollArea = requires(W w) {
  w.viewport();
};
template <class W>
using Hosted = HostedWidget<W, isScrollArea<W>>;

struct Peer : std::enable_shared_from_this<Peer> {
  explicit Peer(const Creation&);
  virtual ~Peer();
  Peer(const Peer&) = delete;

  QWidget* widget = nullptr;  // null once the toolkit has deleted it
  CWnd* object = nullptr;     // who answers the messages; null when the window is gone
  std::unique_ptr<CWnd> own;  // the object that the layer made; stays when a program's own takes over
  const HWND handle;
  const uint16_t id;
  uint32_t style, exStyle;
  std::string_view className;
  int quiet = 0;  // > 0: a program changes the control, which is no notification

  // What the window does when its object leaves a message to it. The base answers what all windows know:
  // texts, fonts, focus, and so on.
  virtual intptr_t answer(const Msg&);
  virtual std::string text() const;              // WM_GETTEXT
  virtual void setText(std::string_view);        // WM_SETTEXT
  virtual void styleChanged(uint32_t before) {}  // ModifyStyle: `style` has its new value

  // To the object. An exception waits until the toolkit's frames are left, and goes on in the caller then.
  intptr_t send(const Msg&);
  intptr_t send(uint32_t id, uintptr_t w = 0, intptr_t l = 0) { return send(Msg{id, w, l}); }
  // Notifications go to the control itself (OnChildNotify) and then to its parent. None while `quiet`. The
  // window may be gone afterwards: `if (!notifyParent(...)) return;` or look at `object`.
  bool notifyParent(uint16_t code);                            // WM_COMMAND
  intptr_t notifyParent(NotifyHeader& message, int32_t code);  // WM_NOTIFY; fills in the header
  intptr_t sendParent(const Msg&);  // WM_HSCROLL, WM_DRAWITEM, ...; the control sees it first
  Peer* parent() const;

  static Peer* of(const QWidget*);      // the widget's window; null for widgets that are none
  static Peer* around(const QWidget*);  // the same, or that of the nearest widget around it
  static Peer* of(const CWnd* w) { return w ? w->peer_ : nullptr; }
  static Peer* of(HWND);
  void bind(CWnd* to);  // `to` answers the messages from now on

  // From the widgets.
  bool deliver(QEvent*, bool viewport, const std::function<bool()>& widgetsOwn);
  void widgetDies();

 protected:
  template <class W, class... More>
  Hosted<W>* attach(const Creation& c, More&&... more) {
    auto* w = new Hosted<W>(std::forward<More>(more)..., c.parent);
    w->peer = this;
    setWidget(w);
    return w;
  }

 private:
  void setWidget(QWidget*);
};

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
class HostedWidget<W, false> : public W {
 public:
  using W::W;
  ~HostedWidget() override {
    if (peer) peer->widgetDies();
  }
  bool event(QEvent* e) override {
    return peer ? peer->deliver(e, false, [this, e] { return W::event(e); }) : W::event(e);
  }
  Peer* peer = nullptr;         // set while the widget is a window
  std::shared_ptr<Peer> owned;  // the same, as its owner
};
template <class W>
class HostedWidget<W, true> : public HostedWidget<W, false> {  // its content is a widget within: the viewport
 public:
  using HostedWidget<W, false>::HostedWidget;

 protected:
  bool viewportEvent(QEvent* e) override {
    return this->peer ? this->peer->deliver(e, true, [this, e] { return W::viewportEvent(e); })
                      : W::viewportEvent(e);
  }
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

// Makes the window and binds `object` to it, or an object of the class when there is none. WM_CREATE is sent.
std::shared_ptr<Peer> createControl(const ControlClass&, const Creation&, Rect pixels, CWnd* object);

// ---- the toolkit as such
void needApplication();  // makes the QApplication when the host has none
void rethrowPending();   // after a call through which the toolkit may have run handlers
QString qt(std::string_view);
std::string fromQt(const QString&);
LOGFONT dialogFont();  // 8 points of the face that dialogs are written in

}  // namespace vr
