/*
 * Checks the logger from the logging of an event to what arrives in the logging libraries, the
 * system's log and log files. Each test makes a TestMachine, on which it registers libraries or
 * calls listen, and compares whole lines. The test libraries note their calls in the journal,
 * while the logger's complaints about libraries go to the system log. Reading either log also
 * empties it, so a second reading shows just what came since. SLog is shared by the whole process,
 * and Reset makes it end its libraries and start anew.
 */
#include "mxlib/log/log.h"

#include <signal.h>
#include <sys/resource.h>

#include <filesystem>
#include <regex>
#include <thread>

#include "journal.h"
#include "mxlib/log/event_log.h"
#include "mxlib/log/logger.h"
#include "mxlib/system/registry_key.h"
#include "mxlib/time/time_zone.h"
#include "platform/system/processes.h"
#include "test_machine.h"

using namespace vr;

// The line that the system log holds for a complaint of the logger itself, which has category 15.
// Priority 3 with id 34401 gives "3 ...: event 34401, category 15: " and the text.
static std::string ownReport(int priority, int id, const std::string& text) {
  return std::to_string(priority) + " Brenlow_mxlib_test: event " + std::to_string(id) +
         ", category 15: " + text;
}

TEST_CASE("a logging library gets exactly the events that pass the threshold, and all audits") {
  // Verbosity n from 1 to 9 gives the threshold 2 to the power n - 1, and a type passes when it is
  // not above that. At 8 the threshold is 128, so 4 passes and 256 does not. Values below 1 give
  // 0, and 99 gives the largest number.
  struct {
    int verbosity;
    uint32_t threshold;
    std::vector<int> types;
  } cases[] = {{0, 0, {}},          {1, 1, {1}},
               {2, 2, {1, 2}},      {3, 4, {1, 2, 4}},
               {8, 128, {1, 2, 4}}, {9, 256, {1, 2, 4, 256}},
               {-1, 0, {}},         {99, UINT32_MAX, {1, 2, 4, 256}}};
  TestMachine machine;
  machine.listen();
  CHECK(SLog::GetVerbosity() == 2);
  CHECK(SLog::GetThreshold() == 2);
  for (auto& c : cases) {
    CAPTURE(c.verbosity);
    SLog::SetVerbosity(c.verbosity);
    CHECK(SLog::GetThreshold() == c.threshold);
    // An event that is held back by the threshold still counts as logged.
    for (uint16_t type : {1, 2, 4, 256}) CHECK(LogEvent(type, 7, 33000, {"x"}));
    CHECK(LogAudit(EVENTLOG_AUDIT_FAILURE, 3, 33000, {"y"}));
    LogLines expected;
    for (int type : c.types) expected.push_back("Error2 " + std::to_string(type) + " 7 33000 x");
    // An audit failure has type 16, yet it arrives even with threshold 0.
    expected.push_back("Audit2 16 3 33000 y");
    CHECK(machine.journal() == expected);
  }
  SLog::Reset();
  CHECK(machine.journal() == LogLines{"Term"});
  CHECK(machine.systemLog().empty());
}

TEST_CASE("arguments end at the first null or after ten, and stand on one line") {
  TestMachine machine;
  std::string path = machine.install("argument_logger", "arguments.so");
  machine.registerLogger("A", path);
  // The null hides the "c" behind it, and the line break becomes two spaces.
  LogEvent(1, 1, 500, {"a\r\nb", nullptr, "c"});
  LogEvent(1, 1, 500, {"1", "2", "3", "4", "5", "6", "7", "8", "9", "10", "11"});
  CHECK(machine.journal() ==
        LogLines{"Error 1 1 500 [a  b]", "Error 1 1 500 [1] [2] [3] [4] [5] [6] [7] [8] [9] [10]"});
  SLog::Reset();
  // This library answers 0 from Term, which Reset turns into a complaint.
  CHECK(machine.systemLog() ==
        LogLines{ownReport(4, 34406, "The logging library " + path + " cannot be closed.")});
}

TEST_CASE("the logger reports the libraries that it cannot use, and goes on with the others") {
  TestMachine machine;
  TestFolder forbidden;
  // The same library can be used from the machine's own folder, so it is the place that gets it
  // refused here.
  std::filesystem::copy(modulePath("text_logger"), forbidden / "text.so");
  std::string endless = machine.install("endless_logger", "endless.so");
  machine.registerLogger("A", endless);
  machine.registerLogger("B", "");
  machine.registerLogger("C", forbidden / "text.so");
  machine.registerLogger("D", machine.install("argument_logger", "arguments.so"));
  CHECK(LogEvent(1, 1, 500));
  // The endless logger would note its Init. No such line is here, so a library without Term is not
  // even started.
  CHECK(machine.journal() == LogLines{"Error 1 1 500"});
  // B is reported before A although A was registered first, so B's path is looked at before A is
  // bound.
  CHECK(machine.systemLog() ==
        LogLines{ownReport(4, 34410, "The path of the logging library B is empty."),
                 ownReport(3, 34409, "The logging library " + endless + " lacks a required entry point."),
                 ownReport(4, 34408, "The logging library " + forbidden / "text.so" + " cannot be loaded.")});
}

