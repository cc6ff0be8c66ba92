/*
 * Opens, creates and replaces the file behind a root storage, so that its name leads to either the
 * old whole file or the new one. A new version is written and synced under no final name, gets its
 * sharing lock, and then takes the name; the folder is synced last. TargetFile keeps the open
 * file, its lock and a stamp of its identity, size and time, which tells later whether somebody
 * else replaced or changed it. Turn lets committers take the name one after another. Failures are
 * thrown as storage errors.
 */
#include "platform/storage/target_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "platform/storage/storage.h"
#include "platform/system/file_rights.h"

namespace fs = std::filesystem;
namespace vr {
namespace {

// The byte that whoever commits locks alone, beyond those of the sharing modes.
constexpr off_t kCommitting = off_t(kEndOfData) + 64;

bool writes(uint32_t mode) {
  return (mode & 3) != STGM_READ;
}

// A writer counts as a reader too. STGM_READWRITE with STGM_SHARE_DENY_WRITE gives reads, writes
// and deniesWriting; a mode without a sharing value denies nothing.
uint8_t sharingOf(uint32_t mode) {
  uint8_t sharing = writes(mode) ? ShareLock::reads | ShareLock::writes : ShareLock::reads;
  uint32_t denied = mode & 0x70;
  if (denied == STGM_SHARE_EXCLUSIVE || denied == STGM_SHARE_DENY_WRITE) sharing |= ShareLock::deniesWriting;
  if (denied == STGM_SHARE_EXCLUSIVE || denied == STGM_SHARE_DENY_READ) sharing |= ShareLock::deniesReading;
  return sharing;
}

// Programs wait and try again while a transacted root answers a lock violation.
HRESULT refusal(uint32_t mode) {
  return mode & STGM_TRANSACTED ? STG_E_LOCKVIOLATION : STG_E_SHAREVIOLATION;
}

// Links are followed by hand because the last name need not exist yet, and because a new file must
// take the place of the link's target, not of the link. If /a/link leads to ../b/doc, the loop
// gives /a/../b/doc and the canonical folder makes it /b/doc. After 40 links it gives up, which
// also ends a circle.
std::string behindLinks(const std::string& path) {
  std::error_code error;
  fs::path file = fs::absolute(path, error);
  for (int links = 0; fs::is_symlink(file, error); ++links) {
    if (links == 40) fail(STG_E_PATHNOTFOUND);
    file = file.parent_path() / fs::read_symlink(file, error);
  }
  fs::path folder = fs::canonical(file.parent_path(), error);
  if (error || !fs::is_directory(folder, error)) fail(STG_E_PATHNOTFOUND);
  return folder / file.filename();
}

void copyRights(int from, int to) {
  std::optional<FileRights> rights = FileRights::of(from);
  if (!rights) failWithSystemError(STG_E_READFAULT);
  if (!rights->giveTo(to)) failWithSystemError(STG_E_WRITEFAULT);
}

void syncFolder(const std::string& folder) {
  int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0) return;  // a folder that we may change but not read
  DataFile opened(descriptor);
  // A rename lasts through a crash only once its folder is synced. EINVAL comes from file systems
  // that cannot sync a folder and is accepted.
  if (fileCalls.sync(descriptor) && errno != EINVAL) failWithSystemError(STG_E_WRITEFAULT);
}

}  // namespace

// Between the last look at the file and the new one's taking its name nobody else may commit. The lock lies
// on the file that has the name; whoever waited for it looks again which one that is.
class TargetFile::Turn {
 public:
  // Waiting for the lock may outlast another commit, and then the locked file no longer has the
  // name. So the locked file is compared with the one now named, and the loop starts again if they
  // differ. Without a file of that name there is nothing to lock, and descriptor_ stays -1.
  explicit Turn(const TargetFile& target) {
    for (;;) {
      descriptor_ = ::open(target.path_.c_str(), O_RDWR | O_CLOEXEC | O_NONBLOCK | O_NOCTTY);
      if (descriptor_ < 0 && errno == ENOENT) return;
      if (descriptor_ < 0) failWithSystemError(STG_E_WRITEFAULT);
      while (!lock(F_WRLCK) && errno == EINTR) {
      }
      struct stat locked, named;
      bool same = !fstat(descriptor_, &locked) && !stat(target.path_.c_str(), &named) &&
                  locked.st_ino == named.st_ino && locked.st_dev == named.st_dev;
      if (same && isAllowed(target, stampOf(locked))) return;
      // Must come before fail(): when a constructor throws, the destructor of its object does not
      // run, and the descriptor would stay open.
      leave();
      if (same) fail(STG_E_LOCKVIOLATION);
    }
  }
  ~Turn() { leave(); }
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

 private:
  bool lock(short type) {
    struct flock range = {};
    range.l_type = type;
    range.l_whence = SEEK_SET;
    range.l_start = kCommitting;
    range.l_len = 1;
    // This kind of lock belongs to the open file description, not to the process, so two roots in
    // one process also wait for each other.
    return fcntl(descriptor_, F_OFD_SETLKW, &range) == 0;
  }
  // Another file may have the name by now, and its openers may deny us what the old ones allowed.
  bool isAllowed(const TargetFile& target, const Stamp& named) {
    // Size and time do not matter here: a file that was changed in place is still the one that
    // lock_ was acquired on.
    bool ours = named.number == target.stamp_.number && named.device == target.stamp_.device;
    return ours || others_.acquire(descriptor_, sharingOf(target.mode_));
  }
  void leave() {
    if (descriptor_ < 0) return;
    others_.release();
    lock(F_UNLCK);  // a child that is just being started may still hold the description
    closeShared(descriptor_);
    descriptor_ = -1;
  }

