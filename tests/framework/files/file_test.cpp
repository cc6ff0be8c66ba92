/*
 * Puts disk files, memory files, storage streams and buffers through the same steps, as they share
 * one base class, and checks the error codes they answer. Further cases cover copying between
 * files, temporary names, and moving, backing up and replacing files by path. Replacing gets the
 * hardest tests: with links, open files, a full disk and a process killed in the middle. Several
 * cases change things of the whole process, such as the umask and the table of system calls, and
 * put them back.
 */
#include "framework/files/file.h"

#include <sys/stat.h>

#include <cerrno>
#include <filesystem>
#include <random>

#include "framework/base/error.h"
#include "framework/files/file_buffer.h"
#include "framework/files/memory_file.h"
#include "platform/storage/data_file.h"
#include "platform/storage/storage.h"
#include "platform/system/processes.h"
#include "read_some.h"
#include "support/folder.h"

using namespace vr;
namespace fs = std::filesystem;

namespace {

constexpr uint32_t kNew = CFile::modeReadWrite | CFile::modeCreate | CFile::shareExclusive;

uint64_t lengthOf(QMFileBase& file) {
  uint64_t length = 0;
  CHECK(!file.GetLength(length));
  return length;
}

// On another disk than TestFolder, and quick.
struct MemoryFolder {
  // mkdtemp writes the real name over the X's, so this must be an array of its own and not a
  // pointer to a literal.
  char path[20] = "/dev/shm/vr-XXXXXX";
  MemoryFolder() { REQUIRE(mkdtemp(path)); }
  ~MemoryFolder() { fs::remove_all(path); }
  std::string operator/(const std::string& name) const { return path + ("/" + name); }
};

}  // namespace

TEST_CASE("All files read, write and seek alike") {
  TestFolder folder;
  QMFile disk;
  REQUIRE(!disk.Open(folder / "file", kNew));
  QMMemFile memory, below;
  QMFileBuffer buffer(below, 3);
  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  QMOleStreamFile stream;
  REQUIRE(!stream.CreateStream(*storage, "Größe", kNew));
  CHECK(stream.GetStreamName() == "Größe");

  for (QMFileBase* file : std::initializer_list<QMFileBase*>{&disk, &memory, &stream, &buffer}) {
    // At the end of the data a buffer answers 0 bytes without an error, where the other files
    // answer endOfFile.
    ErrorCode end = file == &buffer ? ErrorCode() : error::endOfFile;
    CHECK(!file->Write("0123456789", 10));
    CHECK(readSome(*file, 10, end) == "");
    uint64_t position = 0;
    CHECK(!file->Seek(-4, CFile::end, position));
    CHECK(position == 6);
    CHECK(readSome(*file, 10) == "6789");
    CHECK(readSome(*file, 0) == "");
    // A refused seek leaves the place at 10, so the next one, 8 back, leads to 2.
    CHECK(file->Seek(-1) == error::invalidSeek);
    CHECK(!file->Seek(-8, CFile::current));
    CHECK(readSome(*file, 3) == "234");
    char bytes[6];
    // Five bytes are left from offset 5; a short result is an error for ReadAll, unlike Read.
    CHECK(file->ReadAll(bytes, 6) == error::endOfFile);
    // Writing at 12, two past the end, fills the gap with zeros and gives a length of 13.
    CHECK(!file->Seek(2, CFile::end));
    CHECK(!file->Write("x", 1));
    CHECK(lengthOf(*file) == 13);
    CHECK(!file->Seek(9));
    CHECK(readSome(*file, 9) == std::string("9\0\0x", 4));

    // The same file through the CFile interface, which throws instead of answering codes and
    // reports the end as 0 bytes.
    CFile& forArchives = file->GetMFCFile();
    CHECK(forArchives.Seek(-1, CFile::end) == 12);
    CHECK(forArchives.Read(bytes, 6) == 1);
    CHECK(forArchives.Read(bytes, 6) == 0);
    CHECK_THROWS_AS(forArchives.Seek(-1, CFile::begin), CFileException);
    CHECK(!file->Close());
  }
  CHECK(disk.SetLength(1) == error::invalidFileHandle);
  CHECK(readSome(stream, 1, error::invalidFileHandle) == "");
  // The disk file and the memory below the buffer went through the same steps, so their bytes must
  // agree.
  CHECK(readFile(folder / "file") == below.GetBytes());
}