TEST_CASE("without the key nothing is reported; with an empty one, that once") {
  TestMachine machine;
  CHECK(LogEvent(1, 1, 500));
  CHECK(machine.systemLog().empty());

  // Without this the logger would keep what it found out when there was no key.
  SLog::Reset();
  // Writing a number creates the key, which still names no library.
  SRegistryKey("Brenlow Logging", kMakerKey).SetNumber("CategoryCount", 5);
  CHECK(LogEvent(1, 1, 500));
  CHECK(LogEvent(1, 1, 500));
  CHECK(machine.systemLog() == LogLines{ownReport(3, 34401, "No logging library is registered.")});
  // The complaint also registered the event source. Its category count is taken from the logging
  // key, and 31 is 1 + 2 + 4 + 8 + 16, the five event types of the system.
  SRegistryKey source("Brenlow_mxlib_test", "System\\CurrentControlSet\\Services\\EventLog\\Application\\");
  CHECK(source.GetString("CategoryCount") == "5");
  CHECK(source.GetString("TypesSupported") == "31");
  CHECK(source.GetString("EventMessageFile").native().ends_with("/res-mxlib"));
}

TEST_CASE("a library that refuses an event or throws is reported, and the next one is still called") {
  TestMachine machine;
  machine.registerLogger("A", machine.install("argument_logger", "arguments.so"));
  machine.listen();
  // The same two complaints are expected for both ways to fail, as both libraries must have been
  // called.
  LogLines both;
  for (auto name : {"arguments.so", "bxlogger.so"})
    both.push_back(
        ownReport(4, 34402, "The logging library " + machine.folder / name + " failed to log an event."));
  // The result tells the two apart: a refusal still answers true, an exception false.
  CHECK(LogEvent(1, 1, kRefusedMessage, {"x"}));
  CHECK(machine.systemLog() == both);
  CHECK_FALSE(LogEvent(1, 1, kThrowingMessage, {"x"}));
  CHECK(machine.systemLog() == both);
}

TEST_CASE("assertions and traces reach only the library named bxlogger") {
  TestMachine machine;
  machine.registerLogger("A", machine.install("argument_logger", "arguments.so"));
  machine.registerLogger("B", machine.install("text_logger", "other.so"));
  machine.listen();
  // Traces have type 256, which passes from verbosity 9 on.
  SLog::SetVerbosity(9);
  LogTrace("%d %s\n", 3, "rows");
  // Three libraries are registered but one line arrives, so the other two got nothing. The line
  // break at the end of the trace is gone.
  CHECK(machine.journal() == LogLines{"Error2 256 1 33011 3 rows"});

  // A trace that is too long first raises an assertion, which is logged as well, and then arrives
  // cut to 511 characters.
  LogTrace("%s", std::string(600, 'x').c_str());
  LogLines lines = machine.journal();
  REQUIRE(lines.size() == 2);
  CHECK(lines[0].ends_with(": ret > 0"));
  CHECK(lines[1] == "Error2 256 1 33011 " + std::string(511, 'x'));

  // The argument logger has no audit entry, and that raises the assertion.
  LogAudit(EVENTLOG_AUDIT_SUCCESS, 1, 33000, {"x"});
  CHECK(machine.assertions() == LogLines{"pf_Audit || pf_Audit2 Audit interfaces of logging DLL is NULL"});
}

TEST_CASE("odd events are logged after an assertion") {
  TestMachine machine;
  machine.listen();
  // The type is 8 + 2 = 10. The 8 raises the assertion and is dropped, so the event arrives as a
  // warning, type 2.
  LogEvent(8 | EVENTLOG_WARNING_TYPE, 1, 33000, {"x"});
  LogLines lines = machine.journal();
  REQUIRE(lines.size() == 2);
  // Just the end is compared, as other text stands before the message of an assertion.
  CHECK(lines[0].ends_with("Show Dialog is no longer supported in this version."));
  CHECK(lines[1] == "Error2 2 1 33000 x");

  // No text exists for 777. The logger asserts, logs an error of its own about that, and then logs
  // the event with the same replacement text.
  LogEvent(1, 1, 777);
  lines = machine.journal();
  REQUIRE(lines.size() == 3);
  CHECK(lines[0].ends_with("false Cannot look up resource string in formatting logging messages"));
  CHECK(lines[1] == "Error2 1 15 34405 The text of message 777 with 0 arguments cannot be found.");
  CHECK(lines[2] == "Error2 1 1 777 The text of message 777 with 0 arguments cannot be found.");
}

