// What somebody does again and again while a test waits for something else and lets messages through.
#pragma once
#include <functional>
#include <utility>

#include "platform/window/window.h"

namespace vr {

class TimedWork : public CWnd {
 public:
  TimedWork(uint32_t milliseconds, std::function<void()> work) : work_(std::move(work)) {
    Create(nullptr, {}, 0);
    SetTimer(1, milliseconds);
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.id != WM_TIMER) return CWnd::OnMessage(m);
    work_();
    return 0;
  }

 private:
  const std::function<void()> work_;
};

}  // namespace vr
