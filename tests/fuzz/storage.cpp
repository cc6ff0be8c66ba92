// Opens what may be a compound file, reads all of it, edits it, commits, and opens the result again.
#include "platform/storage/storage.h"

#include <cstdlib>

using namespace vr;

namespace {

constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

void must(bool holds) {
  if (!holds) abort();
}

// Reads every stream; answers how many bytes there were. Changes one element of each kind when asked to.
uint64_t walk(IStorage& storage, bool edit, int depth = 0) {
  std::vector<StorageStat> elements;
  must(succeeded(storage.Elements(elements)));
  uint64_t total = 0;
  for (StorageStat& element : elements) {
    if (element.isStorage) {
      ComPtr<IStorage> below;
      must(succeeded(storage.OpenStorage(element.name, kMode | (edit ? STGM_TRANSACTED : 0), below)));
      if (depth < 50) total += walk(*below, edit, depth + 1);
      if (edit) must(succeeded(below->Commit()));
      continue;
    }
    ComPtr<IStream> stream;
    must(succeeded(storage.OpenStream(element.name, kMode, stream)));
    char bytes[1000];
    uint64_t size = 0;
    for (uint32_t got = 1; got; size += got) must(succeeded(stream->Read(bytes, sizeof bytes, &got)));
    must(size == element.size);
    total += size;
    if (edit && size % 3 == 0) must(succeeded(stream->Write(bytes, size % 1000)));
    if (edit && size % 3 == 1) must(succeeded(stream->SetSize(size / 2)));
  }
  if (edit && !elements.empty()) {
    must(succeeded(storage.DestroyElement(elements[elements.size() / 2].name)));
    ComPtr<IStream> added;
    must(succeeded(storage.CreateStream("Added", kMode | STGM_CREATE, added)));
  }
  return total;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ComPtr<IStorage> root, copy;
  if (failed(StgOpenInMemory(std::string(reinterpret_cast<const char*>(data), size), root))) return 0;
  walk(*root, false);
  walk(*root, true);
  must(succeeded(root->Commit()));
  uint64_t total = walk(*root, false);
  std::string bytes;
  must(succeeded(StgBytes(*root, bytes)));
  must(succeeded(StgOpenInMemory(bytes, copy)));
  must(walk(*copy, false) == total);
  return 0;
}
