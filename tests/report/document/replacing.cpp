// A report takes the contents of a file.
#include "files.h"
#include "report/document/replace_report.h"

using namespace vr;

TEST_CASE("A report takes the design, the subreports and the data of a file, and keeps its own path") {
  const TestFolder folder;
  const auto other = FiledReport::sample(100), report = FiledReport::empty();
  must(other->DoSave(folder / "other.rpt", true));
  must(report->DoSave(folder / "own.rpt", true));

  // Replacing changes the open report only. Its own file keeps the old contents until the save
  // below, and the path must not turn into that of the other file.
  CHECK(ReplaceReport(*report, folder / "other.rpt") == 0);
  CHECK(report->describe() == other->describe());
  CHECK(report->IsModified());
  CHECK(report->GetPathName() == folder / "own.rpt");
  CHECK(describeFile(folder / "own.rpt") != other->describe());
  must(report->DoFileSave());
  CHECK(describeFile(folder / "own.rpt") == other->describe());
  // Only a whole report can take a file's contents; a subreport refuses.
  CHECK(ReplaceReport(*report->GetSubreport(0), folder / "other.rpt") == error::notSupported);
}

TEST_CASE("A host finds the new contents in its storage") {
  const TestFolder folder;
  const auto other = FiledReport::sample(10);
  must(other->DoSave(folder / "other.rpt", true));
  ComPtr<IStorage> hosts;
  REQUIRE(StgCreateInMemory(hosts) == S_OK);
  const auto report = makeKept<FiledReport>(), opened = makeKept<FiledReport>();
  must(report->OnNewEmbedding(hosts));

  CHECK(ReplaceReport(*report, folder / "other.rpt") == 0);
  CHECK(report->IsEmbedded());
  // The replaced contents must reach the storage that the host gave at the start, so the save goes
  // there as the same storage. The report lets go of it before another one opens it.
  must(report->SaveEmbedding(*hosts, true));
  must(report->SaveCompleted(nullptr));
  report->ReleaseStorage();
  must(opened->OnOpenEmbedding(hosts));
  CHECK(opened->describe() == other->describe());
}

TEST_CASE("A report that cannot take another's contents is as it was") {
  const TestFolder folder;
  must(FiledReport::empty()->DoSave(folder / "other.rpt", true));
  const auto own = FiledReport::sample(10);
  must(own->DoSave(folder / "own.rpt", true));
  const std::string before = own->describe();
  // The file breaks off after 3000 bytes, so the open fails partway and not for want of a file.
  writeFile(folder / "damaged.rpt", readFile(folder / "other.rpt").substr(0, 3000));

  for (const char* file : {"damaged.rpt", "missing.rpt"}) CHECK(ReplaceReport(*own, folder / file) != 0);
  CHECK(own->describe() == before);
  // Saving a copy has to fetch design and records again, which shows that the failed attempts left
  // the report's own data within reach.
  must(own->DoSave(folder / "copy.rpt", false));
  CHECK(describeFile(folder / "copy.rpt") == before);
}