TEST_CASE("A failure answers its code, which is the current error") {
  TestFolder folder;
  writeFile(folder / "held", "text");
  QMFile held, file;
  REQUIRE(!held.Open(folder / "held", CFile::modeRead | CFile::shareExclusive));
  const struct {
    std::string path;
    ErrorCode code;
  } cases[] = {{folder / "missing", error::fileNotFound},
               {folder / "no/folder", error::invalidDirectory},
               {folder / "held", error::fileInUse},
               {folder.path, error::accessDenied}};
  for (auto& c : cases) {
    // Without this, an error left by the case before could pass for the one that is expected.
    QMClearError();
    CHECK(file.Open(c.path, CFile::modeRead) == c.code);
    CHECK(QMGetCurrentError().code() == c.code);
  }
  CHECK(file.GetPath() == "");

  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  QMOleStreamFile stream;
  CHECK(stream.OpenStream(*storage, "missing", CFile::shareExclusive) == error::fileNotFound);
  CHECK(QMGetCurrentError().code() == error::fileNotFound);
  CHECK(QMErrorFromStgError(STG_E_SHAREVIOLATION) == error::fileInUse);
  CHECK(QMErrorFromStgError(STG_E_LOCKVIOLATION) == error::fileLocked);
  CHECK(QMErrorFromStgError(E_FAIL) == error::dosError);
}

TEST_CASE("Streams are copied from place to place") {
  QMOleStreamFile from(CreateStreamInMemory("0123456789")), to(CreateStreamInMemory("abcdef"));
  CHECK(!from.Seek(4));
  CHECK(!to.Seek(1));
  CHECK(!from.CopyTo(to, 2));
  // Goes on where the last copy ended: "45" and then "6789" land behind the "a".
  CHECK(!from.CopyAllTo(to));
  CHECK(from.CopyTo(to, 1) == error::endOfFile);
  CHECK(!to.SeekToBegin());
  CHECK(readSome(to, 20) == "a456789");
  QMOleStreamFile closed;
  // A closed target is refused even when there is nothing to copy.
  CHECK(from.CopyTo(closed, 0) == error::invalidFileHandle);
}

TEST_CASE("A reader has its own position where the file can be duplicated") {
  TestFolder folder;
  writeFile(folder / "file", "0123456789");
  QMFile disk;
  REQUIRE(!disk.Open(folder / "file", CFile::modeReadWrite | CFile::shareDenyNone));
  QMOleStreamFile stream(CreateStreamInMemory("0123456789"));
  QMMemFile memory("0123456789");
  QMFileBuffer buffer(disk);
  const struct {
    QMFileBase& file;
    bool duplicate, own;
  } cases[] = {{disk, true, true},
               {stream, true, true},
               {stream, false, false},
               {memory, true, false},
               {buffer, true, false}};
  for (auto& c : cases) {
    CHECK(!c.file.Seek(5));
    QMClearError();
    QMFileRef reader(c.file, c.duplicate);
    CHECK(reader.IsOwn() == c.own);
    // Falling back to the shared file is no failure and must leave no error behind.
    CHECK(!QMGetCurrentError());
    CHECK(!reader->Seek(2));
    // The reader went to 2. A reader of its own leaves the file at 5; otherwise both share one
    // place and the file reads "2".
    CHECK(readSome(c.file, 1) == (c.own ? "5" : "2"));
  }
}

TEST_CASE("A range is copied to the target's place, also within one file") {
  const struct {
    uint64_t offset, length, copied;
    const char* result;
    ErrorCode code;
  } cases[] = {{1, 3, 3, "012312389", {}}, {7, 5, 2, "012378", error::endOfFile}, {5, 0, 0, "0123", {}}};
  for (auto& c : cases) {
    QMMemFile file("012345678"), other("0123");
    // Starts with a wrong value, so the empty copy has to set it to 0 itself.
    uint64_t copied = 9;
    CHECK(!other.Seek(4));
    CHECK(QMCopyFileRange(file, c.offset, c.length, other, copied) == c.code);
    CHECK(copied == c.copied);
  }
  QMMemFile file("0123456789");
  uint64_t copied;
  CHECK(!file.Seek(6));
  CHECK(!QMCopyFileRange(file, 1, 3, file, copied));
  // The file stood at 6, so the bytes 1 to 3 replace "678" and the 9 stays.
  CHECK(file.GetBytes() == "0123451239");
}

