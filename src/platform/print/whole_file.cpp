#include "platform/print/whole_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <random>

#include "platform/system/file.h"
#include "platform/system/file_rights.h"

namespace vr {
namespace {

constexpr size_t kBuffer = 1 << 18;
constexpr std::string_view kBeside = "/.~vr";

std::string ownName(int descriptor) {
  return "/proc/self/fd/" + std::to_string(descriptor);
}

bool isNamed(int descriptor, const std::string& name) {
  struct stat opened, named;
  return !fstat(descriptor, &opened) && !lstat(name.c_str(), &named) && opened.st_ino == named.st_ino &&
         opened.st_dev == named.st_dev;
}

// Who lives holds a lock on the file that he writes.
bool removeAbandoned(const std::string& name) {
  const int found = open(name.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
  if (found < 0) return false;
  const bool isRemoved = !flock(found, LOCK_EX | LOCK_NB) && isNamed(found, name) && !unlink(name.c_str());
  close(found);
  return isRemoved;
}

}  // namespace

// The name beside a file is always the same one, so that what a dying process left there goes with the next
// file. While another process uses it, or where it is too long, it is one that nobody else has.
int WholeFile::takeNameBeside(const std::function<int(const std::string&)>& take) {
  std::string name = folder_ + std::string(kBeside) + path_.substr(path_.rfind('/') + 1);
  int error = take(name);
  if (error == EEXIST && removeAbandoned(name)) error = take(name);
  if (error) {
    std::random_device random;
    name = folder_ + std::string(kBeside) + std::to_string(uint64_t(random()) << 32 | random());
    error = take(name);
  }
  if (!error) temporary_ = name;
  return error;
}

int WholeFile::create(const std::string& path) {
  std::error_code failure;
  // A link stays a link. Of a new file in the current folder only an absolute name has a folder.
  std::filesystem::path target =
      std::filesystem::weakly_canonical(std::filesystem::absolute(path, failure), failure);
  if (failure) return failure.value();  // such as a folder that others keep to themselves
  if (target.empty()) return ENOENT;
  path_ = target;
  folder_ = target.parent_path();
  struct stat old {};
  bool exists = !stat(path_.c_str(), &old);
  if (exists && !S_ISREG(old.st_mode))
    return S_ISDIR(old.st_mode) ? EISDIR : EACCES;  // never replace a device
  if (exists && access(path_.c_str(), W_OK)) return errno;

  descriptor_ = open(folder_.c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0666);
  if (descriptor_ >= 0 && access(ownName(descriptor_).c_str(), F_OK)) close(std::exchange(descriptor_, -1));
  if (descriptor_ >= 0) {
    flock(descriptor_, LOCK_EX | LOCK_NB);
  } else {  // a file system that knows no nameless files
    const int error = takeNameBeside([this](const std::string& name) {
      descriptor_ = open(name.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0666);
      if (descriptor_ < 0) return errno;
      // Before it is locked, another process may take it for an abandoned one.
      const bool isTaken = flock(descriptor_, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK;
      if (!isTaken && isNamed(descriptor_, name)) return 0;
      close(std::exchange(descriptor_, -1));
      return EEXIST;
    });
    if (error) return error;
  }
  if (exists) {
    const std::optional<FileRights> rights = FileRights::of(path_);
    if (!rights || !rights->giveTo(descriptor_)) return errno;
  }
  buffer_.reserve(kBuffer);
  return 0;
}

void WholeFile::write(std::string_view bytes) {
  size_ += bytes.size();
  if (error_) return;
  if (buffer_.size() + bytes.size() > kBuffer) flush();
  buffer_ += bytes;
  if (buffer_.size() > kBuffer) flush();
}

void WholeFile::flush() {
  for (std::string_view left = buffer_; !left.empty() && !error_;) {
    ssize_t written = ::write(descriptor_, left.data(), left.size());
    if (written >= 0) {
      left.remove_prefix(size_t(written));
    } else if (errno != EINTR) {
      error_ = errno;
    }
  }
  buffer_.clear();
}

int WholeFile::giveName(bool replaces) {
  if (temporary_.empty()) {
    const int error = takeNameBeside([this](const std::string& name) {
      const std::string own = ownName(descriptor_);
      return linkat(AT_FDCWD, own.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) ? errno : 0;
    });
    if (error) return error;
  }
  // On some network folders other computers do not see the lock, and may have taken the name for their file.
  if (!isNamed(descriptor_, temporary_)) return ENOENT;
  if (replaces) {
    if (rename(temporary_.c_str(), path_.c_str())) return errno;
  } else {
    try {
      renameFile(temporary_, path_);
    } catch (const CFileException& e) {
      return e.osError;
    }
  }
  temporary_.clear();
  return 0;
}

int WholeFile::finish(const std::function<std::string()>& nextName) {
  flush();
  if (!error_ && fsync(descriptor_)) error_ = errno;
  if (!error_) error_ = giveName(!nextName);
  while (nextName && error_ == EEXIST) {
    path_ = nextName();
    error_ = giveName(false);
  }
  int result = error_;
  abandon();
  if (!result) {  // the new name lasts too
    int folder = open(folder_.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0) {
      fsync(folder);
      close(folder);
    }
  }
  return result;
}

void WholeFile::abandon() {
  // While it is locked: afterwards the name may be another process's.
  if (!temporary_.empty() && isNamed(descriptor_, temporary_)) unlink(temporary_.c_str());
  temporary_.clear();
  if (descriptor_ >= 0) close(std::exchange(descriptor_, -1));
}

}  // namespace vr
