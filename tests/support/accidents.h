// What may befall a program while it writes: a full disk, or its death.
#pragma once
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <random>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/storage/data_file.h"

namespace vr {

inline int callsLeft;  // until the disk is full; negative: somebody has met that
inline bool meetsFullDisk() {
  if (callsLeft > 0) {
    --callsLeft;
    return false;
  }
  callsLeft = -1;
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
    realCalls.room,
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

// Kills many processes while they write, always at another moment. Several such rows run side by side, each
// in a process and a folder of its own, where a failure is an exception. Answers whether all rows went well.
class Killing {
 public:
  template <class Row>
  static bool everywhere(const std::string& folder, Row row) {
    std::vector<pid_t> rows;
    for (uint32_t i = 0; i < kRows; ++i) {
      const std::string own = folder + "/" + std::to_string(i) + "/";
      std::filesystem::create_directory(own);
      rows.push_back(inChild([&] {
        Killing killing(i);
        try {
          row(killing, own);
        } catch (const std::exception& failure) {
          fprintf(stderr, "row %u, process %d: %s\n", i, killing.killed_, failure.what());
          _exit(1);
        }
      }));
    }
    bool well = true;
    for (const pid_t process : rows) {
      int status = 1;
      waitpid(process, &status, 0);
      well &= status == 0;
    }
    return well;
  }

  static void need(bool condition, const std::string& otherwise) {
    if (!condition) throw std::runtime_error(otherwise);
  }
  int number() const { return killed_; }  // of the next process
  bool goesOn() const { return killed_ < kEach; }

  // Processor time, so that it takes no longer when others are busy.
  using Time = std::chrono::nanoseconds;
  static Time used() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return std::chrono::seconds(now.tv_sec) + Time(now.tv_nsec);
  }

  // Starts work(ready). It is killed when it has worked about so long, or less, since it called ready().
  template <class Work>
  void kill(Time latest, Work work) {
    const Time rest = latest * (random_() % 1000) / 1000 + Time(1);
    const pid_t process = inChild([&] { work([&] { dieAfter(rest); }); });
    int status = 0;
    waitpid(process, &status, 0);
    need(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL, "it ended by itself");
    ++killed_;
  }

 private:
  static constexpr uint32_t kRows = 4;
  static constexpr int kEach = 250;
  explicit Killing(uint32_t seed) : random_(seed + 1) {}
  static void dieAfter(Time rest) {
    sigevent death{};
    death.sigev_notify = SIGEV_SIGNAL;
    death.sigev_signo = SIGKILL;
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(rest);
    const itimerspec when{{}, {seconds.count(), (rest - seconds).count()}};
    timer_t timer{};
    need(!timer_create(CLOCK_PROCESS_CPUTIME_ID, &death, &timer) && !timer_settime(timer, 0, &when, nullptr),
         "there is no timer");
  }
  std::minstd_rand random_;
  int killed_ = 0;
};

}  // namespace vr
