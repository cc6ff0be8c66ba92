#include "platform/system/share_lock.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <random>
#include <thread>
#include <vector>

namespace vr {
namespace {

// One byte for each of the four modes, twice: an opener first claims its modes, then looks whom it disturbs,
// then settles. Bytes are only ever locked shared, so read-only files will do and openers of one mode never
// meet; that somebody holds a byte is seen by asking whether it could be locked alone.
//
//   kEndOfData + 0..3   claimed: reads, writes, deniesReading, deniesWriting
//   kEndOfData + 4..7   settled: the same
//
// Of two who come at once at least one sees the other's claim; it steps back and tries again. Only a settled
// opener refuses another, so two that come together are never both sent away.
constexpr int kModes = 4;
constexpr off_t kClaimed = off_t(kEndOfData), kSettled = kClaimed + kModes;
constexpr auto kPatience = std::chrono::seconds(2);

bool lockByte(int descriptor, short type, off_t at, off_t count = 1) {
  struct flock lock = {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  lock.l_start = at;
  lock.l_len = count;
  return fcntl(descriptor, F_OFD_SETLK, &lock) == 0;
}

bool lockModes(int descriptor, uint8_t mode, off_t first) {
  for (int i = 0; i < kModes; ++i)
    if (mode >> i & 1 && !lockByte(descriptor, F_RDLCK, first + i)) return false;
  return true;
}

bool heldByOthers(int descriptor, uint8_t modes, off_t first) {
  for (int i = 0; i < kModes; ++i) {
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = first + i;
    lock.l_len = 1;
    if (modes >> i & 1 && fcntl(descriptor, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK) return true;
  }
  return false;
}

constexpr uint8_t conflictsOf(uint8_t mode) {  // reading meets deniesReading, and so on: two places apart
  return uint8_t((mode << 2 | mode >> 2) & 15);
}

// Whether the file has locks that belong to some process, and not to an open description.
bool hasLocksOfProcesses(int descriptor) {
  constexpr pid_t kOfDescription = -1;
  struct flock lock = {};
  lock.l_type = F_WRLCK;
  lock.l_whence = SEEK_SET;
  lock.l_len = off_t(kEndOfData);
  return fcntl(descriptor, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK && lock.l_pid != kOfDescription;
}

// Whether this process has locks that end with any descriptor of the file that it closes. fcntl() tells of
// one lock only, and another process's can hide ours. So each of our descriptors of the file is asked for its
// own.
bool hasOwnLocks(int descriptor) {
  struct stat file, other;
  if (!hasLocksOfProcesses(descriptor) || fstat(descriptor, &file)) return false;
  std::error_code failure;
  std::filesystem::directory_iterator entry("/proc/self/fdinfo", failure);
  for (; !failure && entry != std::filesystem::directory_iterator(); entry.increment(failure)) {
    const int number = std::atoi(entry->path().filename().c_str());
    if (fstat(number, &other) || other.st_ino != file.st_ino || other.st_dev != file.st_dev) continue;
    std::ifstream info(entry->path());
    for (std::string line; std::getline(info, line);)
      if (line.starts_with("lock:") && line.find("POSIX") != line.npos) return true;
  }
  return bool(failure);  // Without the list, there may be some.
}

}  // namespace

int closeShared(int descriptor) {
  static std::mutex mutex;
  static auto& waiting = *new std::vector<int>;  // Files are closed until the program has ended.
  {
    const std::lock_guard lock(mutex);
    const auto unlocked = std::partition(waiting.begin(), waiting.end(), hasOwnLocks);
    std::for_each(unlocked, waiting.end(), close);
    waiting.erase(unlocked, waiting.end());
    if (hasOwnLocks(descriptor)) {
      waiting.push_back(descriptor);
      return 0;
    }
  }
  return close(descriptor);
}

ShareLock& ShareLock::operator=(ShareLock&& other) noexcept {
  if (this == &other) return *this;
  release();
  descriptor_ = std::exchange(other.descriptor_, -1);
  owner_ = other.owner_;
  mode_ = std::exchange(other.mode_, 0);
  return *this;
}

bool ShareLock::acquire(int descriptor, uint8_t mode) {
  release();
  uint8_t conflicts = conflictsOf(mode);
  auto until = std::chrono::steady_clock::now() + kPatience;
  for (;;) {
    bool canLock = lockModes(descriptor, mode, kClaimed);
    if (!canLock) {  // network and user-space file systems may have no locks
      lockByte(descriptor, F_UNLCK, kClaimed, 2 * kModes);
      return true;
    }
    bool crowded = heldByOthers(descriptor, conflicts, kClaimed);
    if (heldByOthers(descriptor, conflicts, kSettled)) break;
    if (!crowded) {
      lockModes(descriptor, mode, kSettled);
      lockByte(descriptor, F_UNLCK, kClaimed, kModes);
      descriptor_ = descriptor;
      owner_ = getpid();
      mode_ = mode;
      return true;
    }
    if (std::chrono::steady_clock::now() > until) break;
    lockByte(descriptor, F_UNLCK, kClaimed, kModes);
    thread_local std::minstd_rand random{std::random_device{}()};
    std::this_thread::sleep_for(std::chrono::microseconds(50 + random() % 1000));
  }
  lockByte(descriptor, F_UNLCK, kClaimed, kModes);
  return false;
}

void ShareLock::release() {
  // Said aloud and not left to close(): a child that is just being started may still hold the description.
  if (descriptor_ >= 0 && owner_ == getpid()) lockByte(descriptor_, F_UNLCK, kClaimed, 2 * kModes);
  descriptor_ = -1;
  mode_ = 0;
}

int openShared(const std::string& path, int flags, uint32_t rights, uint8_t mode, ShareLock& lock) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    int descriptor = open(path.c_str(), (flags & ~O_TRUNC) | O_CLOEXEC, rights);
    if (descriptor < 0) return -1;
    auto fail = [&](int error) {
      lock.release();
      closeShared(descriptor);
      errno = error;
      return -1;
    };
    struct stat opened, named;
    if (fstat(descriptor, &opened)) return fail(errno);
    if (!S_ISREG(opened.st_mode)) return descriptor;  // a device or a pipe is nobody's alone
    if (!lock.acquire(descriptor, mode)) return fail(EBUSY);
    if (stat(path.c_str(), &named) || named.st_ino != opened.st_ino || named.st_dev != opened.st_dev) {
      fail(EBUSY);  // replaced or removed between open and lock
      continue;
    }
    if (flags & O_TRUNC && opened.st_size && ftruncate(descriptor, 0)) return fail(errno);
    return descriptor;
  }
  errno = EBUSY;
  return -1;
}

}  // namespace vr