TEST_CASE("the parameter line and the environment give the level") {
  // The level is a verbosity, so "3" gives 4. It is read as far as it is a number: " +3rd" is 3
  // and "none" is 0. The variable wins over it and is the threshold itself, since 256 as a
  // verbosity would give the largest number. A variable that is no number leaves the level in
  // force.
  struct {
    const char *level, *variable;
    uint32_t threshold;
  } cases[] = {{nullptr, nullptr, 2}, {"3", nullptr, 4}, {" +3rd", nullptr, 4},
               {"none", nullptr, 0},  {"1", "256", 256}, {"1", "much", 1}};
  for (auto& c : cases) {
    TestMachine machine;
    machine.registerLogger("A", machine.install("text_logger", "text.so"));
    // The name of the variable is made from the program's file name without folder and ending. It
    // has to be set before the logger starts.
    if (c.variable) setenv("viewer_logLevel", c.variable, 1);
    const char* argv[] = {"/opt/viewer.bin", c.level ? "-LOGLEVEL" : nullptr, c.level, nullptr};
    SLog::InitFromParameterLine(c.level ? 3 : 1, argv, true);
    CHECK(SLog::GetThreshold() == c.threshold);
    CHECK(machine.journal() == LogLines{"Init /opt/viewer.bin"});
    // The logger neither creates the variable nor removes it.
    CHECK(bool(getenv("viewer_logLevel")) == bool(c.variable));
    // The environment belongs to the process, so the next case would find the variable.
    unsetenv("viewer_logLevel");
  }
}

TEST_CASE("a library that refuses to start is not kept") {
  TestMachine machine;
  std::string path = machine.install("text_logger", "text.so");
  machine.registerLogger("A", path);
  const char* argv[] = {"mxlib_test", nullptr};
  // With true as the last argument this library starts, as in the test above; false makes it
  // refuse.
  SLog::InitFromParameterLine(1, argv, false);
  LogEvent(1, 1, 33000, {"x"});
  CHECK(machine.journal().empty());
  CHECK(machine.systemLog() ==
        LogLines{ownReport(4, 34408, "The logging library " + path + " cannot be loaded.")});
}

TEST_CASE("each library is bound once, whatever is logged meanwhile") {
  TestMachine machine;
  machine.registerLogger("A", machine.install("text_logger", "bxlogger.so"));
  SLog::SetVerbosity(9);  // The entries that the library lacks are traced while it is bound.
  {
    // The threads are joined at the end of this block, so the journal is complete when it is read.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back([] { LogEvent(1, 1, 33000, {"x"}); });
  }
  // Without a parameter line, Init gets the path of the running program. Growing the list to five
  // adds the four events, one from each thread. The traces made during binding do not appear.
  LogLines expected = {"Init " + std::filesystem::read_symlink("/proc/self/exe").string()};
  expected.resize(5, "Error2 1 1 33000 x");
  CHECK(machine.journal() == expected);
}

TEST_CASE("the libraries end after the events that are under way, whoever still logs") {
  for (int i = 0; i < 20; ++i) {
    TestMachine machine;
    machine.registerLogger("A", machine.install("text_logger", "text.so"));
    // A logger of its own, so that ending it does not touch the shared one.
    SLogImp logger;
    logger.Init("viewer", 2, true);
    std::atomic<bool> ended = false;
    std::vector<std::jthread> threads;
    for (int t = 0; t < 4; ++t)
      threads.emplace_back([&] {
        while (!ended) logger.Error({1, 1, 33000, {"x"}});
      });
    // Waits of 0 to 3 milliseconds let Term fall at different moments of the logging.
    std::this_thread::sleep_for(std::chrono::milliseconds(i % 4));
    logger.Term();
    // Set after Term, so the threads go on logging while the libraries end and afterwards. Term
    // must still be the last line.
    ended = true;
    // Joins the threads before the journal is read and the logger goes.
    threads.clear();
    CHECK(machine.journal().back() == "Term");
  }
}

