// Reports events to the system's log, or to a file where a path is given. Nothing throws.
//
//   system's log   Brenlow_viewer: event 34401, category 15: No logging library is registered.
//   file           3/7/01   2:05:09PM    1    15      No logging library is registered.
//
// A line of the file holds the local time, the event's type, its category and its text. Each event is one
// line, also when several programs write to the file.
#pragma once
#include <fstream>
#include <optional>
#include <span>

#include "mxlib/log/events.h"
#include "mxlib/text/string.h"

namespace vr {

class SEventLog {
 public:
  explicit SEventLog(SString filePath = {}) : path_(std::move(filePath)) {}

  // The system's log is that of this machine: with a server name the answer is false. A file is opened for
  // appending, and the answer is true even if that fails.
  bool Open(const SString& serverName, const SString& sourceName);
  bool Close();  // Answers true.

  // Reports the text of a message; null arguments are skipped. Only the system's log shows the user and the
  // data. Answers false if that log is not open. A line that the file cannot take is lost.
  bool Report(uint16_t type, std::span<const char* const> arguments, uint16_t category, uint32_t messageId,
              const SString& user = {}, std::span<const uint8_t> data = {});
  bool ReportText(const SString&);  // as an information

  bool OpenFile(bool truncate);  // Answers true; IsFileOpen tells whether it worked.
  void CloseFile() { file_.close(); }
  bool IsFileOpen() const { return file_.is_open(); }
  const SString& GetFilePath() const { return path_; }

 private:
  void writeToFile(std::string line);

  SString path_;
  std::ofstream file_;
  std::optional<SString> sourceName_;  // while the system's log is open
};

}  // namespace vr
