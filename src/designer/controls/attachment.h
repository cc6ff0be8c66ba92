// How control objects work together: one attaches another, and is its listener from then on. Either may be
// deleted first.
#pragma once
#include <memory>

#include "platform/window/window.h"

namespace vr {

// A control object with a listener. `Calls` is a struct of std::functions, each of which may be empty.
template <class Control, class Calls>
class WithListener : public Control {
 public:
  using Control::Control;
  using Listener = Calls;
  void SetListener(Listener listener) { *listener_ = std::move(listener); }  // {}: none

 protected:
  // Answers what the listener answers; false when it does not listen to this.
  template <class Function, class... Arguments>
  auto tell(Function Listener::*event, Arguments&&... arguments) {
    const Function call = (*listener_).*event;  // The call may set another listener meanwhile.
    return call ? call(std::forward<Arguments>(arguments)...) : typename Function::result_type();
  }

 private:
  template <class>
  friend class Attachment;
  std::shared_ptr<Listener> listener_ = std::make_shared<Listener>();
};

template <class Control>
class Attachment {
 public:
  Attachment() = default;
  Attachment(const Attachment&) = delete;
  ~Attachment() { detach(); }

  // The control that was attached before loses its listener. Null attaches none.
  void set(Control* control, typename Control::Listener listener) {
    detach();
    control_ = control;
    if (!control) return;
    control->SetListener(std::move(listener));
    listener_ = control->listener_;
  }

  // Makes an object for a control of the dialog, which is the attachment's own. It has yet to be set.
  Control& make(CWnd* dialog, uint16_t id) {
    own_.reset();
    own_ = std::make_unique<Control>(dialog, id);
    if (dialog && *dialog) own_->Setup();
    return *own_;
  }

  Control* get() const { return listener_.expired() ? nullptr : control_; }
  Control* window() const { return get() && *get() ? get() : nullptr; }  // null also while it has no window

 private:
  void detach() {
    if (Control* control = get()) control->SetListener({});
    listener_.reset();
  }

  Control* control_ = nullptr;
  std::weak_ptr<typename Control::Listener> listener_;  // It goes with the control.
  std::unique_ptr<Control> own_;
};

}  // namespace vr
