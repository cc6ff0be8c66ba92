// Whatever interrupts a commit, the file is the old one or the new one, whole.
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "contents.h"
#include "platform/base/error.h"
#include "platform/storage/data_file.h"
#include "platform/storage/edited_root.h"
#include "support/accidents.h"
#include "support/folder.h"

using namespace vr;
namespace fs = std::filesystem;

namespace {

// All streams of a generation hold its number; one of them is large enough to have its own sectors.
void writeGeneration(IStorage& root, int number) {
  std::string text = std::to_string(number);
  put(root, "Number", text);
  put(*folder(root, "Sub"), "Number", text);
  // For 12 the piece is "12 ", three bytes, and 2000 of them reach the 6000.
  std::string large;
  while (large.size() < 6000) large += text + ' ';
  put(root, "Large", large);
}

// Reads the number of the commit that the file holds and fails unless the small streams and the
// whole large one agree on it. A mixture of two commits would show here, as would a large stream
// that breaks off within a piece.
int generationOf(const std::string& path) {
  auto root = openFile(path, kView);
  const std::string text = get(*root, "Number"), large = get(*root, "Large");
  bool whole = get(*folder(*root, "Sub"), "Number") == text;
  for (size_t at = 0; at < large.size(); at += text.size() + 1)
    whole &= large.compare(at, text.size() + 1, text + ' ') == 0;
  Killing::need(whole, "streams of different commits");
  return std::stoi(text);
}

}  // namespace

TEST_CASE("a process is killed 1,000 times while it commits") {
  const TestFolder files;
  CHECK(Killing::everywhere(files.path, [](Killing& killing, const std::string& folder) {
    const std::string path = folder + "a";
    writeGeneration(*createFile(path), 0);
    // last is the newest generation known to be in the file. It starts at 0, the one just written.
    for (int last = 0; killing.goesOn();) {
      killing.kill(std::chrono::milliseconds(1), [&](auto ready) {
        // A killed process, unlike a power cut, loses nothing that it has handed to the kernel, so
        // the result does not depend on syncing.
        WithoutSync quick;
        // One root makes all the commits of this process. Its own commits must leave it current,
        // or STGC_ONLYIFCURRENT would refuse the second.
        auto root = openFile(path, kEdit);
        for (int number = last + 1;; ++number) {
          writeGeneration(*root, number);
          expect(root->Commit(STGC_ONLYIFCURRENT));
          // Reports that generation last + 1 is complete. From then on the kill may strike at
          // whatever point the following commits have reached.
          if (number == last + 1) ready();
        }
      });
      // May be well above last + 1, as the process goes on committing until it dies. The next
      // round continues from what was found.
      const int found = generationOf(path);
      Killing::need(found > last, "the commit that was finished is lost");
      last = found;
    }
    // The count includes the file itself, so one leftover is allowed and two are not, however
    // often the process was killed.
    const auto left = std::distance(fs::directory_iterator(folder), fs::directory_iterator());
    Killing::need(left <= 2,
                  "files are left");  // one that was about to take the name; the next commit removes it
  }));
}

TEST_CASE("each write, sync and rename meets a full disk once") {
  TestFolder files;
  std::string path = files / "a";
  writeGeneration(*createFile(path), 0);
  int failures = 0;
  // The number of rounds done picks the call that fails, so the failure moves on by one each time.
  // When it lies behind the last call of a commit, the commit succeeds and the loop ends.
  for (bool done = false; !done; ++failures) {
    auto root = openFile(path, kEdit);
    int before = generationOf(path);
    HRESULT status = S_OK;
    {
      // The inner block ends the shortage before the file is looked at and written again.
      FullDisk disk(failures);
      try {
        writeGeneration(*root, before + 1);
        status = root->Commit();
      } catch (const COleException& e) {
        status = e.status;
      }
    }
    done = succeeded(status);
    CAPTURE(failures);
    if (!done) CHECK(status == STG_E_MEDIUMFULL);
    int after = generationOf(path);
    // The new generation is allowed even after an error, since the failing call may come after the
    // new file has taken the name.
    CHECK((after == before || after == before + 1));
    // The same root goes on after its failure. It writes before + 2, a number that the file cannot
    // hold yet in either outcome.
    writeGeneration(*root, before + 2);  // there is room again
    CHECK(root->Commit() == S_OK);
    // The root is released first, so that the listing shows what remains when nobody has the file
    // open.
    root = nullptr;
    CHECK(generationOf(path) == before + 2);
    CHECK(outputOf({"ls", "-A", files.path}) == "a\n");
  }
  // The last round, which succeeds, is counted too: 6 here means that five calls failed. A loop
  // that ended at once would prove nothing.
  CHECK(failures > 5);

  int creations = 0;
  for (bool done = false; !done; ++creations) {
    // Declared before the disk and so destroyed after it: the root is released when there is room
    // again.
    ComPtr<IStorage> root;
    FullDisk disk(creations);
    done = succeeded(StgCreateDocfile(files / "new", kReadWrite, root));
    // A creation that failed must not leave a file under the name, or the next round would find
    // one there.
    CHECK(fs::exists(files / "new") == done);
  }
  CHECK(creations > 2);
}

