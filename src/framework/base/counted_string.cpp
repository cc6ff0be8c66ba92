/*
 * Allocates the block of a counted string; Resize fills a new block before it gives up the old
 * one.
 */
#include "framework/base/counted_string.h"

namespace vr {

bool QMCountedString::Alloc(size_t length) {
  Free();
  return Resize(length);
}

bool QMCountedString::Resize(size_t length) {
  if (length > kLongest) return false;
  // Five bytes take 1 + 3 words, all zeroed.
  std::unique_ptr<uint16_t[]> words(new (std::nothrow) uint16_t[1 + (length + 1) / 2]());
  if (!words) return false;
  words[0] = uint16_t(length);
  if (words_) memcpy(words.get() + 1, GetData(), std::min<size_t>(length, GetLength()));
  words_ = std::move(words);
  return true;
}

}  // namespace vr
