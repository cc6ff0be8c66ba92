// Every type of format when there is nothing to show, when the disk is full and when a formula fails.
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "framework/objects/automation_error.h"
#include "model/IReport.h"
#include "output/export/library_manager.h"
#include "output/export/types.h"
#include "output/print/print_export_job.h"
#include "platform/system/library.h"
#include "support/kept_report.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Exports into a file that is there already, with a folder of its own for what is temporary.
struct ReportForFiles {
  // Members are initialised before the body runs, in the order of their declaration. So the report
  // is built and before_ is read while the old TMPDIR is still in force, and only the exports see
  // the new one.
  explicit ReportForFiles(int orders) : report(orders), before_(environment("TMPDIR")) {
    setenv("TMPDIR", temporary.path.c_str(), 1);
  }
  // The body runs before the members are destroyed, so the libraries are unloaded while the report
  // and both folders still exist. A TMPDIR that was set but empty ends up unset, as environment()
  // gives the same for both.
  ~ReportForFiles() {
    before_.empty() ? unsetenv("TMPDIR") : setenv("TMPDIR", before_.c_str(), 1);
    ExportDllManager::UnloadAll();
  }
  // A null from getenv() must not reach the constructor of std::string, so a variable that is not
  // set reads as empty.
  static std::string environment(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
  }

  // Sets the file and the database for every type, so that one method serves them all: vrEFTODBC
  // fills newTable, the others write target. The status of Export() is returned unchecked, because
  // some tests expect it to fail.
  HRESULT exportAs(VRExportFormatType type) {
    PrintExportJob* job = nullptr;
    must(report.document().GetPrintExportJob(job));
    job->exportOptions.Reset();
    CHECK(job->exportOptions.SetFormatType(type) == S_OK);
    CHECK(job->exportOptions.SetDestinationType(vrEDTDiskFile) == S_OK);
    job->exportOptions.diskFileName = target;
    job->exportOptions.odbcDataSourceName = newTable;
    job->exportOptions.odbcExportTableName = "Orders";
    return job->Export(Variant(false), IReport::iid);
  }
  // Only target may be in the folder of results. A database counts as left over, so a test that
  // expects one removes it first.
  bool leftNothing() const {
    size_t files = 0;
    for (auto& file : std::filesystem::directory_iterator(results.path)) files += file.path() != target;
    return !files && std::filesystem::is_empty(temporary.path) && !hasOpenFile();
  }
  // A file that was removed but is still open takes room on the disk. An export has a folder of its own
  // there; the records of the report lie beside it.
  bool hasOpenFile() const {
    for (auto& file : std::filesystem::directory_iterator("/proc/self/fd")) {
      // A descriptor may be closed by the time its link is read. With an error code the call then
      // gives an empty path, which matches no folder, where it would otherwise throw.
      std::error_code closed;
      const std::filesystem::path path = std::filesystem::read_symlink(file.path(), closed);
      if (path.string().starts_with(temporary.path + "/") && path.parent_path() != temporary.path)
        return true;
    }
    return false;
  }

  const TestFolder results, temporary;
  const std::string target = results / "exported", newTable = results / "orders.db";
  KeptReport report;

 private:
  const std::string before_;
};

// A type whose library is not found is left out, so the tests cover just what is installed.
std::vector<VRExportFormatType> installedTypes() {
  std::vector<VRExportFormatType> types;
  for (const ExportFormatType& row : GetExportFormatTypes())
    if (!findLibrary(currentExportTitle(row.library)).empty()) types.push_back(row.type);
  return types;
}

// These formats write a file of their own, and hand it over when it is whole.
bool failsInOwnWords(VRExportFormatType type) {
  // The ranges compare the numbers of the enumeration, so a type that is added between their ends
  // is taken in too.
  return type == vrEFTRecordStyle || (type >= vrEFTExcel21 && type <= vrEFTODBC) ||
         (type >= vrEFTExcel70 && type <= vrEFTExcel80Tabular);
}

}  // namespace

TEST_CASE("A full disk or a failing formula fails the export, and leaves the file that was there") {
  ReportForFiles files(3);
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  // Writing past the limit raises this signal, which would end the process. Once it is ignored,
  // the write itself fails.
  signal(SIGXFSZ, SIG_IGN);
  // The full disk has to come first, since the formula stays in the report once it is added. Its
  // cities have names of one letter, so it divides by 1 - 1 = 0.
  for (const bool formulaFails : {false, true}) {
    if (formulaFails)
      files.report.show(files.report.details(), files.report.addFormula("Bad", "1 / (Length({O.City}) - 1)"));
    for (const VRExportFormatType type : installedTypes()) {
      if (formulaFails && type == vrEFTReportDefinition) continue;  // It needs no record.
      CAPTURE(int(type));
      CAPTURE(formulaFails);
      writeFile(files.target, "before");
      // Only the soft limit is lowered, because a process without privileges could not raise the
      // hard one again. The limit holds for the whole process, so "before" is written ahead of it
      // and the checks follow once it is lifted.
      const rlimit small{4, usual.rlim_max};
      if (!formulaFails) setrlimit(RLIMIT_FSIZE, &small);
      const HRESULT status = files.exportAs(type);
      setrlimit(RLIMIT_FSIZE, &usual);
      CHECK(status == automationStatus(formulaFails            ? error::divisionByZero
                                       : failsInOwnWords(type) ? error::exportFailed
                                                               : error::diskFull));
      CHECK(readFile(files.target) == "before");
      CHECK(files.leftNothing());
    }
  }
}

TEST_CASE("Every type is exported where the folder for temporary files takes none") {
  ReportForFiles files(3);
  // No file can be created in /proc, so an export that needs temporary files has to put them
  // elsewhere. The destructor still restores the TMPDIR from before the test.
  setenv("TMPDIR", "/proc", 1);
  for (const VRExportFormatType type : installedTypes()) {
    CAPTURE(int(type));
    CHECK(files.exportAs(type) == S_OK);
    // remove() tells whether there was a file, so this also proves that the export wrote one, and
    // it clears the way for the next type.
    CHECK(std::filesystem::remove(type == vrEFTODBC ? files.newTable : files.target));
    CHECK(files.leftNothing());
  }
}

TEST_CASE("A report without records gives a valid file of every type") {
  ReportForFiles files(0);
  // Types without a checker here are only tested for having written their file.
  const std::map<int32_t, std::vector<std::string>> checkers = {
      {vrEFTPortableDocFormat, {"qpdf", "--check"}}, {vrEFTXML, {"xmllint", "--noout"}},
      {vrEFTHTML40, {"tidy", "-e", "-q"}},           {vrEFTExcel80, {"unzip", "-tq"}},
      {vrEFTExcel80Tabular, {"unzip", "-tq"}},
  };
  for (const VRExportFormatType type : installedTypes()) {
    CAPTURE(int(type));
    std::filesystem::remove(files.newTable);
    CHECK(files.exportAs(type) == S_OK);
    CHECK(std::filesystem::exists(type == vrEFTODBC ? files.newTable : files.target));
    if (const auto checker = checkers.find(type); checker != checkers.end()) {
      std::vector<std::string> command = checker->second;
      command.push_back(files.target);
      outputOf(command);
    }
    std::filesystem::remove(files.target);
  }
}