TEST_CASE("a file system without nameless files and links, as on a memory stick, does as well") {
  static const auto named = [](const char* path, int flags, mode_t rights) {
    // O_TMPFILE contains the bit of O_DIRECTORY, so the whole mask is compared. A plain test for
    // non-zero would also refuse to open a directory.
    if ((flags & O_TMPFILE) == O_TMPFILE) {
      errno = EOPNOTSUPP;
      return -1;
    }
    return realCalls.open(path, flags, rights);
  };
  fileCalls.open = named;
  // EPERM is what Linux reports for a file system that has no hard links.
  fileCalls.link = [](int, const char*) {
    errno = EPERM;
    return -1;
  };
  TestFolder files;
  writeGeneration(*createFile(files / "a"), 1);
  auto root = openFile(files / "a", kEdit);
  writeGeneration(*root, 2);
  CHECK(root->Commit() == S_OK);
  // These calls are shared by the whole program, so the real ones are put back before other code
  // relies on them.
  fileCalls = realCalls;
  CHECK(generationOf(files / "a") == 2);
  CHECK(outputOf({"ls", "-A", files.path}) == "a\n");
}

TEST_CASE("A file can be saved to a disk that has room, while that for scratch files is full") {
  const TestFolder scratch, files;
  // Static, so that the lambda for write can use it without capturing it.
  static std::string full;
  full = scratch.path;
  const char* const usual = getenv("TMPDIR");
  // Copied before setenv, which may overwrite or move the text that getenv points to. Later the
  // pointer is only compared with null.
  const std::string before = usual ? usual : "";
  setenv("TMPDIR", scratch.path.c_str(), 1);
  fileCalls.write = [](int file, const void* from, size_t size, off_t at) -> ssize_t {
    // The descriptor is traced back to its path through /proc. A file without a name still shows
    // its folder there, so scratch files of that sort are caught as well.
    if (!fs::read_symlink("/proc/self/fd/" + std::to_string(file)).native().starts_with(full))
      return realCalls.write(file, from, size, at);
    errno = ENOSPC;
    return -1;
  };
  const std::string large(300'000, 'x');
  ComPtr<IStorage> saved;
  // The target is named from the start, and the large stream has to find its room there while
  // writes to the scratch folder fail.
  expect(StgCreateToCommitAs(files / "new", kEdit | STGM_CREATE, saved));
  CHECK_NOTHROW(put(*saved, "Large", large));
  CHECK(StgCommitAs(*saved, files / "new", nullptr) == S_OK);
  saved = nullptr;

  // The same for a file that exists already and is edited, not created.
  const auto edited = openFile(files / "new", kEdit);
  CHECK_NOTHROW(put(*edited, "More", large));
  CHECK(edited->Commit() == S_OK);
  fileCalls = realCalls;
  // A variable that was not set is removed again, since an empty TMPDIR is not the same as none.
  usual ? setenv("TMPDIR", before.c_str(), 1) : unsetenv("TMPDIR");
  CHECK(contentsOf(files / "new") == "More=300000*x Large=300000*x");
}

TEST_CASE("two processes that edit together lose nothing of each other") {
  TestFolder files;
  std::string path = files / "a";
  put(*createFile(path), "Count", "0");
  constexpr int kTimes = 50;
  auto count = [&] {
    WithoutSync quick;
    // Only a commit that went through counts. When another process was faster, the round starts
    // over with a fresh root, so the number is read again and no increment rests on an old one: 3
    // processes * 50 = 150 at the end.
    for (int done = 0; done < kTimes;) {
      auto root = openFile(path, STGM_READWRITE | STGM_SHARE_DENY_NONE | STGM_TRANSACTED);
      put(*root, "Count", std::to_string(std::stoi(get(*root, "Count")) + 1));
      HRESULT status = root->Commit(STGC_ONLYIFCURRENT);
      if (status != STG_E_NOTCURRENT) {
        expect(status);
        ++done;
      }
    }
  };
  pid_t children[] = {inChild(count), inChild(count), inChild(count)};
  for (pid_t child : children) {
    // Starts as -1, so that a waitpid that fails is not taken for a child that went well.
    int status = -1;
    waitpid(child, &status, 0);
    CHECK(status == 0);
  }
  CHECK(contentsOf(path) == "Count=" + std::to_string(3 * kTimes));
}

TEST_CASE("only if current") {
  TestFolder files;
  auto root = createFile(files / "a", kEdit);
  put(*root, "s", "1");
  expect(root->Commit(STGC_ONLYIFCURRENT));
  put(*createFile(files / "b"), "s", "other");
  // The name now belongs to a file that this root has never seen. Commits that ask for the current
  // one are refused, also after a further change, and leave "other" in place.
  fs::rename(files / "b", files / "a");
  CHECK(root->Commit(STGC_ONLYIFCURRENT) == STG_E_NOTCURRENT);
  put(*root, "s", "2");
  CHECK(root->Commit(STGC_ONLYIFCURRENT) == STG_E_NOTCURRENT);
  CHECK(contentsOf(files / "a") == "s=other");
  // Without the condition the commit replaces the foreign file.
  CHECK(root->Commit() == S_OK);
  CHECK(contentsOf(files / "a") == "s=2");

  // The reader holds the file with "s=2", while a copy of it takes over the name. This time even
  // an unconditional commit fails, because another root has the copy open for editing, and the
  // reader still sees its old content.
  auto reader = openFile(files / "a", STGM_READ | STGM_SHARE_DENY_NONE);
  fs::copy_file(files / "a", files / "b");
  fs::rename(files / "b", files / "a");
  auto other = openFile(files / "a", kEdit);  // lets nobody else write the file that has the name now
  put(*root, "s", "3");
  CHECK(root->Commit() == STG_E_LOCKVIOLATION);
  CHECK(contents(*reader) == "s=2");
}

TEST_CASE("a root that is edited keeps what it holds when another program writes into its file") {
  const TestFolder place;
  const std::string path = place / "f", small = "text", large(100'000, 'x');
  // Overwrites the file before it reads the streams, so a root that still fetched its data from
  // there would not find them.
  const auto holdsAll = [&](IStorage& root) {
    writeFile(path, "short");
    return get(root, "small") == small && get(root, "large") == large;
  };
  ComPtr<IStorage> made;
  // An empty path makes a root that has no file yet; StgCommitAs gives it one.
  expect(StgCreateDocfile({}, kEdit | STGM_CREATE, made));
  put(*made, "small", small);
  put(*made, "large", large);
  expect(StgCommitAs(*made, path));
  // Saved before holdsAll spoils the file. Written back below, the bytes serve the second half,
  // where a root is opened and not created.
  const std::string bytes = readFile(path);
  CHECK(holdsAll(*made));
  made = nullptr;

  writeFile(path, bytes);
  ComPtr<IStorage> opened;
  expect(StgOpenToEdit(path, kEdit, opened));
  CHECK(StgTakeFile(*opened, path, STGC_ONLYIFCURRENT) == S_OK);
  CHECK(holdsAll(*opened));
  // holdsAll has written "short" into the file since it was taken, so it is no longer current.
  // STGC_DEFAULT takes it regardless.
  CHECK(StgTakeFile(*opened, path, STGC_ONLYIFCURRENT) == STG_E_NOTCURRENT);
  CHECK(StgTakeFile(*opened, path, STGC_DEFAULT) == S_OK);
}

TEST_CASE("a file is not current when a link leads to another one now") {
  const TestFolder place;
  for (const char* release : {"1", "2"}) {
    fs::create_directory(place / release);
    createFile(place / release + "/f");
  }
  // The path runs through this link. Pointing it at "2" leaves both files as they are, yet the
  // same path now leads to another one.
  fs::create_directory_symlink("1", place / "current");
  const std::string path = place / "current/f";
  ComPtr<IStorage> opened;
  expect(StgOpenToEdit(path, kEdit, opened));
  CHECK(StgTakeFile(*opened, path, STGC_ONLYIFCURRENT) == S_OK);
  fs::remove(place / "current");
  fs::create_directory_symlink("2", place / "current");
  CHECK(StgTakeFile(*opened, path, STGC_ONLYIFCURRENT) == STG_E_NOTCURRENT);
}

// Where there is little, it reads the file itself, as long as nobody writes into that.
TEST_CASE("what an edited root keeps for itself leaves room for saves") {
  const TestFolder place;
  const std::string path = place / "f", large(100'000, 'x');
  static uint64_t room;
  fileCalls.room = [](const char*) {
    return room;
  };
  for (const bool isRoomy : {true, false}) {
    CAPTURE(isRoomy);
    // The streams need 100,000 bytes. With 10,000,000 free the roots keep their own copy; with
    // 200,000 they do without.
    room = isRoomy ? 10'000'000 : 200'000;
    ComPtr<IStorage> made, opened;
    expect(StgCreateDocfile({}, kEdit | STGM_CREATE, made));
    put(*made, "large", large);
    expect(StgCommitAs(*made, path));
    expect(StgOpenToEdit(path, kView, opened));
    std::string bytes = readFile(path);
    // Exchanging letters keeps length and structure, so a root that reads the file itself gets a
    // valid stream of other content, not an error.
    std::ranges::replace(bytes, 'x', 'y');
    writeFile(path, bytes);
    // Both the root that made the file and the one that opened it are asked: the old letters mean
    // an own copy.
    for (IStorage* root : {made.get(), opened.get()}) CHECK((get(*root, "large") == large) == isRoomy);
  }
  fileCalls = realCalls;
}

TEST_CASE("who could only read a file takes it when the others have closed it") {
  const TestFolder place;
  const std::string path = place / "f";
  createFile(path);
  ComPtr<IStorage> others = openFile(path, kEdit), viewed = openFile(path, kView);
  CHECK(StgTakeFile(*viewed, path, STGC_ONLYIFCURRENT) == STG_E_LOCKVIOLATION);
  others = nullptr;
  // Taking the file turns the viewer into its editor: it now shuts out others who want to edit,
  // and its commit goes through.
  CHECK(StgTakeFile(*viewed, path, STGC_ONLYIFCURRENT) == S_OK);
  CHECK(StgOpenStorage(path, kEdit, others) == STG_E_LOCKVIOLATION);
  put(*viewed, "mine", "text");
  expect(viewed->Commit());
  CHECK(contentsOf(path) == "mine=text");

  expect(StgOpenStorage(path, kView, others));
  fs::remove(path);
  // With the file gone there is nothing that could be newer, and taking the name succeeds even
  // under STGC_ONLYIFCURRENT.
  CHECK(StgTakeFile(*others, path, STGC_ONLYIFCURRENT) == S_OK);
}

TEST_CASE("the new file stands where the old one stood, with its rights") {
  TestFolder files;
  fs::create_directory(files / "real");
  std::string path = files / "real/a";
  // The chain is second, link, real/a. A relative target counts from the folder of its link, not
  // from the working directory.
  fs::create_symlink("real/a", files / "link");
  fs::create_symlink("link", files / "second");
  put(*createFile(files / "second"), "s", "1");  // through links that lead nowhere yet
  CHECK(contentsOf(path) == "s=1");
  // Giving a file to another owner needs root, so this part is checked only then.
  if (!geteuid()) CHECK(chown(path.c_str(), 1234, 2345) == 0);
  CHECK(chmod(path.c_str(), 0640) == 0);
  auto root = openFile(files / "second", kEdit);
  put(*root, "s", "2");
  expect(root->Commit());
  CHECK(contentsOf(path) == "s=2");
  // The commit has to replace the file at the end of the chain. Renaming onto the link would turn
  // it into a plain file and leave real/a old.
  CHECK(fs::is_symlink(files / "link"));
  struct stat status;
  CHECK(stat(path.c_str(), &status) == 0);
  // The mask drops the file type, which st_mode holds as well.
  CHECK((status.st_mode & 07777) == 0640);
  if (!geteuid()) CHECK((status.st_uid == 1234 && status.st_gid == 2345));
}

TEST_CASE("who may not replace a file opens it only to read") {
  TestFolder files;
  put(*createFile(files / "a"), "s", "1");
  // Everybody may write the file itself, but nobody may create or rename in its folder, so the
  // refusal can only come from there.
  CHECK(chmod((files / "a").c_str(), 0666) == 0);
  CHECK(chmod(files.path.c_str(), 0555) == 0);
  // A child, because root ignores these rights and has to give up its user id first, which cannot
  // be undone in the process.
  pid_t child = inChild([&] {
    if (!geteuid() && setuid(65534)) throw 0;
    ComPtr<IStorage> root;
    if (StgOpenStorage(files / "a", kEdit, root) != STG_E_ACCESSDENIED) throw 1;
    if (contentsOf(files / "a") != "s=1") throw 2;
  });
  int status = -1;
  waitpid(child, &status, 0);
  CHECK(status == 0);
  // Without the right to write in the folder, its files could not be removed afterwards.
  CHECK(chmod(files.path.c_str(), 0755) == 0);
}