  int descriptor_ = -1;
  ShareLock others_;
};

TargetFile::TargetFile(std::string path, uint32_t mode)
    : path_(std::move(path)), folder_(fs::path(path_).parent_path()), mode_(mode) {}

std::unique_ptr<TargetFile> TargetFile::open(const std::string& path, uint32_t mode) {
  std::unique_ptr<TargetFile> target(new TargetFile(behindLinks(path), mode));
  ShareLock lock;
  // O_NONBLOCK keeps the call from waiting at a pipe that nobody writes to; the check for a
  // regular file below then refuses it.
  int flags = (writes(mode) ? O_RDWR : O_RDONLY) | O_NONBLOCK | O_NOCTTY;
  int descriptor = openShared(target->path_, flags, 0, sharingOf(mode), lock);
  if (descriptor < 0 && errno == EBUSY) fail(refusal(mode));
  if (descriptor < 0) failWithSystemError(STG_E_READFAULT);
  auto file = std::make_shared<DataFile>(descriptor);
  struct stat status;
  if (fstat(descriptor, &status) || !S_ISREG(status.st_mode)) fail(STG_E_ACCESSDENIED);
  // A commit makes a new file in this folder and gives it the name, so the right to write the old
  // file is not enough.
  if (writes(mode) && faccessat(AT_FDCWD, target->folder_.c_str(), W_OK | X_OK, AT_EACCESS))
    fail(STG_E_ACCESSDENIED);  // better now than after an hour's work
  target->take(std::move(file), std::move(lock));
  return target;
}

std::unique_ptr<TargetFile> TargetFile::createNew(const std::string& path, uint32_t mode,
                                                  const Write& write) {
  std::unique_ptr<TargetFile> target(new TargetFile(behindLinks(path), mode));
  // Saves writing a whole file in vain. The name can still be taken meanwhile, so becomeNew
  // decides in the end.
  if (!access(target->path_.c_str(), F_OK)) return nullptr;
  FreshFile fresh(target->folder_, 0666);
  write(*fresh.file);
  fresh.file->sync();
  ShareLock lock;
  // Acquired before the file gets its name, so that nobody can open it by that name before the
  // sharing mode holds.
  if (!lock.acquire(fresh.file->descriptor, sharingOf(mode))) fail(refusal(mode));
  if (!fresh.becomeNew(target->path_)) return nullptr;
  target->take(fresh.file, std::move(lock));
  try {
    syncFolder(target->folder_);
  } catch (...) {
    target->remove();
    throw;
  }
  return target;
}

void TargetFile::replace(const Write& write, bool onlyIfCurrent) {
  // Looks once before the costly writing and once more within the turn, where no other committer
  // can slip in between the look and the renaming. Writing outside the turn keeps others waiting
  // only briefly, and if it fails the old file is untouched.
  if (onlyIfCurrent && !isCurrent()) fail(STG_E_NOTCURRENT);
  FreshFile fresh(folder_, 0600);
  write(*fresh.file);
  copyRights(file_->descriptor, fresh.file->descriptor);
  fresh.file->sync();
  ShareLock lock;
  if (!lock.acquire(fresh.file->descriptor, sharingOf(mode_))) fail(refusal(mode_));
  {
    Turn turn(*this);
    if (onlyIfCurrent && !isCurrent()) fail(STG_E_NOTCURRENT);
    fresh.replace(path_);
    take(fresh.file, std::move(lock));
  }
  syncFolder(folder_);
}

void TargetFile::remove() {
  struct stat named;
  if (stat(path_.c_str(), &named)) return;
  Stamp found = stampOf(named);
  // The name may belong to somebody else's file by now, which must stay. Size and time are left
  // out, since our file remains ours after a change.
  if (found.number == stamp_.number && found.device == stamp_.device) unlink(path_.c_str());
}

bool TargetFile::isAt(const std::string& path) const {
  // path_ went through the same steps, so comparing the texts is enough. A path whose folder does
  // not exist throws instead of answering false.
  return behindLinks(path) == path_;
}

bool TargetFile::isCurrent() const {
  struct stat named;
  return !stat(path_.c_str(), &named) && stampOf(named) == stamp_;
}

// lock_ is replaced before file_, while the file of the old lock is still open. The stamp comes
// last, from the descriptor, so it describes this very file whatever the name leads to.
void TargetFile::take(std::shared_ptr<DataFile> file, ShareLock lock) {
  lock_ = std::move(lock);
  file_ = std::move(file);
  struct stat status;
  if (fstat(file_->descriptor, &status)) failWithSystemError(STG_E_READFAULT);
  stamp_ = stampOf(status);
}

TargetFile::Stamp TargetFile::stampOf(const struct ::stat& status) {
  // The time is that of the last change to the content, so renaming the file or changing its
  // rights leaves the stamp equal.
  return {status.st_dev, status.st_ino, status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

}  // namespace vr