TEST_CASE("the event log is the system's, and a file only where a path is given") {
  TestMachine machine;
  SEventLog system;
  // Nothing can be reported before a successful Open, and naming another machine makes Open fail.
  CHECK_FALSE(system.ReportText("too early"));
  CHECK_FALSE(system.Open("elsewhere", "Viewer"));
  CHECK(system.Open({}, "Viewer"));
  // The text is not taken as a format, so the percent sign arrives as it is.
  CHECK(system.ReportText("100%s"));
  const char* arguments[] = {"a.so", nullptr};
  const uint8_t data[] = {0x0A, 0xFF};
  CHECK(system.Report(EVENTLOG_AUDIT_SUCCESS, arguments, 2, 33000, "ann", data));
  CHECK_FALSE(system.IsFileOpen());
  CHECK(machine.systemLog() == LogLines{"6 Viewer: event 0, category 0: 100%s",
                                        "5 Viewer: event 33000, category 2, user ann, data 0aff: a.so"});

  std::string path = machine.folder / "events.log";
  writeFile(path, "earlier\n");
  SEventLog file(path);
  CHECK(file.Open({}, "Viewer"));
  CHECK(file.Report(EVENTLOG_ERROR_TYPE, {}, 15, 34401));
  // The earlier line is kept, and the new one follows with date, time, type 1 and category 15. The
  // message text is looked up by its id.
  CHECK(std::regex_match(readFile(path),
                         std::regex(R"(earlier\n\d+/\d+/\d\d   \d+:\d\d:\d\d[AP]M    1    15      )"
                                    "No logging library is registered.\n")));
  // With true the file is emptied when it is opened.
  file.OpenFile(true);
  CHECK(readFile(path).empty());
  // An event log with a path writes to its file instead of the system's log.
  CHECK(machine.systemLog().empty());
}

TEST_CASE("each event is one line of the log file, whoever else writes to it") {
  TestMachine machine;
  const std::string path = machine.folder / "events.log";
  Processes writers;
  for (const char letter : {'a', 'b', 'c'})
    writers.start([&] {
      SEventLog file(path);
      file.Open({}, {});
      // Every third text is 9000 letters long, so a line written in several pieces could be torn
      // apart by another process.
      for (int i = 0; i < 200; ++i) file.ReportText(std::string(i % 3 ? 9 : 9000, letter));
      return 0;
    });
  writers.wait();
  SEventLog file(path);
  file.Open({}, {});
  // This text contains a line break and what looks like the head of another event. It must still
  // make one line.
  file.ReportText("d\r\n1/1/27   1:00:00AM    1    15      d");
  std::istringstream lines(readFile(path));
  int count = 0;
  for (std::string line; getline(lines, line); ++count) {
    // The text sought is 17 characters long, so this is where the letters of the event begin.
    const size_t text = line.find("M    4    0      ") + 17;
    const size_t other = line.find_first_not_of(line.back(), text);
    // A line of a writer holds one letter throughout, so none may differ from the last. The line
    // ending in d has other characters and is exempt.
    CHECK((line.back() == 'd' || other == line.npos));
  }
  // Three writers with 200 events each, and the one with the line break.
  CHECK(count == 601);
}

TEST_CASE("a full disk costs the log file only what is written meanwhile") {
  TestMachine machine;
  const std::string path = machine.folder / "events.log";
  // The size limit and the ignored signal hold for a whole process, so they are set in one that
  // ends afterwards.
  inAnotherProcess([&] {
    // By default this signal ends the process when a file outgrows its limit. Ignored, it lets the
    // write fail instead.
    signal(SIGXFSZ, SIG_IGN);
    SEventLog file(path);
    file.Open({}, {});
    for (const rlim_t most : {rlim_t(100), RLIM_INFINITY}) {
      // Just the soft limit is lowered. The hard one stays unlimited, so the second round can
      // raise the soft one again.
      const rlimit limit = {most, RLIM_INFINITY};
      setrlimit(RLIMIT_FSIZE, &limit);
      file.ReportText(std::string(200, 'x'));
    }
    return 0;
  });
  // The first event is cut at 100 bytes. The second starts on a new line and is whole.
  CHECK(std::regex_match(readFile(path), std::regex("[^\n]{100}\n[^\n]*M    4    0      x{200}\n")));
}

TEST_CASE("the log file's clock is the system's, also when that has other rules than at the start") {
  TestMachine machine;
  // Asks for the local zone once before it changes, so that rules remembered from the start would
  // show below.
  CHECK(STimeZone::Local().GetOffset(SDateTime::Now()) == STimeSpan());
  for (const char* zone : {"A-9:30", "B+8", "UTC"}) {
    CAPTURE(std::string(zone));
    setenv("TZ", zone, 1);
    // Makes the C library take over the new TZ. UTC comes last and stays set for the process.
    tzset();
    const std::string path = machine.folder / zone;
    SEventLog file(path);
    file.OpenFile(false);
    // The clock may reach the next minute or hour during the report, so the time before and the
    // time after are both accepted.
    const SYSTEMTIME before = localNow();
    CHECK(file.ReportText("x"));
    const SYSTEMTIME after = localNow();
    int hour = -1, minute = -1;
    sscanf(readFile(path).c_str(), "%*d/%*d/%*d %d:%d", &hour, &minute);
    // The file has hours modulo 12: 15 is written as 3, and noon as 0.
    CHECK((hour == before.wHour % 12 || hour == after.wHour % 12));
    CHECK((minute == before.wMinute || minute == after.wMinute));
  }
}
