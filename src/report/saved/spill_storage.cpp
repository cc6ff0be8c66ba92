/*
 * Hands out temporary files and owns them until CloseStream or its own end. Open makes either an
 * unnamed plain file or a stream in a compound file, which is created when the first stream is
 * wanted and deletes itself on release. Callers get a bare pointer, which is also the key under
 * which the file is found again.
 */
#include "report/saved/spill_storage.h"

#include <unistd.h>

#include "platform/storage/storage.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

constexpr uint32_t kCreateMode = STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

std::string streamName(uint32_t id, const char* baseName) {
  return std::string(baseName ? baseName : "Binary Data") + " " + std::to_string(id);
}

}  // namespace

std::unique_ptr<QMFileBase> OpenUnnamedFile() {
  auto file = std::make_unique<QMFile>();
  if (file->OpenTemp() || unlink(file->GetPath().c_str())) return nullptr;
  return file;
}

SpillStorage::SpillStorage(RDReportDocument& document) : document_(document) {}
SpillStorage::~SpillStorage() = default;

bool SpillStorage::IsDocumentClosing() const {
  return document_.IsClosing();
}

QMFileBase* SpillStorage::Open(SpillFileKind kind) {
  SpillStreamEntry entry;
  entry.file = kind.inStorage ? openStream(entry.streamId) : OpenUnnamedFile();
  if (!entry.file) return nullptr;
  // The pointer is taken before the entry is moved into the map. The move does not change the
  // file's address, so it can serve as the key.
  QMFileBase* const file = entry.file.get();
  entries_.emplace(file, std::move(entry));
  return file;
}

std::unique_ptr<QMFileBase> SpillStorage::openStream(uint32_t& id) {
  if (!root_ && failed(StgCreateDocfile({}, kCreateMode | STGM_DELETEONRELEASE, root_))) return nullptr;
  // Counting starts at 1, which leaves 0 to mark plain files. A number is used up even if its
  // stream cannot be made.
  id = ++streamCounter_;
  return OpenStreamFile(id, kCreateMode, "");
}

bool SpillStorage::CloseStream(QMFileBase* file, bool destroy) {
  auto found = entries_.find(file);
  if (found == entries_.end()) return false;
  const uint32_t id = found->second.streamId;
  // Erasing closes the file before its stream is destroyed. The id is copied first, since the
  // iterator is invalid afterwards.
  entries_.erase(found);
  return !destroy || !id || DestroyStream(id, "");
}

std::unique_ptr<QMOleStreamFile> SpillStorage::OpenStreamFile(uint32_t id, uint32_t openFlags,
                                                              const char* baseName) {
  if (!root_) return nullptr;
  auto file = std::make_unique<QMOleStreamFile>();
  const std::string name = streamName(id, baseName);
  ErrorCode e = openFlags & CFile::modeCreate ? file->CreateStream(*root_, name, openFlags)
                                              : file->OpenStream(*root_, name, openFlags);
  return e ? nullptr : std::move(file);
}

bool SpillStorage::DestroyStream(uint32_t id, const char* baseName) {
  return root_ && root_->DestroyElement(streamName(id, baseName)) == S_OK;
}

}  // namespace vr
