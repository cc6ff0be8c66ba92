/*
 * Opens and makes root storages, and turns exceptions into statuses on the way out. The functions
 * that give out a root go through handOut: it starts with an empty Root, lets a callback fill in
 * the target file and the table, and makes the StorageObject only if that succeeded. Files are
 * checked for the signature before their directory is read. Functions that get an IStorage from
 * the caller work on the StorageObject behind it; for another implementation, StgBytes copies it
 * into memory first, while the others answer STG_E_INVALIDFUNCTION.
 */
#include "platform/storage/storage.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "platform/storage/compound_file.h"
#include "platform/storage/edited_root.h"
#include "platform/storage/storage_object.h"

namespace vr {
namespace {

using Root = StorageObject::Root;
constexpr uint32_t kInMemory = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

bool hasSignature(const DataFile& file) {
  uint64_t signature = 0;
  // A file shorter than the 8 bytes of the signature, an empty one included, is of another kind
  // and not a read error.
  if (file.size() < sizeof signature) return false;
  file.read(0, &signature, sizeof signature);
  return signature == kCompoundSignature;
}

Root emptyRoot(bool inMemory) {
  return {std::make_shared<Volume>(inMemory), {}, nullptr, false};
}

void checkMode(uint32_t mode, uint32_t allowed) {
  constexpr uint32_t kAlways = 3 | 0x70 | STGM_TRANSACTED | STGM_PRIORITY | STGM_DELETEONRELEASE;
  // Access 3 does not exist, and sharing ends at 0x40, so 0x50 is refused while 0 passes. Bits
  // beyond the common ones pass only if the caller allows them.
  if ((mode & 3) == 3 || (mode & 0x70) > STGM_SHARE_DENY_NONE || mode & ~(kAlways | allowed))
    fail(STG_E_INVALIDFLAG);
  if (mode & STGM_CREATE && mode & STGM_CONVERT) fail(STG_E_INVALIDFLAG);
}

// A plain file becomes the one stream of a storage. Its bytes are copied with the first commit.
void convert(Root& root) {
  Directory::Entry old;
  old.name = u"CONTENTS";
  uint64_t size = root.target->file()->size();
  old.content = std::make_shared<Content>(root.volume->scratch, root.target->file(), Runs{{0, 0}}, size);
  root.table.add(Directory::kRoot, std::move(old));
}

HRESULT create(const std::string& path, uint32_t mode, Root& root) {
  auto writeEmpty = [&](DataFile& to) {
    writeCompoundFile(root.table, Directory::kRoot, to);
  };
  HRESULT status = STG_E_FILENOTFOUND;
  // The name may be taken when createNew looks and gone when open does. Only that case,
  // STG_E_FILENOTFOUND, goes round again; another failure ends the loop at once.
  for (int tries = 0; status == STG_E_FILENOTFOUND && tries < 100; ++tries) {  // names come and go
    root.target = TargetFile::createNew(path, mode, writeEmpty);
    if (root.target) return S_OK;
    if (!(mode & (STGM_CREATE | STGM_CONVERT))) return STG_E_FILEALREADYEXISTS;
    status = guarded([&] {
      root.target = TargetFile::open(path, mode);
      return S_OK;
    });
  }
  if (failed(status)) return status;
  // Makes the root count as changed from the start, so that a commit replaces the old file even if
  // nobody adds anything.
  root.isNew = true;
  if (!(mode & STGM_CONVERT)) return S_OK;
  convert(root);
  // Counts as success, so handOut still gives out the storage and passes this status on.
  return STG_S_CONVERTED;
}

template <class Make>  // Make: HRESULT (Root&)
HRESULT handOut(ComPtr<IStorage>& out, uint32_t mode, bool inMemory, Make make) {
  out = nullptr;
  return guarded([&] {
    Root root = emptyRoot(inMemory);
    HRESULT status = make(root);
    // Comes after make, and only with a target, so a folder that make itself has set for a root
    // without a file stays.
    if (root.target) root.volume->scratch->setOtherFolder(root.target->folder());
    if (succeeded(status)) out = ComPtr<IStorage>(new StorageObject(std::move(root), mode));
    return status;
  });
}

template <class ReadFrom>  // ReadFrom: std::shared_ptr<DataFile> (std::shared_ptr<DataFile> opened)
HRESULT openRoot(const std::string& path, uint32_t mode, ComPtr<IStorage>& out, ReadFrom readFrom) {
  return handOut(out, mode, false, [&](Root& root) {
    checkMode(mode, 0);
    if (path.empty()) return STG_E_FILENOTFOUND;
    root.target = TargetFile::open(path, mode);
    if (!hasSignature(*root.target->file())) return STG_E_FILEALREADYEXISTS;  // of another kind
    // The table may come from another file than the target: readFrom decides where stream data is
    // read, while commits still go to the target.
    root.table = readCompoundFile(readFrom(root.target->file()), root.volume->scratch);
    return S_OK;
  });
}

}  // namespace

HRESULT StgIsStorageFile(const std::string& path) {
  return guarded([&] {
    // O_NONBLOCK keeps the open from waiting for a writer if the path is a FIFO, and O_NOCTTY
    // keeps a terminal from becoming the controlling one. fstat then turns away whatever is not a
    // regular file.
    int descriptor = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
    if (descriptor < 0) failWithSystemError(STG_E_READFAULT);
    DataFile file(descriptor);
    struct stat status;
    if (fstat(descriptor, &status) || !S_ISREG(status.st_mode)) return STG_E_ACCESSDENIED;
    return hasSignature(file) ? S_OK : S_FALSE;
  });
}

HRESULT StgCreateDocfile(const std::string& path, uint32_t mode, ComPtr<IStorage>& out) {
  return handOut(out, mode, false, [&](Root& root) {
    checkMode(mode, STGM_CREATE | STGM_CONVERT);
    // Without a path the root gets no target, which is what makes it temporary.
    return path.empty() ? S_OK : create(path, mode, root);
  });
}

HRESULT StgCreateToCommitAs(const std::string& path, uint32_t mode, ComPtr<IStorage>& out) {
  return handOut(out, mode, false, [&](Root& root) {
    checkMode(mode, STGM_CREATE);
    // No target is set: the path only tells on which disk scratch data can go on when the first
    // one is full. StgCommitAs makes the file later.
    root.volume->scratch->setOtherFolder(std::filesystem::absolute(path).parent_path());
    return S_OK;
  });
}

HRESULT StgOpenStorage(const std::string& path, uint32_t mode, ComPtr<IStorage>& out) {
  return openRoot(path, mode, out, [](const std::shared_ptr<DataFile>& file) { return file; });
}

HRESULT StgOpenToEdit(const std::string& path, uint32_t mode, ComPtr<IStorage>& out) {
  return openRoot(path, mode, out, [](const std::shared_ptr<DataFile>& file) {
    std::shared_ptr<DataFile> copy = privateCopy(*file);
    // Without a private copy the streams are read from the opened file itself.
    return copy ? copy : file;
  });
}

HRESULT StgTakeFile(IStorage& root, const std::string& path, uint32_t flags) {
  auto* ours = dynamic_cast<StorageObject*>(&root);
  return ours ? ours->takeFile(path, flags & STGC_ONLYIFCURRENT) : STG_E_INVALIDFUNCTION;
}

HRESULT StgCommitAs(IStorage& root, const std::string& path, IStorage* holder) {
  auto* ours = dynamic_cast<StorageObject*>(&root);
  // A holder of another kind becomes null here and counts as no holder.
  return ours ? ours->commitAs(path, dynamic_cast<StorageObject*>(holder)) : STG_E_INVALIDFUNCTION;
}

HRESULT StgCreateInMemory(ComPtr<IStorage>& out) {
  return handOut(out, kInMemory, true, [](Root&) { return S_OK; });
}

HRESULT StgOpenInMemory(std::string bytes, ComPtr<IStorage>& out) {
  return handOut(out, kInMemory, true, [&](Root& root) {
    std::shared_ptr<DataFile> file = memoryFile();
    file->write(0, bytes.data(), bytes.size());
    root.table = readCompoundFile(std::move(file), root.volume->scratch);
    return S_OK;
  });
}

HRESULT StgBytes(IStorage& root, std::string& bytes) {
  ComPtr<IStorage> copy;
  auto* ours = dynamic_cast<StorageObject*>(&root);
  if (!ours) {  // a host's own kind
    HRESULT status = StgCreateInMemory(copy);
    if (succeeded(status)) status = root.CopyTo(*copy);
    if (failed(status)) return status;
    // The cast holds because StgCreateInMemory makes a StorageObject. The reference in copy keeps
    // it alive until the bytes are written.
    ours = static_cast<StorageObject*>(copy.get());
  }
  return guarded([&] {
    std::shared_ptr<DataFile> file = memoryFile();
    HRESULT status = ours->writeTo(*file);
    if (failed(status)) return status;
    bytes.resize(size_t(file->size()));
    file->read(0, bytes.data(), bytes.size());
    return S_OK;
  });
}

}  // namespace vr