TEST_CASE("Temporary files lie where they are wanted") {
  TestFolder folder;
  fs::create_directory(folder / "sub");
  writeFile(folder / "report", "");
  const struct {
    std::string beside, start;
    std::optional<std::string_view> prefix;
  } cases[] = {{folder / "sub", folder / "sub/~vrt", {}},
               {folder / "report", folder / "~ab", "ab"},
               {folder / "sub/missing", folder / "sub/~vrt", {}},
               {folder / "report", folder / "~", ""},
               {"", temporaryFolder() + "/~vrt", {}}};
  for (auto& c : cases) {
    QMFile file;
    // A folder is used itself, while for a file or a missing name the folder around it is used. An
    // empty path leads to the system's temporary folder.
    REQUIRE(!file.OpenTemp(c.beside, CFile::modeReadWrite, c.prefix));
    std::string path = file.GetPath();
    CHECK(fs::path(path).lexically_normal().string().substr(0, c.start.size()) == c.start);
    // Counts from the last slash: with no prefix given, "/~vrt1a2b.tmp" is 1 + 4 + 8 = 13
    // characters. An empty prefix still leaves the "~".
    CHECK(path.size() - path.rfind('/') == 1 + (c.prefix ? 1 + c.prefix->size() : 4) + 8);  // 1a2b.tmp
    CHECK(!file.Write("x", 1));
    CHECK(!file.Close());
    CHECK(readFile(path) == "x");
    CHECK(!QMRemoveFile(path));
  }

  MemoryFolder full;
  // Takes all 65536 names that four hex digits allow, so OpenTemp must give up instead of
  // searching for ever. The links point nowhere, yet their names still count as taken.
  for (int i = 0; i < 0x10000; ++i) {
    char name[16];
    snprintf(name, sizeof name, "~t%04x.tmp", i);
    if (symlink("nowhere", (full / name).c_str())) FAIL("no link");
  }
  QMFile none;
  CHECK(none.OpenTemp(full.path, CFile::modeReadWrite, "t") == error::fileAlreadyExists);
}

TEST_CASE("Files are moved and backed up") {
  TestFolder folder;
  MemoryFolder memory;
  const struct {
    std::string to;
    const char* before;  // null: none
  } cases[] = {{folder / "new", nullptr},
               {folder / "old", "long old text"},
               {memory / "new", nullptr},
               {memory / "old", "old"}};
  for (auto& c : cases) {
    writeFile(folder / "from", "moved");
    if (c.before) writeFile(c.to, c.before);
    CHECK(!QMMoveFile(folder / "from", c.to));
    CHECK(readFile(c.to) == "moved");
    CHECK(!QMFileExists(folder / "from"));
  }
  writeFile(folder / "from", "kept");
  // A failed move must leave its source, which the backup below still needs.
  CHECK(QMMoveFile(folder / "from", folder / "no/folder") == error::invalidDirectory);
  CHECK(QMMoveFile(folder / "missing", folder / "old") == error::fileNotFound);
  CHECK(readFile(folder / "old") == "moved");

  std::string backup;
  REQUIRE(!QMMakeBackup(folder / "from", backup));
  CHECK(fs::path(backup).parent_path() == folder.path);
  CHECK(readFile(backup) == "kept");
  CHECK(readFile(folder / "from") == "kept");
}

