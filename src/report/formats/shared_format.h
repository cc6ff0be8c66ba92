// A format that its objects share until one of them changes its own. Those with formulas are never shared.
#pragma once
#include <memory>

namespace vr {

template <class Format>
class SharedFormat {
 public:
  SharedFormat() : format_(usual()) {}
  explicit SharedFormat(std::shared_ptr<const Format> format) : format_(std::move(format)) {}

  const std::shared_ptr<const Format>& share() const { return format_; }
  const Format& operator*() const { return *format_; }
  const Format* operator->() const { return format_.get(); }
  // The format to change. Formats that were asked for before may be those of other objects then.
  Format& own() {
    if (format_.use_count() > 1) format_ = std::make_shared<Format>(*format_);
    return const_cast<Format&>(*format_);
  }

 private:
  static const std::shared_ptr<const Format>& usual() {
    static const std::shared_ptr<const Format> format = std::make_shared<Format>();
    return format;
  }
  std::shared_ptr<const Format> format_;
};

}  // namespace vr
