// How many records a job may read, and for how long. What reaches a limit ends early, and is no failure.
#pragma once
#include "platform/system/time.h"

namespace vr {

struct ReadLimitTracker {
  uint32_t recordLimit = 0, timeLimit = 0;  // 0 for none; the time in milliseconds
  uint32_t startTick = GetTickCount();

  // ---- How far the job is. A record counts while it is read, and again when it prints.
  struct Counts {
    uint32_t records = 0, passed = 0;  // `passed`: those that the selection has taken
  };
  Counts read, printed;
  uint32_t elapsed = 0;
  bool limitHit = false;

  void UpdateElapsed() { elapsed = GetTickCount() - startTick; }
  bool IsTimeOver() const { return timeLimit && elapsed > timeLimit; }
  bool IsLimitReached() const { return IsTimeOver() || (recordLimit && read.records > recordLimit); }
};

}  // namespace vr
