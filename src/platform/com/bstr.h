// Text as it crosses interfaces: UTF-16 with its length in front. Null and the empty text read alike.
#pragma once
#include <string>
#include <string_view>
#include <utility>

#include "platform/com/basics.h"

namespace vr {

BSTR SysAllocString(std::string_view utf8);
BSTR SysAllocStringLen(const char16_t*, uint32_t length);  // With null, the text is filled with 0.
void SysFreeString(BSTR);
uint32_t SysStringLen(BSTR);
std::string textOf(BSTR);

class Bstr {
 public:
  Bstr() = default;
  explicit Bstr(std::string_view utf8) : p_(SysAllocString(utf8)) {}
  static Bstr adopt(BSTR p) {
    Bstr b;
    b.p_ = p;
    return b;
  }
  Bstr(const Bstr& o) : p_(o.p_ ? SysAllocStringLen(o.p_, SysStringLen(o.p_)) : nullptr) {}
  Bstr(Bstr&& o) noexcept : p_(std::exchange(o.p_, nullptr)) {}
  Bstr& operator=(Bstr o) noexcept {
    std::swap(p_, o.p_);
    return *this;
  }
  ~Bstr() { SysFreeString(p_); }
  BSTR get() const { return p_; }
  BSTR* out() {
    SysFreeString(std::exchange(p_, nullptr));
    return &p_;
  }
  BSTR detach() { return std::exchange(p_, nullptr); }
  std::string text() const { return textOf(p_); }

 private:
  BSTR p_ = nullptr;
};

}  // namespace vr
