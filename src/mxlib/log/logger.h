// The object behind log.h: it finds the logging libraries, filters events and hands them on.
#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "mxlib/log/logging_library.h"

namespace vr {

SString onOneLine(const SString&);  // Each carriage return and line feed becomes a space.

class SLogImp {
 public:
  static constexpr uint32_t kDefaultThreshold = EVENTLOG_WARNING_TYPE;

  explicit SLogImp(SString serverName = {}) : source_{.serverName = std::move(serverName)} {}
  ~SLogImp() { Term(); }

  // Binds the libraries. An empty path is that of the running program, and the threshold counts unless one
  // was set. Only the first call does this and answers true. Other threads wait for it; what it logs itself
  // is dropped. `initFlag` is only handed on to the libraries' own Init.
  bool Init(const SString& modulePath, uint32_t threshold, bool initFlag);
  // Ends and unloads the libraries, once they have taken the events that are under way. One that takes too
  // long for that stays loaded, with the others. Later events are dropped.
  void Term();

  bool HasThreshold() const { return thresholdSet_; }
  uint32_t GetThreshold() const { return threshold_; }
  void SetThreshold(uint32_t);

  // Logging answers false only if a library threw.
  bool Error(SLogEvent);
  bool Audit(SLogEvent);

 private:
  class UnderWay;
  bool RegisterEventSource(const SString& moduleName);
  void ReadLevelFromEnvironment(const SString& moduleName);
  std::vector<SString> registeredPaths() const;
  std::unique_ptr<SLoggingDLL> bind(const SString& path, const SString& modulePath, bool initFlag) const;
  bool deliver(SLogEvent&, void (SLoggingDLL::*dispatch)(const SLogEvent&) const) const;

  SEventSource source_;
  std::recursive_mutex initLock_;
  bool started_ = false;  // under the lock
  std::atomic<bool> initialised_ = false, thresholdSet_ = false;
  std::atomic<int> eventsUnderWay_ = 0;
  std::atomic<uint32_t> threshold_ = kDefaultThreshold;
  // While `initialised_` is set or an event is under way, the libraries do not change.
  std::vector<std::unique_ptr<SLoggingDLL>> libraries_;
};

}  // namespace vr
