#include "platform/print/whole_file.h"

#include <fcntl.h>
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

std::string besideName(const std::string& folder) {
  static thread_local std::random_device random;
  return folder + "/.~vr" + std::to_string(uint64_t(random()) << 32 | random());
}
std::string ownName(int descriptor) {
  return "/proc/self/fd/" + std::to_string(descriptor);
}

}  // namespace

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
  // Without /proc a nameless file could not get its name later.
  if (descriptor_ >= 0 && access(ownName(descriptor_).c_str(), F_OK)) close(std::exchange(descriptor_, -1));
  if (descriptor_ < 0) {  // a file system that knows no nameless files
    temporary_ = besideName(folder_);
    descriptor_ = open(temporary_.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0666);
    if (descriptor_ < 0) {
      temporary_.clear();
      // The folder is missing; ENOENT would blame the file, which is yet to be written.
      return errno == ENOENT ? ENOTDIR : errno;
    }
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

int WholeFile::seek(int origin, int64_t offset, uint64_t& position) {
  flush();
  const off_t reached = error_ ? -1 : lseek(descriptor_, off_t(offset), origin);
  if (reached < 0) return error_ ? error_.load() : errno;
  position = uint64_t(reached);
  return 0;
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
  if (temporary_.empty()) {  // A nameless file can only get a free name, so it replaces none at once.
    std::string name = besideName(folder_);
    if (linkat(AT_FDCWD, ownName(descriptor_).c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW))
      return errno;
    temporary_ = name;
  }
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
  if (descriptor_ >= 0) close(std::exchange(descriptor_, -1));
  if (!temporary_.empty()) unlink(std::exchange(temporary_, {}).c_str());
}

}  // namespace vr
