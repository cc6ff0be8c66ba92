// One save of a whole report tree. Each writer registers what becomes of its state after success and after
// failure, and until then changes nothing that it cannot take back.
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

  // All reports of the tree are written. A host ends its save long after that, or never.
  bool isWritten = false;

  // `f` runs when the report lives on in the new file.
  void onAdopt(std::function<void()> f) { adopt_.push_back(std::move(f)); }
  // `f` runs after any other end, also after writing a copy.
  void onRevert(std::function<void()> f) { revert_.push_back(std::move(f)); }

  void adopt() {
    revert_.clear();
    for (auto& f : std::exchange(adopt_, {})) f();
  }
  void revert() {  // The steps run in reverse order.
    adopt_.clear();
    auto steps = std::exchange(revert_, {});
    for (auto f = steps.rbegin(); f != steps.rend(); ++f) (*f)();
  }

 private:
  std::vector<std::function<void()>> adopt_, revert_;
};

}  // namespace vr
