/*
 * Writes settings through the registry functions and reads them back: in this process, in forked
 * ones and in threads. A TestRegistry at the start of each case points the process at two files in
 * a test folder, one for the user and one for the machine. Some cases write or read these files
 * directly, so they also pin down the text format, its line numbers and its permissions. The last
 * cases let several writers compete, or kill one, and expect whole values afterwards.
 */
#include "platform/system/registry.h"

#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/system/file.h"
#include "platform/system/processes.h"
#include "platform/system/thread.h"
#include "support/folder.h"

using namespace vr;

// Settings of a test's own.
struct TestRegistry : TestFolder {
  // The user's file is only named here, two folders deep. A case that writes it by hand has to
  // make these folders first.
  std::string user = *this / "user/settings/registry.txt", machine = *this / "machine.txt";
  TestRegistry() { useRegistryFiles(user, machine); }
  // Runs before the base class is destroyed, so the process has let go of both paths when the
  // folder's own destructor runs.
  ~TestRegistry() { useRegistryFiles({}, {}); }
};
using Texts = std::vector<std::string>;

TEST_CASE("values of every type come back, whatever they hold") {
  TestRegistry registry;
  // The explicit length 6 keeps the zero byte in "damaged"; a plain literal would end after its
  // first byte. 4294967295 is the largest number that fits.
  std::vector<std::pair<std::string, RegistryValue>> cases = {
      {"text", "C:\\Reports\\\"a\"\n\r\t\x01 größe # ]"},
      {"", "the key's own"},
      {"damaged", std::string("\xFF\x00zero", 6)},
      {"a=b\"[c]", uint32_t(4294967295)},
      {"bytes", std::vector<uint8_t>{0, 255, 16}},
      {"none", std::vector<uint8_t>{}},
      {"list", Texts{"one", "", "two words"}},
      {"expand", ExpandableText{"%VR_TEST%/x"}},
  };
  for (auto& [name, value] : cases)
    setRegistryValue(HKEY_CURRENT_USER, "Software\\Some Maker\\[x] ü", name, value);
  // Reads under another spelling than was written: other case, a doubled backslash and outer ones
  // must all lead to the same key.
  for (auto& [name, value] : cases) {
    CAPTURE(name);
    CHECK(registryValue(HKEY_CURRENT_USER, "\\SOFTWARE\\some maker\\\\[X] ü\\", name) == value);
  }
  CHECK(registryFaults().empty());
  setenv("VR_TEST", "here", 1);
  CHECK(registryText(HKEY_CURRENT_USER, "Software\\Some Maker\\[x] ü", "EXPAND") == "here/x");
  // A lone percent sign and an unknown name stay as they are, and a name that occurs twice is
  // replaced twice.
  CHECK(expandEnvironment("100% %VR_TEST% %VR_NONE% %VR_TEST%") == "100% here %VR_NONE% here");
  struct stat status;
  REQUIRE(stat(registry.user.c_str(), &status) == 0);
  CHECK((status.st_mode & 0777) == 0600);
}

