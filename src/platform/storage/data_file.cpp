/*
 * Wraps descriptors in DataFile, which reads and writes until all bytes are done or throws, and
 * makes the files that saving needs: fresh ones, scratch copies and files in memory. A FreshFile
 * is filled first and then put in place by becomeNew() or replace(), so the path does not show
 * half a file while it is being written. Failed system calls leave their reason in errno, from
 * which statusOf() picks the status to throw.
 */
#include "platform/storage/data_file.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

#include "platform/base/error.h"
#include "platform/base/guid.h"
#include "platform/storage/storage.h"
#include "platform/system/file.h"
#include "platform/system/share_lock.h"

namespace vr {
namespace {

int openFile(const char* path, int flags, mode_t rights) {
  // open() is variadic, so its address does not fit the pointer in FileCalls.
  return open(path, flags, rights);
}

std::string entryOf(int descriptor) {
  return "/proc/self/fd/" + std::to_string(descriptor);
}

int linkFile(int descriptor, const char* name) {
  // The /proc entry is a symbolic link. Without AT_SYMLINK_FOLLOW the call would try to link that
  // entry and not the open file.
  return linkat(AT_FDCWD, entryOf(descriptor).c_str(), AT_FDCWD, name, AT_SYMLINK_FOLLOW);
}

uint64_t roomIn(const char* folder) {
  struct statvfs disk;
  // f_bavail leaves out the blocks reserved for root. A failed query counts as no room.
  return statvfs(folder, &disk) ? 0 : uint64_t(disk.f_bavail) * disk.f_frsize;
}

const char* scratchFolder() {  // null: none
  const char* chosen = getenv("TMPDIR");
  for (const char* folder : {chosen, "/var/tmp", "/tmp"}) {  // /tmp may lie in memory
    if (folder && *folder && !access(folder, W_OK | X_OK)) return folder;
  }
  return nullptr;
}

}  // namespace

FileCalls fileCalls = {openFile, pwrite, fsync, linkFile, rename, roomIn};

HRESULT statusOf(int osError, HRESULT otherwise) {
  switch (osError) {
    case ENOENT: return STG_E_FILENOTFOUND;
    case ENOTDIR:
    case ENAMETOOLONG:
    case ELOOP: return STG_E_PATHNOTFOUND;
    case EMFILE:
    case ENFILE: return STG_E_TOOMANYOPENFILES;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR:
    case ETXTBSY:
    case ENXIO: return STG_E_ACCESSDENIED;
    case ENOMEM: return STG_E_INSUFFICIENTMEMORY;
    case EEXIST: return STG_E_FILEALREADYEXISTS;
    case EBUSY: return STG_E_SHAREVIOLATION;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return STG_E_MEDIUMFULL;
  }
  // EIO ends here, for example, so size() reports a read fault and write() a write fault.
  return otherwise;
}

void fail(HRESULT status) {
  throw COleException(status);
}
void failWithSystemError(HRESULT otherwise) {
  // errno must still be that of the failed call, so nothing that could change it may come between.
  fail(statusOf(errno, otherwise));
}

DataFile::~DataFile() {
  closeShared(descriptor);
}

uint64_t DataFile::size() const {
  struct stat status;
  if (fstat(descriptor, &status)) failWithSystemError(STG_E_READFAULT);
  return uint64_t(status.st_size);
}

void DataFile::read(uint64_t at, void* to, size_t size) const {
  for (char* next = static_cast<char*>(to); size;) {
    ssize_t got = pread(descriptor, next, size, off_t(at));
    if (got < 0 && errno == EINTR) continue;
    // Reading 100 bytes where 60 are left gets 60, then 0, and throws with those 60 already in the
    // buffer.
    if (got <= 0) fail(STG_E_READFAULT);  // 0: somebody has cut the file
    next += got;
    at += size_t(got);
    size -= size_t(got);
  }
}

void DataFile::write(uint64_t at, const void* from, size_t size) {
  for (const char* next = static_cast<const char*>(from); size;) {
    ssize_t done = fileCalls.write(descriptor, next, size, off_t(at));
    if (done < 0 && errno == EINTR) continue;
    // A disk that fills up may first take a part. The next turn then gets ENOSPC, which becomes
    // STG_E_MEDIUMFULL.
    if (done <= 0) failWithSystemError(STG_E_WRITEFAULT);
    next += done;
    at += size_t(done);
    size -= size_t(done);
  }
}

void DataFile::setSize(uint64_t size) {
  if (ftruncate(descriptor, off_t(size))) failWithSystemError(STG_E_WRITEFAULT);
}

void DataFile::sync() {
  if (fileCalls.sync(descriptor)) failWithSystemError(STG_E_WRITEFAULT);
}

// A nameless file leaves nothing behind when the process dies. It gets its name through /proc.
FreshFile::FreshFile(const std::string& folder, mode_t rights) : folder(folder) {
  int descriptor = -1;
  // Without /proc, linkFile() could not name the file later, so it gets a name at once, as it does
  // where the file system refuses O_TMPFILE.
  if (!access("/proc/self/fd", X_OK))
    descriptor = fileCalls.open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, rights);
  if (descriptor < 0) {
    name = folder + "/.~" + guidText(newGuid());
    descriptor = fileCalls.open(name.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, rights);
  }
  if (descriptor < 0) {
    name.clear();
    failWithSystemError(STG_E_WRITEFAULT);
  }
  file = std::make_shared<DataFile>(descriptor);
}

