#include "support/slow_clock.h"

#include <dlfcn.h>

#include <atomic>
#include <ctime>

#include "platform/system/time.h"

namespace vr {
namespace {

constexpr int64_t kSecond = 1'000'000'000;
std::atomic<int64_t> look{0}, lost{0};  // nanoseconds

const void* libraryOf(const void* code) {
  Dl_info found;
  return dladdr(code, &found) ? found.dli_fbase : nullptr;
}

}  // namespace

// The time that was lost stays so: no clock goes back.
SlowClock::SlowClock(uint32_t millisecondsALook) {
  look = int64_t(millisecondsALook) * 1'000'000;
}
SlowClock::~SlowClock() {
  look = 0;
}

}  // namespace vr

// Takes the place of the system's function in this program and its libraries. Benchmarks have it too, and ask
// the time for each record: the system's own function is many times as fast as the call of the kernel.
extern "C" __attribute__((visibility("default"))) int clock_gettime(clockid_t clock,
                                                                    timespec* time) noexcept {
  using namespace vr;
  static const auto ofSystem = reinterpret_cast<decltype(&clock_gettime)>(dlsym(RTLD_NEXT, "clock_gettime"));
  const int status = ofSystem(clock, time);
  if (status || clock != CLOCK_MONOTONIC || (!look && !lost)) return status;
  static const void* const own = libraryOf(reinterpret_cast<const void*>(&GetTickCount));
  if (libraryOf(__builtin_return_address(0)) != own) return status;
  const int64_t nanoseconds = time->tv_nsec + (lost += look);
  time->tv_sec += nanoseconds / kSecond;
  time->tv_nsec = nanoseconds % kSecond;
  return status;
}
