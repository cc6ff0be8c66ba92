// Hands events to the logging libraries that are registered on the machine (logging_api.h):
//
//   HKEY_LOCAL_MACHINE\Software\Brenlow Software\Brenlow Logging\<any name>    DLLPath = the library
//
// Without the key "Brenlow Logging" nothing is logged. The logger starts with its first use, and reports
// trouble of its own to the system's event log. Any thread may log.
#pragma once
#include <initializer_list>

#include "mxlib/log/events.h"
#include "mxlib/text/containers.h"
#include "mxlib/text/string.h"

namespace vr {

// Logs an error, a warning, an information or a debug event, if its type is at most the threshold. The
// arguments end at the first null, and after ten. Answers false only if a logging library threw.
bool LogEvent(uint16_t type, uint16_t category, uint32_t messageId,
              std::initializer_list<const char*> arguments = {});
// Like LogEvent, for the two types of audits. No threshold applies.
bool LogAudit(uint16_t type, uint16_t category, uint32_t messageId,
              std::initializer_list<const char*> arguments = {});
// Logs up to 511 characters as the debug event 33011.
[[gnu::format(printf, 1, 2)]] bool LogTrace(const char* format, ...);

class SLog {
 public:
  // Verbosity n is the threshold 2^(n-1): 0 logs nothing, 2 errors and warnings, 9 traces too. At first it
  // is 2. When the logger starts, the environment variable <program>_logLevel replaces the threshold.
  static void SetVerbosity(int);
  static int GetVerbosity();
  static uint32_t GetThreshold();
  // Takes the verbosity from the switch "logLevel" and starts the logger for the program argv[0].
  // `initFlag` means nothing to us: it is for the logging libraries, whose Init gets it.
  static void InitFromParameterLine(int argc, const char* const* argv, bool initFlag);

  // The text of a message on one line. Without a template the arguments are the text. If that is empty too,
  // `retry` asks for the text of message 34405 in its place.
  static SString FormatMessage(uint32_t messageId, const MXArray<SString>& arguments, bool retry = true);

  // For tests and hosts that change the registry: ends the logging libraries and forgets the verbosity, so
  // that the next use starts anew. No other thread may log meanwhile.
  static void Reset();
};

}  // namespace vr
