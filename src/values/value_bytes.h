// One value that owns its bytes, laid out as field_type.h says. Its type is known to whoever holds it.
#pragma once
#include <string>

#include "values/field_type.h"

namespace vr {

class ValueBytes {
 public:
  ValueBytes() = default;  // the null value
  ValueBytes(const void* from, size_t size) : bytes_(static_cast<const char*>(from), size) {}
  template <class T>
  static ValueBytes Of(T value) {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    return {&value, sizeof value};
  }
  static ValueBytes OfText(std::string_view text) {
    ValueBytes value(text.data(), text.size());
    value.bytes_.push_back('\0');
    return value;
  }
  // Copies a text up to its 0, a value of fixed size whole, any other by the length. Null gives null.
  static ValueBytes Copy(FieldType type, const void* from, size_t length = 0) {
    if (!from) return {};
    if (IsStringOrMemoType(type)) return OfText(valueText(from));
    return {from, FixedSizeOf(type) ? FixedSizeOf(type) : length};
  }

  bool IsNull() const { return bytes_.empty(); }
  const void* data() const { return IsNull() ? nullptr : bytes_.data(); }
  size_t size() const { return bytes_.size(); }
  bool operator==(const ValueBytes&) const = default;

 private:
  std::string bytes_;  // all values of fixed size, and short texts, need no heap
};

}  // namespace vr
