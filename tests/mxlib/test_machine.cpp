#include "test_machine.h"

#include <syslog.h>

#include <cstdarg>
#include <filesystem>
#include <sstream>
#include <utility>

#include "journal.h"
#include "mxlib/log/log.h"
#include "platform/system/registry.h"

static LogLines systemLogLines;

// This takes the place of the C library's function, so that the tests write nothing to the real log.
extern "C" void syslog(int priority, const char* format, ...) {
  char line[1024];
  va_list values;
  va_start(values, format);
  vsnprintf(line, sizeof line, format, values);
  va_end(values);
  systemLogLines.push_back(std::to_string(LOG_PRI(priority)) + " " + line);
}

TestMachine::TestMachine() {
  vr::SLog::Reset();
  systemLogLines.clear();
  writeFile(folder / "journal", "");
  setenv(kJournalVariable, (folder / "journal").c_str(), 1);
  vr::useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  vr::setRegistryValue(vr::HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                       std::vector<std::string>{folder.path});
}

TestMachine::~TestMachine() {
  vr::SLog::Reset();
  vr::useRegistryFiles({}, {});
}

std::string TestMachine::install(const std::string& module, const std::string& fileName) const {
  std::filesystem::copy(modulePath(module), folder / fileName);
  return folder / fileName;
}

void TestMachine::registerLogger(const std::string& keyName, const std::string& path) const {
  vr::setRegistryValue(vr::HKEY_LOCAL_MACHINE, "Software\\Brenlow Software\\Brenlow Logging\\" + keyName,
                       "DLLPath", path);
}

void TestMachine::listen() const {
  registerLogger("Listener", install("text_logger", "bxlogger.so"));
  vr::SLog::GetThreshold();
  journal();
}

LogLines TestMachine::journal() const {
  std::istringstream file(readFile(folder / "journal"));
  writeFile(folder / "journal", "");
  LogLines lines;
  for (std::string line; getline(file, line);) lines.push_back(line);
  return lines;
}

LogLines TestMachine::assertions() const {
  LogLines found;
  for (auto& line : journal())
    if (line.starts_with("Error2 1 1 33009 Assertion failed in "))
      found.push_back(line.substr(line.find(": ") + 2));
  return found;
}

LogLines TestMachine::systemLog() const {
  return std::exchange(systemLogLines, {});
}
