// The types, categories and messages of events.
#pragma once
#include <cstdint>

namespace vr {

enum EventType : uint16_t {
  EVENTLOG_ERROR_TYPE = 1,
  EVENTLOG_WARNING_TYPE = 2,
  EVENTLOG_INFORMATION_TYPE = 4,
  EVENTLOG_AUDIT_SUCCESS = 8,
  EVENTLOG_AUDIT_FAILURE = 16,
  EVENTLOG_DEBUG_TYPE = 256
};

constexpr bool isAuditType(uint16_t type) {
  return type == EVENTLOG_AUDIT_SUCCESS || type == EVENTLOG_AUDIT_FAILURE;
}
// Whether a threshold filters events of this type.
constexpr bool isErrorType(uint16_t type) {
  return type == EVENTLOG_ERROR_TYPE || type == EVENTLOG_WARNING_TYPE || type == EVENTLOG_INFORMATION_TYPE ||
         type == EVENTLOG_DEBUG_TYPE;
}

inline constexpr uint16_t kLibraryCategory = 1;  // assertions, traces and failed loads
inline constexpr uint16_t kLoggerCategory = 15;  // the logger's reports about itself

// The texts stand in res-mxlib/messages.res.
namespace mxmessage {
enum Id : uint32_t {
  libraryEvent = 33000,
  assertionFailed = 33009,
  debugTrace = 33011,
  noLoggingLibrary = 34401,
  loggingFailed = 34402,
  messageTextMissing = 34405,
  loggingLibraryNotClosed = 34406,
  loggingMemoryFull = 34407,
  loggingLibraryNotLoaded = 34408,
  loggingEntryMissing = 34409,
  loggingPathEmpty = 34410,
  delayLibraryNotLoaded = 46103,
  delayEntryNotFound = 46104
};
}  // namespace mxmessage

}  // namespace vr
