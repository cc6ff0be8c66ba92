// The deflate copier against plain zlib.
#include <zlib.h>

#include <random>

#include "compare.h"
#include "framework/files/deflate.h"
#include "framework/files/memory_file.h"

using namespace vr;

// 16 MiB. The data ends with the first whole line that reaches this, so it is usually a few bytes
// longer.
constexpr size_t kBytes = 16 << 20;

// Straight from memory into memory, in the copier's chunks. Answers the length of the output.
static size_t runZlib(bool deflating, std::string_view from, std::string& to) {
  z_stream s{};
  // The check at the end of main() wants both packed lengths equal, so this level must keep giving
  // the copier's length.
  must((deflating ? deflateInit(&s, 3) : inflateInit(&s)) == Z_OK);
  s.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(from.data()));
  s.next_out = reinterpret_cast<Bytef*>(to.data());
  // Each status is checked after its round. If the output is full before the stream ends, zlib
  // answers with a negative code and this aborts.
  for (int status = Z_OK; status != Z_STREAM_END; must(status >= Z_OK)) {
    // zlib moves next_in and next_out itself; only the counts are refilled. Once the input is used
    // up this stays 0, which switches deflate to Z_FINISH.
    if (!s.avail_in) s.avail_in = uInt(std::min(QMDeflateCopier::kChunk, from.size() - s.total_in));
    if (!s.avail_out) s.avail_out = uInt(std::min(QMDeflateCopier::kChunk, to.size() - s.total_out));
    status = deflating ? deflate(&s, s.avail_in ? Z_NO_FLUSH : Z_FINISH) : inflate(&s, Z_NO_FLUSH);
  }
  deflating ? deflateEnd(&s) : inflateEnd(&s);
  return s.total_out;
}

int main() {
  keepFreedMemory();
  // The default seed gives the same data in every run.
  std::minstd_rand random;
  std::string data;
  while (data.size() < kBytes)
    data +=
        "Customer " + std::to_string(random() % 5000) + ";Order " + std::to_string(random()) + ";shipped\n";
  QMMemFile source(data), packed, expanded;
  QMDeflateCopier copier;
  uint64_t packedLength = 0;
  std::string peerOutput(data.size(), 0);
  size_t peerLength = 0;
  // Must run before the inflate comparison, where both sides unpack what this leaves in packed.
  compare(
      "compression_deflate", "zlib",
      [&] {
        must(packed.SeekToBegin());
        must(copier.Compress(&source, 0, data.size(), packed, packedLength));
      },
      [&] { peerLength = runZlib(true, data, peerOutput); });
  compare(
      "compression_inflate", "zlib",
      [&] {
        must(expanded.SetLength(0));
        must(copier.Decompress(&packed, 0, packedLength, expanded, data.size()));
      },
      [&] { runZlib(false, packed.GetBytes(), peerOutput); });
  must(expanded.GetBytes() == data && peerOutput == data && packedLength == peerLength);
}