TEST_CASE("settings are there again after a time in which the process could open no file") {
  TestRegistry registry;
  setRegistryValue(HKEY_CURRENT_USER, "Key", "name", "value");
  usleep(50'000);  // A file that has just been written is read again anyhow.
  // Names the files anew, since an answer from memory would not show what happens when the file
  // cannot be opened.
  useRegistryFiles(registry.user, registry.machine);
  rlimit usual{};
  REQUIRE(getrlimit(RLIMIT_NOFILE, &usual) == 0);
  // Only the soft limit falls to 0. The hard one stays, because an ordinary process could not
  // raise it again afterwards.
  const rlimit none{.rlim_cur = 0, .rlim_max = usual.rlim_max};
  REQUIRE(setrlimit(RLIMIT_NOFILE, &none) == 0);
  // The answer is kept and checked only once the limit is back, so that the check itself may open
  // files.
  const bool isThere = registryValue(HKEY_CURRENT_USER, "Key", "name").has_value();
  setrlimit(RLIMIT_NOFILE, &usual);
  CHECK_FALSE(isThere);
  CHECK(registryValue(HKEY_CURRENT_USER, "Key", "name") == RegistryValue("value"));
}

TEST_CASE("keys are listed, and go with all that is in them") {
  TestRegistry registry;
  // "A b" and "AB" begin like "A" but are no children of it: they must neither be listed below it
  // nor go with it. "A" itself is never set and exists through the keys below it.
  for (const char* key : {"A\\B\\C", "A\\b2", "A b", "AB"})
    setRegistryValue(HKEY_CURRENT_USER, key, "v", "x");
  CHECK(registryKeys(HKEY_CURRENT_USER, "") == Texts{"A", "A b", "AB"});
  CHECK(registryKeys(HKEY_CURRENT_USER, "a") == Texts{"B", "b2"});
  CHECK(registryValues(HKEY_CURRENT_USER, "a\\B2") == Texts{"v"});
  CHECK(removeRegistryKey(HKEY_CURRENT_USER, "a\\b"));
  CHECK_FALSE(removeRegistryKey(HKEY_CURRENT_USER, "a\\b"));
  CHECK_FALSE(registryKeyExists(HKEY_CURRENT_USER, "A\\B\\C"));
  CHECK(removeRegistryValue(HKEY_CURRENT_USER, "A\\B2", "V"));
  CHECK(registryKeyExists(HKEY_CURRENT_USER, "A\\B2"));  // empty, but there
  CHECK(removeRegistryKey(HKEY_CURRENT_USER, "A"));
  CHECK(registryKeys(HKEY_CURRENT_USER, "") == Texts{"A b", "AB"});
}

TEST_CASE("classes are the user's, and below them the machine's") {
  TestRegistry registry;
  writeFile(registry.machine,
            "\xEF\xBB\xBF"  // as some editors begin a file
            "[HKEY_LOCAL_MACHINE\\SOFTWARE\\Classes\\CLSID\\{1}]\n\"\" = \"machine\"\n"
            "[HKEY_LOCAL_MACHINE\\SOFTWARE\\Classes\\CLSID\\{2}]\n\"\" = \"machine\"\n");
  // Writing to the classes goes to the user's settings. {1} then exists in both files but is
  // listed once, and removing it uncovers the machine's value again.
  setRegistryValue(HKEY_CLASSES_ROOT, "CLSID\\{1}", "", "user");
  CHECK(registryText(HKEY_CLASSES_ROOT, "clsid\\{1}", "") == "user");
  CHECK(registryText(HKEY_CLASSES_ROOT, "CLSID\\{2}", "") == "machine");
  CHECK(registryKeys(HKEY_CLASSES_ROOT, "CLSID") == Texts{"{1}", "{2}"});
  removeRegistryKey(HKEY_CLASSES_ROOT, "CLSID\\{1}");
  CHECK(registryText(HKEY_CLASSES_ROOT, "CLSID\\{1}", "") == "machine");
}

TEST_CASE("a damaged line is told by its number and costs nothing else") {
  TestRegistry registry;
  std::string text = R"(# by hand
stray = 1
[HKEY_CURRENT_USER\A]
"good" = 1
"open = 2
"bad" = maybe
"path" = "C:\Reports"
"good" = 3
"big" = 4294967296
"more" = "a" "b"
# a note
"last" = 0x10
[HKEY_CURRENT_USER\B
"lost" = 5
[HKEY_CURRENT_USER\C]
"kept" = bytes 1 FF
; a note as in odbc.ini
)";
  outputOf({"mkdir", "-p", registry / "user/settings"});
  writeFile(registry.user, text);
  Texts faults = registryFaults();
  std::vector<int> lines;
  for (auto& fault : faults) {
    REQUIRE(fault.starts_with(registry.user + ":"));
    // The number stands right after the path and a colon, and atoi stops at the first character
    // that is no digit.
    lines.push_back(atoi(fault.c_str() + registry.user.size() + 1));
  }
  CHECK(lines == std::vector<int>{2, 5, 6, 7, 8, 9, 10, 13});
  CHECK(registryNumber(HKEY_CURRENT_USER, "A", "good") == 1);
  CHECK(registryNumber(HKEY_CURRENT_USER, "A", "last") == 16);
  CHECK(registryValue(HKEY_CURRENT_USER, "C", "kept") == RegistryValue(std::vector<uint8_t>{1, 255}));

  setRegistryValue(HKEY_CURRENT_USER, "C", "new", "x");
  std::string written = readFile(registry.user);
  size_t start = 0;
  // Writing one value must keep the other lines as they were, damaged ones and notes included, so
  // the faults stay as many as before.
  for (size_t end; (end = text.find('\n', start)) != text.npos; start = end + 1) {
    std::string line = text.substr(start, end - start);
    if (line.find("0x10") != line.npos || line.find("bytes") != line.npos) continue;  // written anew
    CAPTURE(line);
    CHECK(written.find(line + "\n") != written.npos);
  }
  CHECK(registryFaults().size() == faults.size());
}

TEST_CASE("changes happen together or not at all") {
  TestRegistry registry;
  setRegistryValue(HKEY_CURRENT_USER, "K", "a", 1u);
  {
    // Ends without commit, so neither the new number nor the removal may show.
    RegistryChange change(HKEY_CURRENT_USER);
    change.set("K", "a", 2u);
    change.removeKey("K");
  }
  CHECK(registryNumber(HKEY_CURRENT_USER, "K", "a") == 1);
  {
    RegistryChange change(HKEY_CURRENT_USER);
    change.set("K", "a", 2u);
    setRegistryValue(HKEY_CURRENT_USER, "K", "b", 3u);  // becomes part of it
    CHECK(change.value("K", "b") == RegistryValue(3u));
    {
      RegistryChange dropped(HKEY_CURRENT_USER);
      dropped.removeKey("K");
    }
    // Seen from outside, "b" does not exist before the commit, though the open change already
    // answers 3. The removal dropped above must not reach the outer change either.
    CHECK_FALSE(registryNumber(HKEY_CURRENT_USER, "K", "b"));
    change.commit();
  }
  CHECK(registryNumber(HKEY_CURRENT_USER, "K", "a") == 2);
  CHECK(registryNumber(HKEY_CURRENT_USER, "K", "b") == 3);
  CHECK_THROWS_AS(setRegistryValue(HKEY_CURRENT_USER, "bad\nkey", "", 1u), CFileException);
}

TEST_CASE("processes and threads lose no changes of each other") {
  TestRegistry registry;
  constexpr uint32_t kProcesses = 4, kTurns = 20;
  auto count = [&](uint32_t own) {
    for (uint32_t i = 0; i < kTurns; ++i) {
      // Reading and writing lie within one change. If another writer could come between them, two
      // would read the same number and one step would be lost. Six writers with 20 turns must give
      // 120.
      RegistryChange change(HKEY_CURRENT_USER);
      auto value = change.value("Shared", "count");
      change.set("Shared", "count", value ? std::get<uint32_t>(*value) + 1 : 1);
      change.commit();
      setRegistryValue(HKEY_CURRENT_USER, "Own" + std::to_string(own), "turn", i);
    }
    return 0;
  };
  // The processes are forked before this case starts threads of its own: a child gets only the
  // forking thread, and a lock held by another would stay locked in it.
  Processes processes;
  for (uint32_t p = 0; p < kProcesses; ++p) processes.start([&, p] { return count(p); });
  {
    std::vector<std::unique_ptr<Thread>> threads;
    for (uint32_t t = 0; t < 2; ++t)
      threads.push_back(std::make_unique<Thread>("counter", [&, t] { count(kProcesses + t); }));
  }
  CHECK(processes.wait() == std::vector<int>(kProcesses, 0));
  CHECK(registryNumber(HKEY_CURRENT_USER, "Shared", "count") == (kProcesses + 2) * kTurns);
  for (uint32_t own = 0; own < kProcesses + 2; ++own)
    CHECK(registryNumber(HKEY_CURRENT_USER, "Own" + std::to_string(own), "turn") == kTurns - 1);
}

TEST_CASE("a process that dies while it changes settings leaves whole ones") {
  TestRegistry registry;
  setRegistryValue(HKEY_CURRENT_USER, "K", "text", std::string(5000, 'a'));
  for (int i = 0; i < 100; ++i) {
    Processes writer;
    // Writes without end, with the next letter each time, so that a mixture of two writes shows as
    // different letters in one text.
    writer.start([&]() -> int {
      for (int turn = 0;; ++turn)
        setRegistryValue(HKEY_CURRENT_USER, "K", "text", std::string(5000, char('a' + turn % 26)));
    });
    // Up to 3 ms, so that the kill strikes at ever other moments of a write.
    usleep(useconds_t(rand() % 3000));
    kill(writer.last(), SIGKILL);
    writer.wait();
    auto text = registryText(HKEY_CURRENT_USER, "K", "text");
    REQUIRE(text);
    REQUIRE(*text == std::string(5000, (*text)[0]));
  }
  setRegistryValue(HKEY_CURRENT_USER, "K", "text", "last");
  // No half-written helper file may be left behind, only the settings and their lock.
  CHECK(filesIn(registry / "user/settings", "*") == Texts{"registry.txt", "registry.txt.lock"});
}
