// Streams of a compound file against plain files: many small ones, and one that does not fit into memory.
#include "platform/storage/storage.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

using namespace vr;
namespace fs = std::filesystem;

constexpr int kStreams = 20'000;
// 1 GiB, written as 16,384 blocks of 65,536 bytes.
constexpr uint64_t kLarge = uint64_t(1) << 30;
constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

// Takes wall time and not processor time, because waiting for the disk is part of the work.
template <class F>
static double seconds(F&& run) {
  auto start = std::chrono::steady_clock::now();
  run();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

static void must(bool works) {
  if (works) return;
  perror("storage");
  exit(1);
}
static void must(HRESULT status) {
  must(succeeded(status));
}

static std::string nameOf(int number) {
  return "Stream " + std::to_string(number);
}

// A short write counts as a failure. The file is not truncated when it exists, so what is written
// over it must be at least as long.
static void writeFile(const std::string& path, const std::string& block, int blocks) {
  int file = open(path.c_str(), O_RDWR | O_CREAT, 0600);
  must(file >= 0);
  for (int i = 0; i < blocks; ++i) must(write(file, block.data(), block.size()) == ssize_t(block.size()));
  // Only the file of many blocks is forced to the disk; a sync for each of the 20,000 small ones
  // would measure little else.
  if (blocks > 1) must(!fsync(file));
  close(file);
}

// A read error ends the loop like the end of the file. The total is then too small, and `compare`
// finds the difference.
static size_t readFile(const std::string& path, std::string& buffer) {
  int file = open(path.c_str(), O_RDONLY);
  must(file >= 0);
  size_t total = 0;
  for (ssize_t got; (got = read(file, buffer.data(), buffer.size())) > 0;) total += size_t(got);
  close(file);
  return total;
}

// The stream is released on return, before `compare` commits the storage.
static void writeStream(IStorage& root, const std::string& name, const std::string& block, int blocks) {
  ComPtr<IStream> stream;
  must(root.CreateStream(name, kMode | STGM_CREATE, stream));
  for (int i = 0; i < blocks; ++i) must(stream->Write(block.data(), uint32_t(block.size())));
}

static size_t readStream(IStorage& root, const std::string& name, std::string& buffer) {
  ComPtr<IStream> stream;
  must(root.OpenStream(name, STGM_READ | STGM_SHARE_EXCLUSIVE, stream));
  size_t total = 0;
  // Starting with 1 lets the loop begin, and that 1 is not counted, since each read replaces it
  // before the addition. A stream of 200 bytes gives 200, then 0, and the total is 200.
  for (uint32_t got = 1; got; total += got) must(stream->Read(buffer.data(), uint32_t(buffer.size()), &got));
  return total;
}

// Writes all blocks and reads them again on each side, in one time. The buffer has at least 4,096
// bytes, so a small stream fits into one read, and a second one finds its end.
static void compare(const char* bench, const std::string& folder, int count, size_t blockSize, int blocks) {
  std::string block(blockSize, 'x'), buffer(std::max<size_t>(blockSize, 4096), 0);
  size_t ourTotal = 0, peerTotal = 0;
  double ours = seconds([&] {
    ComPtr<IStorage> root;
    // STGM_CREATE replaces the compound file that the comparison before has left in the same
    // folder.
    must(StgCreateDocfile(folder + "/compound", kMode | STGM_TRANSACTED | STGM_CREATE, root));
    for (int i = 0; i < count; ++i) writeStream(*root, nameOf(i), block, blocks);
    must(root->Commit());
    // Releases the storage, which was opened for exclusive use, before it is opened again.
    root = nullptr;
    must(StgOpenStorage(folder + "/compound", kMode, root));
    for (int i = 0; i < count; ++i) ourTotal += readStream(*root, nameOf(i), buffer);
  });
  double peer = seconds([&] {
    for (int i = 0; i < count; ++i) writeFile(folder + "/" + nameOf(i), block, blocks);
    for (int i = 0; i < count; ++i) peerTotal += readFile(folder + "/" + nameOf(i), buffer);
  });
  must(ourTotal == peerTotal);
  printf("bench %s ratio %.2f (ours %.3f s, files %.3f s)\n", bench, peer / ours, ours, peer);
}

int main() {
  // An array and not a pointer to a literal, because `mkdtemp` writes the final name into it.
  char folder[] = "/tmp/vr-bench-XXXXXX";
  must(mkdtemp(folder) != nullptr);
  compare("storage_small", folder, kStreams, 200, 1);
  // Has to follow the small streams: its one file is again "Stream 0", which is not truncated, and
  // 1 GiB surely covers the 200 bytes in it.
  compare("storage_large", folder, 1, 0x10000, int(kLarge / 0x10000));
  // The peak covers both comparisons and both sides. It stays far below 1 GiB only if the large
  // stream is not held in memory.
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  printf("peak memory %ld MB\n", usage.ru_maxrss / 1024);
  fs::remove_all(folder);
}
