/*
 * Copies a frozen table of elements into any IStorage, or one stream into any IStream.
 * copyStorage() walks the tree with a stack of open targets and hands streams to copyStream(),
 * which offers the content to a stream of our own kind first and otherwise moves the bytes through
 * a buffer. The first failing status ends the copy, and nothing here undoes what was written by
 * then.
 */
#include "platform/storage/copy_elements.h"

#include "platform/base/text.h"
#include "platform/storage/stream_object.h"

namespace vr {
namespace {

constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

HRESULT openOrCreate(IStorage& in, const std::string& name, ComPtr<IStorage>& out) {
  HRESULT status = in.OpenStorage(name, kMode, out);
  return status == STG_E_FILENOTFOUND ? in.CreateStorage(name, kMode | STGM_CREATE, out) : status;
}

}  // namespace

Frozen::~Frozen() {
  std::lock_guard turn(volume_->turn);  // the table may be the last owner of blocks
  // Done in the body, because members are destroyed after the lock is released.
  table_ = nullptr;
}

HRESULT Frozen::copyStorage(Directory::Id id, IStorage& to) {
  struct Level {  // a storage must stay open while those below it are filled
    Directory::Id id;
    ComPtr<IStorage> to;
    std::vector<Directory::Id> elements;
    size_t next = 0;
  };
  // Emptied from the back even after a failure, as a vector's destructor promises no order.
  std::vector<Level> levels;
  auto enter = [&](Directory::Id storage, ComPtr<IStorage> target) {
    levels.push_back({storage, std::move(target), table_->elements(storage)});
    return levels.back().to->SetClass((*table_)[storage].clsid);
  };
  HRESULT status = enter(id, ComPtr<IStorage>(&to));
  while (succeeded(status) && !levels.empty()) {
    // enter() may move the levels in memory, so this reference must not be used after it.
    Level& level = levels.back();
    if (level.next == level.elements.size()) {
      levels.pop_back();
      continue;
    }
    Directory::Id element = level.elements[level.next++];
    std::string name = fromUtf16((*table_)[element].name);
    if ((*table_)[element].content) {
      ComPtr<IStream> stream;
      status = level.to->CreateStream(name, kMode | STGM_CREATE, stream);
      if (succeeded(status)) status = copyStream(element, *stream);
    } else {
      ComPtr<IStorage> storage;
      status = openOrCreate(*level.to, name, storage);
      if (succeeded(status)) status = enter(element, std::move(storage));
    }
  }
  while (!levels.empty()) levels.pop_back();  // the lowest first
  return status;
}

HRESULT Frozen::copyStream(Directory::Id id, IStream& to) {
  const std::shared_ptr<Content>& content = (*table_)[id].content;
  auto* ours = dynamic_cast<StreamObject*>(&to);
  if (ours && ours->adopt(*volume_, content)) return S_OK;
  char buffer[0x8000];
  for (uint64_t at = 0; at < content->size();) {
    // 70000 bytes go in parts of 32768, 32768 and 4464.
    uint32_t size = uint32_t(std::min<uint64_t>(sizeof buffer, content->size() - at)), done = 0;
    HRESULT status = guarded([&] {
      // Held for the read alone, so that Write, which may run foreign code, is called without it.
      std::lock_guard turn(volume_->turn);
      content->read(at, buffer, size);
      return S_OK;
    });
    if (succeeded(status)) status = to.Write(buffer, size, &done);
    if (failed(status)) return status;
    // A target may report success and still take less; going on would lose the rest of this part.
    if (done < size) return STG_E_MEDIUMFULL;
    at += size;
  }
  return S_OK;
}

}  // namespace vr
