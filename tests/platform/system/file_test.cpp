/*
 * Checks how CFile and the free functions beside it open, share, read, replace and name files.
 * Failures are compared as the cause inside a CFileException, which causeOf turns into a plain
 * number that a child process can also hand back. Rivals for a file run through inAnotherProcess
 * for one quick question, or through Processes when they must live on beside the test. Where a
 * child has to hold something first, it writes a byte into a pipe, and the parent reads that byte
 * before it goes on.
 */
#include "platform/system/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <cerrno>
#include <filesystem>

#include "platform/system/file_rights.h"
#include "platform/system/processes.h"
#include "platform/system/share_lock.h"
#include "support/access_list.h"
#include "support/folder.h"

using namespace vr;
using F = CFile;

// A CFile made inside the work is destroyed before this returns, so a successful open does not
// stay open. Exceptions of other types pass through and fail the test case.
static int causeOf(const std::function<void()>& work) {
  try {
    work();
  } catch (const CFileException& e) {
    return e.cause;
  }
  return CFileException::none;
}

TEST_CASE("a second opener gets in only when neither does what the other denies") {
  // The rule works in both directions. A writer is refused after a reader that denies writing, and
  // a reader that denies writing is refused while a writer that denies nothing is already there.
  struct {
    uint32_t first, second;
    bool together;
  } cases[] = {
      {F::modeRead | F::shareDenyNone, F::modeReadWrite | F::shareDenyNone, true},
      {F::modeRead | F::shareDenyWrite, F::modeRead | F::shareDenyWrite, true},
      {F::modeRead | F::shareDenyWrite, F::modeWrite | F::shareDenyNone, false},
      {F::modeWrite | F::shareDenyNone, F::modeRead | F::shareDenyWrite, false},
      {F::modeReadWrite | F::shareDenyWrite, F::modeRead | F::shareDenyNone, true},
      {F::modeReadWrite | F::shareDenyWrite, F::modeRead | F::shareDenyWrite, false},
      {F::modeRead | F::shareExclusive, F::modeRead | F::shareDenyNone, false},
      {F::modeRead | F::shareDenyNone, F::modeRead | F::shareExclusive, false},
      {F::modeWrite | F::shareDenyRead, F::modeWrite | F::shareDenyNone, true},
      {F::modeWrite | F::shareDenyRead, F::modeRead | F::shareDenyNone, false},
      {F::modeRead, F::modeRead, true},
      {F::modeRead, F::modeWrite, false},
  };
  TestFolder folder;
  std::string path = folder / "shared";
  writeFile(path, "text");
  for (auto& c : cases) {
    CAPTURE(c.first);
    CAPTURE(c.second);
    F first(path, c.first);
    int expected = c.together ? CFileException::none : CFileException::sharingViolation;
    CHECK(causeOf([&] { F second(path, c.second); }) == expected);
    // The same answer is expected inside the process and from outside, so sharing may not rest on
    // fcntl locks alone, which never conflict within one process.
    CHECK(inAnotherProcess([&] { return causeOf([&] { F second(path, c.second); }); }) == expected);
    first.Close();
    // With the first opener gone, the same flags must succeed, which shows that a refusal came
    // from the other opener and not from the flags.
    CHECK(causeOf([&] { F second(path, c.second); }) == CFileException::none);
  }
}

TEST_CASE("a refused opener changes nothing, and a crash lets the next one in") {
  TestFolder folder;
  std::string path = folder / "file";
  writeFile(path, "whole");
  int ends[2];
  REQUIRE(pipe(ends) == 0);
  Processes processes;
  processes.start([&] {
    F held(path, F::modeReadWrite | F::shareExclusive);
    // The byte is sent only once the file is held, and pause() then keeps it held until the kill.
    // Without this the parent could try to open the file too early.
    write(ends[1], "x", 1);
    pause();
    return 0;
  });
  char ready;
  REQUIRE(read(ends[0], &ready, 1) == 1);
  // modeCreate empties a file, so the sharing check has to come before the truncation, or the
  // refused opener would already have destroyed the text.
  CHECK(causeOf([&] { F f(path, F::modeWrite | F::modeCreate); }) == CFileException::sharingViolation);
  CHECK(readFile(path) == "whole");
  // SIGKILL lets no destructor run, so the hold must end with the process itself. The wait makes
  // sure that the process is gone before the next attempt.
  kill(processes.last(), SIGKILL);
  processes.wait();
  CHECK(causeOf([&] { F f(path, F::modeWrite | F::modeCreate); }) == CFileException::none);
  CHECK(readFile(path) == "");
  close(ends[0]);
  close(ends[1]);
}