TEST_CASE("A file that is replaced keeps its rights and the links to it") {
  TestFolder folder;
  writeFile(folder / "real", "old");
  fs::permissions(folder / "real", fs::perms(0640));
  fs::create_symlink("real", folder / "link");
  const struct {
    const char* target;
    uint32_t rights;
  } cases[] = {{"link", 0640}, {"real", 0640}, {"new", 0666}};
  // With the usual mask the new file would get fewer rights than 0666. The mask belongs to the
  // whole process and is put back after the loop.
  mode_t mask = umask(0);
  for (auto& c : cases) {
    QMFile written;
    REQUIRE(!written.OpenTemp(folder / c.target));
    // Four bytes in each case; for "new" the fourth is the zero that ends the literal.
    CHECK(!written.Write(c.target, 4));
    CHECK(QMReplaceFile(written.GetPath(), folder / c.target) == error::fileInUse);  // it is not finished
    CHECK(!written.Close());
    CHECK(!QMReplaceFile(written.GetPath(), folder / c.target));
    CHECK(readFile(folder / c.target) == std::string(c.target, 4));
    CHECK(uint32_t(fs::status(folder / c.target).permissions()) == c.rights);
  }
  umask(mask);
  // Replacing through the link changed the file it points to, and the link itself stayed. The
  // listing shows that no temporary file was left either.
  CHECK(fs::is_symlink(folder / "link"));
  CHECK(filesIn(folder.path, "*") == std::vector<std::string>{"link", "new", "real"});

  writeFile(folder / "written", "newer");
  QMFile reader;
  REQUIRE(!reader.Open(folder / "real", CFile::modeRead | CFile::shareDenyWrite));
  CHECK(QMReplaceFile(folder / "written", folder / "real") == error::fileInUse);
  CHECK(readFile(folder / "written") == "newer");
  // A file cannot replace itself: the answer is fileInUse, although nobody has it open.
  CHECK(QMReplaceFile(folder / "written", folder / "written") == error::fileInUse);
  CHECK(!reader.Close());

  // Keeps the whole table, so that the failing write can be taken out again before later calls
  // need the real one.
  FileCalls calls = fileCalls;
  fileCalls.write = [](int, const void*, size_t, off_t) -> ssize_t {
    errno = ENOSPC;
    return -1;
  };
  // A disk that fills up during the replacement must leave both files with their old bytes.
  CHECK(QMReplaceFile(folder / "written", folder / "real") == error::diskFull);
  fileCalls = calls;
  CHECK(readFile(folder / "real") == "real");
  CHECK(readFile(folder / "written") == "newer");
}

TEST_CASE("A process is killed while it replaces a file") {
  MemoryFolder folder;
  std::string path = folder / "file";
  constexpr size_t kSize = 300'000;
  writeFile(path, std::string(kSize, 'a'));
  std::minstd_rand random(1);
  int changes = 0;
  for (int run = 0; run < 300; ++run) {
    // The file goes on from run to run, so the letter it holds now is the one to compare with
    // after the kill.
    char before = readFile(path)[0];
    int ends[2];
    REQUIRE(pipe(ends) == 0);
    Processes processes;
    processes.start([&] {
      fileCalls.sync = [](int) {
        return 0;
      };  // only the process dies, not the machine
      for (char next = before;;) {
        next = next == 'z' ? 'a' : char(next + 1);
        writeFile(folder / "written", std::string(kSize, next));
        // The byte tells the parent that the new text is ready and the replacing begins. Sent
        // earlier, it would let many kills hit the preparation instead.
        if (write(ends[1], "", 1) != 1 || QMReplaceFile(folder / "written", path)) return 1;
      }
    });
    char ready;
    REQUIRE(read(ends[0], &ready, 1) == 1);
    usleep(random() % (run % 30 ? 1000 : 100'000));  // now and then long enough for a busy machine
    kill(processes.last(), SIGKILL);
    // -1 stands for a killed process. A child that gave up by itself would have returned 1 and
    // would show here.
    CHECK(processes.wait() == std::vector<int>{-1});
    close(ends[0]);
    close(ends[1]);
    std::string found = readFile(path);
    // The file must hold one letter throughout, at its full length: the old text or a new one,
    // never a mixture or a part.
    REQUIRE(found == std::string(kSize, found[0]));
    changes += found[0] != before;
  }
  CHECK(changes > 0);
  // Together with the check above, this shows that the kills fell on both sides: some after a
  // replacement and some before the first.
  CHECK(changes < 300);
  CHECK(filesIn(folder.path, "*").size() <= 3);  // what was about to take the name goes with the next one
}
