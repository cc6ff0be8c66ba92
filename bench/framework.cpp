// Records against memcpy, the deflate copier against plain zlib, pools against the heap.
#include <malloc.h>
#include <zlib.h>

#include <algorithm>
#include <chrono>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <numeric>
#include <random>

#include "framework/base/pool.h"
#include "framework/files/deflate.h"
#include "framework/files/memory_file.h"
#include "framework/objects/record_stream.h"

using namespace vr;

// Measures record streams, compression and fixed-size pools, each against a plain counterpart. The
// bench functions prepare their data and pass two closures to compare, which runs them in turn for
// five rounds and prints the ratio of the best times. must aborts on a failed call or a wrong
// result. main sets up malloc before anything is allocated for the measurements.
constexpr size_t kBytes = 64 << 20, kBlock = 4096;
constexpr int kRounds = 5;

static void must(bool works) {
  if (!works) abort();
}
// An ErrorCode that tests true stands for a failure, the opposite of the bool above.
static void must(ErrorCode e) {
  must(!e);
}

template <class F>
static double seconds(F&& run) {
  // The volatile pointer keeps the compiler from dropping the unused pair of calls. It runs before
  // the clock starts.
  void* volatile large = malloc(1 << 20);  // the heap now joins what the last run freed, at nobody's cost
  free(large);
  auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The two take turns, and the best round of each counts.
template <class Ours, class Peer>
static void compare(const char* bench, const char* peerName, Ours&& runOurs, Peer&& runPeer) {
  // The ratio is the peer's time over ours, so above 1 means that ours was faster.
  double ours = 1e9, peer = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    ours = std::min(ours, seconds(runOurs));
    peer = std::min(peer, seconds(runPeer));
  }
  printf("bench %s ratio %.2f (ours %.3f s, %s %.3f s)\n", bench, peer / ours, ours, peerName, peer);
}

// ---- Records, with the settings of reports

// transfer(stream, storing, offset) does one record. The peer copies as many bytes in as many pieces.
template <class F>
static void compareRecords(const std::string& bench, size_t count, F&& transfer) {
  QMMemFile file;
  QMTSLVStream stream(&file, 0x700);
  stream.PrefixStrings = stream.ForceVersion = stream.MaskRecords = true;
  // The direction comes as std::true_type or std::false_type, so that transfer is compiled
  // separately for writing and reading.
  auto all = [&](auto storing) {
    // Each round starts over at the beginning of the same file, so writing replaces the former
    // records and reading finds them all. The flush counts as part of the time.
    must(stream.Rewind());
    for (size_t i = 0; i < count; ++i) transfer(stream, storing, i);
    must(stream.Flush());
  };
  // Written once without the clock, to learn how many bytes the peer has to copy.
  all(std::true_type());
  std::string from = file.GetBytes(), to = from;
  // Rounded down, so that a remainder of fewer than count bytes is not copied. With 4096-byte
  // blocks, count is 16384.
  const size_t piece = from.size() / count;
  auto copy = [&] {
    for (size_t i = 0; i < count; ++i) memcpy(&to[i * piece], &from[i * piece], piece);
    // Looking at the target keeps the copies from being optimized away. The second piece is read,
    // so count must be at least 2.
    must(to[piece] == from[piece]);
  };
  compare((bench + "_write").c_str(), "memcpy", [&] { all(std::true_type()); }, copy);
  compare((bench + "_read").c_str(), "memcpy", [&] { all(std::false_type()); }, copy);
}

// The fields run between the start and the end of the record, so a call from within fields nests
// one record in another, as records_mixed does with 118 inside 159.
template <class F>
static void inRecord(QMTSLVStream& s, bool storing, uint16_t tag, F&& fields) {
  uint16_t version = 0x700;
  uint32_t length;
  must(storing ? s.BeginRecord(tag, version, 4) : s.FindRecord(tag, version, s.kEndOfContents, length));
  fields();
  must(storing ? s.EndRecord() : s.EndReadRecord());
}

static void benchRecords() {
  // Reading puts back into this buffer the bytes that writing took from it, so later rounds work
  // on the same data.
  std::string blocks(kBytes, 'x');
  compareRecords("records_blocks", kBytes / kBlock, [&](QMTSLVStream& s, auto storing, size_t i) {
    char* block = &blocks[i * kBlock];
    inRecord(s, storing, 7,
             [&] { must(storing ? s.WriteBytes(block, kBlock) : s.ReadBytes(block, kBlock)); });
  });

  // Like a field of a report: its place and name, and within it a formula.
  std::string name = "Customer.Last Year's Sales";
  std::string formula = "if {Orders.Amount} > 1000 and {Orders.Shipped} then {Orders.Amount} * 0.95 else 0";
  int32_t width = 1440, height = 240;
  uint16_t kind = 3;
  double factor = 1.5;
  // The 160 only sets the number of records, here 419430; compareRecords takes the real size from
  // the file.
  compareRecords("records_mixed", kBytes / 160, [&](QMTSLVStream& s, auto storing, size_t) {
    inRecord(s, storing, 159, [&] {
      must(storing ? s.WriteLong(width) : s.ReadLong(width));
      must(storing ? s.WriteLong(height) : s.ReadLong(height));
      must(storing ? s.WriteStringInCharset(name) : s.ReadString(name));
      inRecord(s, storing, 118, [&] {
        must(storing ? s.WriteCompactWord(kind) : s.ReadCompactWord(kind));
        must(storing ? s.WriteDouble(factor) : s.ReadDouble(factor));
        must(storing ? s.WriteStringInCharset(formula) : s.ReadString(formula));
      });
    });
  });
}

