/*
 * Chooses between code page 1252 and marked UTF-8 when storing, and tells them apart by the mark
 * when reading.
 */
#include "platform/base/stored_text.h"

#include <algorithm>

#include "platform/base/text.h"

namespace vr {

static bool isSevenBitText(std::string_view text) {
  return std::ranges::all_of(text, [](unsigned char byte) { return byte < 0x80; });
}

std::string toStoredText(std::string_view text) {
  if (isSevenBitText(text)) return std::string(text);
  std::string bytes = toCodePage(text);
  // A "?" put in for a lacking character fails this comparison. Bytes that happen to begin like
  // the mark would be read as UTF-8.
  if (fromCodePage(bytes) == text && !bytes.starts_with(kByteOrderMark)) return bytes;
  return std::string(kByteOrderMark) + std::string(text);
}

std::string fromStoredText(std::string_view bytes) {
  if (isSevenBitText(bytes)) return std::string(bytes);
  if (bytes.starts_with(kByteOrderMark)) return std::string(bytes.substr(kByteOrderMark.size()));
  return fromCodePage(bytes);
}

}  // namespace vr