FreshFile::~FreshFile() {
  // After a link in becomeNew() a file with its own name has two, and this one goes. The bytes
  // stay reachable through the new name or an open descriptor.
  if (!name.empty()) unlink(name.c_str());
}

bool FreshFile::becomeNew(const std::string& path) {
  // Linking fails with EEXIST if the path exists, so it overwrites nothing.
  int result = fileCalls.link(file->descriptor, path.c_str());
  if (result && errno != EEXIST && !name.empty()) {  // memory sticks know no links
    try {
      renameFile(name, path);
      return true;
    } catch (const CFileException& e) {
      // Lets the checks below treat this like a failed link: EEXIST gives false, anything else
      // throws.
      errno = e.osError;
    }
  }
  if (result && errno != EEXIST) failWithSystemError(STG_E_WRITEFAULT);
  return result == 0;
}

// A nameless file needs a name of its own for a moment. It is always the same one, so that what a dying
// process left there goes with the next commit.
void FreshFile::replace(const std::string& path) {
  if (name.empty()) {
    // A link cannot take the place of an existing file but a rename can, and that needs a name to
    // start from. For /docs/a.txt it is .~a.txt in the folder; 250 bytes and the prefix make 252.
    std::string own = folder + "/.~" + path.substr(path.rfind('/') + 1, 250);  // names have at most 255 bytes
    int result = fileCalls.link(file->descriptor, own.c_str());
    if (result && errno == EEXIST && !unlink(own.c_str()))
      result = fileCalls.link(file->descriptor, own.c_str());
    if (result) failWithSystemError(STG_E_WRITEFAULT);
    // From here on the destructor removes the name if the rename fails.
    name = std::move(own);
  }
  if (fileCalls.rename(name.c_str(), path.c_str())) failWithSystemError(STG_E_WRITEFAULT);
  // Another process may use the same name next, and the destructor must not remove its file.
  name.clear();
}

std::shared_ptr<DataFile> scratchFile() {
  const char* folder = scratchFolder();
  if (!folder) fail(STG_E_ACCESSDENIED);
  // The temporary ends here and removes its name, if it has one; the descriptor keeps the file
  // alive.
  return FreshFile(folder, 0600).file;
}

bool mayStayInScratch(uint64_t size) {
  const char* folder = scratchFolder();
  // With 2 GB free, 200 MB may stay and 201 MB may not.
  return folder && size <= fileCalls.room(folder) / 10;
}

// Some file systems let two files share their blocks, which takes no time at all.
std::shared_ptr<DataFile> privateCopy(const DataFile& file) try {
  constexpr uint64_t kMostCopied = 256 << 20, kPart = 1 << 20;
  std::shared_ptr<DataFile> copy = scratchFile();
  // Works where both files lie on one file system that can share blocks. Otherwise the bytes are
  // copied, up to 256 MiB.
  if (!ioctl(copy->descriptor, FICLONE, file.descriptor)) return copy;
  const uint64_t size = file.size();
  if (size > kMostCopied || !mayStayInScratch(size)) return nullptr;
  std::string part;
  for (uint64_t at = 0; at < size; at += part.size()) {
    // 2.5 MiB go in parts of 1, 1 and 0.5 MiB.
    part.resize(size_t(std::min(kPart, size - at)));
    file.read(at, part.data(), part.size());
    copy->write(at, part.data(), part.size());
  }
  return copy;
} catch (const COleException&) {
  // Any status thrown above, be it a full disk or a file cut meanwhile, means no copy, so callers
  // must expect null.
  return nullptr;
}

std::shared_ptr<DataFile> memoryFile() {
  // The name is a mere label, so many such files can have the same one.
  int descriptor = memfd_create("storage", MFD_CLOEXEC);
  if (descriptor < 0) failWithSystemError(STG_E_INSUFFICIENTMEMORY);
  return std::make_shared<DataFile>(descriptor);
}

}  // namespace vr
