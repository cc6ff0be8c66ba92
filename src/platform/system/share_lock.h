// Who may open a file beside whom: between processes and within one. Every opener says what it does and what
// it lets no other do; one that conflicts with those who are there is refused. A process that dies leaves
// nothing behind.
//
// It stands on locks of open file descriptions, each on one byte far beyond any data, so data are never
// locked.
#pragma once
#include <cstdint>
#include <string>
#include <utility>

namespace vr {

class ShareLock {
 public:
  enum Mode : uint8_t { reads = 1, writes = 2, deniesReading = 4, deniesWriting = 8 };  // joined by |

  ShareLock() = default;
  ~ShareLock() { release(); }
  ShareLock(ShareLock&& other) noexcept { *this = std::move(other); }
  ShareLock& operator=(ShareLock&& other) noexcept;

  // False when another opener conflicts. The descriptor must be open for reading (and may be for writing); it
  // stays the caller's and must outlive the lock. A file system without locks lets everybody in.
  [[nodiscard]] bool acquire(int descriptor, uint8_t mode);
  void release();
  uint8_t mode() const { return mode_; }  // 0: holds nothing

 private:
  int descriptor_ = -1;
  int owner_ = 0;  // the process; a forked child must not take away its parent's locks
  uint8_t mode_ = 0;
};

// Opens a file as open() does (O_CLOEXEC is added) and locks it. Answers the descriptor, or -1 with errno:
// EBUSY is a sharing violation. Holds out while another process replaces the file by a new one of the same
// name. O_TRUNC acts only once the lock is held, so a refused opener changes nothing.
int openShared(const std::string& path, int flags, uint32_t rights, uint8_t mode, ShareLock& lock);

// Closes a descriptor as close() does, but spares the locks that the process has on the file by other means:
// a database that reads or writes it has such, and close() would end them all. Until they are gone, the
// descriptor stays open.
int closeShared(int descriptor);

// No lock of a file's data reaches this position.
constexpr uint64_t kEndOfData = 0x7FFF'FFFF'FFFF'0000;

}  // namespace vr
