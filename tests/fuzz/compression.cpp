// Any bytes are expanded without harm, in either format, and any bytes come back from being imploded.
#include <cstdlib>

#include "framework/files/implode.h"
#include "framework/files/memory_file.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr uint64_t kMost = 200'000;
  QMMemFile input(std::string(reinterpret_cast<const char*>(data), size)), expanded, packed, unpacked;
  static_cast<void>(QMCompressedStream(&input, &expanded).Decompress(nullptr, nullptr, true, 0, kMost));
  if (expanded.GetBytes().size() > kMost) abort();

  if (input.SeekToBegin() || QMCompressedStream(&input, &packed).Compress()) abort();
  if (packed.SeekToBegin() || QMCompressedStream(&packed, &unpacked).Decompress()) abort();
  if (unpacked.GetBytes() != input.GetBytes()) abort();
  return 0;
}
