// A BSTR points at its first character. Before it lies its length in bytes (4 bytes), behind it a 0.
#include "platform/com/bstr.h"

#include <cstdlib>
#include <new>

#include "platform/base/text.h"

namespace vr {
namespace {
constexpr size_t kHead = 8;                // keeps the characters aligned
constexpr uint32_t kLongest = 0x3FFFFFF0;  // characters: their bytes stay below 2 GB
}  // namespace

BSTR SysAllocStringLen(const char16_t* text, uint32_t length) {
  size_t bytes = size_t(length) * 2;
  char* block = length > kLongest ? nullptr : static_cast<char*>(malloc(kHead + bytes + 2));
  if (!block) throw std::bad_alloc();
  uint32_t stored = uint32_t(bytes);
  memcpy(block + kHead - sizeof stored, &stored, sizeof stored);
  if (text)
    memcpy(block + kHead, text, bytes);
  else
    memset(block + kHead, 0, bytes);
  memset(block + kHead + bytes, 0, 2);
  return reinterpret_cast<BSTR>(block + kHead);
}

BSTR SysAllocString(std::string_view utf8) {
  if (utf8.size() > kLongest) throw std::bad_alloc();
  std::u16string wide = toUtf16(utf8);
  return SysAllocStringLen(wide.data(), uint32_t(wide.size()));
}

void SysFreeString(BSTR s) {
  if (s) free(reinterpret_cast<char*>(s) - kHead);
}

uint32_t SysStringLen(BSTR s) {
  uint32_t bytes = 0;
  if (s) memcpy(&bytes, reinterpret_cast<char*>(s) - sizeof bytes, sizeof bytes);
  return bytes / 2;
}

std::string textOf(BSTR s) {
  return s ? fromUtf16({s, SysStringLen(s)}) : std::string();
}

}  // namespace vr