// While the file's owner is alone, it writes its number and finds it again; openers that come at once may not
// both be refused, so somebody always gets on.
TEST_CASE("of many processes that want a file alone, one at a time has it") {
  TestFolder folder;
  std::string path = folder / "contested";
  writeFile(path, "");
  constexpr int kProcesses = 6, kTurns = 200;
  Processes processes;
  for (int i = 0; i < kProcesses; ++i) {
    processes.start([&, i] {
      // A turn counts only when the file was won. A refused opener tries again at once, so each
      // child ends after 200 successes or at its first error.
      for (int turn = 0; turn < kTurns;) {
        F file;
        int cause = causeOf([&] { file.Open(path, F::modeReadWrite | F::shareExclusive); });
        if (cause == CFileException::sharingViolation) continue;
        if (cause) return 1;
        // The numbers run from 0 to 5, so -1 stays recognisable if the read brings nothing.
        char mine = char(i), found = -1;
        file.Write(&mine, 1);
        // Turns 0, 16 and so on up to 192 pause between writing and reading, 13 of the 200, which
        // gives a rival time to overwrite the byte if it could get in.
        if (turn % 16 == 0) usleep(100);
        file.Seek(0, F::begin);
        file.Read(&found, 1);
        if (found != mine) return 2;
        ++turn;
      }
      return 0;
    });
  }
  // A child returns 1 for an unexpected cause and 2 for a foreign byte, so the vector shows which
  // child failed and how.
  CHECK(processes.wait() == std::vector<int>(kProcesses, 0));
}

// Others in the process, such as a database, lock files by fcntl. A plain close() would end their locks.
TEST_CASE("locks that the process has on a file outlast a look into it") {
  const TestFolder folder;
  const std::string path = folder / "database";
  writeFile(path, "text");
  // The range covers bytes 100 to 109, beyond the four bytes of text, which fcntl permits. F_SETLK
  // does not wait: a conflict gives false at once.
  const auto lock = [&](int descriptor, short type) {
    struct flock range = {.l_type = type, .l_whence = SEEK_SET, .l_start = 100, .l_len = 10};
    return fcntl(descriptor, F_SETLK, &range) == 0;
  };
  // Record locks belong to a process, so only another process can tell whether one still stands.
  // The child's own lock ends when it exits.
  const auto othersCanWrite = [&] {
    return inAnotherProcess([&] { return lock(open(path.c_str(), O_RDWR), F_WRLCK); }) == 1;
  };
  const int database = open(path.c_str(), O_RDWR);
  REQUIRE(lock(database, F_RDLCK));
  // Three kinds of look follow: reading the whole file, opening and closing it, and an open that
  // is refused because the file exists. The lock must outlast the failed one as well.
  CHECK(readWholeFile(path) == "text");
  F(path, F::modeRead).Close();
  CHECK(causeOf([&] { F(path, F::modeWrite | F::modeNew); }) == CFileException::accessDenied);
  CHECK_FALSE(othersCanWrite());
  // This is the counter-check: once the lock is given up, others can write, so the refusal before
  // came from the lock and nothing else.
  REQUIRE(lock(database, F_UNLCK));
  CHECK(othersCanWrite());
  close(database);
}

TEST_CASE("another process's locks keep no file open here, and hide none of ours") {
  const TestFolder folder;
  const std::string path = folder / "database";
  writeFile(path, "text");
  // Gives the descriptor that carries the lock, or -1 if another process has a conflicting one.
  // The descriptor must stay open, since closing it would end the lock.
  const auto lock = [&](short type) {
    struct flock range = {.l_type = type, .l_whence = SEEK_SET, .l_start = 100, .l_len = 10};
    const int descriptor = open(path.c_str(), O_RDWR);
    return fcntl(descriptor, F_SETLK, &range) ? -1 : descriptor;
  };
  int ends[2];
  REQUIRE(pipe(ends) == 0);
  Processes processes;
  processes.start([&] {
    lock(F_RDLCK);
    write(ends[1], "x", 1);
    pause();
    return 0;
  });
  char ready;
  REQUIRE(read(ends[0], &ready, 1) == 1);
  // dup() takes the lowest free number, so it reveals descriptors left open. If a look kept number
  // 7 open, the next dup() would give a higher number than the one before.
  const auto descriptorAfterLook = [&] {
    CHECK(readWholeFile(path) == "text");
    const int next = dup(0);
    close(next);
    return next;
  };
  const int next = descriptorAfterLook();
  CHECK(descriptorAfterLook() == next);

  // Read locks are shared, so ours is granted beside the child's. The next look therefore happens
  // while both processes have locks on the file.
  const int database = lock(F_RDLCK);
  REQUIRE(database >= 0);
  CHECK(readWholeFile(path) == "text");
  // The other process has to go first, or its read lock would also refuse the writer below and
  // hide the loss of ours.
  kill(processes.last(), SIGKILL);
  processes.wait();
  CHECK(inAnotherProcess([&] { return lock(F_WRLCK) < 0; }) == 1);
  for (const int descriptor : {database, ends[0], ends[1]}) close(descriptor);
}

