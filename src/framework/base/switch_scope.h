// A flag that has another value for as long as this lives.
#pragma once
#include <utility>

namespace vr {

class SwitchScope {
 public:
  SwitchScope(bool& flag, bool value) : flag_(flag), before_(std::exchange(flag, value)) {}
  ~SwitchScope() { flag_ = before_; }
  SwitchScope(const SwitchScope&) = delete;

 private:
  bool& flag_;
  const bool before_;
};

}  // namespace vr
