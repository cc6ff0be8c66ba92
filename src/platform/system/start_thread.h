// Starts a thread for work that can also be done without one.
#pragma once
#include <system_error>
#include <thread>
#include <utility>

namespace vr {

// Does nothing if the thread runs already. Answers false if the system has no more threads.
template <class... Work>
bool startThread(std::thread& thread, Work&&... work) {
  if (thread.joinable()) return true;
  try {
    thread = std::thread(std::forward<Work>(work)...);
  } catch (const std::system_error&) {
    return false;
  }
  return true;
}

}  // namespace vr
