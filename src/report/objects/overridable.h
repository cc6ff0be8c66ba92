// A value of the design that a client's format event may replace for one printing of the section.
#pragma once
#include <optional>
#include <utility>

namespace vr {

template <class T>
class Overridable {
 public:
  Overridable() = default;
  explicit Overridable(T design) : design_(std::move(design)) {}

  const T& get() const { return override_ ? *override_ : design_; }
  const T& design() const { return design_; }  // what is saved
  T& design() { return design_; }
  bool isOverridden() const { return override_.has_value(); }
  void set(T value, bool inFormatEvent) {
    if (inFormatEvent)
      override_ = std::move(value);
    else
      design_ = std::move(value);
  }
  void reset() { override_.reset(); }

 private:
  T design_{};
  std::optional<T> override_;
};

}  // namespace vr