TEST_CASE("the name, not an old file that had it, decides what is opened") {
  TestFolder folder;
  std::string path = folder / "replaced";
  writeFile(path, "0");
  Processes writer;
  writer.start([&] {
    // Each version is 1000 times one letter, such as 'b' for i = 1 and i = 27, so a mixture of two
    // versions can be recognised.
    for (int i = 0; i < 100; ++i) replaceFile(path, std::string(1000, char('a' + i % 26)));
    return 0;
  });
  for (int i = 0; i < 100; ++i) {
    F file(path, F::modeRead | F::shareDenyNone);
    // There is room for twice the expected length, so a file that is too long shows up too. An
    // empty or half-written one equals neither permitted text.
    std::string bytes(2000, 0);
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    REQUIRE((bytes == "0" || bytes == std::string(1000, bytes[0])));
  }
  CHECK(writer.wait() == std::vector<int>{0});
  // No helper file of a replacement may stay behind in the folder.
  CHECK(filesIn(folder.path, "*") == std::vector<std::string>{"replaced"});
}

// Expects an empty file at position 0 that is open for reading and writing. It takes the base
// class, so the same steps run on disk and in memory.
static void checkAsFile(F& file) {
  file.Write("0123456789", 10);
  char buffer[20];
  // Four back from the end of ten bytes is 6. Reading there gives the last four, and a further
  // read at the end gives 0 instead of throwing.
  CHECK(file.Seek(-4, F::end) == 6);
  CHECK(file.Read(buffer, 20) == 4);
  CHECK(std::string(buffer, 4) == "6789");
  CHECK(file.Read(buffer, 20) == 0);
  CHECK(file.Seek(-8, F::current) == 2);
  // A refused seek must leave the position where it was, at 2.
  CHECK(causeOf([&] { file.Seek(-1, F::begin); }) == CFileException::badSeek);
  CHECK(file.GetPosition() == 2);
  // Only "012" is left. Two beyond its end is 5, so the "x" makes six bytes, with zeros at 3 and
  // 4.
  file.SetLength(3);
  CHECK(file.GetLength() == 3);
  CHECK(file.Seek(2, F::end) == 5);  // beyond the end: zeros lie between
  file.Write("x", 1);
  file.Seek(0, F::begin);
  CHECK(file.Read(buffer, 20) == 6);
  // The explicit length is needed because the zeros would otherwise end the expected text after
  // "012".
  CHECK(std::string(buffer, 6) == std::string("012\0\0x", 6));
}

TEST_CASE("files on disk and in memory read, write and seek alike") {
  TestFolder folder;
  F file(folder / "new", F::modeReadWrite | F::modeNew);
  checkAsFile(file);
  CMemFile memory;
  checkAsFile(memory);
}

TEST_CASE("failures tell their cause") {
  TestFolder folder;
  std::string path = folder / "there";
  writeFile(path, "text");
  char c = 0;
  // A missing name in an existing folder is fileNotFound, while a missing folder, or a file used
  // as a folder, is badPath.
  struct {
    int cause;
    std::function<void()> work;
  } cases[] = {
      {CFileException::fileNotFound,
       [&] {
         F f(folder / "missing", F::modeRead);
       }},
      {CFileException::badPath,
       [&] {
         F f(folder / "no/folder", F::modeWrite | F::modeCreate);
       }},
      {CFileException::badPath,
       [&] {
         F f(path + "/below", F::modeRead);
       }},
      {CFileException::accessDenied,
       [&] {
         F f(folder.path, F::modeRead);
       }},
      {CFileException::accessDenied,
       [&] {
         F f(path, F::modeWrite | F::modeNew);
       }},
      {CFileException::accessDenied,
       [&] {
         F(path, F::modeRead).Write("x", 1);
       }},
      {CFileException::accessDenied,
       [&] {
         F(path, F::modeWrite).Read(&c, 1);
       }},
      {CFileException::accessDenied,
       [&] {
         renameFile(path, path);
       }},
      {CFileException::diskFull,
       [&] {
         // On Linux this device refuses each write with "no space left", so no disk has to be
         // filled.
         F("/dev/full", F::modeWrite).Write("x", 1);
       }},
      {CFileException::invalidFile,
       [&] {
         F().GetLength();
       }},
      {CFileException::sharingViolation,
       [&] {
         copyFile(path, path);
       }},
  };
  for (auto& c : cases) CHECK(causeOf(c.work) == c.cause);
  // Neither the refused operations nor opening for writing without modeCreate may touch the text.
  CHECK(readFile(path) == "text");
}

