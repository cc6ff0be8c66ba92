// Waits for a server that is still executing a query, while the thread's windows go on working.
#pragma once
#include <algorithm>
#include <atomic>

#include "database/access/users_options.h"
#include "database/drivers/sql_query.h"
#include "platform/system/thread.h"
#include "platform/system/time.h"

namespace vr {

class DBReadCancel final : public SQLQueryProgress {
 public:
  // Any thread may ask for the stop. It counts until Reset.
  void Request() { requested_.SetEvent(); }
  void Reset() { requested_.ResetEvent(); }
  bool IsWaiting() const { return waiting_ > 0; }

  bool IsEnabled() const override { return true; }
  uint32_t GetTimeout() const override { return kTimeoutMilliseconds; }
  void SetWaiting(bool waiting) override {
    waiting_ += waiting ? 1 : -1;
    begun_ = GetTickCount();
  }
  bool WaitForCancel() override {
    const DBUsersOptionsScope options;
    // The end of a query is noticed only when the windows' turn is over. So a turn is short at first: an
    // eighth of the time that the query has taken so far.
    const uint32_t turn = std::clamp((GetTickCount() - begun_) / 8, 1u, kTimeoutMilliseconds);
    return waitServingWindows({&requested_}, turn) == 0;  // 0 is the place of the event; -1 is no request.
  }

 private:
  static constexpr uint32_t kTimeoutMilliseconds = 50;  // The driver and the windows take turns.

  CEvent requested_{/*manualReset=*/true};
  std::atomic<int> waiting_ = 0;  // Windows may begin another read meanwhile.
  uint32_t begun_ = 0;
};

}  // namespace vr
