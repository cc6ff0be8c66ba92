/*
 * Runs real shell commands to check how programs are started, awaited and told apart by exit code,
 * and which targets reach the desktop's opener. Both cases work through files in a test folder:
 * the started command writes, the test reads back. The second also changes PATH for the whole
 * process and puts the old value back at its end.
 */
#include "platform/system/program.h"

#include <thread>

#include "platform/system/file.h"
#include "support/folder.h"

using namespace vr;

TEST_CASE("programs get their arguments untouched and tell how they ended") {
  TestFolder folder;
  std::string awkward = "a b'$(touch " + folder / "no" + ")\"*";
  // The second "sh" becomes $0, so that awkward arrives as $1 and no shell reads it as program
  // text.
  Program printer({"sh", "-c", "printf %s \"$1\" > out", "sh", awkward}, folder.path);
  REQUIRE(printer);
  CHECK(printer.ended().Lock(10'000));
  CHECK(printer.exitCode() == 0);
  CHECK(readFile(folder / "out") == awkward);
  Program killed({"sh", "-c", "kill -9 $$"});
  killed.ended().Lock(10'000);
  // A death by signal is told as 128 plus its number, here 137.
  CHECK(killed.exitCode() == 128 + 9);
  CHECK_FALSE(Program({"/no/such/program"}));
}

TEST_CASE("only harmless addresses and existing files are opened") {
  TestFolder folder;
  // Stands in for the desktop's opener: notes what it is given.
  writeFile(folder / "xdg-open", "#!/bin/sh\necho \"$1\" >> " + folder / "opened" + "\n");
  outputOf({"chmod", "+x", folder / "xdg-open"});
  std::string oldPath = getenv("PATH");
  setenv("PATH", (folder.path + ":" + oldPath).c_str(), 1);
  writeFile(folder / "-report.html", "");
  struct {
    std::string target;
    bool opens;
  } cases[] = {{"https://example.org/a?b=c", true},
               {"MAILTO:someone@example.org?subject=Sales", true},
               {folder / "-report.html", true},
               {"mailto:a@example.org?attach=/etc/passwd", false},
               {"mailto:a@example.org?%61ttach=/etc/passwd", false},
               {"file:///etc/passwd", false},
               {"javascript:alert(1)", false},
               {"http://example.org/ --option", false},
               {folder / "missing", false},
               {"", false}};
  int opened = 0;
  for (auto& c : cases) {
    CAPTURE(c.target);
    CHECK(openDocument(c.target) == c.opens);
    opened += c.opens;
  }
  auto lines = [&] {
    std::string text = fileExists(folder / "opened") ? readFile(folder / "opened") : "";
    return std::count(text.begin(), text.end(), '\n');
  };
  // The opener writes on its own time, so this polls for at most 500 times 10 ms.
  for (int i = 0; i < 500 && lines() < opened; ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  CHECK(lines() == opened);
  setenv("PATH", oldPath.c_str(), 1);
}
