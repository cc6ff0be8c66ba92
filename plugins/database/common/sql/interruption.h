// A statement that works on a thread of its own, so that its caller can end it.
#pragma once
#include <chrono>
#include <functional>
#include <future>

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

// Waits until the work has ended, and drops its result.
template <class Result>
void interrupt(Connection& connection, std::future<Result>& work) {
  // An interruption that comes between two statements is lost, so it is repeated.
  constexpr std::chrono::milliseconds kTimeToEnd(50), kTimeToAnswer(3000);
  const auto begun = std::chrono::steady_clock::now();
  while (work.valid()) {
    connection.interrupt();
    if (std::chrono::steady_clock::now() - begun > kTimeToAnswer) connection.hangUp();
    if (work.wait_for(kTimeToEnd) == std::future_status::ready) work = {};
  }
}

using StopCheck = std::function<bool()>;

// Runs the work on the connection, and answers its result. Meanwhile it asks this thread several times a
// second whether to stop, and then throws Failure with DriverCode::UserCancelled.
template <class Work>
auto runUnlessStopped(Connection& connection, const StopCheck& shouldStop, Work work) {
  constexpr std::chrono::milliseconds kTimeBetweenChecks(50);
  struct Running {
    Connection& connection;
    std::future<std::invoke_result_t<Work>> work;
    ~Running() { interrupt(connection, work); }
  } running{connection, std::async(std::launch::async, std::move(work))};
  while (running.work.wait_for(kTimeBetweenChecks) != std::future_status::ready)
    if (shouldStop()) throw Failure(DriverCode::UserCancelled, "");
  return running.work.get();
}

}  // namespace vr::sql
