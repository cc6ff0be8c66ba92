#include "mxlib/log/assertion.h"

#include "mxlib/log/log.h"

namespace vr {
namespace {

// Delivering an event has tests of its own, which would otherwise report each other without end.
struct AssertionUnderWay {
  AssertionUnderWay() { active = true; }
  ~AssertionUnderWay() { active = false; }
  static inline thread_local bool active = false;
};

}  // namespace

bool SAssert(bool holds, const char* expression, const char* explanation, const char* file, int line) {
  if (holds || AssertionUnderWay::active) return holds;
  AssertionUnderWay underWay;
  LogEvent(EVENTLOG_ERROR_TYPE, kLibraryCategory, mxmessage::assertionFailed,
           {file, std::to_string(line).c_str(), expression, explanation});
  return false;
}

}  // namespace vr
