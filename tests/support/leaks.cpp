#include "support/leaks.h"

#include <chrono>
#include <filesystem>
#include <iterator>
#include <thread>

// The system's font library keeps its configuration until the process ends.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n";
}

namespace vr {

void letThreadsEnd() {
#ifdef __SANITIZE_ADDRESS__
  auto count = [] {
    std::error_code ignored;
    return std::distance(std::filesystem::directory_iterator("/proc/self/task", ignored), {});
  };
  auto before = count();
  for (int same = 0, looks = 0; same < 5 && looks < 200; looks++) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    auto now = count();
    same = now == before ? same + 1 : 0;
    before = now;
  }
#endif
}

}  // namespace vr
