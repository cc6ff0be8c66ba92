#pragma once
#include <cstddef>
#include <utility>

#include "platform/com/basics.h"

namespace vr {

// A pointer to a counted object, of which it owns one reference.
template <class I>
class ComPtr {
 public:
  ComPtr() = default;
  ComPtr(std::nullptr_t) {}
  explicit ComPtr(I* shared) : p_(shared) {
    if (p_) p_->AddRef();
  }
  static ComPtr adopt(I* owned) {  // takes over a reference that somebody counted already
    ComPtr r;
    r.p_ = owned;
    return r;
  }
  ComPtr(const ComPtr& o) : ComPtr(o.p_) {}
  ComPtr(ComPtr&& o) noexcept : p_(std::exchange(o.p_, nullptr)) {}
  ComPtr& operator=(ComPtr o) noexcept {
    std::swap(p_, o.p_);
    return *this;
  }
  ~ComPtr() {
    if (p_) p_->Release();
  }
  I* operator->() const { return p_; }
  I& operator*() const { return *p_; }
  I* get() const { return p_; }
  explicit operator bool() const { return p_ != nullptr; }
  bool operator==(const ComPtr& o) const { return p_ == o.p_; }
  I** out() {  // for a method that hands out a counted reference
    *this = nullptr;
    return &p_;
  }
  void** outVoid() { return reinterpret_cast<void**>(out()); }
  I* detach() { return std::exchange(p_, nullptr); }
  template <class J>
  ComPtr<J> as() const {
    ComPtr<J> r;
    if (p_) static_cast<void>(p_->QueryInterface(iidOf<J>, r.outVoid()));
    return r;
  }

 private:
  I* p_ = nullptr;
};

}  // namespace vr
