// What may befall a program while it writes: a full disk, or its death.
#pragma once
#include <unistd.h>

#include <cerrno>

#include "platform/storage/data_file.h"

namespace vr {

inline int callsLeft;  // the call that meets a full disk; negative: none
inline bool meetsFullDisk() {
  if (callsLeft-- != 0) return false;
  errno = ENOSPC;
  return true;
}
inline const FileCalls realCalls = fileCalls;
inline const FileCalls failingCalls = {
    realCalls.open,
    [](int f, const void* from, size_t size, off_t at) -> ssize_t {
      if (!callsLeft && size > 1000) {  // a part still fits
        size /= 2;
        ++callsLeft;
      }
      return meetsFullDisk() ? -1 : realCalls.write(f, from, size, at);
    },
    [](int f) { return meetsFullDisk() ? -1 : realCalls.sync(f); },
    [](int f, const char* name) { return meetsFullDisk() ? -1 : realCalls.link(f, name); },
    [](const char* from, const char* to) { return meetsFullDisk() ? -1 : realCalls.rename(from, to); },
};
struct FullDisk {
  explicit FullDisk(int call) {
    callsLeft = call;
    fileCalls = failingCalls;
  }
  ~FullDisk() { fileCalls = realCalls; }
};

struct WithoutSync {  // for tests that commit often and in which only processes die
  WithoutSync() {
    fileCalls.sync = [](int) {
      return 0;
    };
  }
  ~WithoutSync() { fileCalls = realCalls; }
};

// Runs work in a child process, which ends without cleaning up.
template <class Work>
pid_t inChild(Work work) {
  pid_t child = fork();
  if (child) return child;
  try {
    work();
    _exit(0);
  } catch (...) {
    _exit(1);
  }
}

}  // namespace vr