TEST_CASE("a temporary file is new, and its owner's alone") {
  char folder[] = "/dev/shm/vr-XXXXXX";  // in memory, since it gets all 65,536 names
  REQUIRE(mkdtemp(folder));
  std::string victim = folder + std::string("/victim");
  writeFile(victim, "safe");
  for (int i = 0; i < 0x10000; ++i) {  // an attacker has guessed every name
    char name[64];
    // The four hexadecimal digits run from 0000 to ffff, which makes 65,536 links, each leading to
    // the victim.
    snprintf(name, sizeof name, "%s/~t%04x.tmp", folder, i);
    if (symlink("victim", name)) FAIL("no link");
  }
  int error = 0;
  try {
    makeTemporaryFile(folder, "~t");
  } catch (const CFileException& e) {
    // The system's error is kept instead of the cause because it shows that the names were taken.
    // If nothing were thrown, it would stay 0 and the check would fail.
    error = e.osError;
  }
  CHECK(error == EEXIST);
  CHECK(readFile(victim) == "safe");
  std::filesystem::remove_all(folder);

  F file;
  file.OpenTemporary({}, "~vr", F::modeReadWrite | F::shareExclusive);
  std::string path = file.GetFilePath();
  struct stat status;
  REQUIRE(stat(path.c_str(), &status) == 0);
  CHECK((status.st_mode & 0777) == 0600);
  // This reader denies nothing itself, so the refusal proves that the share flags given to
  // OpenTemporary are in force.
  CHECK(causeOf([&] { F second(path, F::modeRead | F::shareDenyNone); }) == CFileException::sharingViolation);
  file.Close();
  removeFile(path);
}

TEST_CASE("a replaced file keeps its rights and the links to it") {
  TestFolder folder;
  writeFile(folder / "real", "old");
  // setxattr returns 0 on success. Where the file system has no such lists, the last two checks
  // are left out.
  const bool hasLists =
      !setxattr((folder / "real").c_str(), kAccessList, kListWithReader.data(), kListWithReader.size(), 0);
  chmod((folder / "real").c_str(), 0640);
  REQUIRE(symlink("real", (folder / "link").c_str()) == 0);
  replaceFile(folder / "link", "new");
  struct stat status;
  // lstat looks at the link itself and stat at its target, so together they show that the new text
  // went through the link and did not take its place.
  CHECK(lstat((folder / "link").c_str(), &status) == 0);
  CHECK(S_ISLNK(status.st_mode));
  CHECK(readFile(folder / "real") == "new");
  CHECK(stat((folder / "real").c_str(), &status) == 0);
  CHECK((status.st_mode & 0777) == 0640);
  std::string kept(kListWithReader.size(), '\0');
  if (hasLists) CHECK(getxattr((folder / "real").c_str(), kAccessList, kept.data(), kept.size()) > 0);
  if (hasLists) CHECK(kept == kListWithReader);
}

// Only root can become another user, so the case is skipped for everybody else.
TEST_CASE("rights that cannot be changed are no failure where they are the same" *
          doctest::skip(geteuid() != 0)) {
  constexpr uid_t kNobody = 65534;
  TestFolder folder;
  for (const char* name : {"old", "alike", "open"}) writeFile(folder / name, "");
  chmod((folder / "open").c_str(), 0666);
  const std::optional<FileRights> rights = FileRights::of(folder / "old");
  // Both files are opened while still root. The child inherits the descriptors and then gives up
  // its rights, which leaves the test process as it was.
  const int alike = open((folder / "alike").c_str(), O_RDWR), wider = open((folder / "open").c_str(), O_RDWR);
  const int failure = inAnotherProcess([&] {
    if (setuid(kNobody)) return 1;
    if (!rights->giveTo(alike)) return 2;
    // For the file with mode 0666 the change is really needed, so it has to fail, and with EPERM.
    // Both success and another error give 3.
    return rights->giveTo(wider) || errno != EPERM ? 3 : 0;
  });
  close(alike);
  close(wider);
  CHECK(failure == 0);
}

TEST_CASE("patterns match names without letter case") {
  // In "abcabd" the star must try again after the first "b", which is followed by "c". A question
  // mark stands for a character, not a byte: "ö" and "ß" take two bytes each in UTF-8. "*.*" also
  // matches a name without a dot.
  struct {
    const char *name, *pattern;
    bool matches;
  } cases[] = {{"K7NExcel.DLL", "k7n*.dll", true},
               {"k7n.dll", "k7n*.dll", true},
               {"k7w.dll", "k7n*.dll", false},
               {"abcabd", "a*bd", true},
               {"report", "*.*", true},
               {"größe.rpt", "gr??e.*", true},
               {"a.b", "a.b?", false},
               {"", "*", true},
               {"a", "", false}};
  for (auto& c : cases) {
    CAPTURE(c.name);
    CHECK(matchesPattern(c.name, c.pattern) == c.matches);
  }
}
