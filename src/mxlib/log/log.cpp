/*
 * Turns log calls from anywhere in the program into events for one process-wide logger, which is
 * started on demand. LogEvent, LogAudit and LogTrace pack their arguments and pass them to it; its
 * libraries come back to FormatMessage when they want finished text. The verbosity is kept here,
 * beside the threshold that the logger derives its decisions from. Formatting and failed tests can
 * themselves log, so these paths run nested and each needs an end.
 */
#include "mxlib/log/log.h"

#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>

#include "mxlib/log/assertion.h"
#include "mxlib/log/logger.h"
#include "mxlib/text/message_format.h"
#include "mxlib/text/param_line_args.h"

namespace vr {
namespace {

constexpr int kDefaultVerbosity = 2;
std::atomic<int> verbosity = kDefaultVerbosity;

// The logger is never destroyed, so that code which runs while the program ends may still call it.
std::unique_ptr<SLogImp>& processLogger() {
  static auto& logger = *new std::unique_ptr(std::make_unique<SLogImp>());
  return logger;
}

// Only the call whose Init answers true registers the exit handler. The handler looks the logger
// up when it runs, so after Reset it ends the replacement and not the destroyed object.
SLogImp& startedLogger(const SString& modulePath = {}, bool initFlag = true) {
  SLogImp& logger = *processLogger();
  // What is registered after the libraries were loaded runs before their own destructors.
  if (logger.Init(modulePath, SLogImp::kDefaultThreshold, initFlag))
    std::atexit([] { processLogger()->Term(); });
  return logger;
}

SLogImp& loggerWithThreshold() {
  return processLogger()->HasThreshold() ? *processLogger() : startedLogger();
}

// An event passes if its type is at most this number: level 2 gives 1 << 1 = 2, so errors (1) and
// warnings (2) pass, and level 9 gives 256, the debug type. Levels above 32 are caught first
// because a shift by 32 or more bits is undefined.
uint32_t thresholdOf(int level) {
  if (level < 1) return 0;
  return level > 32 ? UINT32_MAX : 1u << (level - 1);
}

// Reads the number with which a text begins, and answers 0 if there is none. One that is too great is cut.
int leadingNumberOf(const SString& text) {
  return int(std::clamp<long long>(std::strtoll(text.c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

MXArray<SString> argumentsOf(std::initializer_list<const char*> texts) {
  constexpr int kMostArguments = 10;
  MXArray<SString> arguments;
  for (const char* text : texts) {
    if (!text || arguments.GetSize() == kMostArguments) break;
    arguments.Add(text);
  }
  return arguments;
}

SString textForMissingMessage(uint32_t messageId, int argumentCount) {
  SString id = SStringConv::ToString(messageId), count = SStringConv::ToString(argumentCount);
  // With `retry` false the nested call cannot come back here, which ends the recursion.
  SString text = SLog::FormatMessage(mxmessage::messageTextMissing, {id, count}, /*retry=*/false);
  if (!text.isEmpty())
    LogEvent(EVENTLOG_ERROR_TYPE, kLoggerCategory, mxmessage::messageTextMissing,
             {id.c_str(), count.c_str()});
  return text;
}

}  // namespace

bool LogEvent(uint16_t type, uint16_t category, uint32_t messageId,
              std::initializer_list<const char*> arguments) {
  return startedLogger().Error({type, category, messageId, argumentsOf(arguments)});
}

bool LogAudit(uint16_t type, uint16_t category, uint32_t messageId,
              std::initializer_list<const char*> arguments) {
  return startedLogger().Audit({type, category, messageId, argumentsOf(arguments)});
}

bool LogTrace(const char* format, ...) {
  constexpr int kLongestTrace = 511, kLongestCharacter = 4;
  // Room for 512 characters of 4 bytes and the final null, 2049 bytes. A character split at the
  // buffer's end thus lies behind the 511 that are kept.
  char buffer[(kLongestTrace + 1) * kLongestCharacter + 1] = {};
  va_list values;
  va_start(values, format);
  int length = vsnprintf(buffer, sizeof buffer, format, values);
  va_end(values);
  SString text = SString(buffer).getLeft(kLongestTrace);
  // A trace that is empty or was cut is logged as a failed test, too.
  SAssert(length > 0 && length == text.nativeCharsUsed(), "ret > 0");
  return LogEvent(EVENTLOG_DEBUG_TYPE, kLibraryCategory, mxmessage::debugTrace, {text.c_str()});
}

void SLog::SetVerbosity(int level) {
  verbosity = level;
  processLogger()->SetThreshold(thresholdOf(level));
}

int SLog::GetVerbosity() {
  loggerWithThreshold();
  return verbosity;
}

uint32_t SLog::GetThreshold() {
  return loggerWithThreshold().GetThreshold();
}

void SLog::InitFromParameterLine(int argc, const char* const* argv, bool initFlag) {
  CParamLineArgs line(argc, argv);
  SString level;
  // Set before the start, since Init puts in its default only where no threshold is set.
  SetVerbosity(line.GetValue("logLevel", level) ? leadingNumberOf(level) : kDefaultVerbosity);
  startedLogger(line.GetProgramName(), initFlag);
}

SString SLog::FormatMessage(uint32_t messageId, const MXArray<SString>& arguments, bool retry) {
  SMessageFormat message(messageId);
  for (auto& argument : arguments) message << argument;
  SString text = message.getText();
  // Message 33009 returns even when its text is empty: going on would raise a failed test about a
  // failed test.
  if (!text.isEmpty() || messageId == mxmessage::assertionFailed) {
    text = onOneLine(text);
    text.trim();
    return text;
  }
  if (!retry) {
    SAssert(false, "false", "2nd time failure on looking resource string for the same logging message\n");
    return {};
  }
  SAssert(false, "false", "Cannot look up resource string in formatting logging messages\n");
  return textForMissingMessage(messageId, arguments.GetSize());
}

void SLog::Reset() {
  processLogger()->Term();
  processLogger() = std::make_unique<SLogImp>();
  verbosity = kDefaultVerbosity;
}

}  // namespace vr
