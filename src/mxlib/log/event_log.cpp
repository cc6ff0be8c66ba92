#include "mxlib/log/event_log.h"

#include <syslog.h>

#include "mxlib/log/assertion.h"
#include "mxlib/log/logger.h"
#include "mxlib/text/message_format.h"
#include "mxlib/time/conversions.h"

namespace vr {
namespace {

int priorityOf(uint16_t type) {
  switch (type) {
    case EVENTLOG_ERROR_TYPE: return LOG_ERR;
    case EVENTLOG_WARNING_TYPE:
    case EVENTLOG_AUDIT_FAILURE: return LOG_WARNING;
    case EVENTLOG_AUDIT_SUCCESS: return LOG_NOTICE;
    case EVENTLOG_DEBUG_TYPE: return LOG_DEBUG;
    default: return LOG_INFO;
  }
}

SString hexDigitsOf(std::span<const uint8_t> data) {
  constexpr char kDigits[] = "0123456789abcdef";
  SString text;
  for (uint8_t byte : data) text << kDigits[byte >> 4] << kDigits[byte & 15];
  return text;
}

// The zone's rules are those of the year in which the program began, and some countries have others each year.
// So the system tells the local time, which is then shown as it is.
SString textOfNow() {
  const SYSTEMTIME local = localNow();
  const STimeZone& asItIs = STimeZone::Universal();
  return SDateTimeFromSystemTime(&local, asItIs).Format("M'/'d'/'yy'   'h':'mm':'sstt'    '", asItIs);
}

}  // namespace

bool SEventLog::Open(const SString& serverName, const SString& sourceName) {
  if (!path_.isEmpty()) return OpenFile(/*truncate=*/false);
  // The name goes into each line: openlog would change how the host's own lines are written.
  sourceName_ = serverName.isEmpty() ? std::optional(sourceName) : std::nullopt;
  return sourceName_.has_value();
}

bool SEventLog::Close() {
  sourceName_.reset();
  CloseFile();
  return true;
}

bool SEventLog::OpenFile(bool truncate) {
  CloseFile();
  file_.rdbuf()->pubsetbuf(nullptr, 0);  // Each line goes to the file at once.
  file_.open(path_.native(), truncate ? std::ios::trunc : std::ios::app);
  return true;
}

// A line that was cut, as on a full disk, costs no later one.
void SEventLog::writeToFile(std::string line) {
  if (!file_) line.insert(0, "\n");
  file_.clear();
  line += '\n';
  file_.write(line.data(), std::streamsize(line.size()));
}

bool SEventLog::Report(uint16_t type, std::span<const char* const> arguments, uint16_t category,
                       uint32_t messageId, const SString& user, std::span<const uint8_t> data) {
  SAssert(isErrorType(type) || isAuditType(type),
          "(wType == 0x0001) || (wType == 0x0002) || (wType == 0x0004) || (wType == 0x0100) || "
          "(wType == 0x0008) || (wType == 0x0010)");
  SMessageFormat message(messageId);
  for (const char* argument : arguments)
    if (argument) message << argument;
  const SString text = onOneLine(message.getText());

  SString line;
  if (!path_.isEmpty()) {
    line << textOfNow() << type << "    " << category << "      " << text;
    writeToFile(line.native());
    return true;
  }
  if (!sourceName_) return false;
  line << *sourceName_ << ": event " << messageId << ", category " << category;
  if (!user.isEmpty()) line << ", user " << user;
  if (!data.empty()) line << ", data " << hexDigitsOf(data);
  line << ": " << text;
  syslog(LOG_USER | priorityOf(type), "%s", line.c_str());
  return true;
}

bool SEventLog::ReportText(const SString& text) {
  const char* arguments[] = {text.c_str()};
  return Report(EVENTLOG_INFORMATION_TYPE, arguments, 0, 0);
}

}  // namespace vr
