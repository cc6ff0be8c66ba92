// Locks on files that a thread holds while it reads, so that all its reads can share them, whichever library
// they belong to.
//
// SQLite needs this: while a thread waits to write to a file, nobody in the process can begin to read it, and
// the thread waits for those who have begun. If one of these needed another read, neither would ever go on.
#pragma once
#include <cstdint>
#include <memory>
#include <utility>

namespace vr {

using FileNumbers = std::pair<uint64_t, uint64_t>;  // the numbers of its device and of the file there

class ThreadLock {
 public:
  // The thread's reads can share the lock while this is there. It is held until all copies of `lock` are
  // gone.
  ThreadLock(uint32_t threadId, FileNumbers file, std::shared_ptr<void> lock);
  ~ThreadLock();
  ThreadLock(const ThreadLock&) = delete;

  // Null when the thread shares no lock on the file.
  static std::shared_ptr<void> Find(uint32_t threadId, FileNumbers file);

 private:
  const uint32_t threadId_;
  const FileNumbers file_;
  const std::shared_ptr<void> lock_;
};

}  // namespace vr
