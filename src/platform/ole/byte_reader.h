// Little-endian numbers and texts from bytes that nobody has checked yet. Past the end everything reads as 0
// or empty, and ok() stays false: a reader checks once, after it has read a group of fields.
#pragma once
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

namespace vr {

class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes) : bytes_(bytes) {}
  bool ok() const { return ok_; }
  size_t left() const { return bytes_.size(); }
  std::string_view rest() const { return bytes_; }
  std::string_view take(size_t size) {
    if (size > bytes_.size()) {
      ok_ = false;
      bytes_ = {};
      return {};
    }
    std::string_view taken = bytes_.substr(0, size);
    bytes_.remove_prefix(size);
    return taken;
  }
  template <class T>
  T number() {
    T v{};
    std::string_view raw = take(sizeof v);
    if (!raw.empty()) std::memcpy(&v, raw.data(), sizeof v);
    return v;
  }
  std::string_view counted() { return take(number<uint32_t>()); }  // bytes with their 32-bit count in front
  std::string_view line() {                                        // up to a 0, which is taken too
    size_t end = bytes_.find('\0');
    if (end == std::string_view::npos) {
      ok_ = false;
      bytes_ = {};
      return {};
    }
    std::string_view text = take(end);
    take(1);
    return text;
  }

 private:
  std::string_view bytes_;
  bool ok_ = true;
};

template <class T>
void appendNumber(std::string& to, T v) {
  to.append(reinterpret_cast<const char*>(&v), sizeof v);
}
inline void appendCounted(std::string& to, std::string_view bytes) {
  appendNumber(to, uint32_t(bytes.size()));
  to += bytes;
}
inline std::string_view withoutEnd(std::string_view text) {  // without a final 0 and what follows it
  return text.substr(0, text.find('\0'));
}

}  // namespace vr
