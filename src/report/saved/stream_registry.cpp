/*
 * Keeps one entry for each pair of key and name, with the count of its uses, the file open on it
 * and the id drawn for its next writing. AddUse and Close move the count. When no use is left the
 * entry goes, and its stream is destroyed at once, noted in toDestroy_ or left alone, as the
 * caller asks. CloseAll ends the open files, forgets the ids drawn for shared names, and is where
 * the noted streams are destroyed.
 */
#include "report/saved/stream_registry.h"

#include <algorithm>

#include "platform/storage/storage.h"
#include "report/document/report_document.h"

namespace vr {

// An entry whose key is 0 names no stream: it only remembers the id that was drawn for its name.
struct NamedStreamRegistry::Entry {
  uint32_t key;
  std::string name;
  uint32_t allocatedId = 0, uses = 0;
  ComPtr<IStorage> storage = {};  // The storage of the open file, which ends first.
  Mode mode = Mode::Read;
  std::unique_ptr<QMOleStreamFile> file = {};

  // The file goes before the storage that it lies in. Both are let go even if closing fails, so
  // the failure is reported once and the entry can be opened again. Without an open file this
  // succeeds.
  ErrorCode close() {
    const ErrorCode e = file ? file->Close() : ErrorCode();
    file = nullptr;
    storage = nullptr;
    return e;
  }
};

// Whether the report is just writing itself anew into the storage that it has. At any other time that must
// keep all that its contents name.
static bool isWrittenInPlace(RDReportDocument& report) {
  return report.GetSaveScope() && report.GetMainReport().sameAsLoad;
}

NamedStreamRegistry::NamedStreamRegistry(RDReportDocument& document) : document_(document) {}
NamedStreamRegistry::~NamedStreamRegistry() = default;

// Key and name must both match. The pointer survives the adding of other entries, since the vector
// holds pointers to them; it ends when its own entry is erased.
NamedStreamRegistry::Entry* NamedStreamRegistry::Find(uint32_t key, std::string_view name) const {
  auto found = std::ranges::find_if(entries_, [&](auto& e) { return e->key == key && e->name == name; });
  return found == entries_.end() ? nullptr : found->get();
}

NamedStreamRegistry::Entry& NamedStreamRegistry::FindOrAdd(uint32_t key, std::string_view name) {
  Entry* found = Find(key, name);
  return found ? *found : *entries_.emplace_back(std::make_unique<Entry>(Entry{key, std::string(name)}));
}

QMOleStreamFile* NamedStreamRegistry::Open(uint32_t id, std::string_view name, Mode mode, IStorage* storage) {
  if (!storage) storage = document_.rootStorage.get();
  Entry& entry = FindOrAdd(id, name);
  // The same file is handed out again, at its present position, which lets several writers put
  // their parts one behind the other. Another mode or storage closes it first, as streams are
  // opened for exclusive use.
  if (entry.file && entry.storage.get() == storage && entry.mode == mode) return entry.file.get();
  if (entry.close()) return nullptr;
  const uint32_t access = mode == Mode::Create ? CFile::modeCreate | CFile::modeWrite : CFile::modeRead;
  entry.file = document_.OpenStreamFile(id, access | CFile::shareExclusive, name, storage);
  // If opening failed, the entry stays without a file, and the next call tries again.
  if (entry.file) entry.storage = ComPtr<IStorage>(storage);
  entry.mode = mode;
  return entry.file.get();
}

void NamedStreamRegistry::AddUse(uint32_t id, std::string_view name) {
  ++FindOrAdd(id, name).uses;
}

uint32_t NamedStreamRegistry::GetUseCount(uint32_t id, std::string_view name) const {
  const Entry* entry = Find(id, name);
  return entry ? entry->uses : 0;
}

uint32_t NamedStreamRegistry::GetStreamId(uint32_t key, std::string_view name, bool shared) {
  // Shared requests from keys 5 and 9 for one name both land on the entry with key 0 and get one
  // id. Unshared, each key has an entry and an id of its own.
  Entry& entry = FindOrAdd(shared ? 0 : key, name);
  if (!entry.allocatedId) entry.allocatedId = document_.nextStreamId++;
  return entry.allocatedId;
}

ErrorCode NamedStreamRegistry::Close(uint32_t id, std::string_view name, Destroy destroy) {
  Entry* entry = Find(id, name);
  if (!entry) return QMSetError(error::notSupported);
  // With two uses, the first call leaves one and stops here. A stream that was opened but not
  // counted has none, and goes at once.
  if (entry->uses && --entry->uses) return 0;
  // This also ends the open file, before the stream under it is destroyed. From here on `entry`
  // dangles.
  std::erase_if(entries_, [&](auto& e) { return e.get() == entry; });
  const bool mustWait = document_.GetRootDocument().IsEmbedded() && !isWrittenInPlace(document_);
  if (destroy == Destroy::WhenSafe && mustWait)
    toDestroy_.emplace_back(id, name);
  else if (destroy != Destroy::No)
    document_.DestroyStream(id, name);
  return 0;
}

void NamedStreamRegistry::ReleaseStream(uint32_t& id, std::string_view name) {
  const bool closing = document_.IsClosing();
  // Finding the entry first keeps Close from raising its error for an unknown stream.
  if (id && Find(id, name)) static_cast<void>(Close(id, name, closing ? Destroy::No : Destroy::WhenSafe));
  if (!closing) id = 0;
}

ErrorCode NamedStreamRegistry::CloseAll() {
  ErrorCode failure;
  // One failure does not keep the others open; the first is the one reported.
  for (auto& entry : entries_)
    if (auto e = entry->close(); e && !failure) failure = e;
  std::erase_if(entries_, [](auto& e) { return !e->key; });
  // The list is emptied as it is taken, so a later call does not destroy the same streams again.
  if (isWrittenInPlace(document_) && document_.sameAsLoad)
    for (auto& [id, name] : std::exchange(toDestroy_, {})) document_.DestroyStream(id, name);
  return failure;
}

}  // namespace vr
