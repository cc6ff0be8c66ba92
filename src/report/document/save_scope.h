// One save of a whole report tree. Whoever writes says what becomes of its state in either end, and changes
// nothing that it cannot take back before.
#pragma once
#include <functional>
#include <utility>
#include <vector>

namespace vr {

class SaveScope {
 public:
  SaveScope() = default;
  SaveScope(const SaveScope&) = delete;
  ~SaveScope() { revert(); }

  void onAdopt(std::function<void()> f) { adopt_.push_back(std::move(f)); }    // it lives in the new file
  void onRevert(std::function<void()> f) { revert_.push_back(std::move(f)); }  // any other end, also a copy

  void adopt() {
    revert_.clear();
    for (auto& f : std::exchange(adopt_, {})) f();
  }
  void revert() {  // the last first
    adopt_.clear();
    auto steps = std::exchange(revert_, {});
    for (auto f = steps.rbegin(); f != steps.rend(); ++f) (*f)();
  }

 private:
  std::vector<std::function<void()>> adopt_, revert_;
};

}  // namespace vr
