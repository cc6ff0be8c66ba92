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
  void Term();  // Ends and unloads the libraries. Later events are dropped.

  bool HasThreshold() const { return thresholdSet_; }
  uint32_t GetThreshold() const { return threshold_; }
  void SetThreshold(uint32_t);

  // Logging answers false only if a library threw.
  bool Error(SLogEvent);
  bool Audit(SLogEvent);

 private:
  bool RegisterEventSource(const SString& moduleName);
  void ReadLevelFromEnvironment(const SString& moduleName);
  std::vector<SString> registeredPaths() const;
  std::unique_ptr<SLoggingDLL> bind(const SString& path, const SString& modulePath, bool initFlag) const;
  bool hasLibraries() const { return initialised_ && !libraries_.empty(); }
  bool deliver(SLogEvent&, void (SLoggingDLL::*dispatch)(const SLogEvent&) const) const;

  SEventSource source_;
  std::recursive_mutex initLock_;
  bool started_ = false;  // under the lock
  std::atomic<bool> initialised_ = false, thresholdSet_ = false;
  std::atomic<uint32_t> threshold_ = kDefaultThreshold;
  std::vector<std::unique_ptr<SLoggingDLL>> libraries_;  // They do not change between Init and Term.
};

}  // namespace vr
