/*
 * Binds the registered logging libraries once, then passes each accepted event to them in turn.
 * Init settles the threshold, names the event source, collects the library paths from the registry
 * and only then sets `initialised_`, which opens the way for events. Error and Audit hold an
 * UnderWay while they work; Term clears the flag and waits for that count to reach zero before it
 * unloads anything. Trouble with one library goes to the event log and does not keep the others
 * from working.
 */
#include "mxlib/log/logger.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>
#include <utility>

#include "mxlib/log/assertion.h"
#include "mxlib/system/helpers.h"
#include "mxlib/system/registry_key.h"
#include "mxlib/system/res_manager.h"

namespace vr {
namespace {

constexpr char kLoggingKey[] = "Brenlow Logging";
constexpr char kEventLogKey[] = "System\\CurrentControlSet\\Services\\EventLog\\Application\\";

SString hostProgramPath() {
  std::error_code unknown;
  return std::filesystem::read_symlink("/proc/self/exe", unknown).string();
}

// The whole text must be a number that fits: "31" gives 31, while "31 ", "-1", an empty text and
// "4294967296" give `otherwise`.
uint32_t numberOr(std::string_view text, uint32_t otherwise) {
  uint32_t number;
  auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  return fault == std::errc() && end == text.data() + text.size() ? number : otherwise;
}

}  // namespace

SString onOneLine(const SString& text) {
  std::string line = text.native();
  std::ranges::replace(line, '\r', ' ');
  std::ranges::replace(line, '\n', ' ');
  return line;
}

// ---- start and end

bool SLogImp::Init(const SString& modulePath, uint32_t threshold, bool initFlag) {
  if (initialised_) return false;
  // The lock is recursive because code that runs inside Init may log, which calls Init again on
  // the same thread. That call finds `started_` set and returns, and its event is dropped as
  // `initialised_` is still false.
  std::lock_guard lock(initLock_);
  // Term leaves `started_` set, so a late event does not start an ended logger again.
  if (std::exchange(started_, true)) return false;
  if (!thresholdSet_) SetThreshold(threshold);
  SString module = modulePath.isEmpty() ? hostProgramPath() : modulePath;
  SString moduleName = SplitPath(module).name;
  SResManager::Init();
  if (RegisterEventSource(moduleName)) {
    ReadLevelFromEnvironment(moduleName);
    std::vector<SString> paths = registeredPaths();
    if (paths.empty()) source_.Report(EVENTLOG_ERROR_TYPE, mxmessage::noLoggingLibrary);
    for (auto& path : paths)
      if (auto library = bind(path, module, initFlag)) libraries_.push_back(std::move(library));
  }
  // Set last: from here on other threads read `libraries_` without a lock.
  initialised_ = true;
  return true;
}

// Answers false if logging is not configured on this machine.
bool SLogImp::RegisterEventSource(const SString& moduleName) {
  source_.name = SString("Brenlow_") + moduleName;
  SRegistryKey logging(kLoggingKey, kMakerKey), source(source_.name, kEventLogKey);
  if (!logging.Exists()) return false;
  // Getting a value with a default stores that where there is none, so the answers are not needed.
  auto passOn = [&](const char* name, uint32_t usual) {
    // The number under the logging key is only the default for the source key, so a value that the
    // source already has stays.
    source.GetString(name, numberOr(logging.GetString(name, usual).native(), usual));
  };
  passOn("CategoryCount", 22);
  passOn("TypesSupported", 31);  // all but debug events
  for (const char* name : {"CategoryMessageFile", "EventMessageFile"})
    source.GetString(name, SResManager::GetLibraryPath());
  return true;
}

// The variable holds a threshold, not a verbosity: 4 lets errors, warnings and informations
// through, whereas verbosity 4 would mean threshold 8. A text that is no number changes nothing.
void SLogImp::ReadLevelFromEnvironment(const SString& moduleName) {
  if (const char* level = getenv((moduleName + "_logLevel").c_str()))
    threshold_ = numberOr(level, threshold_);
}

std::vector<SString> SLogImp::registeredPaths() const {
  std::vector<SString> paths;
  for (SRegistrySubkeyIterator keys({kLoggingKey, kMakerKey}); !keys.IsAtEnd(); keys.Next()) {
    SRegistryKey key(SString(kLoggingKey) + "\\" + keys.GetName(), kMakerKey);
    for (SRegistryValueIterator values(key); !values.IsAtEnd(); values.Next()) {
      if (values.GetName() != "DLLPath") continue;
      if (SString path = values.GetData(); !path.isEmpty())
        paths.push_back(path);
      else
        source_.Report(EVENTLOG_WARNING_TYPE, mxmessage::loggingPathEmpty, {keys.GetName()});
    }
  }
  return paths;
}

// Answers null, after a report, if the library cannot be used.
std::unique_ptr<SLoggingDLL> SLogImp::bind(const SString& path, const SString& modulePath,
                                           bool initFlag) const {
  try {
    auto library = std::make_unique<SLoggingDLL>(path, source_);
    // Null needs no further report in this case: the constructor has reported missing entries, and
    // Init a refusal.
    if (library->IsLoaded() && library->Init(initFlag, modulePath)) return library;
  } catch (const std::bad_alloc&) {
    source_.Report(EVENTLOG_ERROR_TYPE, mxmessage::loggingMemoryFull);
  } catch (...) {
    source_.Report(EVENTLOG_WARNING_TYPE, mxmessage::loggingLibraryNotLoaded, {path});
  }
  return nullptr;
}

void SLogImp::Term() {
  constexpr auto kPatience = std::chrono::seconds(1);
  // Cleared before the wait, so that events which begin later are not counted and the wait can
  // end.
  initialised_ = false;
  const auto end = std::chrono::steady_clock::now() + kPatience;
  while (eventsUnderWay_) {
    // Gives up with the libraries in place, since a thread may still be running in one of them.
    if (std::chrono::steady_clock::now() > end) return;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  // Taking the list out first lets a second Term, such as the destructor's, find nothing to end.
  for (auto& library : std::exchange(libraries_, {})) {
    try {
      library->Term();
    } catch (...) {
      source_.Report(EVENTLOG_WARNING_TYPE, mxmessage::loggingLibraryNotClosed, {library->GetName()});
    }
    library.reset();
  }
}

// ---- events

// An event that is being logged. False if there is no library for it.
class SLogImp::UnderWay {
 public:
  explicit UnderWay(SLogImp& logger) : logger_(logger), counted_(logger.initialised_) {
    if (counted_) ++logger_.eventsUnderWay_;
  }
  ~UnderWay() {
    if (counted_) --logger_.eventsUnderWay_;
  }
  // Term may have begun before the event was counted.
  explicit operator bool() const { return counted_ && logger_.initialised_ && !logger_.libraries_.empty(); }

 private:
  SLogImp& logger_;
  // Fixed at the start, so that the destructor takes back exactly what was added, even if Term
  // clears the flag meanwhile.
  const bool counted_;
};

void SLogImp::SetThreshold(uint32_t threshold) {
  threshold_ = threshold;
  thresholdSet_ = true;
}

bool SLogImp::Error(SLogEvent event) {
  constexpr uint16_t kShowDialog = 8;  // Audits, of which one type has this bit too, do not come here.
  const UnderWay underWay(*this);
  if (!underWay) return true;
  SAssert(!(event.type & kShowDialog), "(eventType & 8) == 0",
          "Show Dialog is no longer supported in this version.\n");
  // Type 10, a warning with the dialog bit, goes on as 2.
  event.type &= ~kShowDialog;
  SAssert(isErrorType(event.type),
          "((eventType == EVENTLOG_ERROR_TYPE) || (eventType == EVENTLOG_WARNING_TYPE) || "
          "(eventType == EVENTLOG_DEBUG_TYPE) || (eventType == EVENTLOG_INFORMATION_TYPE)) != 0",
          "Unknown event type in error reporting\n");
  // An event above the threshold counts as success: with threshold 2, an information (4) answers
  // true undelivered.
  return event.type > threshold_ || deliver(event, &SLoggingDLL::Error);
}

bool SLogImp::Audit(SLogEvent event) {
  const UnderWay underWay(*this);
  if (!underWay) return true;
  SAssert(isAuditType(event.type),
          "((eventType == EVENTLOG_AUDIT_SUCCESS)||(eventType == EVENTLOG_AUDIT_FAILURE)) != false",
          "Unknown event type in auditing\n");
  return deliver(event, &SLoggingDLL::Audit);
}

// Changes the event's arguments in place, once for all libraries, which is why Error and Audit
// take the event by value. After a throw the next library still gets the event. A library that
// answers 0 does not change the result.
bool SLogImp::deliver(SLogEvent& event, void (SLoggingDLL::*dispatch)(const SLogEvent&) const) const {
  for (int i = 0; i < event.arguments.GetSize(); ++i)
    event.arguments.ElementAt(i) = onOneLine(event.arguments.GetAt(i));
  bool noneThrew = true;
  for (auto& library : libraries_) {
    try {
      (*library.*dispatch)(event);
    } catch (...) {
      source_.Report(EVENTLOG_WARNING_TYPE, mxmessage::loggingFailed, {library->GetName()});
      noneThrew = false;
    }
  }
  return noneThrew;
}

}  // namespace vr