// ---- Deflate

// Straight from memory into memory, in the copier's chunks. Answers the length of the output.
static size_t runZlib(bool deflating, std::string_view from, std::string& to) {
  z_stream s{};
  // The level has to be the copier's own, since benchDeflate demands equal packed lengths at the
  // end.
  must((deflating ? deflateInit(&s, 3) : inflateInit(&s)) == Z_OK);
  s.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(from.data()));
  s.next_out = reinterpret_cast<Bytef*>(to.data());
  // The check runs after each pass, before the loop's condition, so any negative zlib status
  // aborts.
  for (int status = Z_OK; status != Z_STREAM_END; must(status >= Z_OK)) {
    // zlib advances next_in itself, so refilling means granting another chunk of what total_in
    // leaves over. Once nothing is left, avail_in stays 0 and deflate is told to finish.
    if (!s.avail_in) s.avail_in = uInt(std::min(QMDeflateCopier::kChunk, from.size() - s.total_in));
    if (!s.avail_out) s.avail_out = uInt(std::min(QMDeflateCopier::kChunk, to.size() - s.total_out));
    status = deflating ? deflate(&s, s.avail_in ? Z_NO_FLUSH : Z_FINISH) : inflate(&s, Z_NO_FLUSH);
  }
  deflating ? deflateEnd(&s) : inflateEnd(&s);
  return s.total_out;
}

static void benchDeflate() {
  // The default seed makes the same 16 MiB of text each time.
  std::minstd_rand random;
  std::string data;
  while (data.size() < kBytes / 4)
    data +=
        "Customer " + std::to_string(random() % 5000) + ";Order " + std::to_string(random()) + ";shipped\n";
  QMMemFile source(data), packed, expanded;
  QMDeflateCopier copier;
  uint64_t packedLength = 0;
  // As long as the data, which the packed text must fit into and the expanded text fills exactly.
  std::string peerOutput(data.size(), 0);
  size_t peerLength = 0;
  compare(
      "deflate", "zlib",
      [&] {
        // Each round packs over the former result, and the last one is the input for inflating.
        must(packed.SeekToBegin());
        must(copier.Compress(&source, 0, data.size(), packed, packedLength));
      },
      [&] { peerLength = runZlib(true, data, peerOutput); });
  compare(
      "inflate", "zlib",
      [&] {
        must(expanded.SetLength(0));
        must(copier.Decompress(&packed, 0, packedLength, expanded, data.size()));
      },
      [&] { runZlib(false, packed.GetBytes(), peerOutput); });
  // Compared outside the clock. Equal packed lengths show that both sides did the same amount of
  // compression.
  must(expanded.GetBytes() == data && peerOutput == data && packedLength == peerLength);
}

// ---- Pools

static void benchPools() {
  // Object i has the size at i % 6 in both allocation and release: object 8 takes 32 bytes, from
  // the third pool.
  constexpr size_t kObjects = 1'000'000, kSizes[] = {8, 16, 32, 64, 128, 256}, kKinds = std::size(kSizes);
  std::vector<std::unique_ptr<QMFixedAlloc>> pools;
  for (size_t size : kSizes)
    pools.push_back(std::make_unique<QMFixedAlloc>(size, QMFixedAlloc::CountFor(size)));
  std::vector<void*> objects(kObjects);
  std::vector<uint32_t> order(kObjects);
  std::iota(order.begin(), order.end(), 0);
  void* (*volatile fill)(void*, int, size_t) = memset;  // or the compiler makes one calloc of the two
  for (const char* bench : {"pool_runs", "pool_random"}) {
    compare(
        bench, "malloc",
        [&] {
          for (size_t i = 0; i < kObjects; ++i) objects[i] = pools[i % kKinds]->Alloc(kSizes[i % kKinds]);
          for (uint32_t i : order) pools[i % kKinds]->Free(objects[i]);
        },
        [&] {
          for (size_t i = 0; i < kObjects; ++i)
            objects[i] = fill(malloc(kSizes[i % kKinds]), 0, kSizes[i % kKinds]);
          for (uint32_t i : order) free(objects[i]);
        });
    // The first pass frees in the order of allocation; after this shuffle, pool_random frees the
    // objects in a scattered order.
    std::shuffle(order.begin(), order.end(), std::minstd_rand());
  }
}

int main() {
  // Memory stays with the process, or the kernel's work on new pages would hide everything else.
  mallopt(M_TRIM_THRESHOLD, INT_MAX);
  // Without mappings of their own, large blocks come from the heap too, where the trim threshold
  // holds on to them.
  mallopt(M_MMAP_MAX, 0);
  benchRecords();
  benchDeflate();
  benchPools();
}
