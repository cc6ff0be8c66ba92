// Where a job's file appears, and that it appears whole or not at all.
#include <doctest/doctest.h>
#include <grp.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "platform/draw/bitmap.h"
#include "platform/print/printer.h"
#include "platform/print/whole_file.h"
#include "platform/system/processes.h"
#include "support/folder.h"

using namespace vr;
namespace fs = std::filesystem;

namespace {

constexpr uint32_t kFileNotFound = 14531, kBadPath = 14532, kAccessDenied = 14534, kInvalidHandle = 14535,
                   kDiskFull = 14542;

// Prints a whole document and returns the first error, or a false value on success. With a count
// of 0 the document is begun and ended without a page.
ErrorCode printPages(PrintJob& job, int count, const std::string& title = "Report") {
  if (auto e = job.StartDoc(title)) return e;
  for (int i = 0; i < count; ++i) {
    job.StartPage().TextOut({1000, 1000}, "page " + std::to_string(i));
    if (auto e = job.EndPage()) return e;
  }
  return job.EndDoc();
}

// More than any buffer holds.
void drawNoise(CDC& dc) {
  Bitmap noise(600, 600);
  // The seed is fixed, so the noise is the same in each run, and unsigned overflow simply wraps.
  // The shift leaves 24 bits of colour below the alpha byte. Noise hardly packs, so 360,000 pixels
  // stay near a megabyte in the file.
  uint32_t state = 1;
  for (int y = 0; y < noise.height(); ++y)
    for (int x = 0; x < noise.width(); ++x)
      noise.row(y)[x] = 0xFF000000 | (state = state * 1664525 + 1013904223) >> 8;
  dc.DrawBitmap(noise, {0, 0, 9000, 9000}, {0, 0, noise.width(), noise.height()});
}

std::vector<std::string> namesIn(const std::string& folder) {
  std::vector<std::string> names;
  for (auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
  // A directory is listed in no particular order. Hidden names are listed too, so a temporary file
  // left behind would show.
  std::sort(names.begin(), names.end());
  return names;
}

}  // namespace

TEST_CASE("a job that fails leaves the old file and nothing else") {
  TestFolder folder;
  std::string path = folder / "report.pdf";
  writeFile(path, "old");
  auto check = [&] {
    CHECK(readFile(path) == "old");
    CHECK(namesIn(folder.path) == std::vector<std::string>{"report.pdf"});
  };
  SUBCASE("aborted") {
    PrintJob job("PDF", path, {});
    REQUIRE_FALSE(job.StartDoc("x"));
    CDC& dc = job.StartPage();
    drawNoise(dc);
    job.AbortDoc();
    // The reference from StartPage is still used after the abort, so the CDC must remain valid and
    // ignore what is drawn.
    dc.TextOut({0, 0}, "after the end");
    CHECK(job.EndPage().value == kInvalidHandle);
    CHECK(job.EndDoc().value == kInvalidHandle);
    check();
    CHECK_FALSE(printPages(job, 1));  // the job can begin again
    CHECK(readFile(path).starts_with("%PDF"));
  }
  SUBCASE("forgotten") {
    {
      // The job goes out of scope with its page open and without EndDoc, so its destructor has to
      // clean up.
      PrintJob job("PDF", path, {});
      REQUIRE_FALSE(job.StartDoc("x"));
      drawNoise(job.StartPage());
    }
    check();
  }
  SUBCASE("on a full disk") {
    struct rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // A write beyond RLIMIT_FSIZE raises SIGXFSZ, which would end the process. With the signal
    // ignored the write fails instead, and the job can report it.
    auto handler = signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered, so the process may raise it again. The noise page needs
    // about twice these 500,000 bytes.
    struct rlimit small = {500'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    PrintJob job("PDF", path, {});
    REQUIRE_FALSE(job.StartDoc("x"));
    drawNoise(job.StartPage());
    uint32_t error = job.EndPage().value;
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);
    CHECK(error == kDiskFull);
    // The failed page has already ended the document, so there is nothing left to end.
    CHECK(job.EndDoc().value == kInvalidHandle);
    check();
  }
  SUBCASE("killed") {
    pid_t child = fork();
    if (!child) {
      PrintJob job("PDF", path, {});
      if (!job.StartDoc("x")) drawNoise(job.StartPage());
      // SIGKILL runs no destructor or handler, so nothing can tidy up: the unfinished file must
      // not have had a name in the folder. It also keeps the child from going on with the parent's
      // checks.
      kill(getpid(), SIGKILL);
    }
    int status = 0;
    waitpid(child, &status, 0);
    CHECK(WIFSIGNALED(status));
    check();
  }
  SUBCASE("without a page") {
    PrintJob job("PDF", path, {});
    CHECK_FALSE(printPages(job, 0));
    // No page means no file, and that is no error.
    CHECK(job.path().empty());
    check();
  }
}

TEST_CASE("a port that is no file") {
  TestFolder folder;
  mkfifo((folder / "pipe").c_str(), 0600);
  struct Row {
    std::string port;
    uint32_t error;
  };
  // A folder that does not exist is not created, and something other than a regular file is not
  // replaced. The pipe must still be there afterwards.
  const Row rows[] = {{folder / "missing/report.pdf", kBadPath}, {folder / "pipe", kAccessDenied}};
  for (auto& row : rows) {
    PrintJob job("PDF", row.port, {});
    CHECK(printPages(job, 1).value == row.error);
  }
  CHECK(namesIn(folder.path) == std::vector<std::string>{"pipe"});
  PrintJob nobody("No such printer", folder / "a.pdf", {});
  CHECK(printPages(nobody, 1).value == kFileNotFound);
}

TEST_CASE("a folder takes files named after their titles") {
  TestFolder folder;
  // A title that is taken gets a number, a slash becomes an underscore, and "Report" stands in
  // where there is no title or nothing before the dot.
  for (const char* title : {"Sales", "Sales", "a/b", "", ".hidden"}) {
    PrintJob job("PDF", folder.path, {});
    CHECK_FALSE(printPages(job, 1, title));
  }
  CHECK(namesIn(folder.path) ==
        std::vector<std::string>{"Report.hidden.pdf", "Report.pdf", "Sales (2).pdf", "Sales.pdf", "a_b.pdf"});
}

TEST_CASE("jobs with the same title that print at the same time have a file each") {
  TestFolder folder;
  // The link leads nowhere, so a test that follows links would call the name free. It has to count
  // as taken.
  fs::create_symlink("gone.pdf", folder / "Sales.pdf");
  PrintJob first("PDF", folder.path, {}), second("PDF", folder.path, {});
  for (PrintJob* job : {&first, &second}) {
    REQUIRE_FALSE(job->StartDoc("Sales"));
    job->StartPage();
  }
  // The jobs end in reverse order, and the second gets the lower number: the name is settled at
  // EndDoc, not at StartDoc.
  for (PrintJob* job : {&second, &first}) CHECK_FALSE(job->EndDoc());
  CHECK(second.path() == folder / "Sales (2).pdf");
  CHECK(first.path() == folder / "Sales (3).pdf");
  for (PrintJob* job : {&first, &second}) CHECK(readFile(job->path()).starts_with("%PDF"));
}

TEST_CASE("a file keeps its rights, a link stays one") {
  TestFolder folder;
  writeFile(folder / "real.pdf", "old");
  fs::permissions(folder / "real.pdf", fs::perms(0640));
  fs::create_symlink("real.pdf", folder / "link.pdf");
  PrintJob job("PDF", folder / "link.pdf", {});
  CHECK_FALSE(printPages(job, 1));
  CHECK(fs::is_symlink(folder / "link.pdf"));
  CHECK(readFile(folder / "real.pdf").starts_with("%PDF"));
  // The new contents arrive behind the link, with the mode the old file had.
  CHECK(fs::status(folder / "real.pdf").permissions() == fs::perms(0640));
}

TEST_CASE("who prints over a colleague's file leaves it to their group" * doctest::skip(geteuid() != 0)) {
  constexpr uid_t kColleague = 5, kPrints = 9;
  constexpr gid_t kGroup = 6;
  TestFolder folder;
  const std::string path = folder / "report.pdf";
  writeFile(path, "old");
  REQUIRE_FALSE(chmod(path.c_str(), 0660));
  // The group needs to write in the folder as well, since a new file is to take the old one's
  // place.
  REQUIRE_FALSE(chmod(folder.path.c_str(), 0770));
  for (const std::string& shared : {path, folder.path})
    REQUIRE_FALSE(chown(shared.c_str(), kColleague, kGroup));
  // A process that has given up root cannot take it back, so this happens in another one.
  const int failure = inAnotherProcess([&] {
    // The order matters: after setuid the process may no longer change its groups. The colleague's
    // group is a supplementary one here, so a new file would not get it by itself.
    if (setgroups(1, &kGroup) || setgid(kPrints) || setuid(kPrints)) return 1;
    PrintJob job("PDF", path, {});
    return printPages(job, 1) ? 2 : 0;
  });
  CHECK(failure == 0);
  struct stat status;
  REQUIRE_FALSE(stat(path.c_str(), &status));
  // The owner changes because the file is a new one. Group and mode are carried over from the old.
  CHECK(status.st_uid == kPrints);
  CHECK(status.st_gid == kGroup);
  CHECK((status.st_mode & 07777) == 0660);
}

TEST_CASE("a name without a folder means the current one, also for who may write nowhere else") {
  constexpr uid_t kNobody = 65534;
  TestFolder folder;
  // As root the child turns into this user below, who must be able to write in the folder. Other
  // users stay who they are.
  if (!geteuid()) REQUIRE_FALSE(chown(folder.path.c_str(), kNobody, kNobody));
  const pid_t child = fork();
  if (!child) {
    const bool isReady = !chdir(folder.path.c_str()) && (geteuid() || !setuid(kNobody));
    WholeFile file;
    const int error = isReady ? file.create("new.txt") : ECANCELED;
    file.write("whole");
    // _exit skips destructors, so the child does not remove the folder that the parent still
    // reads. The error number becomes the exit status, and finish() is called only if create()
    // succeeded.
    _exit(error ? error : file.finish());
  }
  int status = 0;
  waitpid(child, &status, 0);
  CHECK(WEXITSTATUS(status) == 0);
  CHECK(readFile(folder / "new.txt") == "whole");
}

TEST_CASE("who cannot write a file learns why") {
  const TestFolder folder;
  fs::create_symlink("loop", folder / "loop");
  writeFile(folder / "file", "");
  // A folder that is missing gives the same ENOTDIR as a plain file in the middle of the path, and
  // a link to itself gives ELOOP.
  const struct {
    const char* name;
    int error;
  } cases[] = {{"none/new.txt", ENOTDIR}, {"file/new.txt", ENOTDIR}, {"loop/new.txt", ELOOP}, {"", EISDIR}};
  for (const auto& c : cases) {
    CAPTURE(c.name);
    CHECK(WholeFile().create(folder / c.name) == c.error);
  }
}
