/*
 * Copies a block of options and its texts into one run of bytes, with offsets in place of
 * pointers, and turns such a block back into one with pointers. FormatOptions keeps both forms,
 * and the pointers of its plain one lead into its own bytes.
 */
#include "plugins/export/common/options.h"

#include <algorithm>
#include <cstring>

namespace vr {
namespace {

template <class T>
T memberAt(const void* block, uint32_t offset) {
  T value;
  std::memcpy(&value, static_cast<const std::byte*>(block) + offset, sizeof value);
  return value;
}

template <class T>
void setMember(void* block, uint32_t offset, T value) {
  std::memcpy(static_cast<std::byte*>(block) + offset, &value, sizeof value);
}

// The blocks begin with their size.
uint32_t sizeWord(const void* block) {
  return memberAt<uint32_t>(block, 0);
}

const char* textOf(const void* block, uint32_t member) {
  if (!(sizeWord(block) & kEncodedOptions)) return memberAt<const char*>(block, member);
  const auto offset = memberAt<uintptr_t>(block, member);
  return offset ? static_cast<const char*>(block) + offset : nullptr;
}

}  // namespace

FormatOptions::FormatOptions(const OptionsForm& form, const void* given) : encoded_(form.size) {
  std::vector<std::byte> defaults(form.size);
  if (!given) {
    form.setDefaults(defaults.data());
    given = defaults.data();
  }
  const uint32_t known = std::min(sizeWord(given) & ~kEncodedOptions, form.size);
  std::memcpy(encoded_.data(), given, known);
  for (const uint32_t member : form.texts) {
    // A text counts only if its whole pointer lies within the bytes that the client knew.
    const char* text = member + sizeof text <= known ? textOf(given, member) : nullptr;
    // The text is appended next, so its offset is the present size: the first one starts at
    // form.size.
    setMember<uintptr_t>(encoded_.data(), member, text ? encoded_.size() : 0);
    if (!text) continue;
    const auto* bytes = reinterpret_cast<const std::byte*>(text);
    encoded_.insert(encoded_.end(), bytes, bytes + std::strlen(text) + 1);
  }
  setMember(encoded_.data(), 0, form.size | kEncodedOptions);
  plain_ = encoded_;
  decodeOptions(form, plain_.data());
}

void decodeOptions(const OptionsForm& form, void* block) {
  if (!(sizeWord(block) & kEncodedOptions)) return;
  // The texts come before the size, because textOf takes members for offsets only while the flag
  // is set.
  for (const uint32_t member : form.texts) setMember(block, member, textOf(block, member));
  setMember(block, 0, form.size);
}

}  // namespace vr
